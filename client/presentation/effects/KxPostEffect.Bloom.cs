using Engine;

namespace Kestrun.Effect;

/// <content>
/// Draws the glow. A second camera draws only the glowing objects into a small image, which is then reduced further in
/// several steps.
/// </content>
public sealed partial class KxPostEffect
{
    private const string PRE_PASS_CAMERA = "PrePassCamera";

    // The passes of the bloom shader.
    private const int EXTRACT_PASS = 0;
    private const int REDUCE_PASS = 1;
    private const int ENLARGE_PASS = 2;

    /// <summary>The image of the glowing objects, followed by its reduced versions.</summary>
    private readonly List<RenderTexture> mBloomTempRTs = [];
    private Camera? mPrePassCamera;
    private Shader? mBloomObjShader;

    /// <summary>
    /// Returns the camera that draws the glowing objects. It is disabled, so it only draws when this class calls it.
    /// </summary>
    public Camera? GetPrePassCamera()
    {
        if (mPrePassCamera != null || mCamera == null)
            return mPrePassCamera;
        Transform? child = mCamera.Transform.Find(PRE_PASS_CAMERA);
        SceneObject cameraObject = child == null ? new SceneObject(PRE_PASS_CAMERA) : child.SceneObject;
        mPrePassCamera = cameraObject.GetOrAdd<Camera>();
        mPrePassCamera.Transform.SetParent(mCamera.Transform, keepWorld: false);
        CommonHelper.ResetTransform(mPrePassCamera.Transform);
        mPrePassCamera.Enabled = false;
        return mPrePassCamera;
    }

    public void DestroyPrePassCamera()
    {
        if (mPrePassCamera != null)
            DestroyNow(mPrePassCamera.SceneObject);
        mPrePassCamera = null;
    }

    /// <summary>
    /// Draws the glow into a texture, and sets this texture in the material that combines all effects.
    /// </summary>
    /// <returns>False if the image is too small for a glow.</returns>
    private bool DrawBloom(Material combinedEffects, RenderTexture source)
    {
        BloomParams bloom = bloomParams;
        RenderTexture glowingObjects = DrawGlowingObjects(source);
        mBloomTempRTs.Add(glowingObjects);
        for (int i = 1; i <= bloom.iterations; i++)
        {
            float scale = MathF.Pow(bloom.downSampleScale, i);
            int width = (int)(scale * glowingObjects.Width);
            int height = (int)(scale * glowingObjects.Height);
            if (width < 2 || height < 2)
                break;
            mBloomTempRTs.Add(RenderTexture.GetTemporary(width, height));
        }

        Material material = GetPostEffectMaterial(PostEffectType.Bloom);
        material.SetKeyword("BOXSAMPLE", bloom.boxSample);
        material.Set("_BloomThreshold", bloom.threshold);
        int reducedCount = mBloomTempRTs.Count - 1;
        for (int i = 1; i <= reducedCount; i++)
            Graphics.Blit(mBloomTempRTs[i - 1], mBloomTempRTs[i], material, i == 1 ? EXTRACT_PASS : REDUCE_PASS);
        int resultIndex = reducedCount;
        if (bloom.upSample)
        {
            // Add each image to the next larger one, up to the largest reduced image.
            while (resultIndex > 1)
            {
                Graphics.Blit(mBloomTempRTs[resultIndex], mBloomTempRTs[resultIndex - 1], material, ENLARGE_PASS);
                resultIndex--;
            }
        }

        // Smooth the glow now, while its image is still smaller than the screen. The final pass then has to read it
        // only once for each pixel.
        RenderTexture glow = RenderTexture.GetTemporary(glowingObjects.Width, glowingObjects.Height);
        Graphics.Blit(mBloomTempRTs[resultIndex], glow, combinedEffects, SMOOTH_PASS);
        mBloomTempRTs.Add(glow);
        combinedEffects.Set("_BloomIntensity", bloom.intensity);
        combinedEffects.Set("_BloomTex", glow);
        return reducedCount > 0;
    }

    private void ReturnTemporaries()
    {
        mBloomTempRTs.ForEach(RenderTexture.ReturnTemporary);
        mBloomTempRTs.Clear();
    }

    private RenderTexture DrawGlowingObjects(RenderTexture source)
    {
        float scale = bloomParams.startDownSampleScale;
        int width = (int)(source.Width * scale);
        int height = (int)(source.Height * scale);
        // The glow is blurred anyway, so it needs no anti-aliasing.
        RenderTexture glowingObjects = RenderTexture.GetTemporary(width, height, depthBits: 16, highRange: false, isSmooth: false);
        if (mBloomObjShader == null)
            mBloomObjShader = LoadShader(bloomObjectShaderPath);
        Camera? camera = GetPrePassCamera();
        if (camera == null || mBloomObjShader == null)
            return glowingObjects;

        Graphics.SetGlobal("_CameraTex", source);
        camera.CopyFrom(mCamera!);
        camera.Clear = ClearMode.Color;
        camera.Background = default;
        camera.Target = glowingObjects;
        camera.RenderWith(mBloomObjShader, "Bloom");
        return glowingObjects;
    }
}

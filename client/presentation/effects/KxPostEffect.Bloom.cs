using Engine;

namespace Kestrun.Effect;

/// <content>The glow: a second camera draws only what glows, small, and that gets smaller still.</content>
public sealed partial class KxPostEffect
{
    private const string PRE_PASS_CAMERA = "PrePassCamera";
    private const int FIND = 0, SMALLER = 1, LARGER = 2;

    /// <summary>What glows, and then each smaller size of that.</summary>
    private readonly List<RenderTexture> mBloomTempRTs = [];
    private Camera? mPrePassCamera;
    private Shader? mBloomObjShader;

    /// <summary>It draws only when it is asked to.</summary>
    public Camera? GetPrePassCamera()
    {
        if (mPrePassCamera != null || mCamera == null)
            return mPrePassCamera;
        Transform? child = mCamera.Transform.Find(PRE_PASS_CAMERA);
        SceneObject thing = child == null ? new SceneObject(PRE_PASS_CAMERA) : child.SceneObject;
        mPrePassCamera = thing.GetOrAdd<Camera>();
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

    /// <returns>False where the picture is too small for any glow.</returns>
    private bool DrawBloom(Material mega, RenderTexture picture)
    {
        BloomParams bloom = bloomParams;
        RenderTexture things = DrawGlowingThings(picture);
        mBloomTempRTs.Add(things);
        for (int i = 1; i <= bloom.iterations; i++)
        {
            float scale = MathF.Pow(bloom.downSampleScale, i);
            int width = (int)(scale * things.Width), height = (int)(scale * things.Height);
            if (width < 2 || height < 2)
                break;
            mBloomTempRTs.Add(RenderTexture.GetTemporary(width, height));
        }

        Material material = GetPostEffectMaterial(PostEffectType.Bloom);
        material.SetKeyword("BOXSAMPLE", bloom.boxSample);
        material.Set("_BloomThreshold", bloom.threshold);
        int count = mBloomTempRTs.Count - 1, now = count;
        for (int i = 1; i <= count; i++)
            Graphics.Blit(mBloomTempRTs[i - 1], mBloomTempRTs[i], material, i == 1 ? FIND : SMALLER);
        for (; bloom.upSample && now > 1; now--)
            Graphics.Blit(mBloomTempRTs[now], mBloomTempRTs[now - 1], material, LARGER);
        // Between the small picture and the large one, so that the latter's many pixels look at it only once each.
        RenderTexture glow = RenderTexture.GetTemporary(things.Width, things.Height);
        Graphics.Blit(mBloomTempRTs[now], glow, mega, SOFT);
        mBloomTempRTs.Add(glow);
        mega.Set("_BloomIntensity", bloom.intensity);
        mega.Set("_BloomTex", glow);
        return count > 0;
    }

    private void ReturnTemporaries()
    {
        mBloomTempRTs.ForEach(RenderTexture.ReturnTemporary);
        mBloomTempRTs.Clear();
    }

    private RenderTexture DrawGlowingThings(RenderTexture picture)
    {
        float scale = bloomParams.startDownSampleScale;
        (int width, int height) = ((int)(picture.Width * scale), (int)(picture.Height * scale));
        // Their glow has no edges that could be smooth.
        RenderTexture things = RenderTexture.GetTemporary(width, height, 16, highRange: false, isSmooth: false);
        if (mBloomObjShader == null)
            mBloomObjShader = LoadShader(bloomObjectShaderPath);
        Camera? camera = GetPrePassCamera();
        if (camera == null || mBloomObjShader == null)
            return things;
        Graphics.SetGlobal("_CameraTex", picture);
        camera.CopyFrom(mCamera!);
        (camera.Clear, camera.Background, camera.Target) = (ClearMode.Color, default, things);
        camera.RenderWith(mBloomObjShader, "Bloom");
        return things;
    }
}

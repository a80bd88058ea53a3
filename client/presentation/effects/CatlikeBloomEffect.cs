using System.Collections;
using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Adds a glow to the objects of the layer "Bloom", by combining several sizes of their image, and draws the result to
/// the screen. It only works if the main camera draws into a texture.
/// </summary>
public sealed class CatlikeBloomEffect : PostEffect
{
    // The shared values of the settings below, in the same order.
    public static int ChangeValue;
    public static float ChangeValue2;
    public static float ChangeValue3;
    public static float ChangeValue4;
    public static bool ChangeValue5;
    public static bool ChangeValue6;

    /// <summary>
    /// Glowing objects are drawn twice, the second time closer to the camera by this part of the depth range. Otherwise
    /// their own depth from the first time could hide them.
    /// </summary>
    private const float DEPTH_OFFSET = 0.0005f;

    // The passes of the shader.
    private const int EXTRACT_PASS = 0;
    private const int REDUCE_PASS = 1;
    private const int ENLARGE_PASS = 2;
    private const int COMBINE_PASS = 3;

    public int iterations = 2;
    public float downSampleScale = 0.5f;
    public float threshold;
    public float intensity = 1;
    public bool upSample;
    public bool boxSample;

    private readonly List<RenderTexture> mTempRTs = [];
    private RenderTexture? mCameraRT;
    private RenderTexture? mBloomRT;
    private Camera? mBloomCamera;

    public CatlikeBloomEffect() => ShaderPath = ResourceDefine.postEffectCatlikeBloomShader;

    public override void OnValidate()
    {
        ChangeValue = iterations;
        ChangeValue2 = downSampleScale;
        ChangeValue3 = threshold;
        ChangeValue4 = intensity;
        ChangeValue5 = upSample;
        ChangeValue6 = boxSample;
    }

    protected override void OnEnabled() => CheckBloomCamera();

    protected override void OnDisabled() => DestroyBloomCamera();

    protected override void OnFrame()
    {
        iterations = ChangeValue;
        downSampleScale = ChangeValue2;
        threshold = ChangeValue3;
        intensity = ChangeValue4;
        upSample = ChangeValue5;
        boxSample = ChangeValue6;
    }

    protected override void OnAfterRender(Camera camera)
    {
        CheckBloomCamera();
        if (CurShader == null || mBloomCamera == null)
            return;

        DrawGlowingObjects(camera);
        material.SetKeyword("BOXSAMPLE", boxSample);
        material.Set("_Threshold", threshold);
        material.Set("_BloomTex", mBloomRT);
        material.Set("_SourceTex", mCameraRT);
        material.Set("_Intensity", intensity);

        // Draw the glowing objects in their full size, and then smaller and smaller.
        RenderTexture glow = mCameraRT!;
        for (int i = 0; i <= Math.Max(iterations, 0); i++)
        {
            float scale = MathF.Pow(downSampleScale, i);
            RenderTexture reduced = RenderTexture.GetTemporary((int)(mCameraRT!.Width * scale), (int)(mCameraRT.Height * scale));
            mTempRTs.Add(reduced);
            Graphics.Blit(glow, reduced, material, i == 0 ? EXTRACT_PASS : REDUCE_PASS);
            glow = reduced;
        }
        if (upSample)
        {
            // Enlarge the glow again in several steps, and add it to each larger image. The first step skips one size.
            for (int i = iterations - 2; i >= 0; i--)
            {
                Graphics.Blit(glow, mTempRTs[i], material, ENLARGE_PASS);
                glow = mTempRTs[i];
            }
        }
        Graphics.Blit(glow, null, material, COMBINE_PASS);

        mTempRTs.ForEach(RenderTexture.ReturnTemporary);
        mTempRTs.Clear();
    }

    /// <summary>Draws the glowing objects, except where the main camera has drawn something in front of them.</summary>
    private void DrawGlowingObjects(Camera camera)
    {
        Matrix4x4 projection = camera.Projection;
        projection.M33 += DEPTH_OFFSET;
        mBloomCamera!.Projection = projection;
        Graphics.SetTarget(mBloomRT);
        Graphics.Clear(depth: false, color: true, default);
        mBloomCamera.Render();
    }

    private void CheckBloomCamera()
    {
        Camera? main = Camera.Main;
        RenderTexture? cameraTexture = main == null ? null : main.Target;
        if (cameraTexture == null)
            return;
        // The main camera gets a new texture when the size of the window or the quality changes.
        if (mBloomCamera != null && cameraTexture != mCameraRT)
            DestroyBloomCamera();
        if (mBloomCamera != null)
            return;

        mCameraRT = cameraTexture;
        mBloomRT = new RenderTexture(cameraTexture.Width, cameraTexture.Height, depthBits: 0) { Name = "Bloom RT" };
        mBloomCamera = new SceneObject("BloomCamera").AddComponent<Camera>();
        mBloomCamera.Transform.SetParent(main!.Transform, keepWorld: false);
        mBloomCamera.CopyFrom(main);
        mBloomCamera.Enabled = false;
        mBloomCamera.Clear = ClearMode.Nothing;
        mBloomCamera.CullingMask = 1 << Layers.IndexOf("Bloom");
        mBloomCamera.Target = mBloomRT;
        mBloomCamera.TargetDepth = cameraTexture;
    }

    private void DestroyBloomCamera()
    {
        if (mBloomCamera == null)
            return;
        Camera? main = Camera.Main;
        // The main camera draws the glowing objects again. A camera without any layers shows a frozen image, so in this
        // case wait until it draws its own layers again.
        if (main != null)
        {
            if (main.CullingMask != 0)
                main.CullingMask |= mBloomCamera.CullingMask;
            else
                KxCoroutine.Execute(RestoreLayersLater(main, mBloomCamera.CullingMask));
        }
        DestroyNow(mBloomCamera.SceneObject);
        DestroyNow(mBloomRT);
        mBloomCamera = null;
        mBloomRT = null;
        mCameraRT = null;
    }

    /// <summary>
    /// Makes the main camera draw the layer of the glowing objects again. While the image is frozen, the camera draws
    /// no layers at all. The method waits until that has ended, because the camera would otherwise draw only the
    /// glowing objects.
    /// </summary>
    private static IEnumerator RestoreLayersLater(Camera main, int layers)
    {
        while (main != null && main.CullingMask == 0)
            yield return null;
        if (main != null)
            main.CullingMask |= layers;
    }
}

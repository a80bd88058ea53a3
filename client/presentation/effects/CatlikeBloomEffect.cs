using System.Collections;
using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Lets the things of the layer "Bloom" glow, in several sizes one upon the other, and shows the picture on the screen. For
/// a main camera that draws into a texture; otherwise it does nothing.
/// </summary>
public sealed class CatlikeBloomEffect : PostEffect
{
    public static int ChangeValue;
    public static float ChangeValue2;
    public static float ChangeValue3;
    public static float ChangeValue4;
    public static bool ChangeValue5;
    public static bool ChangeValue6;

    /// <summary>
    /// So much nearer things are drawn again, as a part of the whole depth: the same surface doesn't hide itself.
    /// </summary>
    private const float NEARER = 0.0005f;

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

    public override void OnValidate() => (ChangeValue, ChangeValue2, ChangeValue3, ChangeValue4, ChangeValue5, ChangeValue6) =
        (iterations, downSampleScale, threshold, intensity, upSample, boxSample);

    protected override void OnEnabled() => CheckBloomCamera();

    protected override void OnDisabled() => DestroyBloomCamera();

    protected override void OnFrame() => (iterations, downSampleScale, threshold, intensity, upSample, boxSample) =
        (ChangeValue, ChangeValue2, ChangeValue3, ChangeValue4, ChangeValue5, ChangeValue6);

    protected override void OnAfterRender(Camera camera)
    {
        CheckBloomCamera();
        if (CurShader == null || mBloomCamera == null)
            return;
        DrawGlowingThings(camera);

        material.SetKeyword("BOXSAMPLE", boxSample);
        material.Set("_Threshold", threshold);
        material.Set("_BloomTex", mBloomRT);
        material.Set("_SourceTex", mCameraRT);
        material.Set("_Intensity", intensity);
        for (int i = 0; i <= Math.Max(iterations, 0); i++)
        {
            float scale = MathF.Pow(downSampleScale, i);
            mTempRTs.Add(RenderTexture.GetTemporary((int)(mCameraRT!.Width * scale), (int)(mCameraRT.Height * scale)));
            Graphics.Blit(i == 0 ? mCameraRT : mTempRTs[i - 1], mTempRTs[i], material, i == 0 ? 0 : 1);
        }
        RenderTexture glow = mTempRTs[^1];
        for (int i = iterations - 2; upSample && i >= 0; i--)
        {
            Graphics.Blit(glow, mTempRTs[i], material, 2);
            glow = mTempRTs[i];
        }
        Graphics.Blit(glow, null, material, 3);
        mTempRTs.ForEach(RenderTexture.ReturnTemporary);
        mTempRTs.Clear();
    }

    /// <summary>As far as nothing that the main camera has drawn stands before them.</summary>
    private void DrawGlowingThings(Camera camera)
    {
        Matrix4x4 projection = camera.Projection;
        projection.M33 += NEARER;
        mBloomCamera!.Projection = projection;
        Graphics.SetTarget(mBloomRT);
        Graphics.Clear(false, true, default);
        mBloomCamera.Render();
    }

    private void CheckBloomCamera()
    {
        Camera? main = Camera.Main;
        RenderTexture? picture = main == null ? null : main.Target;
        // The window and the quality change it.
        if (picture != null && mBloomCamera != null && picture != mCameraRT)
            DestroyBloomCamera();
        if (mBloomCamera != null || picture == null)
            return;
        mCameraRT = picture;
        mBloomRT = new RenderTexture(picture.Width, picture.Height, 0) { Name = "Bloom RT" };
        mBloomCamera = new SceneObject("BloomCamera").AddComponent<Camera>();
        mBloomCamera.Transform.SetParent(main!.Transform, keepWorld: false);
        mBloomCamera.CopyFrom(main);
        mBloomCamera.Enabled = false;
        mBloomCamera.Clear = ClearMode.Nothing;
        mBloomCamera.CullingMask = 1 << Layers.IndexOf("Bloom");
        (mBloomCamera.Target, mBloomCamera.TargetDepth) = (mBloomRT, picture);
    }

    private void DestroyBloomCamera()
    {
        if (mBloomCamera == null)
            return;
        Camera? main = Camera.Main;
        if (main != null && main.CullingMask != 0)
            main.CullingMask |= mBloomCamera.CullingMask;
        else if (main != null)
            KxCoroutine.Execute(WaitToDraw(main, mBloomCamera.CullingMask));
        DestroyNow(mBloomCamera.SceneObject);
        DestroyNow(mBloomRT);
        (mBloomCamera, mBloomRT, mCameraRT) = (null, null, null);
    }

    /// <summary>
    /// The main camera draws the things itself from now on. Behind a still picture it draws nothing, and would go on with nothing
    /// but these.
    /// </summary>
    private static IEnumerator WaitToDraw(Camera main, int layers)
    {
        while (main != null && main.CullingMask == 0)
            yield return null;
        if (main != null)
            main.CullingMask |= layers;
    }
}

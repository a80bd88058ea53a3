using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Closes the picture of the world in a circle, and opens it again. Shaders see "_SceneMaskMode" 1 meanwhile, so that what
/// is drawn over the world can go too.
/// </summary>
public sealed class SceneMaskEffect
{
    private const string maskShaderPath = "Shader/Kestrun/Scene/Fx/CircleMask.shader";
    private const string MODE = "_SceneMaskMode";
    private const string RADIUS = "_Radius";
    private const string ALPHA = "_Alpha";
    private const float SHORTEST = 0.01f;

    private SceneObject? mQuadGO;
    private Material? mMaterial;
    private float mFadeInTime;
    private float mPersistTime;
    private float mFadeOutTime;
    private double mStartTime;

    public bool IsPlaying { get; private set; }

    /// <summary>In each new scene. What was closed opens, should its camera have outlived the last one.</summary>
    public void Init() => Stop();

    /// <summary>Seconds in which it closes, stays closed, and opens.</summary>
    public void Play(float fadeInTime, float persistTime, float fadeOutTime)
    {
        CheckMaskQuadGO();
        mStartTime = Time.ExactNow;
        mFadeInTime = Math.Max(fadeInTime, SHORTEST);
        mPersistTime = persistTime;
        mFadeOutTime = Math.Max(fadeOutTime, SHORTEST);
        Graphics.SetGlobal(MODE, 1);
        IsPlaying = true;
    }

    public void Stop()
    {
        IsPlaying = false;
        Graphics.SetGlobal(MODE, 0);
        if (mQuadGO != null)
            mQuadGO.SetActive(false);
    }

    public void Loop()
    {
        if (!IsPlaying)
            return;
        float time = (float)(Time.ExactNow - mStartTime), opening = time - mFadeInTime - mPersistTime;
        if (opening >= mFadeOutTime)
        {
            Stop();
            return;
        }
        if (mMaterial == null)
            return;
        FillView();
        mMaterial.Set(RADIUS, 1 - Math.Clamp(time / mFadeInTime, 0, 1));
        mMaterial.Set(ALPHA, 1 - Math.Clamp(opening / mFadeOutTime, 0, 1));
    }

    /// <summary>A scene that ends closed stays so until the next one is there.</summary>
    public void Clear() => IsPlaying = false;

    public void Uninit()
    {
        Stop();
        EngineObject.Destroy(mQuadGO);
    }

    /// <summary>A sheet right before the main camera, which fills its view and goes with it.</summary>
    private void CheckMaskQuadGO()
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
            return;
        if (mQuadGO == null)
        {
            mMaterial = new Material(ResourceHelper.LoadResource<Shader>(maskShaderPath));
            mQuadGO = new SceneObject("scene_mask_quad");
            MeshRenderer sheet = mQuadGO.AddComponent<MeshRenderer>();
            sheet.Mesh = Mesh.Quad;
            sheet.SharedMaterial = mMaterial;
            mQuadGO.Transform.SetParent(camera.Transform, keepWorld: false);
            mQuadGO.Transform.LocalPosition = new(0, 0, 1);
        }
        FillView();
        mMaterial!.Set(RADIUS, 1);
        mQuadGO.SetActive(true);
    }

    /// <summary>The window may get another shape meanwhile, and the camera look wider.</summary>
    private void FillView()
    {
        const float HALF_DEGREE = MathF.PI / 360;

        Camera? camera = GlobalContext.mainCamera;
        if (camera == null || mQuadGO == null)
            return;
        float height = 2 * MathF.Tan(camera.FieldOfView * HALF_DEGREE);
        mQuadGO.Transform.LocalScale = new(height * camera.Aspect, height, 1);
    }
}

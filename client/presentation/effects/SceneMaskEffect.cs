using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Covers the image of the world with a mask that closes in a circle and later fades out. Meanwhile the shader property
/// "_SceneMaskMode" is 1, so that objects drawn over the world can be hidden too.
/// </summary>
public sealed class SceneMaskEffect
{
    private const string maskShaderPath = "Shader/Kestrun/Scene/Fx/CircleMask.shader";
    private const string MODE_PROPERTY = "_SceneMaskMode";
    private const string RADIUS_PROPERTY = "_Radius";
    private const string ALPHA_PROPERTY = "_Alpha";
    private const float MIN_FADE_TIME = 0.01f;

    private SceneObject? mQuadGO;
    private Material? mMaterial;
    private float mFadeInTime;
    private float mPersistTime;
    private float mFadeOutTime;
    private double mStartTime;

    public bool IsPlaying { get; private set; }

    /// <summary>
    /// Called for each new scene. Removes a mask that is still closed because the last scene ended before the mask had
    /// faded out.
    /// </summary>
    public void Init() => Stop();

    /// <summary>Closes the mask, keeps it closed for a time, and fades it out. All times are in seconds.</summary>
    public void Play(float fadeInTime, float persistTime, float fadeOutTime)
    {
        // This shows the mask, and creates it if necessary.
        CheckMaskQuadGO();
        mStartTime = Time.ExactNow;
        mFadeInTime = Math.Max(fadeInTime, MIN_FADE_TIME);
        mPersistTime = persistTime;
        mFadeOutTime = Math.Max(fadeOutTime, MIN_FADE_TIME);
        Graphics.SetGlobal(MODE_PROPERTY, 1);
        IsPlaying = true;
    }

    public void Stop()
    {
        IsPlaying = false;
        Graphics.SetGlobal(MODE_PROPERTY, 0);
        if (mQuadGO != null)
            mQuadGO.SetActive(false);
    }

    public void Loop()
    {
        if (!IsPlaying)
            return;
        float time = (float)(Time.ExactNow - mStartTime);
        // This is negative until the mask begins to fade out.
        float timeSinceFadeOutBegan = time - mFadeInTime - mPersistTime;
        if (timeSinceFadeOutBegan >= mFadeOutTime)
        {
            Stop();
            return;
        }
        if (mMaterial == null)
            return;
        FitToView();
        mMaterial.Set(RADIUS_PROPERTY, 1 - Math.Clamp(time / mFadeInTime, 0, 1));
        mMaterial.Set(ALPHA_PROPERTY, 1 - Math.Clamp(timeSinceFadeOutBegan / mFadeOutTime, 0, 1));
    }

    /// <summary>
    /// Stops the animation, but leaves the mask as it is. A scene that ends with a closed mask stays closed until the
    /// next scene is ready.
    /// </summary>
    public void Clear() => IsPlaying = false;

    public void Uninit()
    {
        Stop();
        EngineObject.Destroy(mQuadGO);
    }

    /// <summary>
    /// Shows the mask, which is a rectangle in front of the main camera. It fills the camera's view and moves with it.
    /// </summary>
    private void CheckMaskQuadGO()
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
            return;
        // Create the mask when it is needed for the first time.
        if (mQuadGO == null)
        {
            mMaterial = new Material(ResourceHelper.LoadResource<Shader>(maskShaderPath));
            mQuadGO = new SceneObject("scene_mask_quad");
            MeshRenderer renderer = mQuadGO.AddComponent<MeshRenderer>();
            renderer.Mesh = Mesh.Quad;
            renderer.SharedMaterial = mMaterial;
            mQuadGO.Transform.SetParent(camera.Transform, keepWorld: false);
            mQuadGO.Transform.LocalPosition = new(0, 0, 1);
        }
        FitToView();
        // With this radius, the opening of the mask is larger than the view.
        mMaterial!.Set(RADIUS_PROPERTY, 1);
        mQuadGO.SetActive(true);
    }

    /// <summary>Adapts the mask to the camera's view, which can change with the size of the window.</summary>
    private void FitToView()
    {
        // In radians.
        const float HALF_DEGREE = MathF.PI / 360;

        Camera? camera = GlobalContext.mainCamera;
        if (camera == null || mQuadGO == null)
            return;
        // The quad is at a distance of 1 from the camera. This is the height of the view there.
        float height = 2 * MathF.Tan(camera.FieldOfView * HALF_DEGREE);
        mQuadGO.Transform.LocalScale = new(height * camera.Aspect, height, 1);
    }
}

using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Applies one effect at a time to the image of the world. When the first effect starts, the world is drawn into a
/// texture, at a resolution that depends on the quality. A rectangle in front of a second camera (the cover) shows this
/// texture on the screen. The cover stays after an effect has ended, and then shows the texture unchanged. The interface
/// isn't affected, unless a caller asks for it.
/// </summary>
public sealed partial class ScreenEffect
{
    private readonly Listeners<KxEventType> mEvents = EventDispatcher.CreateListeners();
    /// <summary>The effects that need a component of their own in addition to the cover's shader.</summary>
    private readonly Dictionary<ScreenEffectType, PostEffect> mEffectScripts = [];
    private readonly List<TweenHandle> mMatTweens = [];
    /// <summary>The properties of the cover's material that change while the current effect fades in or out.</summary>
    private readonly List<string> mTweenMatParams = [];
    private SceneObject? mCameraGO;
    private Renderer? mCoverRenderer;
    private bool mAffectUI;
    private Camera? mUiCamera;

    public ScreenEffect()
    {
        CreateRenderTexture(GlobalContext.performManager.GetQuality());
        Screen.Resized += OnResized;
    }

    public ScreenEffectType CurType { get; private set; }

    private static Camera? MainCamera => GlobalContext.mainCamera;

    /// <summary>Finds the interface's camera in a new scene.</summary>
    public void Init()
    {
        mUiCamera = SceneObject.Find("UICamera").OrNull()?.GetComponent<Camera>();
        mEvents.RemoveAll();
        mEvents.Listen(KxEventType.OnQualityyChange, OnQualityyChange);
    }

    public void Uninit()
    {
        mEvents.RemoveAll();
        Screen.Resized -= OnResized;
        mEffectScripts.Clear();
        mRenderTexture.Release();
    }

    /// <summary>Removes the cover and lets the main camera draw to the screen again.</summary>
    public void Clear()
    {
        SetCustomEnable(enable: false, hideMainCamera: false);
        DisableImageEffect();
        EnableImageEffectCover(false);
        EngineObject.Destroy(mCameraGO);
        mCameraGO = null;
        mCoverRenderer = null;
        ClearMatTween();
    }

    /// <summary>Returns the material of the cover, or null if there is no cover.</summary>
    public Material? GetImageEffectMaterial() => mCoverRenderer.OrNull()?.Material;

    /// <param name="grayScale">1 for an image without colours, 0 for the normal image.</param>
    /// <param name="affectUI">
    /// True if the effect also applies to the parts of the interface that the interface's camera draws. This parameter
    /// has the same meaning for all effects.
    /// </param>
    public void EnableGrayScale(float grayScale, bool affectUI) => ShowEffect(
        ScreenEffectType.GrayScale, ResourceDefine.imageEffectGrayScaleShader, affectUI, ("_Grayscale", grayScale));

    /// <summary>Sets brightness, contrast and saturation. 1 leaves a value unchanged.</summary>
    public void EnableBCS(float brightness, float contrast, float saturation, bool affectUI)
    {
        ShowEffect(ScreenEffectType.BCS, ResourceDefine.imageEffectBCSShader, affectUI,
            ("_Brightness", brightness), ("_Contrast", contrast), ("_Saturation", saturation));
        // Only the brightness changes when this effect fades in or out.
        mTweenMatParams.Add("_Brightness");
    }

    public void EnableRadialBlur(float sampleDist, float sampleStrength, bool affectUI)
    {
        ShowEffect(ScreenEffectType.RadialBlur, ResourceDefine.imageEffectRadialBlurShader, affectUI,
            ("_SampleDist", sampleDist), ("_SampleStrength", sampleStrength));
        mTweenMatParams.Add("_SampleStrength");
    }

    /// <param name="whitePoint">The brightness that is shown as white.</param>
    public void EnableHDR(float exposure, float whitePoint, bool affectUI) => ShowEffect(
        ScreenEffectType.HDR, ResourceDefine.imageEffectHDRShader, affectUI,
        ("_Exposure", exposure), ("_WhitePoint", whitePoint));

    public void EnableBloom(float factor, bool affectUI)
    {
        // BloomEffect draws the glow itself, so the cover shows its texture unchanged.
        ShowEffect(ScreenEffectType.Bloom, ResourceDefine.imageEffectNoneShader, affectUI);
        if (mEffectScripts.GetValueOrDefault(ScreenEffectType.Bloom) is not BloomEffect bloom)
            return;
        bloom.BloomFactor = factor;
        // Copies the factor to the shared settings. Otherwise the next frame would restore the old factor.
        bloom.OnValidate();
    }

    /// <summary>
    /// Starts a ring that moves from the center of the screen to its edges. If a wave is already running, it starts
    /// again.
    /// </summary>
    public void EnableWaterWave(bool affectUI)
    {
        PostEffect? runningWave = mEffectScripts.GetValueOrDefault(ScreenEffectType.WaterWave);
        if (runningWave != null)
            runningWave.Enabled = false;
        ShowEffect(ScreenEffectType.WaterWave, ResourceDefine.imageEffectNoneShader, affectUI);
    }

    /// <summary>Shows the world on the cover without any effect.</summary>
    public void EnableDummyImageEffect() =>
        ShowEffect(ScreenEffectType.None, ResourceDefine.imageEffectNoneShader, mAffectUI);

    public void DisableImageEffect()
    {
        if (CurType != ScreenEffectType.None)
        {
            CurType = ScreenEffectType.None;
            SetCoverShader(ResourceDefine.imageEffectNoneShader);
        }
        // The cover is the rectangle that shows the world on the screen. It stays, and shows the world without an
        // effect. That is the "dummy effect". If mCustomEnable is true, a caller of SetCustomEnable controls what the
        // cover shows.
        if (!mCustomEnable && mCoverRenderer != null)
            EnableDummyImageEffect();
    }

    /// <summary>
    /// Shows the cover and draws the world into its texture, or hides the cover and draws the world to the screen
    /// again.
    /// </summary>
    public void EnableImageEffectCover(bool enable)
    {
        Camera? camera = MainCamera;
        if (camera == null)
            return;
        if (enable)
            CheckImageEffectCamera();
        // Do nothing without a cover, because nothing would show the texture on the screen.
        if (mCameraGO == null)
            return;

        // With the cover, the main camera draws the world into the texture that the cover shows. If the image is
        // frozen, the camera draws nothing. Without the cover, the camera draws to the screen.
        if (!enable)
            camera.Target = null;
        else if (!mHideMainCamera)
            camera.Target = mRenderTexture;
        // The interface's camera clears the colours only if the effect also applies to the interface.
        if (mAffectUI && mUiCamera != null)
        {
            mUiCamera.Clear = enable ? ClearMode.Color : ClearMode.Depth;
            mUiCamera.Background = default;
            if (!enable)
                mUiCamera.Target = null;
        }
        // This object contains the cover and the camera that draws it.
        mCameraGO.SetActive(enable);
        foreach ((ScreenEffectType type, PostEffect effect) in mEffectScripts)
            if (effect != null)
                effect.Enabled = enable && type == CurType;
        ClearMatTween();
    }

    public void CheckImageEffectCamera()
    {
        if (mCameraGO != null)
            return;
        SceneObject? cover = ResourceHelper.LoadGoInstance(ResourceDefine.imageEffectCameraPath);
        if (cover == null)
            return;
        mCameraGO = cover;
        mCoverRenderer = cover.GetInChildren<Renderer>(inactive: true);
        // Update the texture, because the quality may have changed since it was created.
        CreateRenderTexture(GlobalContext.performManager.GetQuality());
        cover.SetActive(false);
        mEffectScripts.Clear();
        Add<BloomEffect>(ScreenEffectType.Bloom);
        Add<WaterWaveEffect>(ScreenEffectType.WaterWave);

        // If the template already contains the component, use that one, because it has its own settings.
        void Add<T>(ScreenEffectType type) where T : PostEffect
        {
            PostEffect effect = cover.GetOrAdd<T>();
            effect.Enabled = false;
            mEffectScripts[type] = effect;
        }
    }

    /// <summary>Fades the current effect in from nothing, or out to nothing.</summary>
    public void RunFadeTween(float fadeTime, bool isFadeIn) =>
        RunFadeTweens(fadeTime, currentValue => isFadeIn ? (0, currentValue) : (currentValue, 0));

    public void RunFadeTween(float fadeTime, float fromValue, float toValue) =>
        RunFadeTweens(fadeTime, _ => (fromValue, toValue));

    public void ClearMatTween()
    {
        mTweenMatParams.Clear();
        mMatTweens.ForEach(tween => tween.Stop());
        mMatTweens.Clear();
    }

    /// <param name="getRange">Returns the start and end value for a property from its current value.</param>
    private void RunFadeTweens(float fadeTime, Func<float, (float From, float To)> getRange)
    {
        Material? cover = GetImageEffectMaterial();
        if (CurType == ScreenEffectType.None || cover == null)
            return;
        foreach (string parameter in mTweenMatParams)
        {
            (float from, float to) = getRange(cover.GetFloat(parameter));
            var tween = (MaterialTween)EffectHelper.CreateTween(TweenType.Material)!;
            tween.SetParam(cover, parameter, from, to, fadeTime, EaseType.Linear);
            mMatTweens.Add(EffectHelper.ExecuteTween(tween));
        }
    }

    /// <summary>
    /// Shows an effect on the cover. If the cover can't be created, there is no effect. The list of properties that fade
    /// is cleared, so callers add theirs afterwards.
    /// </summary>
    private void ShowEffect(ScreenEffectType type, string shader, bool affectUI, params ReadOnlySpan<(string Name, float Value)> values)
    {
        mAffectUI = affectUI;
        CurType = type;
        EnableImageEffectCover(true);
        Material? cover = GetImageEffectMaterial();
        if (cover == null)
        {
            CurType = ScreenEffectType.None;
            return;
        }
        SetCoverShader(shader);
        cover.MainTexture = mRenderTexture;
        foreach ((string name, float value) in values)
            cover.Set(name, value);
    }

    /// <summary>Changes the shader of the cover. If the shader can't be loaded, the previous one stays.</summary>
    private void SetCoverShader(string path)
    {
        Material? cover = GetImageEffectMaterial();
        Shader? shader = cover == null ? null : ResourceHelper.LoadResource<Shader>(path);
        if (shader != null)
            cover!.Shader = shader;
    }
}

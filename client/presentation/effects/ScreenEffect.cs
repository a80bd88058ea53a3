using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Changes the whole picture of the world, by one effect at a time. From the first one on the world is drawn into a texture,
/// as finely as the picture's quality asks, and a cover shows that on the screen. When an effect ends the cover stays, and
/// shows the texture as it is. Interface isn't part of that.
/// </summary>
public sealed partial class ScreenEffect
{
    private readonly Listeners<KxEventType> mEvents = EventDispatcher.NewListeners();
    /// <summary>Those that are more than a shader of the cover.</summary>
    private readonly Dictionary<ScreenEffectType, PostEffect> mEffectScripts = [];
    private readonly List<TweenHandle> mMatTweens = [];
    /// <summary>The numbers of the cover's material by which the effect comes and goes.</summary>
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

    /// <summary>In each new scene.</summary>
    public void Init()
    {
        mUiCamera = SceneObject.Find("UICamera").OrNull()?.GetComponent<Camera>();
        mEvents.End();
        mEvents.Listen(KxEventType.OnQualityyChange, OnQualityyChange);
    }

    public void Uninit()
    {
        mEvents.End();
        Screen.Resized -= OnResized;
        mEffectScripts.Clear();
        mRenderTexture.Release();
    }

    /// <summary>The world is drawn to the screen again, by whatever camera lives on.</summary>
    public void Clear()
    {
        SetCustomEnable(false, false);
        DisableImageEffect();
        EnableImageEffectCover(false);
        EngineObject.Destroy(mCameraGO);
        mCameraGO = null;
        mCoverRenderer = null;
        ClearMatTween();
    }

    /// <summary>The cover's; none without a cover.</summary>
    public Material? GetImageEffectMaterial() => mCoverRenderer.OrNull()?.Material;

    /// <param name="affectUI">The interface is to go through it too, as far as its camera draws it. So for all effects.</param>
    /// <param name="grayScale">1 leaves no colour.</param>
    public void EnableGrayScale(float grayScale, bool affectUI) => Show(
        ScreenEffectType.GrayScale, ResourceDefine.imageEffectGrayScaleShader, affectUI, ("_Grayscale", grayScale));

    /// <summary>1 leaves each as it is.</summary>
    public void EnableBCS(float brightness, float contrast, float saturation, bool affectUI)
    {
        Show(ScreenEffectType.BCS, ResourceDefine.imageEffectBCSShader, affectUI,
            ("_Brightness", brightness), ("_Contrast", contrast), ("_Saturation", saturation));
        mTweenMatParams.Add("_Brightness");
    }

    public void EnableRadialBlur(float sampleDist, float sampleStrength, bool affectUI)
    {
        Show(ScreenEffectType.RadialBlur, ResourceDefine.imageEffectRadialBlurShader, affectUI,
            ("_SampleDist", sampleDist), ("_SampleStrength", sampleStrength));
        mTweenMatParams.Add("_SampleStrength");
    }

    /// <param name="whitePoint">How bright a place has to be to become white.</param>
    public void EnableHDR(float exposure, float whitePoint, bool affectUI) => Show(
        ScreenEffectType.HDR, ResourceDefine.imageEffectHDRShader, affectUI,
        ("_Exposure", exposure), ("_WhitePoint", whitePoint));

    public void EnableBloom(float factor, bool affectUI)
    {
        Show(ScreenEffectType.Bloom, ResourceDefine.imageEffectNoneShader, affectUI);
        if (mEffectScripts.GetValueOrDefault(ScreenEffectType.Bloom) is not BloomEffect bloom)
            return;
        bloom.BloomFactor = factor;
        // It would go back to what all of its kind have.
        bloom.OnValidate();
    }

    /// <summary>A ring runs out from the middle, also when the last one hasn't been ended.</summary>
    public void EnableWaterWave(bool affectUI)
    {
        PostEffect? last = mEffectScripts.GetValueOrDefault(ScreenEffectType.WaterWave);
        if (last != null)
            last.Enabled = false;
        Show(ScreenEffectType.WaterWave, ResourceDefine.imageEffectNoneShader, affectUI);
    }

    /// <summary>The cover shows the world as it is.</summary>
    public void EnableDummyImageEffect() =>
        Show(ScreenEffectType.None, ResourceDefine.imageEffectNoneShader, mAffectUI);

    public void DisableImageEffect()
    {
        if (CurType != ScreenEffectType.None)
        {
            CurType = ScreenEffectType.None;
            UseShader(ResourceDefine.imageEffectNoneShader);
        }
        if (!mCustomEnable && mCoverRenderer != null)
            EnableDummyImageEffect();
    }

    /// <summary>Shows the cover and has the world drawn for it, or ends both.</summary>
    public void EnableImageEffectCover(bool enable)
    {
        Camera? camera = MainCamera;
        if (camera == null)
            return;
        if (enable)
            CheckImageEffectCamera();
        // Nobody would show what is drawn into the texture.
        if (mCameraGO == null)
            return;
        if (!enable)
            camera.Target = null;
        else if (!mHideMainCamera)
            camera.Target = mRenderTexture;
        if (mAffectUI && mUiCamera != null)
        {
            (mUiCamera.Clear, mUiCamera.Background) = (enable ? ClearMode.Color : ClearMode.Depth, default);
            if (!enable)
                mUiCamera.Target = null;
        }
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
        // The quality may have been read since.
        CreateRenderTexture(GlobalContext.performManager.GetQuality());
        cover.SetActive(false);
        mEffectScripts.Clear();
        Add<BloomEffect>(ScreenEffectType.Bloom);
        Add<WaterWaveEffect>(ScreenEffectType.WaterWave);

        // The template may say how it is to look.
        void Add<T>(ScreenEffectType type) where T : PostEffect
        {
            PostEffect effect = cover.GetOrAdd<T>();
            effect.Enabled = false;
            mEffectScripts[type] = effect;
        }
    }

    /// <summary>The effect swells from nothing, or ebbs away.</summary>
    public void RunFadeTween(float fadeTime, bool isFadeIn) =>
        RunFadeTweens(fadeTime, now => isFadeIn ? (0, now) : (now, 0));

    public void RunFadeTween(float fadeTime, float fromValue, float toValue) =>
        RunFadeTweens(fadeTime, _ => (fromValue, toValue));

    public void ClearMatTween()
    {
        mTweenMatParams.Clear();
        mMatTweens.ForEach(tween => tween.Stop());
        mMatTweens.Clear();
    }

    private void RunFadeTweens(float fadeTime, Func<float, (float From, float To)> range)
    {
        Material? cover = GetImageEffectMaterial();
        if (CurType == ScreenEffectType.None || cover == null)
            return;
        foreach (string parameter in mTweenMatParams)
        {
            (float from, float to) = range(cover.GetFloat(parameter));
            var tween = (MaterialTween)EffectHelper.CreateTween(TweenType.Material)!;
            tween.SetParam(cover, parameter, from, to, fadeTime, EaseType.Linear);
            mMatTweens.Add(EffectHelper.ExecuteTween(tween));
        }
    }

    /// <summary>Where there can't be a cover, there is no effect either.</summary>
    private void Show(ScreenEffectType type, string shader, bool affectUI, params ReadOnlySpan<(string Name, float Value)> values)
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
        UseShader(shader);
        cover.MainTexture = mRenderTexture;
        foreach ((string name, float value) in values)
            cover.Set(name, value);
    }

    /// <summary>One that can't be had leaves the one before.</summary>
    private void UseShader(string path)
    {
        Material? cover = GetImageEffectMaterial();
        Shader? shader = cover == null ? null : ResourceHelper.LoadResource<Shader>(path);
        if (shader != null)
            cover!.Shader = shader;
    }
}

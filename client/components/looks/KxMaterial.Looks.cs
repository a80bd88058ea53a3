using System.Globalization;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>
/// The looks of a model, for example half transparent or flashing. A new look replaces the previous one.
/// </content>
public sealed partial class KxMaterial
{
    /// <summary>
    /// Increased when the owner ends, so that delayed actions don't affect the next owner of this component.
    /// </summary>
    private int mOwnerVersion;
    /// <summary>The current look of all materials, or null. Materials that are added later get it too.</summary>
    private Look? mLook;
    /// <summary>True while a dead entity fades out.</summary>
    private bool mIsFadingOut;
    /// <summary>The time at which the entity started to fade out, by <see cref="Time.RealNow"/>.</summary>
    private double mFadeStartTime;
    /// <summary>The time in seconds from the start of the fade until nothing is visible.</summary>
    private float mFadeSeconds;

    private readonly record struct Look(Shader Shader, string Property, Action<Material>? SetParameters, bool BecomesDefault);

    public static class EffectType
    {
        public const int DeathFade = 0; // seconds until nothing is visible
        public const int BehitColor = 1; // colour, seconds
        public const int Fade = 2; // true for half transparent, false for opaque
        public const int Default = 3;
        public const int Xray = 4; // colour, power, intensity, true if transparent, true if this becomes the default look
        public const int TransparentXray = 5; // isn't supported and changes nothing; the fourth parameter of Xray has this effect
        public const int UIPlayer = 6; // three numbers: height, power and intensity of an additional light
        public const int Texture = 7;
        public const int KxPlayer = 8;
        /// <summary>
        /// The parameters are a reflected texture with its colour and speed, then colour, power and speed for each of
        /// two lights.
        /// </summary>
        public const int KxPlayerUltimate = 9;
        public const int KxCharacter = 10;
        public const int KxCharacterTransparent = 11;
        public const int KxCharacterCubemap = 12;
        public const int KxCharacterCubemapXray = 13; // colour, power, intensity, true if this becomes the default look
    }

    public void SetMaterialEffect(int effectType, params object?[] args)
    {
        CollectRenderers();
        // EffectType describes the parameters of each effect.
        switch (effectType)
        {
            case EffectType.DeathFade: FadeOut(ToFloat(args[0])); break;
            case EffectType.BehitColor: ShowHitFlash((Color)args[0]!, ToFloat(args[1])); break;
            case EffectType.Fade: ShowTransparent(alpha: (bool)args[0]! ? 0.5f : 1); break;
            case EffectType.Default: Reset(); break;
            case EffectType.Xray:
                ShowXray((bool)args[3]! ? ShaderType.TransparentXray : ShaderType.Xray, args, becomesDefault: (bool)args[4]!);
                break;
            case EffectType.UIPlayer: ShowWithExtraLight(ToFloat(args[0]), ToFloat(args[1]), ToFloat(args[2])); break;
            case EffectType.Texture: ApplyLook(ShaderType.Texture); break;
            case EffectType.KxPlayer: ApplyLook(ShaderType.KxPlayer); break;
            case EffectType.KxPlayerUltimate: ShowFlowingColors(args); break;
            case EffectType.KxCharacter: ApplyLook(ShaderType.KxCharacter); break;
            case EffectType.KxCharacterTransparent: ApplyLook(ShaderType.KxCharacterTransparent); break;
            case EffectType.KxCharacterCubemap: ApplyLook(ShaderType.KxCharacterCubemap); break;
            case EffectType.KxCharacterCubemapXray:
                ShowXray(ShaderType.KxCharacterCubemapXray, args, becomesDefault: (bool)args[3]!);
                break;
        }
        // The filters are only valid for one effect.
        ClearShaderTypeFilters();
    }

    /// <summary>Converts a parameter, because scripts pass numbers of other types.</summary>
    private static float ToFloat(object? value) => Convert.ToSingle(value, CultureInfo.InvariantCulture);

    public void SetVisibleThroughWalls(bool isVisible)
    {
        // SetShaderTypeFilters limits the next effect to the materials that have one of these shaders.
        if (isVisible)
        {
            const float POWER = 2;
            const float INTENSITY = 10;
            var color = new Color(0.05f, 0.82f, 0.93f, 0.5f);
            SetShaderTypeFilters(ShaderType.KxCharacter, ShaderType.KxPlayer);
            SetMaterialEffect(EffectType.Xray, color, POWER, INTENSITY, /* isTransparent */ false, /* becomesDefault */ true);
            SetShaderTypeFilters(ShaderType.KxCharacterTransparent);
            SetMaterialEffect(EffectType.Xray, color, POWER, INTENSITY, /* isTransparent */ true, /* becomesDefault */ true);
            // This effect has no transparent variant, so it has one parameter less.
            SetShaderTypeFilters(ShaderType.KxCharacterCubemap);
            SetMaterialEffect(EffectType.KxCharacterCubemapXray, color, POWER, INTENSITY, /* becomesDefault */ true);
            return;
        }
        // Models from the pool may still have the hero's look. Replace it.
        SetShaderTypeFilters(ShaderType.Xray);
        SetMaterialEffect(EffectType.KxPlayer);
        SetShaderTypeFilters(ShaderType.TransparentXray);
        SetMaterialEffect(EffectType.KxCharacterTransparent);
    }

    /// <summary>Shows a look on all materials that match the filters.</summary>
    /// <param name="setParameters">Sets the parameters of the shader.</param>
    /// <param name="property">
    /// The shader property that the look needs. Materials that have it keep their shader. All others get the shader of
    /// this type.
    /// </param>
    /// <returns>The materials that show the look.</returns>
    private List<Material> ApplyLook(
        ShaderType type, Action<Material>? setParameters = null, bool becomesDefault = false, string property = "")
    {
        // If no material would get the look, a missing shader doesn't matter.
        bool isNeeded = mRenderers.Exists(renderer => renderer.HasMaterialOfType(mFilters));
        Shader? shader = isNeeded ? ShaderTypes.LoadShader(type) : null;
        if (shader == null)
            return [];
        Look look = new(shader, property, setParameters, becomesDefault);
        // Materials that are added later get this look too, unless it is a new default or limited to some materials.
        if (mFilters.Count == 0 && !becomesDefault)
            mLook = look;
        return ApplyLook(look, mRenderers);
    }

    private List<Material> ApplyLook(in Look look, List<RendererMaterials> renderers)
    {
        List<Material> shown = [];
        foreach (RendererMaterials renderer in renderers)
            renderer.SetLook(mFilters, look.Shader, look.Property, look.SetParameters, look.BecomesDefault, shown);
        return shown;
    }

    private void Reset()
    {
        mLook = null;
        mIsFadingOut = false;
        foreach (RendererMaterials renderer in mRenderers)
            renderer.Reset();
    }

    private List<Material> ShowTransparent(float alpha) =>
        ApplyLook(ShaderType.TextureForceTransparent, look => look.Set(TRANSPARENCY, alpha), property: TRANSPARENCY);

    /// <summary>Makes the model visible behind walls and other objects.</summary>
    private void ShowXray(ShaderType type, object?[] args, bool becomesDefault)
    {
        var color = (Color)args[0]!;
        float power = ToFloat(args[1]);
        float intensity = ToFloat(args[2]);
        ApplyLook(type, look =>
        {
            look.Set("_XrayCol", color);
            look.Set("_XrayPower", power);
            look.Set("_XrayIntensity", intensity);
        }, becomesDefault);
    }

    /// <summary>Shows the look for windows of the interface, which has an additional light.</summary>
    private void ShowWithExtraLight(float height, float power, float intensity) => ApplyLook(ShaderType.UIPlayer, look =>
    {
        look.SetKeyword("ON_SHOW", true);
        look.Set("_StraightSpec", 1);
        look.Set("_StraightSpecDir", height);
        look.Set("_StraightSpecPower", power);
        look.Set("_StraightSpecIntensity", intensity);
        look.Set("_RimPower", 4);
        look.Set(RIM_INTENSITY, 1.6f);
        look.Set("_RimDir", 0.5f);
    });

    /// <param name="args">See <see cref="EffectType.KxPlayerUltimate"/>.</param>
    private void ShowFlowingColors(object?[] args)
    {
        var reflectedTexture = (Texture?)args[0];
        var reflectionColor = (Color)args[1]!;
        float reflectionSpeed = ToFloat(args[2]);

        var color1 = (Color)args[3]!;
        float power1 = ToFloat(args[4]);
        float speed1 = ToFloat(args[5]);

        var color2 = (Color)args[6]!;
        float power2 = ToFloat(args[7]);
        float speed2 = ToFloat(args[8]);

        ApplyLook(ShaderType.KxPlayerUltimate, look =>
        {
            look.Set("_FlowCubeTex", reflectedTexture);
            look.Set("_FlowCubeCol", reflectionColor);
            look.Set("_FlowCubeSpeed", reflectionSpeed);
            look.Set("_FlowSpecCol1", color1);
            look.Set("_FlowSpecPower1", power1);
            look.Set("_FlowSpecSpeed1", speed1);
            look.Set("_FlowSpecCol2", color2);
            look.Set("_FlowSpecPower2", power2);
            look.Set("_FlowSpecSpeed2", speed2);
        });
    }

    /// <summary>
    /// Lets the model flash when the entity is hit. After that, its normal look returns, unless it has changed in the
    /// meantime.
    /// </summary>
    private void ShowHitFlash(Color color, float seconds)
    {
        if (mIsFadingOut)
            return;
        KeyValueConfig? config = ConfigHelper.GetParamConfig();
        float power = config?.GetFloat("behitRimPower") ?? 0;
        float intensity = config?.GetFloat("behitRimIntensity") ?? 0;
        // The share of the time in which the flash gets weaker, from 0 to 1.
        float fadeShare = Math.Clamp(config?.GetFloat("behitFadeTimeFactor") ?? 0, 0, 1);
        float fadeSeconds = fadeShare * seconds;
        List<Material> looks = ApplyLook(ShaderType.Rim, look =>
        {
            look.Set("_RimColor", color);
            look.Set("_RimPower", power);
            look.Set(RIM_INTENSITY, intensity);
        }, property: RIM_INTENSITY);
        // Materials that are added during the flash don't get it.
        mLook = null;
        FadeProperty(looks, RIM_INTENSITY, pause: seconds - fadeSeconds, fadeSeconds, EaseType.Linear, () =>
        {
            foreach (RendererMaterials renderer in mRenderers)
                renderer.RemoveLooks(looks);
        });
    }

    /// <summary>
    /// Fades out a dead entity. At the end of the fade, an event is raised, even if there was nothing to see.
    /// </summary>
    private void FadeOut(float seconds)
    {
        mFadeStartTime = Time.RealNow;
        mFadeSeconds = seconds;
        FadeOut(alpha: 1, seconds, () => SendEvent(ComEvent.FADED_EVENT, 0));
    }

    /// <summary>
    /// Continues the fade with new renderers, at the transparency that the old ones had.
    /// </summary>
    private void ContinueFadeOut()
    {
        CollectRenderers();
        float time = Math.Min((float)(Time.RealNow - mFadeStartTime), mFadeSeconds);
        float alpha = TweenUtil.EaseValue(EaseType.OutCubic, 1, 0, time, mFadeSeconds);
        // The action from the start of the fade still raises the event at the end, so this part needs none.
        FadeOut(alpha, mFadeSeconds - time, onEnd: () => { });
    }

    private void FadeOut(float alpha, float seconds, Action onEnd)
    {
        List<Material> looks = ShowTransparent(alpha);
        // Materials that are added later get their transparency from ContinueFadeOut.
        mLook = null;
        mIsFadingOut = true;
        FadeProperty(looks, TRANSPARENCY, pause: 0, seconds, EaseType.OutCubic, onEnd);
    }

    /// <summary>Waits, then reduces a property of these materials to 0, and finally calls an action.</summary>
    private void FadeProperty(List<Material> looks, string property, float pause, float seconds, EaseType ease, Action onEnd)
    {
        var fades = (ParallelTween)EffectHelper.CreateTween(TweenType.Parallel)!;
        // This makes the fade take the same time if there are no materials.
        fades.AppendInterval(seconds);
        foreach (Material look in looks)
        {
            var tween = (MaterialTween)EffectHelper.CreateTween(TweenType.Material)!;
            tween.SetParam(look, property, look.GetFloat(property), 0, seconds, ease);
            fades.Append(tween);
        }

        var steps = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
        if (pause > 0)
            steps.AppendInterval(pause);
        steps.Append(fades);
        // Skip the action if the owner has ended in the meantime.
        int ownerVersion = mOwnerVersion;
        steps.AppendCallback(_ =>
        {
            if (ownerVersion == mOwnerVersion)
                onEnd();
        });
        EffectHelper.ExecuteTween(steps);
    }
}

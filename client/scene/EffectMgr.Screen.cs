using System.Globalization;
using Engine;
using Kestrun.Effect;

namespace Kestrun.Game;

/// <content>
/// Effects on the whole screen, and slow motion. Durations are in real seconds, even during slow motion. Only one
/// effect is active at a time. When the duration of an effect is over, the active effect ends, even if it is another
/// one that has replaced the first.
/// </content>
public sealed partial class EffectMgr
{
    /// <summary>Seconds in which the blur fades in or out.</summary>
    private const float BLUR_FADE = 0.1f;

    /// <summary>
    /// True while slow motion with a limited duration is running. Only then does a change of scene restore the speed.
    /// </summary>
    private bool mIsTimeScaled;

    /// <summary>
    /// The effects that scripts can request with <see cref="MgrEvent.OnSceneEffect"/>. The comment after each effect
    /// lists its arguments.
    /// </summary>
    public enum ScreenEffectType
    {
        None = 0,
        WhiteScreen = 1, // seconds
        RadialBlur = 2, // seconds, distance, strength
        Bloom = 3, // seconds, factor
        WaterWave = 4, // seconds
    }

    /// <summary>
    /// Returns the texture into which the world is drawn, without the interface, while an effect is shown.
    /// </summary>
    public RenderTexture? GetRenderTexture() => screenEffect?.GetRenderTexture();

    /// <inheritdoc cref="ScreenEffect.SetCustomEnable"/>
    public void SetCustomScreenEffect(bool enable, bool hideMainCamera) =>
        screenEffect?.SetCustomEnable(enable, hideMainCamera);

    /// <summary>
    /// Fades the screen in from black. If <paramref name="seconds"/> is 0, the world is visible immediately.
    /// </summary>
    public void ScreenEffectFadeIn(float seconds)
    {
        if (seconds <= 0)
        {
            DisableImageEffect();
            return;
        }
        EnableBCS(brightness: 0, contrast: 1, saturation: 1);
        screenEffect?.RunFadeTween(seconds, fromValue: 0, toValue: 1);
        DisableImageEffectAfter(seconds);
    }

    /// <summary>Sets brightness, contrast and saturation. 1 leaves a value unchanged.</summary>
    public void EnableBCS(float brightness, float contrast, float saturation) =>
        screenEffect?.EnableBCS(brightness, contrast, saturation, affectUI: false);

    // Each of the following effects lasts for a number of seconds. If that number is 0 or missing, the effect lasts
    // until another effect replaces it.

    public void EnableWhiteScreen(float seconds)
    {
        EnableBCS(brightness: 5, contrast: 0.5f, saturation: 0);
        DisableImageEffectAfter(seconds);
    }

    public void EnableRadialBlur(float sampleDist, float sampleStrength) =>
        screenEffect?.EnableRadialBlur(sampleDist, sampleStrength, affectUI: false);

    /// <summary>
    /// Blurs the screen for some seconds. The blur fades in and out, unless the time is too short for both fades.
    /// </summary>
    public void EnableRadialBlur(float seconds, float sampleDist, float sampleStrength)
    {
        EnableRadialBlur(sampleDist, sampleStrength);
        if (seconds < BLUR_FADE * 2)
        {
            DisableImageEffectAfter(seconds);
            return;
        }
        var steps = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
        steps.Append(CreateBlurFade(isIn: true));
        steps.AppendInterval(seconds - BLUR_FADE * 2);
        steps.Append(CreateBlurFade(isIn: false));
        steps.AppendCallback(DisableImageEffect);
        EffectHelper.ExecuteTween(steps);
    }

    public void EnableBloom(float factor) => screenEffect?.EnableBloom(factor, affectUI: false);

    public void EnableBloom(float seconds, float factor)
    {
        EnableBloom(factor);
        DisableImageEffectAfter(seconds);
    }

    public void EnableWaterWave() => screenEffect?.EnableWaterWave(affectUI: false);

    public void EnableWaterWave(float seconds)
    {
        EnableWaterWave();
        DisableImageEffectAfter(seconds);
    }

    [Given]
    public void EnableHDR(float exposure, float whitePoint) =>
        screenEffect?.EnableHDR(exposure, whitePoint, affectUI: false);

    public void DisableImageEffect() => screenEffect?.DisableImageEffect();

    public void SetTimeScale(float scale) => Time.Scale = scale;

    /// <summary>
    /// Changes the speed of the scene for some seconds. A scale of 0 is ignored, because it would stop the scene
    /// forever.
    /// </summary>
    /// <param name="seconds">0 to keep the speed until it is changed again.</param>
    public void EnableBulletTime(float seconds, float scale)
    {
        if (scale == 0)
            return;
        SetTimeScale(scale);
        if (seconds <= 0)
            return;
        mIsTimeScaled = true;
        RunAfter(seconds, _ => EndBulletTime());
    }

    [Given] public void OnBulletTime(object?[] args) => EnableBulletTime(GetNumber(args, 0), GetNumber(args, 1));

    /// <summary>
    /// Restores the normal speed of the scene after slow motion. Called when its time is over, and also at a change of
    /// scene, which cancels the scheduled call.
    /// </summary>
    private void EndBulletTime()
    {
        if (mIsTimeScaled)
            SetTimeScale(1);
        mIsTimeScaled = false;
    }

    private void OnWhiteScreen(object?[] args) => EnableWhiteScreen(GetNumber(args, 0));
    private void OnRadialBlur(object?[] args) => EnableRadialBlur(GetNumber(args, 0), GetNumber(args, 1), GetNumber(args, 2));

    private void OnSceneEffect(object?[] args)
    {
        switch ((ScreenEffectType)GetNumber(args, 0))
        {
            case ScreenEffectType.None: DisableImageEffect(); break;
            case ScreenEffectType.WhiteScreen: EnableWhiteScreen(GetNumber(args, 1)); break;
            case ScreenEffectType.RadialBlur: EnableRadialBlur(GetNumber(args, 1), GetNumber(args, 2), GetNumber(args, 3)); break;
            case ScreenEffectType.Bloom: EnableBloom(GetNumber(args, 1), GetNumber(args, 2)); break;
            case ScreenEffectType.WaterWave: EnableWaterWave(GetNumber(args, 1)); break;
        }
    }

    /// <summary>
    /// Returns an argument as a float, or 0 if it is missing. Scripts and tables pass different types of numbers.
    /// </summary>
    private static float GetNumber(object?[] args, int index) =>
        index < args.Length ? Convert.ToSingle(args[index], CultureInfo.InvariantCulture) : 0;

    private ParallelTween CreateBlurFade(bool isIn)
    {
        var step = (ParallelTween)EffectHelper.CreateTween(TweenType.Parallel)!;
        // Do nothing if another effect has replaced the blur. A bright screen, for example, would turn black by fading
        // out.
        step.AppendCallback(_ =>
        {
            if (screenEffect?.CurType == Effect.ScreenEffectType.RadialBlur)
                screenEffect.RunFadeTween(BLUR_FADE, isIn);
        });
        step.AppendInterval(BLUR_FADE);
        return step;
    }

    private void DisableImageEffect(object?[] _) => DisableImageEffect();

    private void DisableImageEffectAfter(float seconds)
    {
        if (seconds > 0)
            RunAfter(seconds, DisableImageEffect);
    }

    private static void RunAfter(float seconds, ParamsDelegate action)
    {
        var steps = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
        steps.AppendInterval(seconds);
        steps.AppendCallback(action);
        EffectHelper.ExecuteTween(steps);
    }
}

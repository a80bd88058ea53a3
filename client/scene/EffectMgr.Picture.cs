using System.Globalization;
using Engine;
using Kestrun.Effect;

namespace Kestrun.Game;

/// <content>
/// What changes the whole picture, or time, and for how long. It lasts real seconds, whatever becomes of the scene's time.
/// Nothing takes an end back: it also ends what came after.
/// </content>
public sealed partial class EffectMgr
{
    private const float BLUR_FADE = 0.1f;

    private bool mIsTimeToReturn;

    /// <summary>What scripts ask for by <see cref="MgrEvent.OnSceneEffect"/>.</summary>
    public enum ScreenEffectType
    {
        None = 0,
        WhiteScreen = 1, // seconds
        RadialBlur = 2, // seconds, distance, strength
        Bloom = 3, // seconds, factor
        WaterWave = 4, // seconds
    }

    /// <summary>The picture of the world alone.</summary>
    public RenderTexture? GetRenderTexture() => screenEffect?.GetRenderTexture();

    /// <inheritdoc cref="ScreenEffect.SetCustomEnable"/>
    public void SetCustomScreenEffect(bool enable, bool hideMainCamera) =>
        screenEffect?.SetCustomEnable(enable, hideMainCamera);

    /// <summary>The picture comes out of the black. Without time for that it is there at once.</summary>
    public void ScreenEffectFadeIn(float seconds)
    {
        if (seconds <= 0)
        {
            DisableImageEffect();
            return;
        }
        EnableBCS(0, 1, 1);
        screenEffect?.RunFadeTween(seconds, 0, 1);
        DisableAfter(seconds);
    }

    /// <summary>Brightness, contrast and saturation; 1 leaves each as it is.</summary>
    public void EnableBCS(float brightness, float contrast, float saturation) =>
        screenEffect?.EnableBCS(brightness, contrast, saturation, false);

    // Each of these lasts until something else takes its place where it is given no time.

    public void EnableWhiteScreen(float seconds)
    {
        EnableBCS(5, 0.5f, 0);
        DisableAfter(seconds);
    }

    public void EnableRadialBlur(float sampleDist, float sampleStrength) =>
        screenEffect?.EnableRadialBlur(sampleDist, sampleStrength, false);

    /// <summary>It swells and ebbs, unless it is too short for that.</summary>
    public void EnableRadialBlur(float seconds, float sampleDist, float sampleStrength)
    {
        EnableRadialBlur(sampleDist, sampleStrength);
        if (seconds < BLUR_FADE * 2)
        {
            DisableAfter(seconds);
            return;
        }
        var steps = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
        steps.Append(FadeBlur(isIn: true));
        steps.AppendInterval(seconds - BLUR_FADE * 2);
        steps.Append(FadeBlur(isIn: false));
        steps.AppendCallback(DisableImageEffect);
        EffectHelper.ExecuteTween(steps);
    }

    public void EnableBloom(float factor) => screenEffect?.EnableBloom(factor, false);

    public void EnableBloom(float seconds, float factor)
    {
        EnableBloom(factor);
        DisableAfter(seconds);
    }

    public void EnableWaterWave() => screenEffect?.EnableWaterWave(false);

    public void EnableWaterWave(float seconds)
    {
        EnableWaterWave();
        DisableAfter(seconds);
    }

    [Given]
    public void EnableHDR(float exposure, float whitePoint) => screenEffect?.EnableHDR(exposure, whitePoint, false);

    public void DisableImageEffect() => screenEffect?.DisableImageEffect();

    public void SetTimeScale(float scale) => Time.Scale = scale;

    /// <summary>Slows the scene down, or hurries it. A scale of 0 would stop it for good, and does nothing.</summary>
    /// <param name="seconds">0 for as long as nobody changes it.</param>
    public void EnableBulletTime(float seconds, float scale)
    {
        if (scale == 0)
            return;
        SetTimeScale(scale);
        if (seconds <= 0)
            return;
        mIsTimeToReturn = true;
        After(seconds, _ => EndBulletTime());
    }

    [Given] public void OnBulletTime(object?[] args) => EnableBulletTime(Number(args, 0), Number(args, 1));

    /// <summary>A change of scene drops the step that would have brought time back.</summary>
    private void EndBulletTime()
    {
        if (mIsTimeToReturn)
            SetTimeScale(1);
        mIsTimeToReturn = false;
    }

    private void OnWhiteScreen(object?[] args) => EnableWhiteScreen(Number(args, 0));
    private void OnRadialBlur(object?[] args) => EnableRadialBlur(Number(args, 0), Number(args, 1), Number(args, 2));

    private void OnSceneEffect(object?[] args)
    {
        switch ((ScreenEffectType)Number(args, 0))
        {
            case ScreenEffectType.None: DisableImageEffect(); break;
            case ScreenEffectType.WhiteScreen: EnableWhiteScreen(Number(args, 1)); break;
            case ScreenEffectType.RadialBlur: EnableRadialBlur(Number(args, 1), Number(args, 2), Number(args, 3)); break;
            case ScreenEffectType.Bloom: EnableBloom(Number(args, 1), Number(args, 2)); break;
            case ScreenEffectType.WaterWave: EnableWaterWave(Number(args, 1)); break;
        }
    }

    /// <summary>Tables and scripts have other kinds of numbers.</summary>
    private static float Number(object?[] args, int index) =>
        index < args.Length ? Convert.ToSingle(args[index], CultureInfo.InvariantCulture) : 0;

    private ParallelTween FadeBlur(bool isIn)
    {
        var step = (ParallelTween)EffectHelper.CreateTween(TweenType.Parallel)!;
        // What has taken the blur's place by then would fade with it, a bright picture to black.
        step.AppendCallback(_ =>
        {
            if (screenEffect?.CurType == Effect.ScreenEffectType.RadialBlur)
                screenEffect.RunFadeTween(BLUR_FADE, isIn);
        });
        step.AppendInterval(BLUR_FADE);
        return step;
    }

    private void DisableImageEffect(object?[] _) => DisableImageEffect();

    private void DisableAfter(float seconds)
    {
        if (seconds > 0)
            After(seconds, DisableImageEffect);
    }

    private static void After(float seconds, ParamsDelegate action)
    {
        var steps = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
        steps.AppendInterval(seconds);
        steps.AppendCallback(action);
        EffectHelper.ExecuteTween(steps);
    }
}

/*
 * Fixes the curve type in the method itself, so that a caller passes only the two ends, the
 * elapsed time and the duration. The methods hold no formula and no state: they call the EaseValue
 * overload that divides time by duration, and Ease then bends that fraction. The fraction isn't
 * clamped, so time must stay between 0 and the duration. A duration of 0 or less counts as the end
 * of the curve.
 */
namespace Kestrun;

/// <content>One method for each easing curve.</content>
public static partial class TweenUtil
{
    public static float EaseLinear(float from, float to, float time, float duration) =>
        EaseValue(EaseType.Linear, from, to, time, duration);

    public static float EaseInQuad(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InQuad, from, to, time, duration);

    /// <summary>
    /// Ease mirrors the In curve: halfway from 0 to 100 it returns 1 - 0.5 * 0.5 = 0.75, so the
    /// result is 75.
    /// </summary>
    public static float EaseOutQuad(float from, float to, float time, float duration) =>
        EaseValue(EaseType.OutQuad, from, to, time, duration);

    /// <summary>
    /// At a quarter of the time, 0.25 is doubled, squared and halved to 0.125, so 0 to 100 gives
    /// 12.5.
    /// </summary>
    public static float EaseInOutQuad(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InOutQuad, from, to, time, duration);

    public static float EaseInCubic(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InCubic, from, to, time, duration);

    public static float EaseOutCubic(float from, float to, float time, float duration) =>
        EaseValue(EaseType.OutCubic, from, to, time, duration);

    public static float EaseInOutCubic(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InOutCubic, from, to, time, duration);

    public static float EaseInQuart(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InQuart, from, to, time, duration);

    public static float EaseOutQuart(float from, float to, float time, float duration) =>
        EaseValue(EaseType.OutQuart, from, to, time, duration);

    public static float EaseInOutQuart(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InOutQuart, from, to, time, duration);

    public static float EaseInQuint(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InQuint, from, to, time, duration);

    public static float EaseOutQuint(float from, float to, float time, float duration) =>
        EaseValue(EaseType.OutQuint, from, to, time, duration);

    public static float EaseInOutQuint(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InOutQuint, from, to, time, duration);

    public static float EaseInSine(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InSine, from, to, time, duration);

    public static float EaseOutSine(float from, float to, float time, float duration) =>
        EaseValue(EaseType.OutSine, from, to, time, duration);

    public static float EaseInOutSine(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InOutSine, from, to, time, duration);

    public static float EaseInExpo(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InExpo, from, to, time, duration);

    /// <summary>
    /// At the full duration the curve reaches only 1 - 1/1024, so 0 to 100 ends near 99.9. Code
    /// that needs the exact end must set it separately.
    /// </summary>
    public static float EaseOutExpo(float from, float to, float time, float duration) =>
        EaseValue(EaseType.OutExpo, from, to, time, duration);

    public static float EaseInOutExpo(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InOutExpo, from, to, time, duration);

    /// <summary>
    /// If time exceeds the duration, the square root gets a negative number and the result is NaN.
    /// </summary>
    public static float EaseInCirc(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InCirc, from, to, time, duration);

    public static float EaseOutCirc(float from, float to, float time, float duration) =>
        EaseValue(EaseType.OutCirc, from, to, time, duration);

    public static float EaseInOutCirc(float from, float to, float time, float duration) =>
        EaseValue(EaseType.InOutCirc, from, to, time, duration);
}

using System.Numerics;

namespace Kestrun;

/// <summary>Calculates values between a start and an end along an easing curve.</summary>
[Given]
public static partial class TweenUtil
{
    /// <summary>
    /// Returns the value at a certain time. If the type of curve is unknown, the result is the start value.
    /// </summary>
    public static float EaseValue(EaseType type, float from, float to, float time, float duration) =>
        EaseValue(type, from, to, duration > 0 ? time / duration : 1);

    public static float EaseValue(EaseType type, float from, float to, float timeFactor) =>
        from + (to - from) * Ease(type, timeFactor);

    public static Vector2 EaseValue(EaseType type, Vector2 from, Vector2 to, float timeFactor) =>
        from + (to - from) * Ease(type, timeFactor);

    public static Vector3 EaseValue(EaseType type, Vector3 from, Vector3 to, float timeFactor) =>
        from + (to - from) * Ease(type, timeFactor);

    /// <summary>
    /// Returns the value of a curve that goes from 0 to 1. Each shape of curve has three types: "In" speeds up, "Out"
    /// slows down, and "InOut" speeds up in the first half of the time and slows down in the second.
    /// </summary>
    private static float Ease(EaseType type, float t)
    {
        if (type == EaseType.Linear)
            return t;
        if (type is < EaseType.Linear or > EaseType.InOutCirc)
            return 0;
        (int shape, int variant) = Math.DivRem((int)type - (int)EaseType.InQuad, 3);
        return variant switch
        {
            0 => SpeedUp(shape, t),
            1 => 1 - SpeedUp(shape, 1 - t),
            _ => t < 0.5f ? SpeedUp(shape, 2 * t) / 2 : 1 - SpeedUp(shape, 2 - 2 * t) / 2,
        };
    }

    private static float SpeedUp(int shape, float t) => shape switch
    {
        0 => t * t,
        1 => t * t * t,
        2 => t * t * t * t,
        3 => t * t * t * t * t,
        4 => 1 - MathF.Cos(t * MathF.PI / 2),
        // This curve begins at 0.001 instead of 0.
        5 => MathF.Pow(2, 10 * (t - 1)),
        _ => 1 - MathF.Sqrt(1 - t * t),
    };
}

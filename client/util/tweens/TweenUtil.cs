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

        // The enum lists the three types of each shape one after the other: In, Out, InOut.
        int variant = (type - EaseType.InQuad) % 3;
        EaseType inType = type - variant;
        return variant switch
        {
            0 => EaseIn(inType, t),
            1 => 1 - EaseIn(inType, 1 - t),
            _ => t < 0.5f ? EaseIn(inType, 2 * t) / 2 : 1 - EaseIn(inType, 2 - 2 * t) / 2,
        };
    }

    private static float EaseIn(EaseType inType, float t) => inType switch
    {
        EaseType.InQuad => t * t,
        EaseType.InCubic => t * t * t,
        EaseType.InQuart => t * t * t * t,
        EaseType.InQuint => t * t * t * t * t,
        EaseType.InSine => 1 - MathF.Cos(t * MathF.PI / 2),
        // This curve begins at 0.001 instead of 0.
        EaseType.InExpo => MathF.Pow(2, 10 * (t - 1)),
        EaseType.InCirc => 1 - MathF.Sqrt(1 - t * t),
        _ => throw new ArgumentOutOfRangeException(nameof(inType)),
    };
}

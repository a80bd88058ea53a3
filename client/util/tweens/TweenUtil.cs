using System.Numerics;

namespace Kestrun;

/// <summary>Values on their way along an easing curve.</summary>
[Given]
public static partial class TweenUtil
{
    /// <summary>The value at a time; an unknown curve stays at the start.</summary>
    public static float EaseValue(EaseType type, float from, float to, float time, float duration) =>
        EaseValue(type, from, to, duration > 0 ? time / duration : 1);

    public static float EaseValue(EaseType type, float from, float to, float timeFactor) =>
        from + (to - from) * Ease(type, timeFactor);

    public static Vector2 EaseValue(EaseType type, Vector2 from, Vector2 to, float timeFactor) =>
        from + (to - from) * Ease(type, timeFactor);

    public static Vector3 EaseValue(EaseType type, Vector3 from, Vector3 to, float timeFactor) =>
        from + (to - from) * Ease(type, timeFactor);

    /// <summary>
    /// The curve from 0 to 1. The types come in threes of one shape: speeding up, slowing down (the same backwards),
    /// and both in halves.
    /// </summary>
    private static float Ease(EaseType type, float t)
    {
        if (type == EaseType.Linear)
            return t;
        if (type is < EaseType.Linear or > EaseType.InOutCirc)
            return 0;
        (int shape, int way) = Math.DivRem((int)type - (int)EaseType.InQuad, 3);
        return way switch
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
        // Starts a thousandth above 0.
        5 => MathF.Pow(2, 10 * (t - 1)),
        _ => 1 - MathF.Sqrt(1 - t * t),
    };
}

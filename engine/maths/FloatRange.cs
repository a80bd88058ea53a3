namespace Engine;

/// <summary>
/// Two limits between which a random value is chosen. A file contains both limits, or a single number if they are
/// equal.
/// </summary>
public record struct FloatRange(float Min, float Max)
{
    public static implicit operator FloatRange(float value) => new(value, value);

    public readonly float Interpolate(float t) => Min + (Max - Min) * t;
}

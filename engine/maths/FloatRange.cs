namespace Engine;

/// <summary>A value that may lie anywhere between two, written as one number or as a pair.</summary>
public record struct FloatRange(float Min, float Max)
{
    public static implicit operator FloatRange(float value) => new(value, value);

    public readonly float At(float t) => Min + (Max - Min) * t;
}

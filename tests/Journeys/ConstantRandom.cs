namespace Kestrun.Journeys;

/// <summary>Returns the middle of the range each time, so that nothing in a test depends on chance.</summary>
internal sealed class ConstantRandom : Random
{
    public override int Next() => int.MaxValue / 2;
    public override int Next(int maxValue) => maxValue / 2;
    public override int Next(int minValue, int maxValue) => (int)(((long)minValue + maxValue) / 2);
    public override double NextDouble() => 0.5;
    public override float NextSingle() => 0.5f;
}

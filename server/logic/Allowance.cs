namespace Kestrun.Server;

/// <summary>What a player may do grows with time, and can be saved up to a limit.</summary>
internal sealed class Allowance(float most)
{
    private float mSpent;
    private double mLast;

    /// <param name="rate">By how much it grows in a second.</param>
    public float At(double now, float rate)
    {
        mSpent = Math.Max(0, mSpent - (float)(now - mLast) * rate);
        mLast = now;
        return most - mSpent;
    }

    public void Take(float amount) => mSpent += amount;
}

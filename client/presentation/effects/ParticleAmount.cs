using Engine;

namespace Kestrun.Com;

/// <summary>How many particles a system has, always counted from what its template says.</summary>
internal sealed class ParticleAmount(ParticleSystem system)
{
    private readonly int mMost = system.MaxParticles;
    private readonly float mOverTime = system.RateOverTime;
    private readonly float mOverDistance = system.RateOverDistance;
    private readonly ParticleBurst[] mBursts = system.Bursts;
    private int mPercent = 100;

    public void Set(int percent)
    {
        if (percent == mPercent || system == null)
            return;
        mPercent = percent;
        system.MaxParticles = (int)PartOf(mMost);
        system.RateOverTime = mOverTime * percent / 100;
        system.RateOverDistance = mOverDistance * percent / 100;
        system.Bursts = [.. mBursts.Select(burst => burst with { Count = PartOf(burst.Count) })];
    }

    /// <summary>Something is left of everything.</summary>
    private float PartOf(float count) => MathF.Ceiling(count * mPercent / 100);
    private FloatRange PartOf(FloatRange count) => new(PartOf(count.Min), PartOf(count.Max));
}

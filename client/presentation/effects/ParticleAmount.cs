using Engine;

namespace Kestrun.Com;

/// <summary>Changes the number of particles in a particle system, in percent of the number in its template.</summary>
internal sealed class ParticleAmount(ParticleSystem system)
{
    private readonly int mMaxParticles = system.MaxParticles;
    private readonly float mRateOverTime = system.RateOverTime;
    private readonly float mRateOverDistance = system.RateOverDistance;
    private readonly ParticleBurst[] mBursts = system.Bursts;
    private int mPercent = 100;

    public void SetPercent(int percent)
    {
        if (percent == mPercent || system == null)
            return;
        mPercent = percent;
        system.MaxParticles = (int)ReduceAndRoundUp(mMaxParticles);
        system.RateOverTime = mRateOverTime * percent / 100;
        system.RateOverDistance = mRateOverDistance * percent / 100;
        system.Bursts = [.. mBursts.Select(burst => burst with { Count = ReduceAndRoundUp(burst.Count) })];
    }

    /// <summary>Returns the reduced number, rounded up so that at least one particle remains.</summary>
    private float ReduceAndRoundUp(float count) => MathF.Ceiling(count * mPercent / 100);
    private FloatRange ReduceAndRoundUp(FloatRange count) => new(ReduceAndRoundUp(count.Min), ReduceAndRoundUp(count.Max));
}

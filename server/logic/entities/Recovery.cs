namespace Kestrun.Server;

/// <summary>Lets a hero recover its health outside of fights, a little every second.</summary>
internal sealed class Recovery(Hero hero)
{
    /// <summary>Seconds from one recovery to the next.</summary>
    private const int PERIOD = 1;

    /// <summary>Seconds from the last fight until the recovery begins.</summary>
    private static readonly float mDelay = Tables.Parameters.GetFloat("heroCalm");
    /// <summary>The part of its full health that a hero recovers each time.</summary>
    private static readonly float mRestoredPart = Tables.Parameters.GetFloat("heroRecovers");

    private double mNextTime;

    /// <summary>Delays the recovery, because the hero has attacked somebody or was hit.</summary>
    public void Interrupt() => mNextTime = hero.World.Schedule.Now + mDelay;

    public void Step()
    {
        if (hero.HasFullHealth || hero.World.Schedule.Now < mNextTime || !hero.CanBeHit)
            return;
        mNextTime = hero.World.Schedule.Now + PERIOD;
        hero.RestoreHealth(mRestoredPart * hero.Gear.RecoveryFactor);
    }
}

namespace Kestrun.Server;

/// <summary>A hero gets his life back while he is in peace, a little each second.</summary>
internal sealed class Recovery(Hero hero)
{
    private const int PERIOD = 1;

    /// <summary>Seconds after his last fight until it begins, and which part of his life he gets each time.</summary>
    private static readonly float mWait = Tables.Parameters.GetFloat("heroCalm");
    private static readonly float mPart = Tables.Parameters.GetFloat("heroRecovers");

    private double mNext;

    /// <summary>He strikes somebody, or is struck.</summary>
    public void Interrupt() => mNext = hero.World.Schedule.Now + mWait;

    public void Step()
    {
        if (hero.IsWell || hero.World.Schedule.Now < mNext || !hero.IsTarget)
            return;
        mNext = hero.World.Schedule.Now + PERIOD;
        hero.Refresh(mPart * hero.Gear.Haste);
    }
}

using System.Numerics;

namespace Kestrun.Server;

/// <summary>
/// A moment after somebody has come to rest, others hear once more where he stands and looks. Whatever went astray on the way
/// there is healed by that.
/// </summary>
internal sealed class Standing(Fighter fighter)
{
    /// <summary>Seconds.</summary>
    private const double MOMENT = 0.5;

    private Vector3 mPlace;
    private Vector3 mForward;
    /// <summary>When he will have rested for a moment; null once that is told.</summary>
    private double? mDue;
    private double mLanding;

    /// <summary>He flies, and others know where to. It takes him so many seconds.</summary>
    public void Fly(float seconds) => mLanding = fighter.World.Schedule.Now + seconds;

    public void Step()
    {
        double now = fighter.World.Schedule.Now;
        if (fighter.Position != mPlace || fighter.Forward != mForward)
        {
            (mPlace, mForward) = (fighter.Position, fighter.Forward);
            mDue = Math.Max(now, mLanding) + MOMENT;
        }
        // Who has just set out hasn't gone a step yet, and would be held back by it on the others' screens.
        else if (now >= mDue && fighter is { Speed: > 0, Aim: null })
        {
            mDue = null;
            fighter.TellRest(fighter.Speed);
        }
    }
}

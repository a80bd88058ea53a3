using System.Numerics;

namespace Kestrun.Server;

/// <summary>
/// Sends the position and direction of an entity once more, shortly after it has stopped. This corrects any errors
/// that clients have made while it was moving.
/// </summary>
internal sealed class PositionSync(Fighter fighter)
{
    /// <summary>Seconds from the moment when the entity stops until its position is sent.</summary>
    private const double DELAY = 0.5;

    private Vector3 mPosition;
    private Vector3 mForward;
    /// <summary>The time at which the position has to be sent; null if it was sent already.</summary>
    private double? mSendTime;
    private double mLandingTime;

    /// <summary>Delays the event until the end of a flight. Clients already know where the flight ends.</summary>
    /// <param name="seconds">The length of the flight.</param>
    public void WaitForFlight(float seconds) => mLandingTime = fighter.World.Schedule.Now + seconds;

    public void Step()
    {
        double now = fighter.World.Schedule.Now;
        if (fighter.Position != mPosition || fighter.Forward != mForward)
        {
            mPosition = fighter.Position;
            mForward = fighter.Forward;
            mSendTime = Math.Max(now, mLandingTime) + DELAY;
        }
        // Wait while the entity has a path but hasn't moved yet, because the event would stop it on the clients. Also wait
        // while its speed is 0. That of an entity that only the clients move is always 0, so nothing is ever sent for it.
        else if (now >= mSendTime && fighter is { Speed: > 0, PathEnd: null })
        {
            mSendTime = null;
            fighter.SendPosition(fighter.Speed);
        }
    }
}

using System.Numerics;
using Kestrun.Config;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// How a hero rides: on its own horse, perhaps with a passenger behind it, or as the passenger of another hero.
/// Clients draw the passenger as a part of the driver's horse, and hide the passenger's own model.
/// </summary>
internal sealed class Riding(Hero hero)
{
    /// <summary>The distance in metres from which a hero can sit down behind a driver.</summary>
    private const float SIT_DOWN_DISTANCE = 4;
    /// <summary>The distance in metres from the horse at which a passenger stands after getting off.</summary>
    private const float GET_OFF_DISTANCE = 1.2f;
    /// <summary>A hero that is less than this many metres away from the exit of a gate is inside the gate.</summary>
    private const float GATE_DEPTH = 6;
    private const int DRIVER_SEAT = 1;
    private const int PASSENGER_SEAT = 2;

    private static readonly float mSpeedFactor = 1 + Tables.Parameters.GetFloat("mountAddSpped");

    private bool mIsMounted;
    private Hero? mPassenger;

    /// <summary>The hero's horse, as a row of "magical_list"; 0 if it has none.</summary>
    private int Horse => Array.Find(hero.Role.Worn, item => Items.GetSlot(item) == MagicType.RIDE);

    /// <summary>
    /// The factor by which the hero's horse makes the hero faster; 1 if the hero isn't riding its own horse.
    /// </summary>
    public float SpeedFactor => mIsMounted ? mSpeedFactor : 1;

    /// <summary>The hero that this hero sits behind as a passenger; null if this hero isn't a passenger.</summary>
    public Hero? Driver { get; private set; }

    public bool IsPassenger => Driver is not null;

    public bool TryMount()
    {
        if (!hero.CanRide || IsPassenger || Horse == 0)
            return false;
        if (!mIsMounted)
        {
            // End a rest on the ground first, because clients don't show how a sitting hero mounts.
            hero.IdleAction.Stop();
            mIsMounted = true;
            SendState();
        }
        return true;
    }

    public bool TrySitBehind(Hero driver)
    {
        if (!hero.CanRide || IsPassenger || driver == hero)
            return false;
        Riding driverState = driver.Riding;
        bool hasFreeSeat = driverState.mIsMounted && driverState.mPassenger is null;
        bool isNear = driver.Place == hero.Place && hero.GetHorizontalDistance(driver.Position) <= SIT_DOWN_DISTANCE;
        if (!hasFreeSeat || !isNear)
            return false;

        GetOff();
        hero.IdleAction.Stop();
        Driver = driver;
        driverState.mPassenger = hero;
        RecentFriends.MakeFriends(hero, driver);
        Step();
        SendState();
        driverState.SendState();
        return true;
    }

    /// <summary>Lets the hero get off the horse. Its passenger gets off too.</summary>
    public void GetOff()
    {
        mPassenger?.Riding.GetOff();
        if (Driver is { } driver)
        {
            Driver = null;
            driver.Riding.mPassenger = null;
            driver.Riding.SendState();
            SendState();
            StandBesideHorse(driver);
        }
        else if (mIsMounted)
        {
            mIsMounted = false;
            SendState();
        }
    }

    /// <summary>
    /// Lets the hero get off its horse before it leaves the place. The passenger stays in the place. A passenger that
    /// is inside a gate is moved out of it.
    /// </summary>
    /// <returns>The passenger; null if there was none.</returns>
    public Hero? GetOffAndLeavePassenger()
    {
        Hero? passenger = mPassenger;
        GetOff();
        if (passenger?.Place is { } place)
        {
            // If the hero leaves through a gate, the passenger now stands inside the gate. Gates only let heroes through
            // that come from outside, so put the passenger in front of the gate.
            // A place without gates counts as one whose gate is very far away.
            var farAway = new Vector3(float.MaxValue);
            Vector3 gateExit = place.World.GetGateExits(place.Id).DefaultIfEmpty(farAway).MinBy(hero.GetHorizontalDistance);
            if (hero.GetHorizontalDistance(gateExit) < GATE_DEPTH)
                passenger.Riding.MoveTo(place, gateExit);
        }
        return passenger;
    }

    /// <summary>Moves the hero along with the horse if the hero is a passenger.</summary>
    public void Step()
    {
        if (Driver is not { } driver)
            return;
        hero.Position = driver.Position;
        hero.Forward = driver.Forward;
    }

    /// <summary>Adds the attributes that show clients who is sitting on which horse.</summary>
    public void AddAttributes(SpObject attributes)
    {
        // The driver and the seats only matter if two heroes share a horse.
        long driverId = 0;
        int seat = 0;
        if (Driver is not null)
        {
            driverId = Driver.Id;
            seat = PASSENGER_SEAT;
        }
        else if (mPassenger is not null)
        {
            driverId = hero.Id;
            seat = DRIVER_SEAT;
        }

        // Some of these given names are misleading: "passengerId" contains the hero's seat, and "driverMagicalId" its horse.
        attributes.Insert("rideId", mIsMounted ? 1 : 0);
        attributes.Insert("driverId", driverId);
        attributes.Insert("passengerId", seat);
        attributes.Insert("passengerProfs", mPassenger is { } passenger ? $"[\"{hero.Role.Prof}\",\"{passenger.Role.Prof}\"]" : "");
        attributes.Insert("driverMagicalId", Horse);
    }

    private void SendState() => hero.SendAttributes(AddAttributes);

    /// <summary>
    /// Puts a passenger who has got off next to the horse: on the left or, if that position is taken, on the right. In
    /// front of the horse, the passenger would be hidden from the camera behind it.
    /// </summary>
    private void StandBesideHorse(Hero driver)
    {
        if (hero.Place is not { } place)
            return;
        var left = new Vector3(-driver.Forward.Z, 0, driver.Forward.X);
        Vector3 spot = place.Ground.SlideTo(driver.Position, driver.Position + left * GET_OFF_DISTANCE);
        if (!Spacing.IsFree(hero, place, spot))
            spot = place.Ground.SlideTo(driver.Position, driver.Position - left * GET_OFF_DISTANCE);
        MoveTo(place, spot);
    }

    /// <summary>Moves the hero to a position, or next to it if the position is taken.</summary>
    private void MoveTo(Place place, Vector3 spot)
    {
        hero.Position = Spacing.FindFreePosition(hero, place, spot);
        place.SendToViewers(hero, AOIType.TransmitPosition, record => record.InsertVector("pos", hero.Position));
    }
}

using System.Numerics;
using Kestrun.Config;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// A hero's seat on horseback: on his own horse, perhaps with a guest behind him, or behind another rider. Clients draw the
/// guest on the rider's horse, and hide him where he is himself.
/// </summary>
internal sealed class Saddle(Hero hero)
{
    /// <summary>Metres from which one gets up, and to which one gets down.</summary>
    private const float NEAR = 4;
    private const float BESIDE = 1.2f;
    /// <summary>Metres from within a gate to where people come out of it.</summary>
    private const float GATE = 6;
    private const int FIRST = 1;
    private const int BEHIND = 2;

    private static readonly float mHaste = 1 + Tables.Parameters.GetFloat("mountAddSpped");

    private bool mIsMounted;
    private Hero? mGuest;

    /// <summary>The one that he has, as a row of "magical_list"; 0 for none.</summary>
    private int Horse => Array.Find(hero.Role.Worn, item => Goods.SlotOf(item) == MagicType.RIDE);

    /// <summary>By how much he is faster than on foot.</summary>
    public float Haste => mIsMounted ? mHaste : 1;

    /// <summary>Behind whom he sits, who leads the horse; null on his own feet or horse.</summary>
    public Hero? Rider { get; private set; }

    public bool IsGuest => Rider is not null;

    public bool TryMount()
    {
        if (!hero.CanSit || IsGuest || Horse == 0)
            return false;
        if (!mIsMounted)
        {
            // Nobody sees who sits on the ground mount.
            hero.Pastime.End();
            mIsMounted = true;
            Tell();
        }
        return true;
    }

    public bool TrySitBehind(Hero rider)
    {
        Saddle saddle = rider.Saddle;
        if (!hero.CanSit || IsGuest || rider == hero || rider.Place != hero.Place || !saddle.mIsMounted || saddle.mGuest is not null ||
            hero.DistanceTo(rider.Position) > NEAR)
            return false;
        GetOff();
        hero.Pastime.End();
        Rider = rider;
        saddle.mGuest = hero;
        Company.Meet(hero, rider);
        Step();
        Tell();
        saddle.Tell();
        return true;
    }

    /// <summary>He stands on his own feet. Whoever sat behind him does so too.</summary>
    public void GetOff()
    {
        mGuest?.Saddle.GetOff();
        if (Rider is { } rider)
        {
            Rider = null;
            rider.Saddle.mGuest = null;
            rider.Saddle.Tell();
            Tell();
            GetDown(rider);
        }
        else if (mIsMounted)
        {
            mIsMounted = false;
            Tell();
        }
    }

    /// <summary>He goes elsewhere, and his horse with him. Who sat behind him stays: before the gate, if they were in one.</summary>
    /// <returns>That one; null for nobody.</returns>
    public Hero? Part()
    {
        Hero? guest = mGuest;
        GetOff();
        if (guest?.Place is { } place)
        {
            Vector3 gate = place.World.ExitsIn(place.Id).DefaultIfEmpty(new(float.MaxValue)).MinBy(hero.DistanceTo);
            if (hero.DistanceTo(gate) < GATE)
                guest.Saddle.StandAt(place, gate);
        }
        return guest;
    }

    /// <summary>A guest is where the horse is.</summary>
    public void Step()
    {
        if (Rider is not { } rider)
            return;
        hero.Position = rider.Position;
        hero.Forward = rider.Forward;
    }

    /// <summary>Fills in the attributes from which clients know who sits where.</summary>
    public void Describe(SpObject attributes)
    {
        attributes.Insert("rideId", mIsMounted ? 1 : 0);
        attributes.Insert("driverId", Rider?.Id ?? (mGuest is null ? 0 : hero.Id));
        attributes.Insert("passengerId", IsGuest ? BEHIND : mGuest is null ? 0 : FIRST);
        attributes.Insert("passengerProfs", mGuest is { } guest ? $"[\"{hero.Role.Prof}\",\"{guest.Role.Prof}\"]" : "");
        attributes.Insert("driverMagicalId", Horse);
    }

    private void Tell() => hero.TellAttributes(Describe);

    /// <summary>To the left, or else to the right: before the horse he couldn't be seen from behind it.</summary>
    private void GetDown(Hero rider)
    {
        if (hero.Place is not { } place)
            return;
        var left = new Vector3(-rider.Forward.Z, 0, rider.Forward.X);
        Vector3 spot = place.Ground.Walk(rider.Position, rider.Position + left * BESIDE);
        if (!Room.IsFree(hero, place, spot))
            spot = place.Ground.Walk(rider.Position, rider.Position - left * BESIDE);
        StandAt(place, spot);
    }

    /// <summary>Or beside who stands there.</summary>
    private void StandAt(Place place, Vector3 spot)
    {
        hero.Position = Room.Near(hero, place, spot);
        place.Tell(hero, AOIType.TransmitPosition, record => record.InsertVector("pos", hero.Position));
    }
}

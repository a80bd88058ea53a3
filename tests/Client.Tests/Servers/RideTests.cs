using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests how heroes get a horse, how they ride alone and with a passenger, and what ends a ride.</summary>
public sealed class RideTests : ServerWorldTest
{
    /// <summary>What can happen to the driver of a horse with a passenger.</summary>
    public enum RideEnd
    {
        Attack,
        Roll,
        Defeat,
        ChangeOfPlace,
        Logout,
    }

    /// <summary>Why a hero can't sit down behind another one.</summary>
    public enum Obstacle
    {
        TooFarAway,
        DriverOnFoot,
        DriverInOtherPlace,
    }

    [Fact]
    public void A_hero_that_borrows_a_horse_from_a_horsekeeper_nearby_keeps_it()
    {
        const float WALKING_SPEED = 4.5f, HORSE_FACTOR = 1.55f;
        Npc horsekeeper = FindEntity<Npc>();
        FakePlayer player = AddPlayer("Wren", position: horsekeeper.Position + new Vector3(0, 0, 9));
        Hero hero = player.Hero!;
        // The hero has no horse yet, is too far away from the horsekeeper, and can't borrow a horse from a monster.
        Assert.Equal(Refusal.NOT_NOW, GetReplyCode(player, "ride", ("isRiding", true)));
        Assert.Equal(Refusal.NOT_NOW, GetReplyCode(player, "lendHorse", ("eid", horsekeeper.Id)));
        Assert.Equal(Refusal.NOT_NOW, GetReplyCode(player, "lendHorse", ("eid", FindEntity<Monster>().Id)));

        hero.Position = horsekeeper.Position + new Vector3(0, 0, 2);
        Request(player, "lendHorse", ("eid", horsekeeper.Id));
        Request(player, "ride", ("isRiding", true));

        Assert.Contains(PONY, hero.Role.Worn);
        Assert.Equal(WALKING_SPEED * HORSE_FACTOR, hero.Speed, 0.01f);
    }

    [Fact]
    public void A_single_passenger_can_sit_behind_a_driver_and_moves_along_until_it_gets_off()
    {
        FakePlayer driver = AddRider("Wren"), passenger = AddPlayer("Anna"), other = AddPlayer("Dov");
        // A hero can't sit behind itself, or behind a hero without a horse.
        Assert.Equal(Refusal.NOT_NOW, SitBehind(passenger, passenger));
        Assert.Equal(Refusal.NOT_NOW, SitBehind(driver, passenger));

        // A horse carries only one passenger.
        Assert.Equal(0, SitBehind(passenger, driver));
        Assert.Equal(Refusal.NOT_NOW, SitBehind(other, driver));

        // Clients show both heroes on one horse. The passenger has the second seat.
        SpObject driverAttributes = GetLastAttributes(other, driver);
        Assert.Equal(driver.Hero!.Id, driverAttributes["driverId"]!.AsLong());
        Assert.Equal($"[\"{DANCER}\",\"{DANCER}\"]", driverAttributes["passengerProfs"]!.AsString());
        Assert.Equal(2, GetLastAttributes(other, passenger)["passengerId"]!.AsInt());

        driver.Hero.Position += new Vector3(0, 0, -5);
        Wait(0.1);
        Assert.Equal(driver.Hero.Position, passenger.Hero!.Position);

        Request(passenger, "ride", ("isRiding", false));
        Assert.InRange(passenger.Hero.GetHorizontalDistance(driver.Hero.Position), 0.5f, 2);
        // The driver is still riding, but alone.
        Assert.Equal(0, GetLastAttributes(other, driver)["driverId"]!.AsLong());
        Assert.Equal(1, GetLastAttributes(other, driver)["rideId"]!.AsInt());
    }

    /// <summary>In front of the horse, the passenger would be hidden from the camera behind it.</summary>
    [Fact]
    public void A_passenger_gets_off_on_the_left_or_on_the_right_if_somebody_stands_on_the_left()
    {
        const int LEFT = 1, RIGHT = -1;
        FakePlayer driver = AddRider("Wren"), passenger = AddPlayer("Anna"), bystander = AddPlayer("Dov");
        Hero driverHero = driver.Hero!, passengerHero = passenger.Hero!;
        bystander.Hero!.Position += new Vector3(0, 0, 8);
        var left = new Vector3(-driverHero.Forward.Z, 0, driverHero.Forward.X);

        GetOnAndOff();
        AssertIsBesideHorse(LEFT);

        bystander.Hero.Position = driverHero.Position + left * 1.2f;
        GetOnAndOff();
        AssertIsBesideHorse(RIGHT);

        void GetOnAndOff()
        {
            SitBehind(passenger, driver);
            Request(passenger, "ride", ("isRiding", false));
        }

        void AssertIsBesideHorse(int side) =>
            Assert.InRange(Vector3.Dot(passengerHero.Position - driverHero.Position, side * left), 1, 1.5f);
    }

    [Theory]
    [InlineData(Obstacle.TooFarAway)]
    [InlineData(Obstacle.DriverOnFoot)]
    [InlineData(Obstacle.DriverInOtherPlace)]
    public void A_hero_can_sit_down_only_behind_a_rider_nearby(Obstacle obstacle)
    {
        FakePlayer driver = AddRider("Wren"), passenger = AddPlayer("Anna");
        if (obstacle == Obstacle.TooFarAway)
            passenger.Hero!.Position += new Vector3(0, 0, -8);
        else if (obstacle == Obstacle.DriverOnFoot)
            Request(driver, "ride", ("isRiding", false));
        else
            LeaveForPlace(driver, HOLLOW);

        Assert.Equal(Refusal.NOT_NOW, SitBehind(passenger, driver));
    }

    [Theory]
    [InlineData(RideEnd.Attack)]
    [InlineData(RideEnd.Roll)]
    [InlineData(RideEnd.Defeat)]
    [InlineData(RideEnd.ChangeOfPlace)]
    [InlineData(RideEnd.Logout)]
    public void The_driver_and_the_passenger_get_off_when_the_driver_does_something_else(RideEnd end)
    {
        FakePlayer driver = AddRider("Wren"), passenger = AddPlayer("Anna");
        SitBehind(passenger, driver);
        Hero driverHero = driver.Hero!;

        switch (end)
        {
            case RideEnd.Attack:
                Assert.Equal(SUCCESS, UseSkill(driver, LUNGE, step: 1));
                break;
            case RideEnd.Roll:
                Request(driver, "sprint", ("pos", ProtoHelper.Vector3ToSpObj(driverHero.Position)),
                    ("forward", ProtoHelper.Vector3ToSpObj(Vector3.UnitZ)));
                break;
            case RideEnd.Defeat:
                driverHero.TakeDamage(FindEntity<Monster>(), driverHero.MaxHealth);
                break;
            case RideEnd.ChangeOfPlace:
                LeaveForPlace(driver, HOLLOW);
                break;
            default:
                World.Leave(driver);
                break;
        }

        Assert.Equal(1, driverHero.Riding.SpeedFactor);
        Assert.Equal(1, passenger.Hero!.Riding.SpeedFactor);
        Assert.False(passenger.Hero.Riding.IsPassenger);
        Assert.Equal(0, GetLastAttributes(passenger, passenger)["driverId"]!.AsLong());
    }

    /// <summary>Adds a player whose hero is riding its own horse.</summary>
    private FakePlayer AddRider(string name)
    {
        FakePlayer player = AddPlayer(name);
        player.Hero!.Wear(PONY);
        Request(player, "ride", ("isRiding", true));
        return player;
    }

    private int SitBehind(FakePlayer passenger, FakePlayer driver) =>
        GetReplyCode(passenger, "sitBehind", ("eid", driver.Hero!.Id));

    /// <summary>Returns the last attributes of another player's hero that a player has received.</summary>
    private static SpObject GetLastAttributes(FakePlayer receiver, FakePlayer other) =>
        receiver.GetEvents("EntityInfoChanged", other.Hero!).Last()["extraAttr"]!;
}

using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Horses: who has one, who sits on it, and what ends a ride.</summary>
public sealed class RideTests : ValleyTest
{
    private const int PONY = 4;
    private const int NOT_NOW = 306;

    [Fact]
    public void Odo_lends_his_horse_to_who_stands_before_him_for_good()
    {
        Npc odo = Find<Npc>();
        Listener wren = Enter("Wren", place: odo.Position + new Vector3(0, 0, 9));
        Assert.Equal(NOT_NOW, Code(wren, "ride", ("isRiding", true)));
        Assert.Equal(NOT_NOW, Code(wren, "lendHorse", ("eid", odo.Id)));
        Assert.Equal(NOT_NOW, Code(wren, "lendHorse", ("eid", Find<Monster>().Id)));
        wren.Hero!.Position = odo.Position + new Vector3(0, 0, 2);
        Ask(wren, "lendHorse", ("eid", odo.Id));
        Ask(wren, "ride", ("isRiding", true));
        Assert.Contains(PONY, wren.Hero.Role.Worn);
        Assert.Equal(4.5f * 1.55f, wren.Hero.Speed, 0.01f);
    }

    [Fact]
    public void One_guest_sits_behind_a_rider_and_goes_where_he_goes()
    {
        (Listener wren, Listener anna) = (Rider("Wren"), Enter("Anna"));
        Listener dov = Enter("Dov");
        Assert.Equal(NOT_NOW, SitBehind(anna, anna));
        Assert.Equal(NOT_NOW, SitBehind(wren, anna));
        Assert.Equal(0, SitBehind(anna, wren));
        Assert.Equal(NOT_NOW, SitBehind(dov, wren));
        SpObject seen = Last(dov, wren);
        Assert.Equal(wren.Hero!.Id, seen["driverId"]!.AsLong());
        Assert.Equal("[\"1\",\"1\"]", seen["passengerProfs"]!.AsString());
        Assert.Equal(2, Last(dov, anna)["passengerId"]!.AsInt());

        wren.Hero.Position += new Vector3(0, 0, -5);
        Pass(0.1);
        Assert.Equal(wren.Hero.Position, anna.Hero!.Position);
        Ask(anna, "ride", ("isRiding", false));
        Assert.InRange(anna.Hero.DistanceTo(wren.Hero.Position), 0.5f, 2);
        Assert.Equal(0, Last(dov, wren)["driverId"]!.AsLong());
        Assert.Equal(1, Last(dov, wren)["rideId"]!.AsInt());
    }

    /// <summary>Before the horse it would hide him from his own player.</summary>
    [Fact]
    public void Who_gets_off_stands_on_the_side_that_has_room()
    {
        (Listener wren, Listener anna, Listener dov) = (Rider("Wren"), Enter("Anna"), Enter("Dov"));
        (Hero rider, Hero guest) = (wren.Hero!, anna.Hero!);
        dov.Hero!.Position += new Vector3(0, 0, 8);
        var left = new Vector3(-rider.Forward.Z, 0, rider.Forward.X);
        foreach (int side in (int[])[1, -1])
        {
            SitBehind(anna, wren);
            Ask(anna, "ride", ("isRiding", false));
            Assert.InRange(Vector3.Dot(guest.Position - rider.Position, side * left), 1, 1.5f);
            // Somebody is in the way the next time.
            dov.Hero.Position = rider.Position + left * 1.2f;
        }
    }

    [Theory]
    [InlineData("too far away")]
    [InlineData("on foot")]
    [InlineData("elsewhere")]
    public void Nobody_gets_up_behind_who_is(string why)
    {
        (Listener wren, Listener anna) = (Rider("Wren"), Enter("Anna"));
        if (why == "too far away")
            anna.Hero!.Position += new Vector3(0, 0, -8);
        else if (why == "on foot")
            Ask(wren, "ride", ("isRiding", false));
        else
            SetOut(wren, HOLLOW);
        Assert.Equal(NOT_NOW, SitBehind(anna, wren));
    }

    [Theory]
    [InlineData("a blow")]
    [InlineData("a roll")]
    [InlineData("a defeat")]
    [InlineData("the way into another place")]
    [InlineData("the end of the session")]
    public void A_ride_for_two_ends_with(string what)
    {
        (Listener wren, Listener anna) = (Rider("Wren"), Enter("Anna"));
        SitBehind(anna, wren);
        Hero rider = wren.Hero!;
        switch (what)
        {
            case "a blow":
                Assert.Equal(0, Use(wren, 101, 1));
                break;
            case "a roll":
                Ask(wren, "sprint", ("pos", ProtoHelper.Vector3ToSpObj(rider.Position)),
                    ("forward", ProtoHelper.Vector3ToSpObj(Vector3.UnitZ)));
                break;
            case "a defeat":
                rider.TakeDamage(Find<Monster>(), rider.MaxLife);
                break;
            case "the way into another place":
                SetOut(wren, HOLLOW);
                break;
            default:
                World.Leave(wren);
                break;
        }
        Assert.Equal((1f, 1f), (rider.Riding.SpeedFactor, anna.Hero!.Riding.SpeedFactor));
        Assert.False(anna.Hero.Riding.IsPassenger);
        Assert.Equal(0, Last(anna, anna)["driverId"]!.AsLong());
    }

    private Listener Rider(string name)
    {
        Listener player = Enter(name);
        player.Hero!.Wear(PONY);
        Ask(player, "ride", ("isRiding", true));
        return player;
    }

    private int SitBehind(Listener guest, Listener rider) => Code(guest, "sitBehind", ("eid", rider.Hero!.Id));

    private int Code(Listener player, string request, params (string, object)[] members) =>
        Try(player, request, members)["retcode"]!.AsInt();

    /// <summary>What somebody heard last of another's attributes.</summary>
    private static SpObject Last(Listener listener, Listener other) =>
        listener.All("EntityInfoChanged").Last(told => told["eid"]!.AsLong() == other.Hero!.Id)["extraAttr"]!;
}

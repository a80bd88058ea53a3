using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Where heroes are after something has come in between.</summary>
public sealed class HeroTests : ValleyTest
{
    [Fact]
    public void Who_leaves_before_his_first_scene_still_begins_at_its_entrance()
    {
        var wren = new Listener("Wren");
        long role = Ask(wren, "createPlayer", ("name", "Wren"), ("prof", DANCER), ("serverId", 1))["player"]!["id"]!.AsLong();
        for (int i = 0; i < 2; i++)
            Ask(wren, "loginPlayer", ("playerId", role));
        SetOut(wren, VALLEY);
        Assert.Equal(World.Home.Arrival, wren.Hero!.Position);
    }

    [Fact]
    public void A_guest_who_falls_on_his_way_doesnt_go_on_with_it_from_the_shrine()
    {
        World.Invite(1);
        Enter("Wren");
        Guest guest = Find<Guest>();
        Vector3 start = guest.Position;
        Until(() => guest.Position != start);
        guest.Suffer(Find<Beast>(), guest.MostLife);
        Until(() => guest.IsTarget);
        Assert.Equal(World.Home.Shrine, guest.Position);
        World.Step();
        Assert.Equal(World.Home.Shrine, guest.Position);
    }
}

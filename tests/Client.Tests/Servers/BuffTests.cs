using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>What buffs do in the server's valley.</summary>
public sealed class BuffTests : ValleyTest
{
    private const int STUNNED = 201;
    private const int FROZEN = 202;
    private const int ANGRY = 301;

    [Theory]
    [InlineData(STUNNED, 1.5)]
    [InlineData(FROZEN, 2.5)]
    public void Who_is_stunned_or_frozen_can_do_nothing_for_a_while_and_all_see_it(int buff, double lasts)
    {
        Beast ram = Find<Beast>(beast => beast.Name == "Mossram");
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.5f));
        ram.Buffs.Give(buff, wren.Hero!);
        wren.Hero!.Buffs.Give(buff, ram);
        Assert.Equal([ram.Id, wren.Hero.Id], wren.All("BuffAdd").Select(told => told["eid"]!.AsLong()));
        Assert.Equal((buff, (int)(lasts * 1000)),
            (wren.All("BuffAdd").Last()["info"]!["id"]!.AsInt(), wren.All("BuffAdd").Last()["info"]!["duration"]!.AsInt()));
        Assert.NotEqual(0, Use(wren, 101, 1));

        Pass(lasts / 2);
        Listener ash = Enter("Ash", place: ram.Position);
        SpObject seen = ProtoHelper.ToRecords(ash.All("EntityAdd").First(told => told["eid"]!.AsLong() == ram.Id)["buffs"]).Single();
        Assert.Equal((buff, (int)(lasts * 500)), (seen["id"]!.AsInt(), seen["totalTick"]!.AsInt()), Roughly);

        Vector3 place = ram.Position;
        ram.Suffer(wren.Hero, 1);
        Pass(lasts / 2 - 0.2);
        Assert.Equal(place, ram.Position);
        Pass(0.3);
        Assert.Equal(2, wren.All("BuffRemove").Count());
        Assert.Equal(0, Use(wren, 101, 1));
    }

    [Fact]
    public void A_ram_below_half_its_life_is_angry_and_fast_until_it_has_run_home()
    {
        Beast ram = Find<Beast>(beast => beast.Name == "Mossram");
        Vector3 home = ram.Position;
        Listener wren = Enter("Wren", place: home + new Vector3(0, 0, 8));
        ram.Suffer(wren.Hero!, ram.MostLife / 3);
        Pass(0.5);
        Assert.False(ram.Buffs.Has(ANGRY));
        ram.Suffer(wren.Hero!, ram.MostLife / 3);
        Pass(0.5);
        Assert.True(ram.Buffs.Has(ANGRY));
        Vector3 start = ram.Position;
        Pass(0.5);
        Assert.Equal(5 * 0.5, ram.DistanceTo(start), 0.3);

        wren.Hero!.Position = home + new Vector3(0, 0, 60);
        Until(() => ram.DistanceTo(home) > 10);
        Assert.True(ram.Buffs.Has(ANGRY));
        Until(() => !ram.Buffs.Has(ANGRY));
        Assert.Equal(0, ram.DistanceTo(home), 1f);
    }

    /// <summary>Steps of the world are a tenth of a second.</summary>
    private static bool Roughly((int Id, int Time) one, (int Id, int Time) other) =>
        one.Id == other.Id && Math.Abs(one.Time - other.Time) <= 100;
}

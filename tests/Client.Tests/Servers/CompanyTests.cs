using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>What friends hear of one another who aren't in one place.</summary>
public sealed class CompanyTests : ValleyTest
{
    private const int PONY = 4;
    private const int NOT_NOW = 306;
    private const int TOO_FAR = 311;
    private const int NOT_PLAYING = 313;
    private static readonly Vector3 mGate = new(-20.2f, 0.5f, -2.7f);

    [Fact]
    public void Who_sits_behind_a_rider_stays_before_the_gate_beside_others_and_both_hear_of_it()
    {
        (Listener wren, Listener anna) = (Enter("Wren"), Enter("Anna"));
        wren.Hero!.Wear(PONY);
        Ask(wren, "ride", ("isRiding", true));
        Ask(anna, "sitBehind", ("eid", wren.Hero.Id));
        Vector3 exit = World.GetGateExits(VALLEY).MinBy(place => Vector3.Distance(place, mGate));
        Listener dov = Enter("Dov", place: exit);
        wren.Hero.Position = World.StartPlace.Ground.FindNearest(mGate);
        Pass(0.1);
        SetOut(wren, HOLLOW);
        Assert.Equal(World.StartPlace, anna.Hero!.Place);
        Assert.False(anna.Hero.Riding.IsPassenger);
        Assert.InRange(anna.Hero.DistanceTo(dov.Hero!.Position), 1.1f, 2.5f);
        Assert.True(anna.Hero.DistanceTo(mGate) > 2);
        foreach (Listener listener in (Listener[])[wren, anna, dov])
            Assert.Equal(("Wren", HOLLOW, "Anna"), Last(listener));
    }

    [Fact]
    public void Friends_hear_who_comes_and_goes_and_a_crowd_does_not()
    {
        const int CROWD = 12;
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Assert.Equal(("Anna", VALLEY, ""), Last(wren));
        Listener[] crowd = [.. Enumerable.Range(0, CROWD).Select(number => Enter($"Dov {number}"))];
        foreach (Listener listener in crowd)
            listener.Heard.Clear();
        Ask(crowd[0], "say", ("text", "Good luck!"), ("to", "Wren"));
        SetOut(wren, HOLLOW);
        Ask(wren, "enterComplete");
        Assert.Equal(("Wren", HOLLOW, ""), Last(crowd[0]));
        SetOut(wren, VALLEY);
        Ask(wren, "enterComplete");
        Assert.Equal(("Wren", VALLEY, ""), Last(crowd[0]));
        // He has lost his connection, and is back.
        World.Join(crowd[0], crowd[0].Hero!.Role);
        World.Leave(wren);
        Assert.Equal(("Wren", 0, ""), Last(crowd[0]));
        Assert.Equal(3, crowd.Sum(listener => listener.All("Went").Count()));
        // Of so many with whom she has spoken the last ones matter.
        foreach (Listener listener in crowd)
            Ask(listener, "say", ("text", "Hello!"), ("to", "Anna"));
        anna.Heard.Clear();
        foreach (Listener listener in crowd)
            World.Leave(listener);
        Assert.InRange(anna.All("Went").Count(), 5, 7);
    }

    /// <summary>Most of the valley is too far away for one to see who is there.</summary>
    [Fact]
    public void Friends_hear_each_second_where_somebody_is()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Vector3 far = World.StartPlace.Ground.FindNearest(wren.Hero!.Position + new Vector3(12, 0, -12));
        wren.Hero.Position = far;
        Pass(1);
        Assert.Equal(("Wren", VALLEY, FixedPoint.From(far)[0]), Hear());
        SetOut(wren, HOLLOW);
        Ask(wren, "enterComplete");
        Pass(1);
        Assert.Equal(("Wren", HOLLOW), (Hear().Name, Hear().Place));
        World.Leave(wren);
        anna.Heard.Clear();
        Pass(2);
        Assert.Empty(anna.All("Roams"));

        (string? Name, int Place, long X) Hear()
        {
            SpObject told = anna.All("Roams").Last();
            return (told["name"]!.AsString(), told["place"]!.AsInt(), told["pos"]!["x"]!.AsLong());
        }
    }

    [Fact]
    public void Messages_reach_players_wherever_they_are_and_say_from_where()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna"), dov = Enter("Dov");
        SetOut(wren, HOLLOW);
        Ask(wren, "say", ("text", "On my way."));
        Ask(wren, "enterComplete");
        SetOut(dov, HOLLOW);
        Ask(dov, "enterComplete");
        Ask(wren, "say", ("text", "It's big."));
        Ask(anna, "say", ("text", "Roll!"), ("to", "Wren"));
        Assert.Equal(["On my way.", "It's big."], dov.All("Said").Select(said => said["text"]!.AsString()));
        Assert.All(dov.All("Said"), said => Assert.Equal(HOLLOW, said["place"]!.AsInt()));
        Assert.Equal(("Roll!", VALLEY), (wren.All("Said").Last()["text"]!.AsString(), wren.All("Said").Last()["place"]!.AsInt()));
        World.Leave(wren);
        Assert.Equal(NOT_PLAYING, Try(anna, "say", ("text", "Well?"), ("to", "Wren"))["retcode"]!.AsInt());
    }

    [Fact]
    public void Friends_hear_who_was_beaten_and_see_her_lie_there_until_she_gets_up()
    {
        Listener anna = Enter("Anna"), wren = Enter("Wren");
        Hero fallen = anna.Hero!;
        Vector3 body = fallen.Position, ahead = fallen.Forward, way = World.StartPlace.Ground.FindNearest(body + new Vector3(1, 0, 0));
        Pass(0.1);
        wren.Heard.Clear();
        fallen.TakeDamage(World.StartPlace.Entities.OfType<Monster>().First(), fallen.MaxLife);
        Assert.Equal("Anna", wren.All("Fell").Single()["name"]!.AsString());
        Assert.Empty(anna.All("Fell"));
        Pass(2.5);
        // She walks as a shade, and nobody sees that. Who comes later sees her body, too.
        fallen.TurnTo(way);
        fallen.Position = way;
        fallen.SendPosition(0);
        Assert.Single(anna.All("EntityInfoChanged"), told => told["extraAttr"]?["isSoul"]?.AsInt() == 1);
        Assert.DoesNotContain(wren.All("EntityInfoChanged"), told => told["extraAttr"]?["isSoul"] is not null);
        Assert.Equal((body, ahead), (fallen.VisiblePosition, fallen.Forward));
        Assert.Equal(0, fallen.DescribeAttributes()["hp"]!.AsInt());
        Pass(1);
        Assert.Equal(0, wren.All("Roams").Last()["life"]!.AsLong());
        Ask(anna, "getUp");
        Assert.Equal(World.StartPlace.ShrinePosition, fallen.VisiblePosition);
        Assert.Single(wren.All("EntityRevive"));
    }

    [Fact]
    public void A_friend_helps_up_who_lies_near_her_and_beasts_spare_whom_she_has_helped_for_a_moment()
    {
        Listener anna = Enter("Anna"), wren = Enter("Wren"), dov = Enter("Dov");
        Hero fallen = anna.Hero!, friend = wren.Hero!;
        Monster ram = World.StartPlace.Entities.OfType<Monster>().First();
        Vector3 body = fallen.Position = friend.Position;
        Assert.Equal(NOT_NOW, Help(wren));
        fallen.TakeDamage(ram, fallen.MaxLife);
        Pass(2.5);
        // Her shade has gone, but where she fell she lies.
        fallen.Position = World.StartPlace.Ground.FindNearest(body + new Vector3(8, 0, 0));
        Assert.Equal(NOT_NOW, Help(anna));
        friend.Position = World.StartPlace.Ground.FindNearest(body + new Vector3(6, 0, 0));
        Assert.Equal(TOO_FAR, Help(wren));
        friend.Position = body;
        friend.TakeDamage(ram, friend.MaxLife);
        Assert.Equal(NOT_NOW, Help(wren));
        dov.Hero!.Position = body;
        // Who falls before he has her on her feet leaves her there.
        Assert.Equal(0, Help(dov));
        dov.Hero.TakeDamage(ram, dov.Hero.MaxLife);
        Pass(1);
        Assert.True(fallen.Defeat.IsDefeated);
        Pass(3);
        Assert.True(friend.Defeat.TryGetUp());
        friend.Position = body;
        anna.Heard.Clear();
        Assert.Equal(0, Help(wren));
        Pass(1);
        Assert.True(fallen.CanBeHit);
        Assert.Equal(body, fallen.Position);
        Assert.InRange(fallen.Life, fallen.MaxLife / 4, fallen.MaxLife / 2);
        foreach (Listener listener in (Listener[])[anna, wren, dov])
            Assert.Equal((fallen.Id, friend.Id), Helped(listener));
        Assert.Equal(fallen.Life, anna.All("EntityHp").Last()["hp"]!.AsInt());
        Assert.False(ram.IsEnemy(fallen));
        Pass(3);
        Assert.True(ram.IsEnemy(fallen));

        int Help(Listener helper) => Try(helper, "helpUp", ("eid", fallen.Id))["retcode"]!.AsInt();

        (long, long) Helped(Listener listener)
        {
            SpObject told = listener.All("HelpedUp").Single();
            return (told["eid"]!.AsLong(), told["friend"]!.AsLong());
        }
    }

    private static (string?, int, string?) Last(Listener listener)
    {
        SpObject told = listener.All("Went").Last();
        return (told["name"]!.AsString(), told["place"]!.AsInt(), told["guest"]!.AsString());
    }
}

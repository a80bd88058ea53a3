using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Players who are out to harm others, and what these notice of it.</summary>
public sealed class HostilePlayerTests : ValleyTest
{
    [Theory]
    [InlineData("Wren")]
    [InlineData("J. R. O'Neil")]
    [InlineData("Łucja-Maria")]
    [InlineData("小明·李")]
    public void Names_of_all_languages_are_fine(string name) => Assert.Equal(0, Create(name));

    [Theory]
    [InlineData("Anna: hello")]
    [InlineData("<size=99>A")]
    [InlineData(" Anna")]
    [InlineData("An  na")]
    [InlineData("Anna\n")]
    [InlineData("\u202Eanna")]
    [InlineData("An\u200Bna")]
    [InlineData("\u3164")]
    [InlineData("a\u0301\u0301\u0301\u0301")]
    [InlineData("\uD800")]
    public void A_name_cant_look_like_anything_else(string name) => Assert.Equal(301, Create(name));

    [Fact]
    public void Nobody_takes_anothers_name_in_capitals()
    {
        Enter("Anna");
        Assert.Equal(302, Create("ANNA"));
    }

    [Fact]
    public void Talk_cant_turn_hide_or_cover_what_others_say()
    {
        Listener wren = Enter("Wren");
        foreach (string text in (string[])["<3 ← 🙂", "Ça va? Привет! 你好", "e\u0301"])
            Assert.Equal(0, Say(text));
        foreach (string text in (string[])["\u202Ereversed", "Hi!\u2028Anna: hello", "\u200B", "a" + new string('\u0301', 50), "\uE000"])
            Assert.Equal(307, Say(text));

        int Say(string text) => Try(wren, "say", ("text", text))["retcode"]!.AsInt();
    }

    [Fact]
    public void Nobody_hears_more_than_he_can_read_however_many_come_to_speak()
    {
        Listener anna = Enter("Anna");
        for (int i = 0; i < 20; i++)
        {
            Listener foe = Enter($"Bo {i}");
            bool isForHer = i % 2 == 1;
            for (int message = 0; message < 5; message++)
            {
                int answer = Try(foe, "say", ("text", "spam"), ("to", isForHer ? "Anna" : ""))["retcode"]!.AsInt();
                // Who writes to her alone hears that it hasn't come.
                Assert.Equal(isForHer && i >= 10 ? 306 : 0, answer);
            }
            World.Leave(foe);
        }
        Assert.Equal(50, anna.All("Said").Count());
        Pass(0.2);
        Ask(Enter("Dov"), "say", ("text", "Hello!"));
        Assert.Equal("Hello!", anna.All("Said").Last()["text"]!.AsString());
    }

    [Fact]
    public void Who_says_that_he_walks_into_the_sky_isnt_seen_there()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Vector3 place = wren.Hero!.Position;
        Ask(wren, "move", ("curpos", ProtoHelper.Vector3ToSpObj(place)),
            ("tarpos", ProtoHelper.Vector3ToSpObj(place + new Vector3(0, 1e9f, -1))), ("speed", 450L), ("skilling", 0));
        SpObject seen = anna.All("EntityMove").Last(told => told["eid"]!.AsLong() == wren.Hero.Id);
        Assert.InRange(seen["tary"]!.AsLong(), -2000, 2000);
    }

    /// <summary>What can't be understood ends his connection; the world goes on for all others.</summary>
    [Fact]
    public void Senseless_requests_harm_nobody_else()
    {
        var random = new Random(22);
        SpTypeManager types = Listener.Schemas;
        Listener anna = Enter("Anna");
        var records = new RandomRecords(random, types)
        {
            GetEntityId = () => random.Next(3) == 0
                ? anna.Hero!.Id
                : World.StartPlace.Entities.ElementAt(random.Next(World.StartPlace.Entities.Count())).Id,
        };
        SpProtocol[] requests = [.. Enumerable.Range(1, 400).Select(types.GetProtocolByTag).OfType<SpProtocol>()];
        Listener[] foes = [Enter("Bo"), Enter("Cy"), Enter("Di")];
        for (int i = 0; i < 4_000; i++)
        {
            Listener foe = foes[random.Next(foes.Length)];
            SpProtocol request = requests[random.Next(requests.Length)];
            try
            {
                Answer(foe, request.Name, request.Request is null ? ProtoHelper.GetObj() : records.Create(request.Request));
            }
            catch (Exception e) when (e is InvalidDataException or FormatException)
            {
                World.Leave(foe);
            }
            if (foe.Hero is null || random.Next(50) == 0)
                Return(foe);
            if (random.Next(5) == 0)
                World.Step();
        }
        Assert.False(anna.IsSentAway);
        Assert.All(World.StartPlace.Entities, being => Assert.True(float.IsFinite(being.Position.LengthSquared())));
        Assert.All(World.StartPlace.Entities, being => Assert.Equal(1, being.Forward.Length(), 0.01f));
        Ask(anna, "say", ("text", "I'm still here."));
    }

    private int Create(string name) =>
        Try(new Listener("somebody"), "createPlayer", ("name", name), ("prof", DANCER), ("serverId", 1))["retcode"]!.AsInt();

    private void Return(Listener player)
    {
        Ask(player, "loginPlayer", ("playerId", World.Roles.GetRoles(player.User)[0].Id));
        SetOut(player, VALLEY);
        Ask(player, "enterComplete");
        player.Heard.Clear();
    }
}

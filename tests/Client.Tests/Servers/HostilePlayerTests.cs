/*
 * Plays hostile or careless clients against a server world and checks that other players notice no
 * harm. The tests send requests through fake players, then compare the reply codes, or the events
 * that a second player has received. Names and chat texts are tried one by one, and the chat limit
 * with a row of senders. The last test sends thousands of random requests from three players while
 * a fourth does nothing, and finally checks that player and the state of the valley.
 */
using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests that players who try to harm others can't do so.</summary>
public sealed class HostilePlayerTests : ServerWorldTest
{
    [Theory]
    [InlineData("Wren")]
    [InlineData("J. R. O'Neil")]
    [InlineData("Łucja-Maria")]
    [InlineData("小明·李")]
    public void Heroes_can_have_names_in_all_languages(string name) => Assert.Equal(0, TryCreateRole(name));

    /// <summary>
    /// Spaces at the edges or doubled inside are refused because the name would look like another
    /// one, while single spaces between words are accepted above.
    /// </summary>
    [Theory]
    [InlineData("Anna: hello")]
    [InlineData("<size=99>A")]
    [InlineData(" Anna")]
    [InlineData("An  na")]
    [InlineData("Anna\n")]
    // This character reverses the text after it.
    [InlineData("\u202Eanna")]
    // These characters are invisible.
    [InlineData("An\u200Bna")]
    [InlineData("\u3164")]
    // Many accents on one letter cover the lines above it.
    [InlineData("a\u0301\u0301\u0301\u0301")]
    // This is only one half of a character.
    [InlineData("\uD800")]
    public void A_name_that_players_could_mistake_for_something_else_is_refused(string name) =>
        Assert.Equal(Refusal.WRONG_NAME, TryCreateRole(name));

    [Fact]
    public void A_name_that_differs_from_another_only_in_upper_case_is_refused()
    {
        AddPlayer("Anna");

        Assert.Equal(Refusal.NAME_TAKEN, TryCreateRole("ANNA"));
    }

    [Fact]
    public void Chat_messages_with_invisible_or_misleading_characters_are_refused()
    {
        string[] validTexts = ["<3 ← 🙂", "Ça va? Привет! 你好", "e\u0301"];
        // U+2028 starts a new line, so the rest would look like a message from Anna. One accent on
        // a letter is valid, but 50 are not.
        string[] invalidTexts = ["\u202Ereversed", "Hi!\u2028Anna: hello", "\u200B", "a" + new string('\u0301', 50), "\uE000"];
        FakePlayer player = AddPlayer("Wren");

        Assert.All(validTexts, text => Assert.Equal(SUCCESS, Say(text)));
        Assert.All(invalidTexts, text => Assert.Equal(Refusal.WRONG_TEXT, Say(text)));

        int Say(string text) => GetReplyCode(player, "say", ("text", text));
    }

    [Fact]
    public void The_number_of_chat_messages_that_a_player_receives_is_limited_however_many_players_send_them()
    {
        // A player can receive 50 messages at once, and send 5.
        const int MAX_RECEIVED = 50, MAX_SENT = 5, SENDERS_UNTIL_LIMIT = MAX_RECEIVED / MAX_SENT;
        FakePlayer player = AddPlayer("Anna");

        // Twenty senders with 5 messages each make 100, twice the limit. Senders 0 to 9 use it up
        // with 25 public and 25 private messages, so both kinds must count towards the same limit.
        for (int i = 0; i < 2 * SENDERS_UNTIL_LIMIT; i++)
        {
            FakePlayer spammer = AddPlayer($"Bo {i}");
            bool isPrivate = i % 2 == 1;
            for (int message = 0; message < MAX_SENT; message++)
            {
                int code = GetReplyCode(spammer, "say", ("text", "spam"), ("to", isPrivate ? "Anna" : ""));
                // The sender of a private message is informed if it can't be delivered.
                bool isRefused = isPrivate && i >= SENDERS_UNTIL_LIMIT;
                // Beyond the limit, a public message still succeeds for its sender although Anna
                // doesn't get it: sender 10 gets SUCCESS, sender 11 NOT_NOW.
                Assert.Equal(isRefused ? Refusal.NOT_NOW : SUCCESS, code);
            }
            World.Leave(spammer);
        }
        Assert.Equal(MAX_RECEIVED, player.GetEvents("Said").Count());

        // A short pause must free room for at least one more message. Otherwise the last event
        // would still be "spam".
        Wait(0.2);
        Request(AddPlayer("Dov"), "say", ("text", "Hello!"));
        Assert.Equal("Hello!", player.GetEvents("Said").Last()["text"]!.AsString());
    }

    [Fact]
    public void Other_players_do_not_see_a_hero_in_the_sky_if_its_client_reports_that_it_is_going_there()
    {
        // A hero can't walk further than this in a second, in any direction.
        const float MAX_DISTANCE = 5;
        FakePlayer player = AddPlayer("Wren"), viewer = AddPlayer("Anna");
        Vector3 position = player.Hero!.Position;

        RequestMove(player, position, position + new Vector3(0, 1e9f, -1));

        SpObject movement = viewer.GetEvents("EntityMove", player.Hero).Last();
        // The event holds fixed-point numbers, so the bounds are converted too. From a height of
        // 2, a target between -3 and 7 passes.
        Assert.InRange(
            movement["tary"]!.AsLong(), FixedPoint.From(position.Y - MAX_DISTANCE), FixedPoint.From(position.Y + MAX_DISTANCE));
    }

    /// <summary>An invalid request ends the connection of its sender. The world goes on for all others.</summary>
    [Fact]
    public void Random_requests_do_not_harm_other_players()
    {
        const int MAX_REQUEST_NUMBER = 400, ATTEMPTS = 4_000;
        // The fixed seed repeats the same draws in each run, which helps to reproduce a failure.
        var random = new Random(22);
        SpTypeManager types = FakePlayer.Schemas;
        FakePlayer player = AddPlayer("Anna");
        var records = new RandomRecords(random, types)
        {
            GetEntityId = () => random.Next(3) == 0
                ? player.Hero!.Id
                : Valley.Entities.ElementAt(random.Next(Valley.Entities.Count())).Id,
        };
        // Tags without a protocol give null, which OfType drops. Protocols with a tag above 400
        // are not tried.
        SpProtocol[] requests = [.. Enumerable.Range(1, MAX_REQUEST_NUMBER).Select(types.GetProtocolByTag).OfType<SpProtocol>()];
        FakePlayer[] attackers = [AddPlayer("Bo"), AddPlayer("Cy"), AddPlayer("Di")];

        for (int i = 0; i < ATTEMPTS; i++)
        {
            FakePlayer attacker = attackers[random.Next(attackers.Length)];
            SpProtocol request = requests[random.Next(requests.Length)];
            try
            {
                SpObject args = request.Request is null ? ProtoHelper.GetObj() : records.Create(request.Request);
                // Only these two exceptions count as an invalid request. Any other one fails the
                // test.
                HandleRequest(attacker, request.Name, args);
            }
            catch (Exception e) when (e is InvalidDataException or FormatException)
            {
                World.Leave(attacker);
            }
            // An attacker without a hero must return before its next turn. About one time in 50, a
            // login also happens at random.
            if (attacker.Hero is null || random.Next(50) == 0)
                LogInAgain(attacker);
            // The world advances only after about every fifth request, so several requests can
            // meet in the same step.
            if (random.Next(5) == 0)
                World.Step();
        }

        Assert.False(player.IsDisconnected);
        // A single NaN or infinite coordinate makes the squared length not finite.
        Assert.All(Valley.Entities, entity => Assert.True(float.IsFinite(entity.Position.LengthSquared())));
        Assert.All(Valley.Entities, entity => Assert.Equal(1, entity.Forward.Length(), 0.01f));
        Request(player, "say", ("text", "I'm still here."));
    }

    /// <summary>Tries to create a hero with a name, and returns the reply's code.</summary>
    private int TryCreateRole(string name) =>
        GetReplyCode(new FakePlayer("account"), "createPlayer", ("name", name), ("prof", DANCER), ("serverId", 1));

    /// <summary>
    /// Needs a player with at least one saved role, and takes the first. The hero returns to the
    /// valley, where the random targets are.
    /// </summary>
    private void LogInAgain(FakePlayer player)
    {
        LogIn(player, World.Roles.GetRoles(player.User)[0].Id);
        GoTo(player, VALLEY);
        player.Events.Clear();
    }
}

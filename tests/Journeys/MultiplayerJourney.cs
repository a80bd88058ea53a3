using System.Numerics;
using Engine;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>Two players and their two whole clients: what one does, the other sees.</summary>
[Collection(NAME)]
public sealed class MultiplayerJourney : IDisposable
{
    private const string NAME = WorldTest.NAME;
    private const int SECOND = 30;
    private const int STORIES = 4;
    /// <summary>Pixels that the player drags to look behind himself.</summary>
    private const int ROUND = 720;

    private static readonly Vector3 mMeadow = new(-2, 0, 5);

    private readonly MultiplayerGame mFriends = new(seed: 1);
    private readonly List<string> mWrong = [];

    public void Dispose() => mFriends.Dispose();

    [Fact]
    public void Whatever_a_friend_does_others_see_the_same_whether_they_look_or_not()
    {
        GameClient wren = mFriends.Join("Wren"), anna = mFriends.Join("Anna", calling: 2);
        mFriends.SetMonstersPresent(areThere: false);
        mFriends.MoveHero(anna, mMeadow + new Vector3(-3, 0, 6));
        var deeds = new PlayerActions(mFriends);
        foreach ((string name, Func<GameClient, IEnumerable<int>> deed) in deeds.Basic)
            foreach (bool isSeen in (bool[])[true, false])
                Try(isSeen ? name : $"{name} unseen", mMeadow, deed(wren), isSeen);
        foreach ((string wall, Vector3 place) in FindWalls())
            foreach (string name in (string[])["walks", "rolls", "is thrown"])
                Try($"{name} before {wall}", place, deeds.Basic[name](wren), isSeen: true);
        RideTogether(deeds, anna, wren);
        Assert.True(mWrong.Count == 0, string.Join('\n', mWrong));

        void Try(string what, Vector3 place, IEnumerable<int> deed, bool isSeen)
        {
            mFriends.MoveHero(wren, place);
            mFriends.Until(() => mFriends.DescribeDifference(wren, anna) == "", $"Wren, as she was before she {what}");
            if (!isSeen)
                TurnRound(anna);
            deeds.Run(deed);
            mFriends.Synchronize();
            mFriends.Step(SECOND);
            if (!isSeen)
                TurnRound(anna);
            Compare(wren, anna, what);
        }
    }

    /// <summary>What happens to a guest on horseback leaves nothing behind: she gets off, and goes wherever she likes.</summary>
    private void RideTogether(PlayerActions deeds, GameClient rider, GameClient guest)
    {
        mFriends.MoveHero(rider, mMeadow);
        mFriends.MoveHero(guest, mMeadow + Vector3.UnitX);
        deeds.Run(deeds.Mount(rider));
        deeds.Run(deeds.SitBehind(guest, rider));
        Compare(guest, rider, "sits down behind Anna");
        deeds.Run(deeds.Basic["hides and shows himself"](guest));
        Compare(guest, rider, "leaves the mist on horseback");
        mFriends.ChangeServerWorld(_ => mFriends.GetServerHero(guest).AddExperience(100));
        deeds.Run(deeds.Basic["rolls"](guest));
        mFriends.Step(SECOND);
        Compare(guest, rider, "wants to roll off the horse");
        foreach (int place in (int[])[5001, 1001])
        {
            deeds.Run(deeds.ChangePlace(guest, place));
            Vector3 start = guest.GetEntityState(guest.HeroId).Place;
            deeds.Run(deeds.Basic["walks"](guest));
            mFriends.Step(SECOND);
            if (Vector3.Distance(start, guest.GetEntityState(guest.HeroId).Place) < 2)
                mWrong.Add($"She can't walk in {place}, where she came after a ride.");
        }
        Compare(guest, rider, "comes back");
    }

    private void Compare(GameClient friend, GameClient other, string what)
    {
        foreach (GameClient? witness in (GameClient?[])[other, null])
            if (mFriends.DescribeDifference(friend, witness) is { Length: > 0 } difference)
                mWrong.Add($"She {what}. {difference}.");
    }

    /// <summary>One after the other, as fast as he can.</summary>
    [Fact]
    public void Each_arrow_of_a_friend_is_seen()
    {
        GameClient wren = mFriends.Join("Wren"), anna = mFriends.Join("Anna", calling: 2);
        mFriends.SetMonstersPresent(areThere: false);
        mFriends.MoveHero(wren, mMeadow + new Vector3(-3, 0, 6));
        mFriends.MoveHero(anna, mMeadow);
        anna.CountArrows();
        wren.CountArrows();
        for (int i = 0; i < 12 * SECOND; i++)
        {
            anna.RunScript("require('play.hero').useSkill(1)");
            mFriends.Step();
        }
        mFriends.Step(2 * SECOND);
        Assert.InRange(anna.CountArrows(), 14, 20);
        Assert.Equal(anna.CountArrows(), wren.CountArrows());
    }

    /// <summary>Not by leaps. A message may come late now and then, also that of her stop.</summary>
    [Fact]
    public void Who_charges_or_flies_is_seen_all_along_the_way()
    {
        const float TOO_FAR = 2.3f, STRIDE = 0.7f;
        const int LATE = 3;
        GameClient wren = mFriends.Join("Wren"), anna = mFriends.Join("Anna", calling: 2);
        mFriends.SetMonstersPresent(areThere: false);
        var deeds = new PlayerActions(mFriends);
        Follow("charges", mMeadow, mMeadow + new Vector3(-3, 0, 6), 13, deeds.ChargeAsRam(wren));
        Follow("flies", new(9, 0, -1), new(7, 0, 1), 10, deeds.Interruptions["flies by a kite"](wren));
        Assert.True(mWrong.Count == 0, string.Join('\n', mWrong));

        void Follow(string what, Vector3 start, Vector3 witness, float far, IEnumerable<int> deed)
        {
            mFriends.MoveHero(anna, witness);
            mFriends.MoveHero(wren, start);
            List<Vector3> own = [], seen = [];
            mFriends.OnFrame = () =>
            {
                own.Add(wren.GetEntityState(wren.HeroId).Place);
                seen.Add(anna.GetEntityState(wren.HeroId).Place);
            };
            deeds.Run(deed);
            mFriends.OnFrame = null;
            Compare(wren, anna, what);
            if (Vector3.Distance(own[0], own[^1]) < far)
                mWrong.Add($"She {what}, and comes only from {own[0]} to {own[^1]}.");
            Vector3[] leaps = [.. seen.Skip(1).Where((place, i) => Vector3.Distance(place, seen[i]) > STRIDE)];
            Vector3[] astray = [.. seen.Where(place => own.Min(other => Vector3.Distance(place, other)) > TOO_FAR)];
            if (leaps.Length > LATE || astray.Length > 0)
                mWrong.Add($"She {what}, and Anna sees her leap to {string.Join(", ", leaps)}, and astray at {string.Join(", ", astray)}.");
        }
    }

    /// <summary>The first time her figure for the horse has to be loaded.</summary>
    [Fact]
    public void Who_gets_on_behind_a_friend_and_off_again_is_seen_in_every_frame()
    {
        GameClient wren = mFriends.Join("Wren"), anna = mFriends.Join("Anna", calling: 2), mira = mFriends.Join("Mira");
        mFriends.SetMonstersPresent(areThere: false);
        mFriends.MoveHero(mira, mMeadow + new Vector3(-3, 0, 6));
        mFriends.MoveHero(wren, mMeadow);
        mFriends.MoveHero(anna, mMeadow + 2 * Vector3.UnitX);
        var deeds = new PlayerActions(mFriends);
        deeds.Run(deeds.Mount(wren));
        string deed = "";
        mFriends.OnFrame = () => mWrong.AddRange(mFriends.Clients
            .Where(friend => !friend.IsShownOnce(anna.HeroId, wren.HeroId))
            .Select(friend => $"{friend.Name} doesn't see who {deed}."));
        for (int i = 0; i < 2; i++)
        {
            deed = "gets on";
            deeds.Run(deeds.SitBehind(anna, wren));
            deed = "gets off";
            deeds.Run(deeds.GetOff(anna));
        }
        Assert.True(mWrong.Count == 0, string.Join('\n', mWrong));
    }

    /// <summary>All that has happened meanwhile comes at once, and is over by now.</summary>
    [Fact]
    public void Who_got_no_frames_for_a_while_finds_the_others_where_they_are()
    {
        const int LONG = 5;
        GameClient wren = mFriends.Join("Wren"), anna = mFriends.Join("Anna", calling: 2);
        mFriends.SetMonstersPresent(areThere: false);
        mFriends.MoveHero(anna, mMeadow + new Vector3(-3, 0, 6));
        var deeds = new PlayerActions(mFriends);
        foreach (string[] names in (string[][])[["sits and walks on"], ["strikes", "rides"], ["is thrown", "dances and rides off"]])
        {
            mFriends.MoveHero(wren, mMeadow);
            mFriends.Step(SECOND);
            anna.IsPaused = true;
            deeds.Run(names.SelectMany(name => deeds.Basic[name](wren)));
            mFriends.Step(2 * SECOND);
            anna.IsPaused = false;
            anna.StepAfterPause(LONG);
            mFriends.Step(2 * SECOND);
            mFriends.Synchronize();
            mFriends.Step(2 * SECOND);
            Compare(wren, anna, string.Join(" and ", names));
            deeds.Run(deeds.Recover(wren));
        }
        Assert.True(mWrong.Count == 0, string.Join('\n', mWrong));
    }

    /// <summary>As "benchmarks -- friends 1 100" tells them.</summary>
    [Fact]
    public void Whatever_three_friends_do_at_once_they_know_where_everybody_is_and_can_go_on()
    {
        foreach (string name in (string[])["Wren", "Anna", "Mira"])
            mFriends.Join(name);
        for (int seed = 1; seed <= STORIES; seed++)
        {
            var story = new RandomGroupStory(mFriends, seed);
            if (story.PlayAndCheck() is { Length: > 0 } wrong)
                mWrong.Add($"{seed}: {wrong}After: {story}.");
        }
        Assert.True(mWrong.Count == 0, string.Join('\n', mWrong));
    }

    [Fact]
    public void Friends_who_go_to_one_place_stand_beside_one_another()
    {
        const int ODO = 41, KITE = 4;
        GameClient[] all = [.. new[] { "Wren", "Anna", "Mira" }.Select(name => mFriends.Join(name))];
        mFriends.SetMonstersPresent(areThere: false);
        foreach (int row in (int[])[ODO, KITE])
        {
            foreach (GameClient friend in all)
                mFriends.MoveHero(friend, row == ODO ? new(-7, 0, 7) : new(8, 0, 2));
            foreach (GameClient friend in all)
                friend.RunScript($"""
                    local entities = require("entities")
                    for _, entity in pairs(entities.all) do
                        if entity.row == {row} and entity.kind ~= entities.PLAYER then require("play.task").approach(entity) end
                    end
                    """);
            mFriends.Step(8 * SECOND);
            Vector3[] places = [.. all.Select(friend => mFriends.GetServerHero(friend).Position)];
            if (row == KITE)
                Assert.All(places, place => Assert.True(place.Y > 3, $"{place}"));
            for (int i = 0; i < places.Length; i++)
                Assert.True(Vector3.Distance(places[i], places[(i + 1) % places.Length]) > 0.9f, $"{row}: {string.Join(", ", places)}");
        }
    }

    [Fact]
    public void Who_sets_out_for_a_friend_below_the_cliff_follows_her_to_where_she_goes()
    {
        const float NEAR = 3;
        GameClient anna = mFriends.Join("Anna"), wren = mFriends.Join("Wren");
        mFriends.SetMonstersPresent(areThere: false);
        mFriends.MoveHero(anna, new(20, 3.6f, 6));
        mFriends.MoveHero(wren, new(-8, 0, -19));
        mFriends.Step(2 * SECOND);
        anna.RunScript($"local friends = require('play.friends') friends.goTo(friends.all[{wren.HeroId}])");
        mFriends.Step(SECOND);
        mFriends.MoveHero(wren, mMeadow);
        mFriends.Until(() => Vector3.Distance(mFriends.GetServerHero(anna).Position, mFriends.GetServerHero(wren).Position) < NEAR,
            "Anna beside her");
    }

    [Fact]
    public void Who_hides_from_beasts_is_still_seen_by_his_friends()
    {
        GameClient wren = mFriends.Join("Wren"), anna = mFriends.Join("Anna", calling: 2);
        mFriends.SetMonstersPresent(areThere: false);
        mFriends.MoveHero(anna, mMeadow + new Vector3(-3, 0, 6));
        mFriends.MoveHero(wren, mMeadow);
        var deeds = new PlayerActions(mFriends);
        deeds.Run(deeds.Hide(wren));
        Compare(wren, anna, "hides");
        Assert.Empty(mWrong);
    }

    [Fact]
    public void Who_was_beaten_stands_again_where_she_fell_after_a_friends_press()
    {
        GameClient wren = mFriends.Join("Wren"), anna = mFriends.Join("Anna", calling: 2);
        mFriends.SetMonstersPresent(areThere: false);
        mFriends.MoveHero(wren, mMeadow);
        mFriends.MoveHero(anna, mMeadow + new Vector3(-3, 0, 3));
        Hero fallen = mFriends.GetServerHero(wren);
        Vector3 body = fallen.Position;
        // At once, and after she has gone away as a shade.
        foreach (int wait in (int[])[SECOND / 2, 3 * SECOND])
        {
            mFriends.ChangeServerWorld(_ => fallen.TakeDamage(fallen, fallen.MaxLife));
            mFriends.Step(wait);
            wren.Press(Key.W, down: true);
            mFriends.Step(SECOND);
            wren.Press(Key.W, down: false);
            anna.Press(Key.E, down: true);
            mFriends.Step(2);
            anna.Press(Key.E, down: false);
            mFriends.Step(4 * SECOND);
            mFriends.Synchronize();
            Assert.True(fallen.CanBeHit);
            Assert.InRange(Vector3.Distance(body, fallen.Position), 0, 0.1f);
            Compare(wren, anna, "was helped up");
        }
        Assert.Empty(mWrong);
    }

    [Fact]
    public void Friends_who_part_at_the_gate_know_why_and_go_on_talking()
    {
        // A place is seen after so many frames at most, and until then nobody writes.
        const int VALLEY = 1001, HOLLOW = 5001, OPENS = 7 * SECOND;
        GameClient wren = mFriends.Join("Wren"), anna = mFriends.Join("Anna");
        mFriends.SetMonstersPresent(areThere: false);
        mFriends.MoveHero(wren, new(-16, 0, 1));
        mFriends.MoveHero(anna, new(-15, 0, 2));
        var deeds = new PlayerActions(mFriends);
        deeds.Run(deeds.Mount(wren));
        deeds.Run(deeds.SitBehind(anna, wren));
        wren.RunScript("require('play.hero').walkTo(-20.4, 0.5, -2.9)");
        mFriends.Until(() => wren.PlaceId == HOLLOW && wren.IsInGame, "the hollow");
        mFriends.Synchronize();
        mFriends.Step(SECOND);
        Assert.Equal(VALLEY, anna.PlaceId);
        Reads(wren, "Anna has got off at the gate");
        mFriends.Step(OPENS);

        deeds.Run(deeds.WriteMessage(wren, "He is huge!"));
        deeds.Run(deeds.WriteMessage(anna, "Roll!"));
        mFriends.Synchronize();
        mFriends.Step(SECOND);
        Reads(anna, "(The Hollow): He is huge!");
        Reads(wren, "(Kestrun Valley): Roll!");

        // The answer to what she says as she sets out finds her in the next place.
        wren.RunScript("require('play.chat').say = function(_, _, answered) answer = answered end");
        foreach ((int place, int code, string left) in (ReadOnlySpan<(int, int, string)>)[(VALLEY, 0, ""), (HOLLOW, 306, "Wait!")])
        {
            deeds.Run(deeds.WriteMessage(wren, "Wait!"));
            deeds.Run(deeds.ChangePlace(wren, place));
            mFriends.Step(OPENS);
            wren.RunScript($$"""
                answer({ retcode = {{code}} })
                local line = Engine.SceneObject.Find("Windows/valley/say"):GetComponent(Engine.InputField).Value
                assert(line == "{{left}}", line)
                """);
        }

        static void Reads(GameClient friend, string text) =>
            friend.RunScript($"assert(table.concat(require('messages').getTexts(true), ' '):find('{text}', 1, true), '{text}')");
    }

    /// <summary>Her client tells the scripts nothing of the ways of those whom she doesn't see.</summary>
    [Fact]
    public void Who_looks_back_finds_a_friend_with_a_free_seat_where_he_is_by_now()
    {
        GameClient wren = mFriends.Join("Wren"), anna = mFriends.Join("Anna");
        mFriends.SetMonstersPresent(areThere: false);
        mFriends.MoveHero(wren, mMeadow);
        mFriends.MoveHero(anna, mMeadow + new Vector3(0, 0, -2.5f));
        var deeds = new PlayerActions(mFriends);
        deeds.Run(deeds.Mount(anna));
        TurnRound(wren);
        anna.Press(Key.W, down: true);
        mFriends.Step(SECOND / 2);
        anna.Press(Key.W, down: false);
        mFriends.Synchronize();
        Assert.InRange(mFriends.GetServerHero(anna).DistanceTo(mFriends.GetServerHero(wren).Position), 4.5f, 7.9f);
        // E means only whom she sees.
        TurnRound(wren);
        wren.Press(Key.E, down: true);
        mFriends.Step();
        wren.Press(Key.E, down: false);
        mFriends.Step(3 * SECOND);
        Assert.Equal(mFriends.GetServerHero(anna), mFriends.GetServerHero(wren).Riding.Rider);
    }

    /// <summary>Places with a wall half a second ahead: one that stops who goes on, and one that leads him aside.</summary>
    private (string Name, Vector3 Place)[] FindWalls()
    {
        Vector3 ahead = -Vector3.UnitZ, straight = default, slanting = default;
        mFriends.ChangeServerWorld(world =>
        {
            NavMesh ground = world.StartPlace.Ground;
            for (float x = -15; x < 15; x += 0.5f)
            {
                Vector3 start = ground.FindNearest(new(x, 0, 5)), wall = ground.WalkStraight(start, start + ahead * 40);
                float aside = Vector3.Distance(ground.SlideTo(wall, wall + ahead * 3), wall);
                if (aside < 0.1f)
                    straight = wall - 2 * ahead;
                else if (aside is > 1 and < 2.5f)
                    slanting = wall - 2 * ahead;
            }
        });
        Assert.True(straight != default && slanting != default);
        return [("a wall", straight), ("a slanting wall", slanting)];
    }

    private void TurnRound(GameClient friend)
    {
        friend.RunScript($"require('play.camera').turn({ROUND}, 0)");
        mFriends.Step(SECOND / 2);
    }
}

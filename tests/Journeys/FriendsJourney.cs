/*
 * Checks that whole clients in one process agree about what a hero does. A test invites friends,
 * puts their heroes in place, lets one carry out deeds from Deeds while Friends steps the frames,
 * and then compares what the clients show. Friend.Run and Friend.Press act on one client alone,
 * while Touch and HeroOf reach the heroes on the server's side. Differences found along the way
 * gather in mWrong, and the test asserts at its end that nothing was noted, so one run can report
 * several. Waiting comes before comparing, because messages need frames to arrive.
 */
using System.Numerics;
using Engine;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>Two players and their two whole clients: what one does, the other sees.</summary>
[Collection(NAME)]
public sealed class FriendsJourney : IDisposable
{
    /// <summary>
    /// xUnit runs classes of one collection one after another, so these clients don't run at the
    /// same time as the tests of WorldTest's collection.
    /// </summary>
    private const string NAME = WorldTest.NAME;
    /// <summary>
    /// Frames in one second. Step counts frames, so 2 * SECOND lets 60 of them pass.
    /// </summary>
    private const int SECOND = 30;
    private const int STORIES = 4;
    /// <summary>Pixels that the player drags to look behind himself.</summary>
    private const int ROUND = 720;

    /// <summary>
    /// The usual starting point. A witness at the offset (-3, 0, 6) stands at (-5, 0, 11), about
    /// 6.7 metres away, and has the meadow in the direction of negative z, which these tests take
    /// as ahead.
    /// </summary>
    private static readonly Vector3 mMeadow = new(-2, 0, 5);

    /// <summary>
    /// xUnit creates an instance of the class for each test and disposes it afterwards, so no test
    /// inherits friends or findings from another.
    /// </summary>
    private readonly Friends mFriends = new(seed: 1);
    /// <summary>
    /// Differences are only noted here. A test that calls Compare must check this list at its end,
    /// or it passes in spite of them.
    /// </summary>
    private readonly List<string> mWrong = [];

    public void Dispose() => mFriends.Dispose();

    [Fact]
    public void Whatever_a_friend_does_others_see_the_same_whether_they_look_or_not()
    {
        Friend wren = mFriends.Invite("Wren"), anna = mFriends.Invite("Anna", calling: 2);
        mFriends.LetBeasts(areThere: false);
        mFriends.Put(anna, mMeadow + new Vector3(-3, 0, 6));
        var deeds = new Deeds(mFriends);
        // Each deed is played twice, first in Anna's sight and then behind her back. An unseen
        // deed must leave her client with the same result as a seen one.
        foreach ((string name, Func<Friend, IEnumerable<int>> deed) in deeds.Alone)
            foreach (bool isSeen in (bool[])[true, false])
                Try(isSeen ? name : $"{name} unseen", mMeadow, deed(wren), isSeen);
        foreach ((string wall, Vector3 place) in FindWalls())
            foreach (string name in (string[])["walks", "rolls", "is thrown"])
                Try($"{name} before {wall}", place, deeds.Alone[name](wren), isSeen: true);
        RideTogether(deeds, anna, wren);
        Assert.True(mWrong.Count == 0, string.Join('\n', mWrong));

        // The deed comes as a sequence and is carried out only when Do gets it, after Wren has
        // been put in place and Anna has looked away.
        void Try(string what, Vector3 place, IEnumerable<int> deed, bool isSeen)
        {
            mFriends.Put(wren, place);
            // Waits until both clients agree again. Otherwise a trace of the last deed would be
            // blamed on this one.
            mFriends.Until(() => mFriends.Compare(wren, anna) == "", $"Wren, as she was before she {what}");
            if (!isSeen)
                TurnRound(anna);
            // Anna turns back only after the deed has settled and a second has passed, so she sees
            // nothing but its outcome. Her two half turns make a whole one, and the next deed
            // finds her looking as before.
            deeds.Do(deed);
            mFriends.Settle();
            mFriends.Step(SECOND);
            if (!isSeen)
                TurnRound(anna);
            Compare(wren, anna, what);
        }
    }

    /// <summary>What happens to a guest on horseback leaves nothing behind: she gets off, and goes wherever she likes.</summary>
    private void RideTogether(Deeds deeds, Friend rider, Friend guest)
    {
        // The steps build on each other: the guest has to sit on the horse for the mist, the roll
        // and the journey that follow.
        mFriends.Put(rider, mMeadow);
        mFriends.Put(guest, mMeadow + Vector3.UnitX);
        deeds.Do(deeds.Mount(rider));
        deeds.Do(deeds.SitBehind(guest, rider));
        Compare(guest, rider, "sits down behind Anna");
        deeds.Do(deeds.Alone["hides and shows himself"](guest));
        Compare(guest, rider, "leaves the mist on horseback");
        mFriends.Touch(_ => mFriends.HeroOf(guest).AddExperience(100));
        deeds.Do(deeds.Alone["rolls"](guest));
        mFriends.Step(SECOND);
        Compare(guest, rider, "wants to roll off the horse");
        // Goes to the hollow and back to the valley. The valley must be last, because the
        // comparison after the loop needs both friends in one place.
        foreach (int place in (int[])[5001, 1001])
        {
            deeds.Do(deeds.GoTo(guest, place));
            Vector3 start = guest.See(guest.Hero).Place;
            deeds.Do(deeds.Alone["walks"](guest));
            mFriends.Step(SECOND);
            // The distance is taken from the guest's own client. Less than two metres means that
            // something from the ride still holds her.
            if (Vector3.Distance(start, guest.See(guest.Hero).Place) < 2)
                mWrong.Add($"She can't walk in {place}, where she came after a ride.");
        }
        Compare(guest, rider, "comes back");
    }

    /// <summary>
    /// Compares twice, once with the other friend as witness and once with none, so one call can
    /// add two findings. The text has to continue a sentence that begins with "She".
    /// </summary>
    private void Compare(Friend friend, Friend other, string what)
    {
        foreach (Friend? witness in (Friend?[])[other, null])
            if (mFriends.Compare(friend, witness) is { Length: > 0 } difference)
                mWrong.Add($"She {what}. {difference}.");
    }

    /// <summary>One after the other, as fast as he can.</summary>
    [Fact]
    public void Each_arrow_of_a_friend_is_seen()
    {
        Friend wren = mFriends.Invite("Wren"), anna = mFriends.Invite("Anna", calling: 2);
        mFriends.LetBeasts(areThere: false);
        mFriends.Put(wren, mMeadow + new Vector3(-3, 0, 6));
        mFriends.Put(anna, mMeadow);
        anna.CountArrows();
        wren.CountArrows();
        // Asks for the skill in each of 360 frames, far more often than she can shoot. The 14 to
        // 20 arrows expected below mean one in about 18 to 26 frames.
        for (int i = 0; i < 12 * SECOND; i++)
        {
            anna.Run("require('play.hero').useSkill(1)");
            mFriends.Step();
        }
        // Gives the last arrows time to appear on Wren's client too, before the two counts are
        // compared.
        mFriends.Step(2 * SECOND);
        Assert.InRange(anna.CountArrows(), 14, 20);
        Assert.Equal(anna.CountArrows(), wren.CountArrows());
    }

    /// <summary>Not by leaps. A message may come late now and then, also that of her stop.</summary>
    [Fact]
    public void Who_charges_or_flies_is_seen_all_along_the_way()
    {
        // Metres. A stride is the way between two frames, so 0.7 allows 21 metres per second.
        const float TOO_FAR = 2.3f, STRIDE = 0.7f;
        const int LATE = 3;
        Friend wren = mFriends.Invite("Wren"), anna = mFriends.Invite("Anna", calling: 2);
        mFriends.LetBeasts(areThere: false);
        var deeds = new Deeds(mFriends);
        Follow("charges", mMeadow, mMeadow + new Vector3(-3, 0, 6), 13, deeds.Charge(wren));
        Follow("flies", new(9, 0, -1), new(7, 0, 1), 10, deeds.Troubles["flies by a kite"](wren));
        Assert.True(mWrong.Count == 0, string.Join('\n', mWrong));

        // Records the hero's place in each frame, on her own client and on the witness's, and
        // judges the second path by the first.
        void Follow(string what, Vector3 start, Vector3 witness, float far, IEnumerable<int> deed)
        {
            mFriends.Put(anna, witness);
            mFriends.Put(wren, start);
            List<Vector3> own = [], seen = [];
            // Set only after both heroes were put in place, so that this jump isn't taken for a
            // leap.
            mFriends.EachFrame = () =>
            {
                own.Add(wren.See(wren.Hero).Place);
                seen.Add(anna.See(wren.Hero).Place);
            };
            deeds.Do(deed);
            mFriends.EachFrame = null;
            Compare(wren, anna, what);
            // Makes sure that the deed really led somewhere. A hero who stays where she is would
            // pass the checks below.
            if (Vector3.Distance(own[0], own[^1]) < far)
                mWrong.Add($"She {what}, and comes only from {own[0]} to {own[^1]}.");
            // Skip moves the index by one: for seen[1] the index is 0, so each place is compared
            // with the one in the frame before.
            Vector3[] leaps = [.. seen.Skip(1).Where((place, i) => Vector3.Distance(place, seen[i]) > STRIDE)];
            // Measured to the nearest point of her whole path and not to her place in the same
            // frame, so a mere delay doesn't count as astray.
            Vector3[] astray = [.. seen.Where(place => own.Min(other => Vector3.Distance(place, other)) > TOO_FAR)];
            // Up to three leaps pass as late messages, but not a single place astray.
            if (leaps.Length > LATE || astray.Length > 0)
                mWrong.Add($"She {what}, and Anna sees her leap to {string.Join(", ", leaps)}, and astray at {string.Join(", ", astray)}.");
        }
    }

    /// <summary>The first time her figure for the horse has to be loaded.</summary>
    [Fact]
    public void Who_gets_on_behind_a_friend_and_off_again_is_seen_in_every_frame()
    {
        Friend wren = mFriends.Invite("Wren"), anna = mFriends.Invite("Anna", calling: 2), mira = mFriends.Invite("Mira");
        mFriends.LetBeasts(areThere: false);
        mFriends.Put(mira, mMeadow + new Vector3(-3, 0, 6));
        mFriends.Put(wren, mMeadow);
        mFriends.Put(anna, mMeadow + 2 * Vector3.UnitX);
        var deeds = new Deeds(mFriends);
        deeds.Do(deeds.Mount(wren));
        string deed = "";
        // Runs in each frame for all three clients, also those of the two riders. It reads the
        // variable at that moment, so a finding names the step in which it arose.
        mFriends.EachFrame = () => mWrong.AddRange(mFriends.All
            .Where(friend => !friend.IsSeen(anna.Hero, wren.Hero))
            .Select(friend => $"{friend.Name} doesn't see who {deed}."));
        // The second round repeats both steps when the figure has been loaded already.
        for (int i = 0; i < 2; i++)
        {
            deed = "gets on";
            deeds.Do(deeds.SitBehind(anna, wren));
            deed = "gets off";
            deeds.Do(deeds.GetOff(anna));
        }
        Assert.True(mWrong.Count == 0, string.Join('\n', mWrong));
    }

    /// <summary>All that has happened meanwhile comes at once, and is over by now.</summary>
    [Fact]
    public void Who_got_no_frames_for_a_while_finds_the_others_where_they_are()
    {
        const int LONG = 5;
        Friend wren = mFriends.Invite("Wren"), anna = mFriends.Invite("Anna", calling: 2);
        mFriends.LetBeasts(areThere: false);
        mFriends.Put(anna, mMeadow + new Vector3(-3, 0, 6));
        var deeds = new Deeds(mFriends);
        foreach (string[] names in (string[][])[["sits and walks on"], ["strikes", "rides"], ["is thrown", "dances and rides off"]])
        {
            mFriends.Put(wren, mMeadow);
            mFriends.Step(SECOND);
            // From here until she wakes, Anna's client gets no frames, while the others go on.
            anna.IsAsleep = true;
            deeds.Do(names.SelectMany(name => deeds.Alone[name](wren)));
            mFriends.Step(2 * SECOND);
            anna.IsAsleep = false;
            anna.Wake(LONG);
            mFriends.Step(2 * SECOND);
            mFriends.Settle();
            mFriends.Step(2 * SECOND);
            Compare(wren, anna, string.Join(" and ", names));
            deeds.Do(deeds.Rest(wren));
        }
        Assert.True(mWrong.Count == 0, string.Join('\n', mWrong));
    }

    /// <summary>As "benchmarks -- friends 1 100" tells them.</summary>
    [Fact]
    public void Whatever_three_friends_do_at_once_they_know_where_everybody_is_and_can_go_on()
    {
        foreach (string name in (string[])["Wren", "Anna", "Mira"])
            mFriends.Invite(name);
        // The same three friends play all the stories, so each one begins with what the last has
        // left behind.
        for (int seed = 1; seed <= STORIES; seed++)
        {
            var story = new Story(mFriends, seed);
            if (story.Play() is { Length: > 0 } wrong)
                mWrong.Add($"{seed}: {wrong}After: {story}.");
        }
        Assert.True(mWrong.Count == 0, string.Join('\n', mWrong));
    }

    [Fact]
    public void Friends_who_go_to_one_place_stand_beside_one_another()
    {
        const int ODO = 41, KITE = 4;
        Friend[] all = [.. new[] { "Wren", "Anna", "Mira" }.Select(name => mFriends.Invite(name))];
        mFriends.LetBeasts(areThere: false);
        foreach (int row in (int[])[ODO, KITE])
        {
            // All start from one spot, so they have to part on the way or at the goal.
            foreach (Friend friend in all)
                mFriends.Put(friend, row == ODO ? new(-7, 0, 7) : new(8, 0, 2));
            // The kind is checked too, so that a player whose row has the same number isn't
            // approached.
            foreach (Friend friend in all)
                friend.Run($"""
                    local entities = require("entities")
                    for _, entity in pairs(entities.all) do
                        if entity.row == {row} and entity.kind ~= entities.PLAYER then require("play.task").approach(entity) end
                    end
                    """);
            mFriends.Step(8 * SECOND);
            Vector3[] places = [.. all.Select(friend => mFriends.HeroOf(friend).Position)];
            // The kite is reached only in the air, so whoever is still on the ground hasn't
            // arrived.
            if (row == KITE)
                Assert.All(places, place => Assert.True(place.Y > 3, $"{place}"));
            // Compares neighbours in a ring: 0 with 1, 1 with 2, 2 with 0. For three friends these
            // are all the pairs; with a fourth, 0 and 2 would go unchecked.
            for (int i = 0; i < places.Length; i++)
                Assert.True(Vector3.Distance(places[i], places[(i + 1) % places.Length]) > 0.9f, $"{row}: {string.Join(", ", places)}");
        }
    }

    [Fact]
    public void Who_sets_out_for_a_friend_below_the_cliff_follows_her_to_where_she_goes()
    {
        const float NEAR = 3;
        Friend anna = mFriends.Invite("Anna"), wren = mFriends.Invite("Wren");
        mFriends.LetBeasts(areThere: false);
        mFriends.Put(anna, new(20, 3.6f, 6));
        mFriends.Put(wren, new(-8, 0, -19));
        mFriends.Step(2 * SECOND);
        anna.Run($"local friends = require('play.friends') friends.goTo(friends.all[{wren.Hero}])");
        mFriends.Step(SECOND);
        // Moves the goal while Anna is still on her way, about 37 metres from where Wren was. She
        // arrives only if she follows Wren instead of the first place.
        mFriends.Put(wren, mMeadow);
        mFriends.Until(() => Vector3.Distance(mFriends.HeroOf(anna).Position, mFriends.HeroOf(wren).Position) < NEAR, "Anna beside her");
    }

    [Fact]
    public void Who_hides_from_beasts_is_still_seen_by_his_friends()
    {
        Friend wren = mFriends.Invite("Wren"), anna = mFriends.Invite("Anna", calling: 2);
        mFriends.LetBeasts(areThere: false);
        mFriends.Put(anna, mMeadow + new Vector3(-3, 0, 6));
        mFriends.Put(wren, mMeadow);
        var deeds = new Deeds(mFriends);
        deeds.Do(deeds.Hide(wren));
        Compare(wren, anna, "hides");
        Assert.Empty(mWrong);
    }

    [Fact]
    public void Who_was_beaten_stands_again_where_she_fell_after_a_friends_press()
    {
        Friend wren = mFriends.Invite("Wren"), anna = mFriends.Invite("Anna", calling: 2);
        mFriends.LetBeasts(areThere: false);
        mFriends.Put(wren, mMeadow);
        mFriends.Put(anna, mMeadow + new Vector3(-3, 0, 3));
        Hero fallen = mFriends.HeroOf(wren);
        // Taken once, before the first blow. Both rounds measure against it, so small shifts can't
        // add up unnoticed.
        Vector3 body = fallen.Position;
        // At once, and after she has gone away as a shade.
        foreach (int wait in (int[])[SECOND / 2, 3 * SECOND])
        {
            // She deals the blow herself, with her full life as damage, so no beast is needed.
            mFriends.Touch(_ => fallen.TakeDamage(fallen, fallen.MaxLife));
            mFriends.Step(wait);
            // She tries to walk for a second while she is beaten. Even so, she must stand up where
            // her body lay.
            wren.Press(Key.W, down: true);
            mFriends.Step(SECOND);
            wren.Press(Key.W, down: false);
            anna.Press(Key.E, down: true);
            mFriends.Step(2);
            anna.Press(Key.E, down: false);
            mFriends.Step(4 * SECOND);
            mFriends.Settle();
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
        Friend wren = mFriends.Invite("Wren"), anna = mFriends.Invite("Anna");
        mFriends.LetBeasts(areThere: false);
        mFriends.Put(wren, new(-16, 0, 1));
        mFriends.Put(anna, new(-15, 0, 2));
        var deeds = new Deeds(mFriends);
        deeds.Do(deeds.Mount(wren));
        deeds.Do(deeds.SitBehind(anna, wren));
        wren.Run("require('play.hero').walkTo(-20.4, 0.5, -2.9)");
        mFriends.Until(() => wren.Place == HOLLOW && wren.IsThere, "the hollow");
        mFriends.Settle();
        mFriends.Step(SECOND);
        Assert.Equal(VALLEY, anna.Place);
        Reads(wren, "Anna has got off at the gate");
        // Nobody may write before the place is open, so this wait has to precede the messages.
        mFriends.Step(OPENS);

        deeds.Do(deeds.Write(wren, "He is huge!"));
        deeds.Do(deeds.Write(anna, "Roll!"));
        mFriends.Settle();
        mFriends.Step(SECOND);
        Reads(anna, "(The Hollow): He is huge!");
        Reads(wren, "(Kestrun Valley): Roll!");

        // The answer to what she says as she sets out finds her in the next place.
        wren.Run("require('play.chat').say = function(_, _, answered) answer = answered end");
        // Wren starts in the hollow. On the way to the valley the answer is 0 and the line stays
        // empty; on the way back it is 306, and her text must be in the line again.
        foreach ((int place, int code, string left) in (ReadOnlySpan<(int, int, string)>)[(VALLEY, 0, ""), (HOLLOW, 306, "Wait!")])
        {
            deeds.Do(deeds.Write(wren, "Wait!"));
            deeds.Do(deeds.GoTo(wren, place));
            mFriends.Step(OPENS);
            wren.Run($$"""
                answer({ retcode = {{code}} })
                local line = Engine.SceneObject.Find("Windows/valley/say"):GetComponent(Engine.InputField).Value
                assert(line == "{{left}}", line)
                """);
        }

        // The last argument of find turns patterns off, so the brackets in "(The Hollow)" are
        // plain text. The text stands in single quotes in the script and therefore can't contain
        // one.
        static void Reads(Friend friend, string text) =>
            friend.Run($"assert(table.concat(require('messages').getTexts(true), ' '):find('{text}', 1, true), '{text}')");
    }

    /// <summary>Her client tells the scripts nothing of the ways of those whom she doesn't see.</summary>
    [Fact]
    public void Who_looks_back_finds_a_friend_with_a_free_seat_where_he_is_by_now()
    {
        Friend wren = mFriends.Invite("Wren"), anna = mFriends.Invite("Anna");
        mFriends.LetBeasts(areThere: false);
        mFriends.Put(wren, mMeadow);
        mFriends.Put(anna, mMeadow + new Vector3(0, 0, -2.5f));
        var deeds = new Deeds(mFriends);
        deeds.Do(deeds.Mount(anna));
        // Wren has to look away before Anna rides off, or her client would learn the way and the
        // test would prove nothing.
        TurnRound(wren);
        anna.Press(Key.W, down: true);
        mFriends.Step(SECOND / 2);
        anna.Press(Key.W, down: false);
        mFriends.Settle();
        // Anna began 2.5 metres away, so this shows that she has left the place where Wren last
        // saw her.
        Assert.InRange(mFriends.HeroOf(anna).DistanceTo(mFriends.HeroOf(wren).Position), 4.5f, 7.9f);
        // E means only whom she sees.
        TurnRound(wren);
        wren.Press(Key.E, down: true);
        mFriends.Step();
        wren.Press(Key.E, down: false);
        mFriends.Step(3 * SECOND);
        Assert.Equal(mFriends.HeroOf(anna), mFriends.HeroOf(wren).Riding.Rider);
    }

    /// <summary>Places with a wall half a second ahead: one that stops who goes on, and one that leads him aside.</summary>
    private (string Name, Vector3 Place)[] FindWalls()
    {
        Vector3 ahead = -Vector3.UnitZ, straight = default, slanting = default;
        mFriends.Touch(world =>
        {
            NavMesh ground = world.StartPlace.Ground;
            // Tries 60 lines, half a metre apart. Each goes up to 40 metres ahead to a wall, and
            // then 3 metres further by sliding along it.
            for (float x = -15; x < 15; x += 0.5f)
            {
                Vector3 start = ground.FindNearest(new(x, 0, 5)), wall = ground.WalkStraight(start, start + ahead * 40);
                float aside = Vector3.Distance(ground.SlideTo(wall, wall + ahead * 3), wall);
                // A slide of 0.05 metres means a wall that stops, one of 1.8 a wall that leads
                // aside. One of 0.5 or 2.8 is neither and is passed over. The last match of each
                // kind wins, and the place lies two metres before the wall.
                if (aside < 0.1f)
                    straight = wall - 2 * ahead;
                else if (aside is > 1 and < 2.5f)
                    slanting = wall - 2 * ahead;
            }
        });
        // The default value stands for "not found", so a change to the valley's ground can make
        // this fail before any deed is tried.
        Assert.True(straight != default && slanting != default);
        return [("a wall", straight), ("a slanting wall", slanting)];
    }

    /// <summary>
    /// Half a turn, then 15 frames for the camera to follow. A second call restores the view, so
    /// calls come in pairs where the old direction matters.
    /// </summary>
    private void TurnRound(Friend friend)
    {
        friend.Run($"require('play.camera').turn({ROUND}, 0)");
        mFriends.Step(SECOND / 2);
    }
}

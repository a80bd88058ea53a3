using System.Numerics;
using Engine;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>Two or three players, each with a whole client: what one does, the others see.</summary>
[Collection(WorldTest.NAME)]
public sealed class MultiplayerJourney : IDisposable
{
    private const int VALLEY = 1001, HOLLOW = 5001;
    private const int ARCHER = 2;
    /// <summary>The number of frames in one second.</summary>
    private const int SECOND = 30;

    /// <summary>A position in the valley with free ground around it.</summary>
    private static readonly Vector3 mMeadow = new(-2, 0, 5);
    /// <summary>A position near the meadow, from which a player sees it.</summary>
    private static readonly Vector3 mViewpoint = mMeadow + new Vector3(-3, 0, 6);

    private readonly MultiplayerGame mGame = new(seed: 1);
    private readonly PlayerActions mActions;
    private readonly List<string> mProblems = [];

    public MultiplayerJourney() => mActions = new PlayerActions(mGame);

    public void Dispose() => mGame.Dispose();

    [Fact]
    public void After_every_action_another_player_sees_the_heros_real_state_and_position()
    {
        GameClient wren = mGame.Join("Wren"), anna = mGame.Join("Anna", ARCHER);
        mGame.SetMonstersPresent(false);
        mGame.MoveHero(anna, mViewpoint);

        // Anna watches Wren, or looks away until the action has ended.
        foreach ((string name, Func<GameClient, IEnumerable<int>> action) in mActions.Basic)
        {
            foreach (bool isSeen in (bool[])[true, false])
                Check(isSeen ? name : $"{name} unseen", mMeadow, action(wren), isSeen);
        }
        // A wall stops the hero. Both clients must stop it at the same position.
        foreach ((string wall, Vector3 position) in FindWalls())
        {
            foreach (string name in (string[])["walks", "rolls", "is thrown"])
                Check($"{name} before {wall}", position, mActions.Basic[name](wren), isSeen: true);
        }
        CheckPassenger(driver: anna, passenger: wren);
        AssertNoProblems();

        void Check(string what, Vector3 position, IEnumerable<int> action, bool isSeen)
        {
            mGame.MoveHero(wren, position);
            mGame.Until(() => mGame.DescribeDifference(wren, anna) == "", $"the same view of Wren before she {what}");
            if (!isSeen)
                TurnAround(anna);
            mActions.Run(action);
            mGame.Synchronize();
            mGame.Step(SECOND);
            if (!isSeen)
                TurnAround(anna);
            CompareViewsOfHero(wren, anna, what);
        }
    }

    /// <summary>Changes a passenger's hero in several ways. After the ride, it must be able to walk in each place.</summary>
    private void CheckPassenger(GameClient driver, GameClient passenger)
    {
        const float MIN_WALK = 2;
        mGame.MoveHero(driver, mMeadow);
        mGame.MoveHero(passenger, mMeadow + Vector3.UnitX);
        mActions.Run(mActions.Mount(driver));
        mActions.Run(mActions.SitBehind(passenger, driver));
        CompareViewsOfHero(passenger, driver, "sits down behind Anna");
        mActions.Run(mActions.Basic["hides and becomes visible"](passenger));
        CompareViewsOfHero(passenger, driver, "hides and becomes visible on horseback");
        mGame.ChangeServerWorld(_ => mGame.GetServerHero(passenger).AddExperience(100));
        mActions.Run(mActions.Basic["rolls"](passenger));
        mGame.Step(SECOND);
        CompareViewsOfHero(passenger, driver, "wants to roll off the horse");

        foreach (int place in (int[])[HOLLOW, VALLEY])
        {
            mActions.Run(mActions.ChangePlace(passenger, place));
            Vector3 start = GetPosition(passenger);
            mActions.Run(mActions.Basic["walks"](passenger));
            mGame.Step(SECOND);
            if (Vector3.Distance(start, GetPosition(passenger)) < MIN_WALK)
                mProblems.Add($"She can't walk in the place {place}, where she came after a ride.");
        }
        CompareViewsOfHero(passenger, driver, "comes back");
    }

    private static Vector3 GetPosition(GameClient player) => player.GetEntityState(player.HeroId).Position;

    /// <summary>
    /// Compares a hero on its own client with how another client shows it, and with the server. Adds each difference to the problems.
    /// </summary>
    /// <param name="action">What the hero has done, for the message: "rolls".</param>
    private void CompareViewsOfHero(GameClient player, GameClient other, string action)
    {
        foreach (GameClient? observer in (GameClient?[])[other, null])
        {
            string difference = mGame.DescribeDifference(player, observer);
            if (difference != "")
                mProblems.Add($"She {action}. {difference}.");
        }
    }

    private void AssertNoProblems() => Assert.True(mProblems.Count == 0, string.Join('\n', mProblems));

    [Fact]
    public void Another_player_sees_every_arrow_of_a_fast_archer()
    {
        GameClient wren = mGame.Join("Wren"), archer = mGame.Join("Anna", ARCHER);
        mGame.SetMonstersPresent(false);
        mGame.MoveHero(wren, mViewpoint);
        mGame.MoveHero(archer, mMeadow);
        // The first call starts to count.
        archer.CountArrows();
        wren.CountArrows();

        for (int frame = 0; frame < 12 * SECOND; frame++)
        {
            archer.RunScript("require('play.hero').useSkill(1)");
            mGame.Step();
        }
        // The last arrows still fly.
        mGame.Step(2 * SECOND);

        // A shot takes about 0.7 seconds, so there are about 17 shots in 12 seconds.
        Assert.InRange(archer.CountArrows(), 14, 20);
        Assert.Equal(archer.CountArrows(), wren.CountArrows());
    }

    [Fact]
    public void A_charging_or_flying_hero_moves_without_jumps_on_another_client()
    {
        GameClient wren = mGame.Join("Wren"), anna = mGame.Join("Anna", ARCHER);
        mGame.SetMonstersPresent(false);

        // Each movement must lead the hero so many metres away that a jump would be visible.
        mGame.MoveHero(anna, mViewpoint);
        mGame.MoveHero(wren, mMeadow);
        CheckPath("charges", wren, anna, minDistance: 13, mActions.ChargeAsRam(wren));

        Vector3 nearKite = new(9, 0, -1);
        mGame.MoveHero(anna, nearKite + new Vector3(-2, 0, 2));
        mGame.MoveHero(wren, nearKite);
        CheckPath("flies", wren, anna, minDistance: 10, mActions.Interruptions["flies by a kite"](wren));

        AssertNoProblems();
    }

    /// <summary>Compares the path of a hero with the path that another player sees.</summary>
    /// <param name="minDistance">The metres that the hero must get ahead.</param>
    private void CheckPath(string what, GameClient hero, GameClient observer, float minDistance, IEnumerable<int> action)
    {
        // The metres that a seen position may be beside the real path, and the metres that the hero may move in one frame.
        const float MAX_DEVIATION = 2.3f, MAX_STEP = 0.7f;
        // A message can come late now and then, also the one about the hero's stop. The hero then catches up with one long step.
        const int MAX_LONG_STEPS = 3;
        List<Vector3> realPath = [], seenPath = [];
        mGame.OnFrame = () =>
        {
            realPath.Add(GetPosition(hero));
            seenPath.Add(observer.GetEntityState(hero.HeroId).Position);
        };
        mActions.Run(action);
        mGame.OnFrame = null;

        CompareViewsOfHero(hero, observer, what);
        if (Vector3.Distance(realPath[0], realPath[^1]) < minDistance)
            mProblems.Add($"{hero.Name} {what}, and gets only from {realPath[0]} to {realPath[^1]}.");
        // Without the first position, each index is that of the position before.
        Vector3[] afterLongSteps = [.. seenPath.Skip(1).Where((position, i) => Vector3.Distance(position, seenPath[i]) > MAX_STEP)];
        Vector3[] besidePath = [.. seenPath.Where(position => realPath.Min(other => Vector3.Distance(position, other)) > MAX_DEVIATION)];
        if (afterLongSteps.Length > MAX_LONG_STEPS || besidePath.Length > 0)
            mProblems.Add($"{hero.Name} {what}, and {observer.Name} sees a jump to {string.Join(", ", afterLongSteps)}, " +
                $"and positions beside the path: {string.Join(", ", besidePath)}.");
    }

    [Fact]
    public void A_passenger_is_visible_in_every_frame_of_mounting_and_dismounting()
    {
        GameClient wren = mGame.Join("Wren"), anna = mGame.Join("Anna", ARCHER), mira = mGame.Join("Mira");
        mGame.SetMonstersPresent(false);
        mGame.MoveHero(mira, mViewpoint);
        mGame.MoveHero(wren, mMeadow);
        mGame.MoveHero(anna, mMeadow + 2 * Vector3.UnitX);
        mActions.Run(mActions.Mount(wren));

        string action = "";
        mGame.OnFrame = () => mProblems.AddRange(mGame.Clients
            .Where(client => !client.IsShownOnce(anna.HeroId, wren.HeroId))
            .Select(client => $"{client.Name} doesn't see Anna while she {action}."));
        // The first time, the clients have to load the passenger's figure.
        for (int i = 0; i < 2; i++)
        {
            action = "gets on";
            mActions.Run(mActions.SitBehind(anna, wren));
            action = "gets off";
            mActions.Run(mActions.GetOff(anna));
        }
        AssertNoProblems();
    }

    [Fact]
    public void A_client_that_was_paused_shows_the_others_where_they_are_now()
    {
        const int PAUSE_SECONDS = 5;
        GameClient wren = mGame.Join("Wren"), anna = mGame.Join("Anna", ARCHER);
        mGame.SetMonstersPresent(false);
        mGame.MoveHero(anna, mViewpoint);

        foreach (string[] names in (string[][])[["sits and walks on"], ["attacks", "rides"], ["is thrown", "dances and rides off"]])
        {
            mGame.MoveHero(wren, mMeadow);
            mGame.Step(SECOND);

            // Anna's client misses these actions. It gets all events about them at once when it runs again.
            anna.IsPaused = true;
            mActions.Run(names.SelectMany(name => mActions.Basic[name](wren)));
            mGame.Step(2 * SECOND);
            anna.IsPaused = false;
            anna.StepAfterPause(PAUSE_SECONDS);

            // Wait until Wren's last action has ended, Anna's client knows about it, and her view of Wren has caught up.
            mGame.Step(2 * SECOND);
            mGame.Synchronize();
            mGame.Step(2 * SECOND);
            CompareViewsOfHero(wren, anna, string.Join(" and ", names));
            mActions.Run(mActions.Recover(wren));
        }
        AssertNoProblems();
    }

    /// <summary>The benchmarks play many more of these stories: "dotnet run --project benchmarks -- friends 1 100".</summary>
    [Fact]
    public void After_random_actions_of_three_players_all_clients_show_the_same_and_all_heroes_can_act()
    {
        const int STORIES = 4;
        foreach (string name in (string[])["Wren", "Anna", "Mira"])
            mGame.Join(name);

        for (int seed = 1; seed <= STORIES; seed++)
        {
            var story = new RandomGroupStory(mGame, seed);
            string problems = story.PlayAndCheck();
            if (problems != "")
                mProblems.Add($"{seed}: {problems}After: {story}.");
        }
        AssertNoProblems();
    }

    [Fact]
    public void Players_who_go_to_the_same_entity_stand_beside_one_another()
    {
        // Rows of the tables "npc" and "doodad".
        const int ODO = 41, KITE = 4;
        const float MIN_DISTANCE = 0.9f;
        const float RIDGE_HEIGHT = 3;
        GameClient[] players = [.. new[] { "Wren", "Anna", "Mira" }.Select(name => mGame.Join(name))];
        mGame.SetMonstersPresent(false);

        foreach (int row in (int[])[ODO, KITE])
        {
            Vector3 startNearEntity = row == ODO ? new(-7, 0, 7) : new(8, 0, 2);
            foreach (GameClient player in players)
                mGame.MoveHero(player, startNearEntity);
            foreach (GameClient player in players)
                player.RunScript($"""
                    local entities = require("entities")
                    for _, entity in pairs(entities.all) do
                        if entity.row == {row} and entity.kind ~= entities.PLAYER then require("play.task").approach(entity) end
                    end
                    """);
            mGame.Step(8 * SECOND);

            Vector3[] positions = [.. players.Select(player => mGame.GetServerHero(player).Position)];
            // The kite takes all of them up to the ridge.
            if (row == KITE)
                Assert.All(positions, position => Assert.True(position.Y > RIDGE_HEIGHT, $"{position}"));
            for (int i = 0; i < positions.Length; i++)
            {
                Vector3 next = positions[(i + 1) % positions.Length];
                Assert.True(Vector3.Distance(positions[i], next) > MIN_DISTANCE, $"{row}: {string.Join(", ", positions)}");
            }
        }
    }

    [Fact]
    public void A_hero_on_the_way_to_a_friend_follows_when_the_friend_moves()
    {
        const float ARRIVAL_DISTANCE = 3;
        GameClient anna = mGame.Join("Anna"), wren = mGame.Join("Wren");
        mGame.SetMonstersPresent(false);
        // Anna is on the ridge, and Wren below it, far away.
        mGame.MoveHero(anna, new(20, 3.6f, 6));
        mGame.MoveHero(wren, new(-8, 0, -19));
        mGame.Step(2 * SECOND);

        anna.RunScript($"local friends = require('play.friends') friends.goTo(friends.all[{wren.HeroId}])");
        mGame.Step(SECOND);
        mGame.MoveHero(wren, mMeadow);

        Hero annasHero = mGame.GetServerHero(anna), wrensHero = mGame.GetServerHero(wren);
        mGame.Until(() => Vector3.Distance(annasHero.Position, wrensHero.Position) < ARRIVAL_DISTANCE, "Anna beside Wren");
    }

    [Fact]
    public void A_hero_that_hides_from_monsters_stays_visible_to_friends()
    {
        GameClient wren = mGame.Join("Wren"), anna = mGame.Join("Anna", ARCHER);
        mGame.SetMonstersPresent(false);
        mGame.MoveHero(anna, mViewpoint);
        mGame.MoveHero(wren, mMeadow);

        mActions.Run(mActions.Hide(wren));

        Assert.True(anna.FindVisibleFighters([wren.HeroId]).Single().IsShown);
        CompareViewsOfHero(wren, anna, "hides");
        AssertNoProblems();
    }

    [Fact]
    public void A_friend_can_help_a_defeated_hero_up_where_it_fell()
    {
        GameClient wren = mGame.Join("Wren"), anna = mGame.Join("Anna", ARCHER);
        mGame.SetMonstersPresent(false);
        mGame.MoveHero(wren, mMeadow);
        mGame.MoveHero(anna, mMeadow + new Vector3(-3, 0, 3));
        Hero fallen = mGame.GetServerHero(wren);
        Vector3 position = fallen.Position;

        // The first time, the friend helps at once. The second time, the hero has become a shade, which takes 2 seconds, and has walked
        // away from where it fell.
        foreach (int wait in (int[])[SECOND / 2, 3 * SECOND])
        {
            mGame.ChangeServerWorld(_ => fallen.TakeDamage(fallen, fallen.MaxHealth));
            mGame.Step(wait);
            wren.Press(Key.W, down: true);
            mGame.Step(SECOND);
            wren.Press(Key.W, down: false);

            anna.Press(Key.E, down: true);
            mGame.Step(2);
            anna.Press(Key.E, down: false);
            mGame.Step(4 * SECOND);
            mGame.Synchronize();

            Assert.True(fallen.CanBeHit);
            Assert.InRange(Vector3.Distance(position, fallen.Position), 0, 0.1f);
            CompareViewsOfHero(wren, anna, "was helped up");
        }
        AssertNoProblems();
    }

    [Fact]
    public void A_passenger_gets_off_at_the_gate_and_both_players_can_still_chat()
    {
        // Frames after which the player sees a new place, and can write.
        const int ARRIVAL_TIME = 7 * SECOND;
        GameClient wren = mGame.Join("Wren"), anna = mGame.Join("Anna");
        mGame.SetMonstersPresent(false);
        mGame.MoveHero(wren, new(-16, 0, 1));
        mGame.MoveHero(anna, new(-15, 0, 2));
        mActions.Run(mActions.Mount(wren));
        mActions.Run(mActions.SitBehind(anna, wren));

        // The gate to the hollow is there. Each player has a hollow of their own, so the passenger stays in the valley.
        wren.RunScript("require('play.hero').walkTo(-20.4, 0.5, -2.9)");
        mGame.Until(() => wren.PlaceId == HOLLOW && wren.IsInGame, "the hollow");
        mGame.Synchronize();
        mGame.Step(SECOND);
        Assert.Equal(VALLEY, anna.PlaceId);
        AssertMessage(wren, "Anna has got off at the gate");
        mGame.Step(ARRIVAL_TIME);

        mActions.Run(mActions.WriteMessage(wren, "He is huge!"));
        mActions.Run(mActions.WriteMessage(anna, "Roll!"));
        mGame.Synchronize();
        mGame.Step(SECOND);
        AssertMessage(anna, "(The Hollow): He is huge!");
        AssertMessage(wren, "(Kestrun Valley): Roll!");

        // The server's reply to a message can arrive after a change of place. A refused message is then in the input field again.
        const int SUCCESS = 0, REFUSED = 306;
        wren.RunScript("require('play.chat').say = function(_, _, onReply) answer = onReply end");
        foreach ((int place, int resultCode, string expectedInput) in
            (ReadOnlySpan<(int, int, string)>)[(VALLEY, SUCCESS, ""), (HOLLOW, REFUSED, "Wait!")])
        {
            mActions.Run(mActions.WriteMessage(wren, "Wait!"));
            mActions.Run(mActions.ChangePlace(wren, place));
            mGame.Step(ARRIVAL_TIME);
            wren.RunScript($$"""
                answer({ retcode = {{resultCode}} })
                local line = Engine.SceneObject.Find("Windows/valley/say"):GetComponent(Engine.InputField).Value
                assert(line == "{{expectedInput}}", line)
                """);
        }

        static void AssertMessage(GameClient player, string text) =>
            player.RunScript($"assert(table.concat(require('messages').getTexts(true), ' '):find('{text}', 1, true), '{text}')");
    }

    [Fact]
    public void A_hero_can_mount_behind_a_friend_who_has_ridden_on_while_out_of_view()
    {
        GameClient wren = mGame.Join("Wren"), anna = mGame.Join("Anna");
        mGame.SetMonstersPresent(false);
        mGame.MoveHero(wren, mMeadow);
        mGame.MoveHero(anna, mMeadow + new Vector3(0, 0, -2.5f));
        mActions.Run(mActions.Mount(anna));

        // Wren's client doesn't tell its scripts how entities move that the player doesn't see.
        TurnAround(wren);
        anna.Press(Key.W, down: true);
        mGame.Step(SECOND / 2);
        anna.Press(Key.W, down: false);
        mGame.Synchronize();
        // The horse is too far away to mount it from there, but near enough to be the target of the key E.
        Assert.InRange(mGame.GetServerHero(anna).GetHorizontalDistance(mGame.GetServerHero(wren).Position), 4.5f, 7.9f);

        // The key E works only for entities that the player sees.
        TurnAround(wren);
        wren.Press(Key.E, down: true);
        mGame.Step();
        wren.Press(Key.E, down: false);
        mGame.Step(3 * SECOND);
        Assert.Equal(mGame.GetServerHero(anna), mGame.GetServerHero(wren).Riding.Driver);
    }

    /// <summary>
    /// Finds positions in the valley with a wall two metres to the south: one wall stops a walking hero, and one along which it slides.
    /// </summary>
    private (string Name, Vector3 Position)[] FindWalls()
    {
        Vector3 south = -Vector3.UnitZ, beforeStraightWall = default, beforeSlantingWall = default;
        mGame.ChangeServerWorld(world =>
        {
            NavMesh ground = world.StartPlace.Ground;
            for (float x = -15; x < 15; x += 0.5f)
            {
                Vector3 start = ground.FindNearest(new(x, 0, 5));
                Vector3 wall = ground.WalkStraight(start, start + south * 40);
                float slideDistance = Vector3.Distance(ground.SlideTo(wall, wall + south * 3), wall);
                if (slideDistance < 0.1f)
                    beforeStraightWall = wall - 2 * south;
                else if (slideDistance is > 1 and < 2.5f)
                    beforeSlantingWall = wall - 2 * south;
            }
        });
        Assert.True(beforeStraightWall != default && beforeSlantingWall != default);
        return [("a wall", beforeStraightWall), ("a slanting wall", beforeSlantingWall)];
    }

    /// <summary>Turns a player's camera by 180 degrees.</summary>
    private void TurnAround(GameClient player)
    {
        const int HALF_TURN_PIXELS = 720;
        player.RunScript($"require('play.camera').turn({HALF_TURN_PIXELS}, 0)");
        mGame.Step(SECOND / 2);
    }
}

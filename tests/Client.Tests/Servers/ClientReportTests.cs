using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests how the server checks what a client reports about its hero.</summary>
public sealed class ClientReportTests : ServerWorldTest
{
    /// <summary>The speed of heroes on foot, in metres per second.</summary>
    private const float WALKING_SPEED = 4.5f;
    /// <summary>How far a hero may move at once after it has stood still, in metres.</summary>
    private const float MAX_SAVED_DISTANCE = 6;

    private const int QUICK_SHOT = 201;

    [Fact]
    public void A_hero_that_walks_at_its_normal_speed_moves_and_other_players_see_it()
    {
        const int STEPS = 20;
        const float STEP_TIME = 0.2f, STEP_LENGTH = WALKING_SPEED * STEP_TIME;
        FakePlayer player = AddPlayer("Wren"), viewer = AddPlayer("Anna");
        Hero hero = player.Hero!;
        Vector3 start = hero.Position;

        for (int i = 1; i <= STEPS; i++)
        {
            Wait(STEP_TIME);
            ReportPosition(player, start + new Vector3(0, 0, -STEP_LENGTH * i));
        }

        Assert.Equal(STEPS * STEP_LENGTH, hero.GetHorizontalDistance(start), 0.01f);
        Assert.Empty(player.GetEvents("PositionRevise"));
        SpObject movement = viewer.GetEvents("EntityMove", hero).Last();
        Assert.Equal(FixedPoint.From(WALKING_SPEED), movement["speed"]!.AsLong());
    }

    [Theory]
    [InlineData(0, 0, -9)]
    [InlineData(60, 0, 0)]
    [InlineData(1e16f, -1e16f, 1e16f)]
    public void A_hero_that_is_suddenly_too_far_away_is_moved_back(float x, float y, float z)
    {
        FakePlayer player = AddPlayer("Wren");
        Vector3 start = player.Hero!.Position;

        ReportPosition(player, start + new Vector3(x, y, z));

        Assert.Equal(start, player.Hero.Position);
        Assert.Single(player.GetEvents("PositionRevise"));
    }

    [Fact]
    public void A_hero_that_is_leaving_for_another_place_is_not_moved_back()
    {
        FakePlayer player = AddPlayer("Wren");
        Vector3 start = player.Hero!.Position;
        LeaveForPlace(player, HOLLOW);

        ReportPosition(player, start);

        Assert.Empty(player.GetEvents("PositionRevise"));
    }

    /// <summary>The client moves the ghost until it receives that the hero is up again.</summary>
    [Fact]
    public void Late_reports_about_the_ghost_do_not_move_a_hero_that_was_helped_up()
    {
        FakePlayer player = AddPlayer("Wren"), friend = AddPlayer("Anna");
        Hero hero = player.Hero!;
        Vector3 bodyPosition = hero.Position;
        friend.Hero!.Position = bodyPosition;
        hero.TakeDamage(FindEntity<Monster>(), hero.MaxHealth);
        // After 2 seconds, the hero can walk as a ghost.
        Wait(2.5);
        ReportPosition(player, bodyPosition + new Vector3(0, 0, -3));
        Assert.Equal(3, hero.GetHorizontalDistance(bodyPosition), 0.01f);

        hero.Defeat.StartHelpFrom(friend.Hero);
        WaitUntil(() => !hero.Defeat.IsDefeated);
        // The ghost's next step.
        ReportPosition(player, bodyPosition + new Vector3(0, 0, -3.1f));
        Assert.Equal(bodyPosition, hero.Position);

        // From then on, the hero can walk as usual.
        Wait(0.2);
        ReportPosition(player, bodyPosition + new Vector3(0, 0, -0.9f));
        Assert.Equal(0.9f, hero.GetHorizontalDistance(bodyPosition), 0.01f);
    }

    /// <summary>The client lets the hero walk until it receives the event about the hit.</summary>
    [Fact]
    public void Late_reports_do_not_move_a_hero_that_a_hit_has_thrown()
    {
        const int DISTANCE = 4;
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        Vector3 start = hero.Position;

        hero.FlyFromHit(new() { dis = -DISTANCE, duration = 0.5f });
        Vector3 end = hero.Position;
        ReportPosition(player, start);
        Assert.Equal(DISTANCE, MathF.Round(Vector3.Distance(start, end)));
        Assert.Equal(end, hero.Position);

        // The hero can walk again after the flight.
        Wait(0.6);
        ReportPosition(player, Vector3.Lerp(end, start, 0.2f));
        Assert.Equal(0.2f * DISTANCE, hero.GetHorizontalDistance(end), 0.05f);
    }

    [Fact]
    public void A_defeated_hero_does_not_walk()
    {
        FakePlayer player = AddPlayer("Wren"), viewer = AddPlayer("Anna");
        Hero hero = player.Hero!;
        hero.TakeDamage(FindEntity<Monster>(), hero.MaxHealth);

        RequestMove(player, hero.Position, hero.Position + new Vector3(0, 0, -3));

        // Other players receive the hero's current position also as the target of its movement.
        SpObject movement = viewer.GetEvents("EntityMove", hero).Last();
        Assert.Equal(movement["curz"]!.AsLong(), movement["tarz"]!.AsLong());
    }

    [Fact]
    public void A_hero_stays_on_the_ground_if_its_client_reports_a_position_in_the_air()
    {
        FakePlayer player = AddPlayer("Wren");
        Vector3 start = player.Hero!.Position;

        ReportPosition(player, start + new Vector3(0, 500, 0));

        Assert.Equal(0, Vector3.Distance(start, player.Hero.Position), 0.05f);
    }

    [Fact]
    public void A_hero_does_not_get_faster_if_its_client_reports_more_positions()
    {
        const int REPORTS = 100;
        const float STEP_TIME = 0.1f;
        const float POSSIBLE_DISTANCE = REPORTS * STEP_TIME * WALKING_SPEED;
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;

        float walkedDistance = 0;
        for (int i = 0; i < REPORTS; i++)
        {
            Wait(STEP_TIME);
            // The reported steps are twice as long as the hero can walk in this time. It walks to and fro, to stay in the valley.
            int direction = i / 10 % 2 == 0 ? -1 : 1;
            Vector3 position = hero.Position;
            ReportPosition(player, position + new Vector3(0, 0, direction * 2 * WALKING_SPEED * STEP_TIME));
            walkedDistance += hero.GetHorizontalDistance(position);
        }

        // The server refuses so many of the steps that the hero isn't faster than usual. It tolerates a slightly higher speed,
        // and some more metres after the hero has stood still.
        Assert.InRange(walkedDistance, POSSIBLE_DISTANCE, POSSIBLE_DISTANCE * 1.2f + MAX_SAVED_DISTANCE);
    }

    /// <summary>The hero has been turned into a ram, which is slower than the charge.</summary>
    [Fact]
    public void A_hero_has_the_speed_of_a_skill_only_while_the_skill_moves_it()
    {
        const int RAMS_COAT = 103, RAMS_CHARGE = 311;
        const float CHARGE_SPEED = 6.5f;
        FakePlayer player = AddPlayer("Wren"), viewer = AddPlayer("Anna");
        Hero hero = player.Hero!;
        hero.Buffs.Add(RAMS_COAT, hero);
        Wait(0.2);
        Assert.False(CanRunForThreeSeconds());

        Assert.Equal(SUCCESS, UseSkill(player, RAMS_CHARGE, step: 1));
        Assert.True(CanRunForThreeSeconds());
        SpObject movement = viewer.GetEvents("EntityMove", hero).Last();
        Assert.Equal(FixedPoint.From(CHARGE_SPEED), movement["speed"]!.AsLong());
        Assert.Equal(1, movement["isSkilling"]!.AsInt());

        // The server accepts this speed until 4 seconds after the last hit of the charge.
        Wait(3);
        Assert.False(CanRunForThreeSeconds());

        // Returns whether the server accepts that the hero runs as fast as the charge.
        bool CanRunForThreeSeconds()
        {
            const float STEP_TIME = 0.2f;
            var step = new Vector3(0, 0, -CHARGE_SPEED * STEP_TIME);
            int correctionsBefore = player.GetEvents("PositionRevise").Count();
            for (int i = 1; i <= 15; i++)
            {
                Wait(STEP_TIME);
                Vector3 position = hero.Position + step;
                RequestMove(player, position, position + step, isSkilling: true);
            }
            return player.GetEvents("PositionRevise").Count() == correctionsBefore;
        }
    }

    /// <summary>The tables list only the first skill of a chain among the skills of a calling.</summary>
    [Fact]
    public void The_second_skill_of_a_chain_causes_damage_too()
    {
        const int SECOND_LUNGE = 111;
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayerBeside(ram);

        foreach (int skill in (int[])[LUNGE, SECOND_LUNGE])
        {
            Assert.Equal(SUCCESS, UseSkill(player, skill, step: 1));
            UseSkill(player, skill, LUNGE_HIT_STEP, ram.Id);
            Wait(0.7);
        }

        Assert.Equal(2, player.GetDamageBy(player.Hero!).Count());
    }

    [Fact]
    public void A_skill_hits_nobody_before_it_has_begun()
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayerBeside(ram);

        UseSkill(player, LUNGE, LUNGE_HIT_STEP, ram.Id);
        Wait(0.5);

        Assert.Equal(ram.MaxHealth, ram.Health);
    }

    [Fact]
    public void A_skill_hits_each_target_once_however_often_the_client_reports_it()
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayerBeside(ram);
        UseSkill(player, LUNGE, step: 1);

        // Unknown targets and the hero itself are ignored.
        UseSkill(player, LUNGE, LUNGE_HIT_STEP, ram.Id, ram.Id, long.MaxValue, -1, 0, player.Hero!.Id);
        UseSkill(player, LUNGE, LUNGE_HIT_STEP, ram.Id);
        Wait(0.3);

        SpObject attack = Assert.Single(player.GetDamageBy(player.Hero));
        Assert.Equal(ram.Id, ProtoHelper.ToRecords(attack["list"]).Single()["eid"]!.AsLong());
    }

    [Fact]
    public void A_skill_does_not_hit_a_target_out_of_reach()
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayerBeside(ram);
        player.Hero!.Position += new Vector3(0, 0, 12);

        Assert.Equal(SUCCESS, UseSkill(player, LUNGE, step: 1));
        UseSkill(player, LUNGE, LUNGE_HIT_STEP, ram.Id);
        Wait(0.5);

        Assert.Equal(ram.MaxHealth, ram.Health);
    }

    [Fact]
    public void A_hero_can_begin_only_its_own_skills_and_only_one_at_a_time()
    {
        FakePlayer player = AddPlayer("Wren", DANCER);
        // This skill belongs to archers.
        Assert.Equal(Refusal.NOT_NOW, UseSkill(player, QUICK_SHOT, step: 1));

        Assert.Equal(SUCCESS, UseSkill(player, LUNGE, step: 1));
        Assert.Equal(Refusal.NOT_NOW, UseSkill(player, LUNGE, step: 1));

        Wait(2);
        Assert.Equal(SUCCESS, UseSkill(player, LUNGE, step: 1));
    }

    /// <summary>A bullet has the same ID as its skill. It looks for targets with nine check boxes along its path.</summary>
    [Fact]
    public void An_arrow_hits_one_target_even_if_the_archer_has_begun_another_skill_by_then()
    {
        const int RUNE_SHOT = 202, UPDRAFT = 204, ARROW_BOXES = 9;
        // After this time, the archer can use the next skill, but the arrow is still flying.
        const double SKILL_TIME = 1;
        Monster[] rams = [.. Valley.Entities.OfType<Monster>().Take(2)];
        FakePlayer player = AddPlayer("Wren", ARCHER, rams[0].Position + new Vector3(0, 0, 5));
        rams[1].Position = rams[0].Position;

        Assert.Equal(SUCCESS, UseSkill(player, QUICK_SHOT, step: 1));
        Wait(SKILL_TIME);
        Assert.Equal(SUCCESS, UseSkill(player, UPDRAFT, step: 1));
        Assert.Equal(1, CountHits(QUICK_SHOT));

        // Two arrows are in the air, and each has one target.
        Wait(SKILL_TIME);
        Assert.Equal(SUCCESS, UseSkill(player, QUICK_SHOT, step: 1));
        Wait(SKILL_TIME);
        Assert.Equal(SUCCESS, UseSkill(player, QUICK_SHOT, step: 1));
        Assert.Equal(2, CountHits(QUICK_SHOT));

        // This arrow flies on after a hit, so it hits both monsters.
        Wait(SKILL_TIME);
        Assert.Equal(SUCCESS, UseSkill(player, RUNE_SHOT, step: 1));
        Assert.Equal(2, CountHits(RUNE_SHOT));

        // Reports both monsters as targets of each box, and returns how many hits the server accepts.
        int CountHits(int skill)
        {
            int before = player.GetDamageBy(player.Hero!).Count();
            for (int step = 1; step <= ARROW_BOXES; step++)
            {
                foreach (Monster ram in rams)
                    ReportBulletHits(player, skill, bullet: skill, step, ram.Id);
            }
            return player.GetDamageBy(player.Hero!).Count() - before;
        }
    }

    [Fact]
    public void A_chat_message_reaches_all_players_or_only_the_one_that_it_names()
    {
        FakePlayer player = AddPlayer("Wren"), friend = AddPlayer("Anna"), other = AddPlayer("Dov");

        Assert.Equal(SUCCESS, Say(player, "Hello!"));
        Assert.Equal(SUCCESS, Say(player, "Psst!", to: "Anna"));

        Assert.Equal(["Hello!", "Psst!"], friend.GetEvents("Said").Select(message => message["text"]!.AsString()));
        Assert.Equal("Wren", Assert.Single(other.GetEvents("Said"))["name"]!.AsString());
    }

    [Fact]
    public void A_chat_message_is_refused_if_it_is_too_long_has_a_line_break_or_names_a_missing_player()
    {
        const int MAX_TEXT_LENGTH = 120;
        FakePlayer player = AddPlayer("Wren");

        Assert.Equal(SUCCESS, Say(player, new string('x', MAX_TEXT_LENGTH)));
        Assert.Equal(Refusal.WRONG_TEXT, Say(player, new string('x', MAX_TEXT_LENGTH + 1)));
        Assert.Equal(Refusal.WRONG_TEXT, Say(player, "a\nb"));
        Assert.Equal(Refusal.NO_SUCH_PLAYER, Say(player, "?", to: "Nobody"));
    }

    [Fact]
    public void A_player_who_sends_too_many_chat_messages_has_to_wait_even_after_a_new_login()
    {
        FakePlayer player = AddPlayer("Wren");
        // A player can send 5 messages at once, and then one every 2 seconds.
        Assert.Contains(Refusal.NOT_NOW, Enumerable.Range(0, 10).Select(_ => Say(player, "spam")));

        World.Join(player, player.Hero!.Role);
        Assert.Equal(Refusal.NOT_NOW, Say(player, "I'm new here."));

        Wait(2);
        Assert.Equal(SUCCESS, Say(player, "Sorry."));
    }

    /// <summary>Sends a chat message, and returns the reply's code.</summary>
    /// <param name="to">The name of the only receiver; empty for all players.</param>
    private int Say(FakePlayer player, string text, string to = "") => GetReplyCode(player, "say", ("text", text), ("to", to));

    /// <summary>Reports that the player's hero stands at a position.</summary>
    private void ReportPosition(FakePlayer player, Vector3 position) => RequestMove(player, position, target: position);
}

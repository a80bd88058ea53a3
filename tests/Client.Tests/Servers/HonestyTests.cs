/*
 * Checks that the server believes a client's claims about moves, skills and chat only as far as
 * time, reach and state allow. A test lets players enter the valley, sends claims through helpers
 * such as Walk and Use, and passes time in between, because the distance that a hero may cover and
 * the moment of a blow depend on it. The outcome is read from the hero itself, from reply codes,
 * and from the events that each Listener has recorded. A PositionRevise event means that the
 * server has put the hero back.
 */
using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>What a client says of its hero, and what the server makes of it.</summary>
public sealed class HonestyTests : ValleyTest
{
    private const int LUNGE = 101;

    [Fact]
    public void Who_walks_as_fast_as_he_can_is_believed_and_others_see_him()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Vector3 start = wren.Hero!.Position;
        // A step of 0.9 in 0.2 seconds is a speed of 4.5, and 20 steps make 18. The claims count
        // from the start and not from the hero's current position, so a refused step isn't hidden
        // by the next one.
        for (int i = 1; i <= 20; i++)
        {
            Pass(0.2);
            Walk(wren, start + new Vector3(0, 0, -0.9f * i));
        }
        Assert.Equal(18, wren.Hero.DistanceTo(start), 0.01f);
        Assert.Empty(wren.All("PositionRevise"));
        SpObject seen = anna.All("EntityMove").Last(told => told["eid"]!.AsLong() == wren.Hero.Id);
        // Walk claims a speed of 99,999, but others are told 450, which is 4.5 in hundredths.
        Assert.Equal(450, seen["speed"]!.AsLong());
    }

    /// <summary>
    /// No time passes before the claim, so even 9 is too far. In the last case the numbers are so
    /// large that adding the start is lost in the rounding of floats.
    /// </summary>
    [Theory]
    [InlineData(0, 0, -9)]
    [InlineData(60, 0, 0)]
    [InlineData(1e16f, -1e16f, 1e16f)]
    public void Who_is_suddenly_elsewhere_is_put_back(float x, float y, float z)
    {
        Listener wren = Enter("Wren");
        Vector3 start = wren.Hero!.Position;
        Walk(wren, start + new Vector3(x, y, z));
        Assert.Equal(start, wren.Hero.Position);
        Assert.Single(wren.All("PositionRevise"));
    }

    [Fact]
    public void Who_is_on_his_way_elsewhere_isnt_put_back()
    {
        Listener wren = Enter("Wren");
        Vector3 start = wren.Hero!.Position;
        SetOut(wren, HOLLOW);
        // The client still reports a position in the valley after it has set out for the hollow.
        // Such a late report must not cause a correction.
        Walk(wren, start);
        Assert.Empty(wren.All("PositionRevise"));
    }

    /// <summary>Her client goes on leading the shade until it hears that she is up again.</summary>
    [Fact]
    public void Who_was_helped_up_stands_where_she_fell_though_her_shade_still_walks()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Hero fallen = wren.Hero!;
        // Anna has to be beside the body to help.
        Vector3 body = anna.Hero!.Position = fallen.Position;
        fallen.TakeDamage(Find<Monster>(), fallen.MaxLife);
        // A defeated hero becomes a shade after 2 seconds, and can walk only then.
        Pass(2.5);
        Walk(wren, body + new Vector3(0, 0, -3));
        Assert.Equal(3, fallen.DistanceTo(body), 0.01f);
        fallen.Defeat.HelpUp(anna.Hero);
        Until(() => !fallen.Defeat.IsDefeated);
        // This late report continues the shade's way, 3.1 from the body, and must not move the
        // hero. The next one, 0.9 after 0.2 seconds, fits a walk from the body and counts.
        Walk(wren, body + new Vector3(0, 0, -3.1f));
        Assert.Equal(body, fallen.Position);
        Pass(0.2);
        Walk(wren, body + new Vector3(0, 0, -0.9f));
        Assert.Equal(0.9f, fallen.DistanceTo(body), 0.01f);
    }

    /// <summary>Her client goes on walking until it hears of that.</summary>
    [Fact]
    public void Who_was_thrown_lands_where_others_see_her_land()
    {
        Listener wren = Enter("Wren");
        Hero hero = wren.Hero!;
        Vector3 start = hero.Position;
        hero.Throw(new() { dis = -4, duration = 0.5f });
        // The hero's position is already the end of the throw, although the flight takes 0.5
        // seconds. A report from the start during the flight changes nothing.
        Vector3 end = hero.Position;
        Walk(wren, start);
        Assert.Equal((4, end), (MathF.Round(Vector3.Distance(start, end)), hero.Position));
        // The flight is over after 0.6 seconds, so reports count again. A fifth of the way back is
        // 0.2 * 4 = 0.8.
        Pass(0.6);
        Walk(wren, Vector3.Lerp(end, start, 0.2f));
        Assert.Equal(0.8f, hero.DistanceTo(end), 0.05f);
    }

    [Fact]
    public void The_fallen_walk_nowhere()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Hero hero = wren.Hero!;
        hero.TakeDamage(Find<Monster>(), hero.MaxLife);
        // Walk would send the same position twice. Here the target is 3 away, so equal values in
        // the event show that the server has dropped it.
        Ask(wren, "move", ("curpos", ProtoHelper.Vector3ToSpObj(hero.Position)),
            ("tarpos", ProtoHelper.Vector3ToSpObj(hero.Position + new Vector3(0, 0, -3))), ("speed", 450L), ("skilling", 0));
        SpObject seen = anna.All("EntityMove").Last(told => told["eid"]!.AsLong() == hero.Id);
        Assert.Equal(seen["curz"]!.AsLong(), seen["tarz"]!.AsLong());
    }

    [Fact]
    public void Nobody_flies()
    {
        Listener wren = Enter("Wren");
        Vector3 start = wren.Hero!.Position;
        Walk(wren, start + new Vector3(0, 500, 0));
        Assert.Equal(0, Vector3.Distance(start, wren.Hero.Position), 0.05f);
    }

    [Fact]
    public void Nobody_runs_faster_by_telling_more_often()
    {
        Listener wren = Enter("Wren");
        Vector3 start = wren.Hero!.Position;
        // Each report claims 0.9 in 0.1 seconds, twice the walking speed. If all were believed,
        // the hero would get 90 away. The upper limit is 10 seconds * 4.5 * 1.2 + 6 = 60, and the
        // lower one ensures that he still makes headway.
        for (int i = 1; i <= 100; i++)
        {
            Pass(0.1);
            Walk(wren, wren.Hero.Position + new Vector3(0, 0, -0.9f));
        }
        Assert.InRange(wren.Hero.DistanceTo(start), 20, 10 * 4.5f * 1.2f + 6);
    }

    /// <summary>A ram runs more slowly than that. Before it begins and after it has ended he has only his own feet.</summary>
    [Fact]
    public void A_skill_that_leads_him_brings_its_own_speed_along()
    {
        const int RAMS_COAT = 103, CHARGE = 311;
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Hero hero = wren.Hero!;
        hero.Buffs.Add(RAMS_COAT, hero);
        Pass(0.2);
        Assert.False(Run());
        Pass(3);
        Assert.Equal(0, Use(wren, CHARGE, 1));
        Assert.True(Run());
        SpObject seen = anna.All("EntityMove").Last(told => told["eid"]!.AsLong() == hero.Id);
        Assert.Equal((650, 1), (seen["speed"]!.AsLong(), seen["isSkilling"]!.AsInt()));
        Pass(3);
        Assert.False(Run());

        // For three seconds.
        bool Run()
        {
            // Counts the corrections before and after, so the result is true only if the server
            // has accepted all 15 steps.
            int before = wren.All("PositionRevise").Count();
            for (int i = 1; i <= 15; i++)
            {
                Pass(0.2);
                // 1.3 in 0.2 seconds is a speed of 6.5, more than the 4.5 on foot. All three runs
                // claim to be part of a skill, so the claim alone must not make a hero faster.
                Vector3 place = hero.Position + new Vector3(0, 0, -1.3f);
                Ask(wren, "move", ("curpos", ProtoHelper.Vector3ToSpObj(place)),
                    ("tarpos", ProtoHelper.Vector3ToSpObj(place + new Vector3(0, 0, -1.3f))), ("speed", 650L), ("skilling", 1));
            }
            return wren.All("PositionRevise").Count() == before;
        }
    }

    /// <summary>His calling has only the first one.</summary>
    [Fact]
    public void The_second_blow_of_a_chain_counts_too()
    {
        const int SECOND = 111;
        Monster ram = Find<Monster>();
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.5f));
        foreach (int skill in (int[])[LUNGE, SECOND])
        {
            // Step 1 begins the skill, and step 2 reports whom it hits. Each of the two skills has
            // to cause one damage event.
            Assert.Equal(0, Use(wren, skill, 1));
            Use(wren, skill, 2, ram.Id);
            Pass(0.7);
        }
        Assert.Equal(2, wren.All("EntityDamage").Count(told => told["eid"]!.AsLong() == wren.Hero!.Id));
    }

    [Fact]
    public void Blows_count_only_within_reach_once_and_in_their_time()
    {
        Monster ram = Find<Monster>();
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.5f));
        // A hit without a begun skill must do nothing.
        Strike(2, ram.Id);
        Pass(0.5);
        Assert.Equal(ram.MaxLife, ram.Life);

        Assert.Equal(0, Strike(1));
        Assert.Equal(306, Strike(1));
        // The ram is named twice, among numbers that aren't targets and the hero's own. Together
        // with the repeated step below, this may cause only one damage event.
        Strike(2, ram.Id, ram.Id, long.MaxValue, -1, 0, wren.Hero!.Id);
        Strike(2, ram.Id);
        Pass(0.3);
        Assert.Single(wren.All("EntityDamage"), told => told["eid"]!.AsLong() == wren.Hero.Id);

        Pass(2);
        // Setting the position directly avoids the check of moves. The skill can still begin at
        // this distance, but its hit doesn't count.
        wren.Hero.Position += new Vector3(0, 0, 12);
        int life = ram.Life;
        Assert.Equal(0, Strike(1));
        Strike(2, ram.Id);
        Pass(0.3);
        Assert.Equal(life, ram.Life);
        Assert.Equal(306, Use(wren, 201, 1));

        int Strike(int step, params long[] targets) => Use(wren, LUNGE, step, targets);
    }

    /// <summary>It looks for somebody at nine moments, and is gone as soon as it has found one.</summary>
    [Fact]
    public void An_arrow_strikes_once_and_also_if_its_archer_does_something_else_by_then()
    {
        const int SHOT = 201, THROUGH_ALL = 202, ROUND = 204;
        Monster[] rams = [.. World.StartPlace.Entities.OfType<Monster>().Take(2)];
        Listener wren = Enter("Wren", ARCHER, rams[0].Position + new Vector3(0, 0, 5));
        // Both rams stand in the same spot, so an arrow could hit either of them at each moment.
        rams[1].Position = rams[0].Position;
        Use(wren, SHOT, 1);
        Pass(0.6);
        Assert.Equal(0, Use(wren, ROUND, 1));
        // The hero has already begun another skill, but the arrow in flight still counts. Of 18
        // reported hits, one is accepted.
        Assert.Equal(1, Count(SHOT, SHOT));
        Pass(0.6);
        Use(wren, SHOT, 1);
        Pass(0.6);
        Use(wren, SHOT, 1);
        // Two arrows are in flight now, and each strikes once. The skill below strikes both rams
        // with one shot, but neither of them twice.
        Assert.Equal(2, Count(SHOT, SHOT));
        Pass(1);
        Use(wren, THROUGH_ALL, 1);
        Assert.Equal(2, Count(THROUGH_ALL, THROUGH_ALL));

        int Count(int skill, int bullet)
        {
            int before = Blows();
            for (int step = 1; step <= 9; step++)
                foreach (Monster ram in rams)
                    Shoot(wren, skill, bullet, step, ram.Id);
            return Blows() - before;
        }

        int Blows() => wren.All("EntityDamage").Count(told => told["eid"]!.AsLong() == wren.Hero!.Id);
    }

    [Fact]
    public void Messages_reach_those_for_whom_they_are_and_nobody_floods_them()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna"), dov = Enter("Dov");
        Ask(wren, "say", ("text", "Hello!"));
        Ask(wren, "say", ("text", "Psst!"), ("to", "Anna"));
        Assert.Equal(["Hello!", "Psst!"], anna.All("Said").Select(told => told["text"]!.AsString()));
        Assert.Equal("Wren", Assert.Single(dov.All("Said"))["name"]!.AsString());
        Assert.Equal(313, Say("?", "Nobody"));
        Assert.Equal(307, Say(new string('x', 121)));
        Assert.Equal(307, Say("a\nb"));
        Assert.Contains(306, Enumerable.Range(0, 10).Select(_ => Say("spam")));
        // Joining again must not reset the limit for messages. Only waiting does.
        World.Join(wren, wren.Hero!.Role);
        Assert.Equal(306, Say("I'm new here."));
        Pass(2);
        Assert.Equal(0, Say("Sorry."));

        int Say(string text, string to = "") => Try(wren, "say", ("text", text), ("to", to))["retcode"]!.AsInt();
    }

    /// <summary>
    /// Claims that the hero stands at a place, with the same current and target position. The
    /// absurd speed shows that the server doesn't rely on this number.
    /// </summary>
    private void Walk(Listener player, Vector3 place) => Ask(player, "move", ("curpos", ProtoHelper.Vector3ToSpObj(place)),
        ("tarpos", ProtoHelper.Vector3ToSpObj(place)), ("speed", 99_999L), ("skilling", 0));
}

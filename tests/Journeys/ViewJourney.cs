/*
 * Measures how far the camera turns while the hero fights, rolls, rides or stands among trees.
 * Each test enters alone through Hands, brings hero and view into a known position, lets some
 * frames pass and compares directions as angles from Turn. Watch does the measuring for the tests
 * with moves: it runs an action, follows the view frame by frame and returns the greatest
 * deviation from the start. Failures in the fight and among the trees are collected, so that one
 * run names them all.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>Whatever the hero is about, the player goes on looking where he looks, and sees whom she fights.</summary>
public sealed class ViewJourney : GameJourney
{
    private const int DANCER = 1;
    /// <summary>Frames after which the camera turns by itself again, and after which it is where it wants to be.</summary>
    private const int PATIENCE = 50, REST = 90;
    /// <summary>Frames of a roll.</summary>
    private const int ROLL = 25;
    /// <summary>Degrees by which the view may turn in a fight.</summary>
    private const float CALM = 40;

    /// <summary>What she does in the midst of a fight, and for how many frames.</summary>
    private static readonly (string Name, Action<Hands> Begin, int Frames)[] mMoves =
    [
        ("rolls ahead, past her foe", hands => Roll(hands, Key.W), ROLL),
        ("rolls to the right", hands => Roll(hands, Key.D), ROLL),
        ("rolls back", hands => Roll(hands, Key.S), ROLL),
        ("runs round her foe", _ => Hands.Hold(Key.D), 40),
        ("strikes on from the other side", StrikeFromBehind, REST),
        ("is thrown", _ => Hands.Throw(), 60),
        ("charges as a ram", Charge, REST),
        ("rides off", RideOff, 40),
        ("flies by a kite", hands => Hands.Touch(hands.Kite), 160),
    ];

    [Fact]
    public void The_player_sees_a_foe_whom_she_would_hide_and_keys_lead_her_on_as_before()
    {
        const float BESIDE = 20;
        const int TURNED = 20;
        Hands hands = EnterAlone(DANCER);
        hands.Calm();
        Hands.Run($"local entities = require('entities') require('play.target').choose(entities.all[{hands.Near}])");
        Hands.Look(0);
        // Not while the player looks about.
        hands.Frames(TURNED);
        // After 20 frames, fewer than PATIENCE, the view must still point north, where Look(0)
        // turned it.
        Assert.InRange(Turn(Camera.Main!.Transform.Forward), -1, 1);
        hands.Frames(REST);
        Vector3 foe = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(hands.Near)!.position - Hands.Hero.position;
        // The view has to stand 20 to 40 degrees beside the line from the hero to the foe: enough
        // to show the foe, but no full swing.
        Assert.InRange(MathF.Abs(Turn(foe) - Turn(Camera.Main!.Transform.Forward)), BESIDE, 2 * BESIDE);
        Hands.Hold(Key.W);
        hands.Frames(TURNED);
        // The view has turned aside by now, yet the key W must still lead her north within one
        // degree.
        Assert.InRange(Turn(Hands.Hero.forward), -1, 1);
    }

    [Fact]
    public void Whatever_she_does_in_a_fight_the_view_stays_calm()
    {
        Hands hands = EnterAlone(DANCER);
        var lost = new List<string>();
        foreach (var (name, begin, frames) in mMoves)
        {
            hands.Calm();
            Hands.Look(0);
            hands.Frames(PATIENCE);
            Hands.Touch(hands.Near);
            // The move has to begin while a blow is under way, so it isn't enough that she has
            // struck once.
            hands.Until(() => Hands.Blows > 0 && Hands.State == State.SKILL, "her first blow");
            float turned = Watch(hands, () => begin(hands), frames);
            if (turned > CALM)
                lost.Add($"{turned:F0} degrees when she {name}");
        }
        Assert.True(lost.Count == 0, string.Join('\n', lost));
    }

    /// <summary>It is huge and would hide her, so the view follows it a little, and she rolls on around it.</summary>
    [Fact]
    public void Nor_does_it_swing_round_with_her_when_she_rolls_past_the_Old_Cairn()
    {
        const int LIFE = 1_000_000;
        const float NEAR = 3;
        Hands hands = EnterAlone(DANCER);
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        UntilThere(HOLLOW);
        Until(() => Hands.IsOpen, "the hollow");
        Hands.Hold(Key.W);
        Until(() => IsShown("valley/guardian"), "the Old Cairn");
        Hands.Release();
        hands.Frames(REST);
        // The giant's step does nothing from here on, so the hero's rolls are what moves the view.
        Hands.Run("require('hollow.cairn').step = function() end");
        hands.Frames(REST);
        Hands.Data.coreProp.SetProp(PropDefine.hpMax, LIFE);
        Hands.Data.coreProp.SetProp(PropDefine.hp, (long)LIFE);
        Vector3 giant = Around<MonsterData>().Single().coreData.position;
        // Each case holds the key, the number of rolls and the degrees that their turns may add up
        // to. Three rolls to the right get the wider limit CALM.
        foreach ((Key way, int rolls, float most) in ((Key, int, float)[])[(Key.D, 1, 5), (Key.A, 1, 5), (Key.D, 3, CALM), (Key.S, 3, 5)])
        {
            // She stands three metres north of the giant, as Z grows to the north, and looks south
            // at it.
            Hands.Hero.UpdateToPoint(giant + new Vector3(0, 0, NEAR));
            Hands.Look(180);
            hands.Frames(REST);
            float turned = 0;
            // The last roll is watched for REST frames, so that a late turn of the camera counts
            // too. Three rolls are watched for 25, 25 and 90 frames.
            for (int i = 0; i < rolls; i++)
                turned += Watch(hands, () => Roll(hands, way), i == rolls - 1 ? REST : ROLL);
            Assert.True(turned < most, $"{turned:F0} degrees for {rolls} rolls by {way}");
        }
    }

    /// <summary>Behind her stand larches, in which the camera has no room.</summary>
    [Fact]
    public void Among_trees_the_view_stays_behind_her_and_does_not_look_straight_down()
    {
        const float STEEPEST = 40, ASIDE = 35;
        Hands hands = EnterAlone(DANCER);
        var wrong = new List<string>();
        foreach ((Vector3 place, int look) in (ReadOnlySpan<(Vector3, int)>)
            [(new(26.5f, 3.8f, -2.5f), 225), (new(26.5f, 3.9f, 0.5f), 195), (new(25, 3.8f, -0.5f), 240), (new(-26, 0.9f, 4), 180)])
        {
            Hands.Hero.UpdateToPoint(place);
            Hands.Look(look);
            hands.Frames(2 * REST);
            Vector3 view = Camera.Main!.Transform.Forward;
            // A level view gives 0 degrees down, and a Y of -0.5 gives 30. For the other angle,
            // 900 is two full turns and a half, which keeps the operand of % positive: a view of
            // -135 with a look of 225 gives 540, then 180, then 0 aside.
            float down = MathF.Asin(-view.Y) * 180 / MathF.PI, aside = MathF.Abs((Turn(view) - look + 900) % 360 - 180);
            if (down > STEEPEST || aside > ASIDE)
                wrong.Add($"at {place} it looks {down:F0} degrees down and {aside:F0} aside");
        }
        Assert.True(wrong.Count == 0, string.Join('\n', wrong));
    }

    /// <returns>By how many degrees the view was turned at most.</returns>
    private static float Watch(Hands hands, Action begin, int frames)
    {
        // The direction is taken before the action begins, because an action such as Roll lets
        // frames pass itself.
        float start = Turn(Camera.Main!.Transform.Forward), most = 0;
        begin();
        for (int i = 0; i < frames; i++)
        {
            hands.Frames(1);
            // The shorter way round counts: from 170 to -170 the difference is -340, which becomes
            // 200 and then 20 degrees, not 340.
            most = Math.Max(most, MathF.Abs((Turn(Camera.Main.Transform.Forward) - start + 540) % 360 - 180));
        }
        // Some actions, such as RideOff, return with a key still held, which would steer her in
        // the next case.
        Hands.Release();
        return most;
    }

    private static void Roll(Hands hands, Key way)
    {
        // The direction is held for two frames before Space, so that the roll finds it. The method
        // returns while the roll is still going on, which is why callers wait for further frames.
        Hands.Hold(way);
        hands.Frames(2);
        hands.Tap(Key.Space);
        hands.Frames(5);
        Hands.Release();
    }

    private static void StrikeFromBehind(Hands hands)
    {
        // The roll ahead takes her past the foe, and the blow comes only after the frames of a
        // whole roll.
        Roll(hands, Key.W);
        hands.Frames(ROLL);
        hands.Tap(Key.D1);
    }

    private static void Charge(Hands hands)
    {
        Hands.Bless(Hands.RAM_COAT);
        hands.Frames(3);
        hands.Tap(Key.D1);
    }

    private static void RideOff(Hands hands)
    {
        hands.Mount();
        Hands.Hold(Key.D);
    }

    /// <summary>In degrees from the north.</summary>
    private static float Turn(Vector3 way) => MathF.Atan2(way.X, way.Z) * 180 / MathF.PI;
}

using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>Whatever the hero is about, the player goes on looking where he looks, and sees whom she fights.</summary>
public sealed class CameraJourney : GameJourney
{
    private const int DANCER = 1;
    /// <summary>Frames after which the camera turns by itself again, and after which it is where it wants to be.</summary>
    private const int PATIENCE = 50, REST = 90;
    /// <summary>Frames of a roll.</summary>
    private const int ROLL = 25;
    /// <summary>Degrees by which the view may turn in a fight.</summary>
    private const float CALM = 40;

    /// <summary>What she does in the midst of a fight, and for how many frames.</summary>
    private static readonly (string Name, Action<HeroControl> Begin, int Frames)[] mMoves =
    [
        ("rolls ahead, past her foe", control => Roll(control, Key.W), ROLL),
        ("rolls to the right", control => Roll(control, Key.D), ROLL),
        ("rolls back", control => Roll(control, Key.S), ROLL),
        ("runs round her foe", _ => HeroControl.HoldKey(Key.D), 40),
        ("strikes on from the other side", StrikeFromBehind, REST),
        ("is thrown", _ => HeroControl.ThrowHero(), 60),
        ("charges as a ram", Charge, REST),
        ("rides off", RideOff, 40),
        ("flies by a kite", control => HeroControl.Click(control.Kite), 160),
    ];

    [Fact]
    public void The_player_sees_a_foe_whom_she_would_hide_and_keys_lead_her_on_as_before()
    {
        const float BESIDE = 20;
        const int TURNED = 20;
        HeroControl control = EnterSinglePlayer(DANCER);
        control.Reset();
        HeroControl.RunScript($"local entities = require('entities') require('play.target').choose(entities.all[{control.NearRam}])");
        HeroControl.TurnCamera(0);
        // Not while the player looks about.
        control.Step(TURNED);
        Assert.InRange(Turn(Camera.Main!.Transform.Forward), -1, 1);
        control.Step(REST);
        Vector3 foe = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(control.NearRam)!.position - HeroControl.Hero.position;
        Assert.InRange(MathF.Abs(Turn(foe) - Turn(Camera.Main!.Transform.Forward)), BESIDE, 2 * BESIDE);
        HeroControl.HoldKey(Key.W);
        control.Step(TURNED);
        Assert.InRange(Turn(HeroControl.Hero.forward), -1, 1);
    }

    [Fact]
    public void Whatever_she_does_in_a_fight_the_view_stays_calm()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        var lost = new List<string>();
        foreach (var (name, begin, frames) in mMoves)
        {
            control.Reset();
            HeroControl.TurnCamera(0);
            control.Step(PATIENCE);
            HeroControl.Click(control.NearRam);
            control.Until(() => HeroControl.AttackCount > 0 && HeroControl.State == State.SKILL, "her first blow");
            float turned = Watch(control, () => begin(control), frames);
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
        HeroControl control = EnterSinglePlayer(DANCER);
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        WaitForPlace(HOLLOW);
        Until(() => HeroControl.IsGameVisible, "the hollow");
        HeroControl.HoldKey(Key.W);
        Until(() => IsShown("valley/guardian"), "the Old Cairn");
        HeroControl.ReleaseMoveKeys();
        control.Step(REST);
        HeroControl.RunScript("require('hollow.cairn').step = function() end");
        control.Step(REST);
        HeroControl.Data.coreProp.SetProp(PropDefine.hpMax, LIFE);
        HeroControl.Data.coreProp.SetProp(PropDefine.hp, (long)LIFE);
        Vector3 giant = FindNearby<MonsterData>().Single().coreData.position;
        foreach ((Key way, int rolls, float most) in ((Key, int, float)[])[(Key.D, 1, 5), (Key.A, 1, 5), (Key.D, 3, CALM), (Key.S, 3, 5)])
        {
            HeroControl.Hero.UpdateToPoint(giant + new Vector3(0, 0, NEAR));
            HeroControl.TurnCamera(180);
            control.Step(REST);
            float turned = 0;
            for (int i = 0; i < rolls; i++)
                turned += Watch(control, () => Roll(control, way), i == rolls - 1 ? REST : ROLL);
            Assert.True(turned < most, $"{turned:F0} degrees for {rolls} rolls by {way}");
        }
    }

    /// <summary>Behind her stand larches, in which the camera has no room.</summary>
    [Fact]
    public void Among_trees_the_view_stays_behind_her_and_does_not_look_straight_down()
    {
        const float STEEPEST = 40, ASIDE = 35;
        HeroControl control = EnterSinglePlayer(DANCER);
        var wrong = new List<string>();
        foreach ((Vector3 place, int look) in (ReadOnlySpan<(Vector3, int)>)
            [(new(26.5f, 3.8f, -2.5f), 225), (new(26.5f, 3.9f, 0.5f), 195), (new(25, 3.8f, -0.5f), 240), (new(-26, 0.9f, 4), 180)])
        {
            HeroControl.Hero.UpdateToPoint(place);
            HeroControl.TurnCamera(look);
            control.Step(2 * REST);
            Vector3 view = Camera.Main!.Transform.Forward;
            float down = MathF.Asin(-view.Y) * 180 / MathF.PI, aside = MathF.Abs((Turn(view) - look + 900) % 360 - 180);
            if (down > STEEPEST || aside > ASIDE)
                wrong.Add($"at {place} it looks {down:F0} degrees down and {aside:F0} aside");
        }
        Assert.True(wrong.Count == 0, string.Join('\n', wrong));
    }

    /// <returns>By how many degrees the view was turned at most.</returns>
    private static float Watch(HeroControl control, Action begin, int frames)
    {
        float start = Turn(Camera.Main!.Transform.Forward), most = 0;
        begin();
        for (int i = 0; i < frames; i++)
        {
            control.Step(1);
            most = Math.Max(most, MathF.Abs((Turn(Camera.Main.Transform.Forward) - start + 540) % 360 - 180));
        }
        HeroControl.ReleaseMoveKeys();
        return most;
    }

    private static void Roll(HeroControl control, Key way)
    {
        HeroControl.HoldKey(way);
        control.Step(2);
        control.TapKey(Key.Space);
        control.Step(5);
        HeroControl.ReleaseMoveKeys();
    }

    private static void StrikeFromBehind(HeroControl control)
    {
        Roll(control, Key.W);
        control.Step(ROLL);
        control.TapKey(Key.D1);
    }

    private static void Charge(HeroControl control)
    {
        HeroControl.AddBuff(HeroControl.RAM_SHAPE);
        control.Step(3);
        control.TapKey(Key.D1);
    }

    private static void RideOff(HeroControl control)
    {
        control.Mount();
        HeroControl.HoldKey(Key.D);
    }

    /// <summary>In degrees from the north.</summary>
    private static float Turn(Vector3 way) => MathF.Atan2(way.X, way.Z) * 180 / MathF.PI;
}

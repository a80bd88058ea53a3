using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>The camera during a fight: the player must see the monster, and the view must not turn much by itself.</summary>
public sealed class CameraJourney : GameJourney
{
    private const int DANCER = 1;
    /// <summary>Frames after which the camera turns by itself again, after the player has turned it.</summary>
    private const int PAUSE_AFTER_TURN = 50;
    /// <summary>Frames after which the camera has reached its direction.</summary>
    private const int CAMERA_TIME = 90;
    /// <summary>Frames of a roll.</summary>
    private const int ROLL_TIME = 25;
    /// <summary>Degrees by which the view may turn in a fight.</summary>
    private const float MAX_TURN = 40;

    /// <summary>Movements in the middle of a fight, each with the number of frames to watch.</summary>
    private static readonly (string Name, Action<HeroControl> Start, int Frames)[] mMovements =
    [
        ("rolls ahead, past the monster", control => Roll(control, Key.W), ROLL_TIME),
        ("rolls to the right", control => Roll(control, Key.D), ROLL_TIME),
        ("rolls back", control => Roll(control, Key.S), ROLL_TIME),
        ("runs around the monster", _ => HeroControl.HoldKey(Key.D), 40),
        ("attacks from the other side", AttackFromBehind, CAMERA_TIME),
        ("is thrown", _ => HeroControl.ThrowHero(), 60),
        ("charges as a ram", ChargeAsRam, CAMERA_TIME),
        ("rides away", RideAway, 40),
        ("flies by a kite", control => HeroControl.Click(control.Kite), 160),
    ];

    [Fact]
    public void The_camera_turns_so_that_the_hero_doesnt_hide_its_target_and_keys_keep_their_directions()
    {
        // Degrees between the middle of the picture and the target. Nearer to the middle, the hero would hide the target.
        const float MIN_TARGET_ANGLE = 20, MAX_TARGET_ANGLE = 40;
        const int SOON = 20;
        HeroControl control = EnterSinglePlayer(DANCER);
        control.Reset();
        HeroControl.RunScript($"local entities = require('entities') require('play.target').choose(entities.all[{control.NearRam}])");
        HeroControl.TurnCamera(0);

        // Just after the player has turned the camera to the north, it stays there.
        control.Step(SOON);
        Assert.InRange(GetDegrees(Camera.Main!.Transform.Forward), -1, 1);

        control.Step(CAMERA_TIME);
        MonsterEntity target = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(control.NearRam)!;
        float targetDirection = GetDegrees(target.position - HeroControl.Hero.position);
        float cameraDirection = GetDegrees(Camera.Main!.Transform.Forward);
        Assert.InRange(MathF.Abs(targetDirection - cameraDirection), MIN_TARGET_ANGLE, MAX_TARGET_ANGLE);

        // The key for "ahead" still leads north, where the player had turned the camera.
        HeroControl.HoldKey(Key.W);
        control.Step(SOON);
        Assert.InRange(GetDegrees(HeroControl.Hero.forward), -1, 1);
    }

    [Fact]
    public void The_camera_turns_little_whatever_the_hero_does_in_a_fight()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        var faults = new List<string>();
        foreach (var (name, start, frames) in mMovements)
        {
            control.Reset();
            HeroControl.TurnCamera(0);
            control.Step(PAUSE_AFTER_TURN);
            HeroControl.Click(control.NearRam);
            control.Until(() => HeroControl.AttackCount > 0 && HeroControl.State == State.SKILL, "the first attack");

            float turn = MeasureTurn(control, () => start(control), frames);

            if (turn > MAX_TURN)
                faults.Add($"{turn:F0} degrees when the hero {name}");
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    /// <summary>The Old Cairn is so large that it would hide the hero. So the camera follows a little.</summary>
    [Fact]
    public void The_camera_turns_little_when_the_hero_rolls_past_the_Old_Cairn()
    {
        const int HEALTH = 1_000_000;
        const float DISTANCE = 3;
        // Degrees by which the camera may turn while the hero isn't rolling past the Old Cairn.
        const float SMALL_TURN = 5;
        HeroControl control = EnterSinglePlayer(DANCER);
        RequestPlaceChange(HOLLOW);
        WaitForPlace(HOLLOW);
        Until(() => HeroControl.IsGameVisible, "the hollow");
        HeroControl.HoldKey(Key.W);
        Until(() => IsShown("valley/guardian"), "the Old Cairn");
        HeroControl.ReleaseMoveKeys();
        control.Step(CAMERA_TIME);
        // The Old Cairn only stands there, and the hero survives everything.
        HeroControl.RunScript("require('hollow.cairn').step = function() end");
        control.Step(CAMERA_TIME);
        HeroControl.Data.coreProp.SetProp(PropDefine.hpMax, HEALTH);
        HeroControl.Data.coreProp.SetProp(PropDefine.hp, (long)HEALTH);
        Vector3 cairn = FindNearby<MonsterData>().Single().coreData.position;

        // The hero begins in front of the Old Cairn, and looks at it.
        (Key Direction, int Rolls, float MaxTurn)[] cases =
        [
            // After one roll to the side, the Old Cairn is still in front of the hero.
            (Key.D, 1, SMALL_TURN),
            (Key.A, 1, SMALL_TURN),
            // Three rolls to the side lead past it, so the camera has to follow.
            (Key.D, 3, MAX_TURN),
            // Rolls backwards only lead away from it.
            (Key.S, 3, SMALL_TURN),
        ];
        foreach ((Key direction, int rolls, float maxTurn) in cases)
        {
            HeroControl.Hero.UpdateToPoint(cairn + new Vector3(0, 0, DISTANCE));
            HeroControl.TurnCamera(180);
            control.Step(CAMERA_TIME);
            float turn = 0;
            for (int i = 0; i < rolls; i++)
            {
                bool isLast = i == rolls - 1;
                turn += MeasureTurn(control, () => Roll(control, direction), isLast ? CAMERA_TIME : ROLL_TIME);
            }
            Assert.True(turn < maxTurn, $"{turn:F0} degrees for {rolls} rolls by {direction}");
        }
    }

    [Fact]
    public void Among_trees_the_camera_stays_behind_the_hero_and_doesnt_look_straight_down()
    {
        const float MAX_DOWN = 40, MAX_ASIDE = 35;
        HeroControl control = EnterSinglePlayer(DANCER);
        var faults = new List<string>();
        // Behind each of these positions stand trees where the camera would be.
        foreach ((Vector3 position, int direction) in (ReadOnlySpan<(Vector3, int)>)
            [(new(26.5f, 3.8f, -2.5f), 225), (new(26.5f, 3.9f, 0.5f), 195), (new(25, 3.8f, -0.5f), 240), (new(-26, 0.9f, 4), 180)])
        {
            HeroControl.Hero.UpdateToPoint(position);
            HeroControl.TurnCamera(direction);
            control.Step(2 * CAMERA_TIME);

            Vector3 forward = Camera.Main!.Transform.Forward;
            float down = MathF.Asin(-forward.Y) * 180 / MathF.PI;
            float aside = MathF.Abs(GetTurn(direction, GetDegrees(forward)));
            if (down > MAX_DOWN || aside > MAX_ASIDE)
                faults.Add($"at {position} it looks {down:F0} degrees down and {aside:F0} aside");
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    /// <summary>Starts a movement, and returns by how many degrees the camera turns away from its direction at most.</summary>
    private static float MeasureTurn(HeroControl control, Action start, int frames)
    {
        float firstDirection = GetDegrees(Camera.Main!.Transform.Forward);
        float maxTurn = 0;
        start();
        for (int i = 0; i < frames; i++)
        {
            control.Step(1);
            float turn = GetTurn(firstDirection, GetDegrees(Camera.Main.Transform.Forward));
            maxTurn = Math.Max(maxTurn, MathF.Abs(turn));
        }
        HeroControl.ReleaseMoveKeys();
        return maxTurn;
    }

    private static void Roll(HeroControl control, Key direction)
    {
        HeroControl.HoldKey(direction);
        control.Step(2);
        control.TapKey(Key.Space);
        control.Step(5);
        HeroControl.ReleaseMoveKeys();
    }

    private static void AttackFromBehind(HeroControl control)
    {
        Roll(control, Key.W);
        control.Step(ROLL_TIME);
        control.TapKey(Key.D1);
    }

    private static void ChargeAsRam(HeroControl control)
    {
        HeroControl.AddBuff(HeroControl.RAM_SHAPE);
        control.Step(3);
        control.TapKey(Key.D1);
    }

    private static void RideAway(HeroControl control)
    {
        control.Mount();
        HeroControl.HoldKey(Key.D);
    }

    /// <summary>Returns the angle of a direction: 0 for the north, 90 for the east.</summary>
    private static float GetDegrees(Vector3 direction) => MathF.Atan2(direction.X, direction.Z) * 180 / MathF.PI;

    /// <summary>Returns the shortest turn from one angle to another, from -180 to 180 degrees.</summary>
    private static float GetTurn(float from, float to) => MathF.IEEERemainder(to - from, 360);
}

using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>
/// How the joystick and taps on the ground move the hero while it uses a skill that changes this. The tests record the
/// hero's commands to move as text: the type, the direction or the target, and the speed.
/// </summary>
public sealed class SteeringTests : EntityDataTest
{
    private readonly HeroData mHero;
    private readonly List<string> mCommands = [];

    public SteeringTests()
    {
        mHero = CreateHero();
        mHero.moveHandler.Bind(_ => mCommands.Add(Describe(mHero.moveHandler)));
    }

    [Fact]
    public void A_command_with_the_last_target_is_ignored_but_every_stop_is_executed()
    {
        MoveHandler move = mHero.moveHandler;

        move.SetTaget(new(1, 0, 0), 5);
        // This target is the same as the last one, so the hero keeps its speed, too.
        move.SetTaget(new(1.00005f, 0, 0), 3);
        // A speed of 0 stands for the last speed.
        move.SetDir(Vector3.UnitZ, 0);
        // This is still the last target, although the hero has moved in a direction since then.
        move.SetTaget(new(1, 0, 0), 3);
        move.StopMove();
        move.StopMove();
        move.SetTween(new(2, 0, 0));

        Assert.Equal(
            ["POINT <1, 0, 0> 5", "DIR <0, 0, 1> 5", "DIR <0, 0, 0> 5", "DIR <0, 0, 0> 5", "Tween <2, 0, 0> 5"], mCommands);
    }

    [Fact]
    public void During_a_skill_the_hero_follows_joystick_and_taps_at_the_skills_speed()
    {
        // The skill's speed is 4 metres per second.
        StartSkill("ControlByStick", "[4]");
        Assert.Equal(1, mHero.aoiSkillData.canMove);

        Scene.JoystickControl(Vector3.UnitX);
        mHero.Loop();
        Assert.Equal(["DIR <1, 0, 0> 4"], mCommands);

        // A released joystick has no direction, so there is no new command.
        mCommands.Clear();
        Scene.JoystickControl(default);
        mHero.Loop();
        Assert.Empty(mCommands);

        // Only a tap sets a target, and not the end of another walk.
        Tap(new(7, 0, 0));
        EndWalk(new(8, 0, 0));
        Assert.Equal(["POINT <7, 0, 0> 4"], mCommands);

        // The end of the skill stops the hero. After that, the skill ignores taps.
        mCommands.Clear();
        mHero.ClearSpecialSkill();
        Tap(new(9, 0, 0));
        Assert.Equal(["DIR <0, 0, 0> 4"], mCommands);
    }

    [Fact]
    public void A_skill_without_a_speed_uses_that_of_the_hero()
    {
        mHero.coreProp.SetProp(PropDefine.speed, 3f);
        mHero.coreProp.AddVar(PropDefine.speed, 2);
        // The value of this skill is its speed. 0 stands for no speed of its own.
        StartSkill("ControlByStick", "[0]");

        Tap(new(7, 0, 0));

        Assert.Equal([$"POINT <7, 0, 0> {3 + 2}"], mCommands);
    }

    /// <param name="values">The speed, and the maximum turning speed in degrees per second.</param>
    /// <param name="stickAngle">The angle between the hero's direction and that of the joystick, in degrees.</param>
    /// <param name="turnedAngle">The angle by which the hero turns in a tenth of a second.</param>
    [Theory]
    [InlineData("[6, 90]", 90, 9)]
    [InlineData("[6, 90]", 4, 4)]
    [InlineData("[6, 0]", 90, 0)]
    public void During_a_skill_the_hero_runs_on_and_turns_slowly(string values, float stickAngle, float turnedAngle)
    {
        mHero.coreData.forward = Vector3.UnitZ;
        mHero.coreData.rotation = Quaternion.Identity;
        StartSkill("ForwardControl", values);
        // The hero turns by the time since the skill's last update, so the skill needs a first one.
        Step(1, 0.1f);

        mHero.stickDirection = Vector3.Transform(Vector3.UnitZ, Angles.ToRotation(new(0, stickAngle, 0)));
        Step(1, 0.1f);
        // The turn isn't quite uniform, so the angle can differ a little.
        Assert.Equal(turnedAngle, Angles.FromRotation(mHero.rotateHandler.rotation).Y, tolerance: 2f);

        mCommands.Clear();
        mHero.ClearSpecialSkill();
        Assert.Equal(["DIR <0, 0, 0> 6"], mCommands);
    }

    [Fact]
    public void A_skill_can_move_the_hero_without_turning_it()
    {
        // Despite its name, this skill doesn't rotate the hero. Its speed is 2.5 metres per second.
        StartSkill("MoveRotate", "[2.5]");
        mHero.stickDirection = Vector3.UnitX;
        mHero.Loop();
        mHero.stickDirection = default;
        mHero.Loop();
        // While "isFaceOn" is false, the hero doesn't turn in the direction in which it moves.
        Assert.False(mHero.moveHandler.isFaceOn);

        mHero.ClearSpecialSkill();
        Assert.True(mHero.moveHandler.isFaceOn);
        Assert.Equal(["DIR <1, 0, 0> 2.5", "DIR <0, 0, 0> 2.5"], mCommands);
    }

    [Fact]
    public void Even_the_smallest_movement_of_the_joystick_is_a_direction()
    {
        mHero.stickDirection = new(0, 0, 0.000001f);

        Assert.True(mHero.stickData.IsHaveDir());
    }

    /// <summary>Makes the hero use a skill.</summary>
    /// <param name="special">The name of the skill's special part.</param>
    /// <param name="values">The values for the special part, as JSON.</param>
    private void StartSkill(string special, string values)
    {
        ReplaceTable("expression_skill",
            $$"""{ "1": { "id": 1, "specialSkillClass": "{{special}}", "specialSkillData": "{{values}}" } }""");
        mHero.CreateSpecialSkill(1);
    }

    private void Tap(Vector3 target) => ChangeClickData(target, ClickData.WALKING);
    private void EndWalk(Vector3 target) => ChangeClickData(target, ClickData.ENDED);

    private void ChangeClickData(Vector3 target, int type)
    {
        mHero.clickData.type = type;
        mHero.clickData.targetPos = target;
        mHero.clickData.DirtyData();
    }

    private static string Describe(MoveHandler move)
    {
        Vector3 value = move.moveType == MoveType.DIR ? move.moveDir : move.targetPos;
        return $"{move.moveType} {value} {move.moveSpeed}";
    }
}

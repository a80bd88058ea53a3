using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>How commands, the joystick, taps on the ground and the skills that take them over move an entity.</summary>
public sealed class SteeringTests : CastTest
{
    private readonly HeroData mHero;
    private readonly List<string> mMoves = [];

    public SteeringTests()
    {
        mHero = EnterHero();
        mHero.moveHandler.Bind(_ => mMoves.Add(Describe(mHero.moveHandler)));
    }

    [Fact]
    public void The_last_target_again_is_no_command_and_a_stop_always_is()
    {
        MoveHandler move = mHero.moveHandler;
        move.SetTaget(new(1, 0, 0), 5);
        move.SetTaget(new(1.00005f, 0, 0), 3);
        move.SetDir(Vector3.UnitZ, 0);
        move.SetTaget(new(1, 0, 0), 3);
        move.StopMove();
        move.StopMove();
        move.SetTween(new(2, 0, 0));

        Assert.Equal(["POINT <1, 0, 0> 5", "DIR <0, 0, 1> 5", "DIR <0, 0, 0> 5", "DIR <0, 0, 0> 5", "Tween <2, 0, 0> 5"],
            mMoves);
    }

    [Fact]
    public void A_skill_lets_the_hero_go_by_stick_and_tap()
    {
        Begin("ControlByStick", "[4]");
        Assert.Equal(1, mHero.aoiSkillData.canMove);

        Scene.JoystickControl(Vector3.UnitX);
        mHero.Loop();
        Scene.JoystickControl(default);
        mHero.Loop();
        Tap(0, new(7, 0, 0));
        Tap(1, new(8, 0, 0));
        mHero.ClearSpecialSkill();
        Tap(0, new(9, 0, 0));

        Assert.Equal(["DIR <1, 0, 0> 4", "POINT <7, 0, 0> 4", "DIR <0, 0, 0> 4"], mMoves);
    }

    [Fact]
    public void A_skill_without_a_speed_takes_the_heros()
    {
        mHero.coreProp.SetProp(PropDefine.speed, 3f);
        mHero.coreProp.AddVar(PropDefine.speed, 2);
        Begin("ControlByStick", "[0]");
        Tap(0, new(7, 0, 0));

        Assert.Equal(["POINT <7, 0, 0> 5"], mMoves);
    }

    [Theory]
    [InlineData("[6, 90]", 90, 9)]
    [InlineData("[6, 90]", 4, 4)]
    [InlineData("[6, 0]", 90, 0)]
    public void A_skill_lets_the_hero_run_on_and_turn_slowly(string config, float stick, float turned)
    {
        mHero.coreData.forward = Vector3.UnitZ;
        mHero.coreData.rotation = Quaternion.Identity;
        Begin("ForwardControl", config);
        Step(1, 0.1f);
        mHero.stickDirection = Vector3.Transform(Vector3.UnitZ, Angles.ToRotation(new(0, stick, 0)));
        Step(1, 0.1f);
        mMoves.Clear();
        mHero.ClearSpecialSkill();

        Assert.Equal(turned, Angles.FromRotation(mHero.rotateHandler.rotation).Y, 2f);
        Assert.Equal(["DIR <0, 0, 0> 6"], mMoves);
    }

    [Fact]
    public void A_skill_moves_the_hero_without_turning_him()
    {
        Begin("MoveRotate", "[2.5]");
        mHero.stickDirection = Vector3.UnitX;
        mHero.Loop();
        mHero.stickDirection = default;
        mHero.Loop();

        Assert.False(mHero.moveHandler.isFaceOn);
        mHero.ClearSpecialSkill();
        Assert.True(mHero.moveHandler.isFaceOn);
        Assert.Equal(["DIR <1, 0, 0> 2.5", "DIR <0, 0, 0> 2.5"], mMoves);
    }

    [Fact]
    public void The_slightest_push_is_a_direction()
    {
        mHero.stickDirection = new(0, 0, 0.000001f);
        Assert.True(mHero.stickData.IsHaveDir());
    }

    private void Begin(string skill, string config)
    {
        Replace("expression_skill",
            $$"""{ "1": { "id": 1, "specialSkillClass": "{{skill}}", "specialSkillData": "{{config}}" } }""");
        mHero.CreateSpecialSkill(1);
    }

    private void Tap(int type, Vector3 target)
    {
        (mHero.clickData.type, mHero.clickData.targetPos) = (type, target);
        mHero.clickData.DirtyData();
    }

    private static string Describe(MoveHandler move) =>
        $"{move.moveType} {(move.moveType == MoveType.DIR ? move.moveDir : move.targetPos)} {move.moveSpeed}";
}

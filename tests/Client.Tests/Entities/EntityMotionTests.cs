using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>The motions of entities, and what happens during a motion.</summary>
public sealed class EntityMotionTests : EntityTest
{
    private const int WINDLING = 22;
    private const string ARCHER = "Prefab/Role/Archer/archer.glb";

    /// <summary>The events that change the whole picture, each with its first argument.</summary>
    private readonly List<string> mPictureEvents = [];

    public EntityMotionTests()
    {
        Listeners<MgrEvent> listeners = Scene.CreateListeners();
        foreach (MgrEvent id in (MgrEvent[])[MgrEvent.OnShakeCamera, MgrEvent.OnWhiteScreen, MgrEvent.OnRadialBlur])
            listeners.Listen(id, (object?[] args) => mPictureEvents.Add($"{id} {args[0]}"));
    }

    [Fact]
    public void Each_state_has_a_motion_which_can_be_replaced_for_one_entity()
    {
        NpcEntity trader = AddTrader();
        trader.SetCurState(State.SHOW);
        Assert.Equal("show", WaitAndGetMotion(trader));
        Assert.Equal(State.SHOW, GetData(trader).stateData.state);
        Assert.False(trader.GetBoolValue(ParamConst.B_MOTION_DONE));
        Until(() => trader.IsStateOn(State.STAND));

        // The other motion is in the file of another model.
        GetData(trader).ChangeMotion(State.SHOW, "attack2", ARCHER);
        trader.SetCurState(State.SHOW);
        Assert.Equal("attack2", WaitAndGetMotion(trader));

        GetData(trader).RevertMotion(State.SHOW);
        trader.SetCurState(State.STAND);
        trader.SetCurState(State.SHOW);
        Assert.Equal("show", WaitAndGetMotion(trader));
    }

    [Fact]
    public void If_a_model_does_not_have_a_motion_another_one_plays_with_the_events_of_the_first()
    {
        // A windling has no motion "float", so it plays "hit" instead.
        const int SHAKE = 3;
        MonsterEntity windling = AddWindling(new()
        {
            name = "float",
            loops = 1,
            screenVibration = [new() { time = 0.1f, shakeID = SHAKE, forceShake = true }],
        });

        windling.PlayMotion("float", isFix: true);

        Assert.Equal("hit", WaitAndGetMotion(windling));
        Assert.Equal([$"OnShakeCamera {SHAKE}"], mPictureEvents);
    }

    /// <summary>Camera shakes with the setting "forceShake" are an exception: all players see them.</summary>
    [Theory]
    [InlineData(false, "OnShakeCamera 1")]
    [InlineData(true, "OnShakeCamera 2", "OnShakeCamera 1", "OnWhiteScreen 0.5", "OnRadialBlur 0.25")]
    public void Only_the_motions_of_the_hero_change_the_picture(bool isHero, params string[] expectedEvents)
    {
        ActionConfig attack = new()
        {
            name = "attack",
            loops = 1,
            screenVibration = [new() { time = 0.2f, shakeID = 1, forceShake = true }, new() { time = 0.1f, shakeID = 2 }],
            // The first entry has no duration, so it is ignored.
            flickWhite = [new() { time = 0.2f }, new() { time = 0.2f, duration = 0.5f }],
            radialBlur = [new() { time = 0.2f, duration = 0.25f }],
        };
        BaseEntity fighter;
        if (isHero)
        {
            fighter = Scene.GetObjectById<HeroEntity>(HERO)!;
            GetActions(model: 1).actionDic["attack"] = attack;
        }
        else
            fighter = AddWindling(attack);
        OpenBundles("resources_prefab_role*");
        Until(() => fighter.isActive);

        fighter.PlayMotion("attack", isFix: true);
        Step(2);
        Assert.Empty(mPictureEvents);

        Step(8);
        Assert.Equal(expectedEvents.Order(), mPictureEvents.Order());
    }

    /// <summary>The player doesn't have to release the joystick and push it again.</summary>
    [Fact]
    public void A_hero_that_should_run_before_its_model_is_loaded_runs_as_soon_as_it_is()
    {
        HeroEntity hero = Scene.GetObjectById<HeroEntity>(HERO)!;
        Scene.JoystickControl(Vector3.UnitX);
        Step(5);

        OpenBundles("resources_prefab_role*");
        Until(() => hero.isActive);
        Step(10);

        Assert.InRange(hero.position.X, 0.5f, 5);
    }

    [Fact]
    public void A_motion_can_move_its_entity_in_the_direction_that_it_faces()
    {
        const float DISTANCE = 2;
        MonsterEntity windling = AddWindling(new()
        {
            name = "attack",
            loops = 1,
            offset = [new() { time = 0.1f, offset = [0, 0, DISTANCE], duration = 0.2f }],
        });

        windling.FaceToDirection(Vector3.UnitX);
        windling.PlayMotion("attack", isFix: true);
        // The movement ends after 0.3 seconds, which are 9 frames.
        Step(14);

        Assert.Equal(DISTANCE, windling.position.X, 3);
    }

    [Fact]
    public void A_disappearing_entity_is_removed_when_it_has_faded_out()
    {
        MonsterEntity windling = AddWindling(new());

        // Fading out takes a second, which is 30 frames.
        windling.SetCurState(State.DISAPPEAR);
        Step(20);
        Assert.True(Scene.IsEntityExist(windling.id));

        Step(20);
        Assert.False(Scene.IsEntityExist(windling.id));
    }

    /// <param name="action">Replaces the windlings' action with the same name. Ignored if it has no name.</param>
    private MonsterEntity AddWindling(ActionConfig action)
    {
        OpenBundles("resources_prefab_role*");
        if (action.name is not null)
            GetActions(WINDLING).actionDic[action.name] = action;
        long id = Scene.CreateEntity(new MonsterCoreData
        {
            etype = EntityType.Monster,
            configID = WINDLING,
            rotation = Quaternion.Identity,
        });
        Step(3);
        return Scene.GetObjectById<MonsterEntity>(id)!;
    }

    private static ActionListConfig GetActions(int model) =>
        ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, model)!;

    /// <summary>Waits until the previous motion has faded out, and returns the name of the current one.</summary>
    private string WaitAndGetMotion(BaseEntity entity)
    {
        Step(10);
        return entity.transform!.GetComponent<AnimationPlayer>()!.Single(motion => motion.Enabled).Name;
    }
}

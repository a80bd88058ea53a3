using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

public sealed class EntityMotionTests : EntityTest
{
    private const int WINDLING = 22;
    private const string ARCHER = "Prefab/Role/Archer/archer.glb";

    private readonly List<string> mHeard = [];

    public EntityMotionTests()
    {
        Listeners<MgrEvent> events = Scene.CreateListeners();
        foreach (MgrEvent what in (MgrEvent[])[MgrEvent.OnShakeCamera, MgrEvent.OnWhiteScreen, MgrEvent.OnRadialBlur])
            events.Listen(what, (object?[] values) => mHeard.Add($"{what} {values[0]}"));
    }

    [Fact]
    public void Each_state_has_its_motion_and_an_entity_can_have_its_own_out_of_another_file()
    {
        NpcEntity trader = AddTrader();
        trader.SetCurState(State.SHOW);
        Assert.Equal(("show", State.SHOW), (Playing(trader), GetData(trader).stateData.state));
        Assert.False(trader.GetBoolValue(ParamConst.B_MOTION_DONE));
        Until(() => trader.IsStateOn(State.STAND));

        GetData(trader).ChangeMotion(State.SHOW, "attack2", ARCHER);
        trader.SetCurState(State.SHOW);
        Assert.Equal("attack2", Playing(trader));
        GetData(trader).RevertMotion(State.SHOW);
        trader.SetCurState(State.STAND);
        trader.SetCurState(State.SHOW);
        Assert.Equal("show", Playing(trader));
    }

    /// <summary>What happens in the course of a motion was made for the one that was wanted.</summary>
    [Fact]
    public void A_motion_that_a_model_lacks_is_played_by_another_one()
    {
        MonsterEntity windling = EnterWindling(new()
        {
            name = "float",
            loops = 2,
            screenVibration = [new() { time = 0.1f, shakeID = 3, forceShake = true }],
        });
        windling.PlayMotion("float", true);
        Assert.Equal("hit", Playing(windling));
        Assert.Equal(["OnShakeCamera 3"], mHeard);
    }

    /// <summary>Only the hero's own blows change the picture, but who shakes the ground shakes it for all.</summary>
    [Theory]
    [InlineData(false, "OnShakeCamera 1")]
    [InlineData(true, "OnShakeCamera 2", "OnShakeCamera 1", "OnWhiteScreen 0.5", "OnRadialBlur 0.25")]
    public void What_a_motion_does_to_the_picture_happens_when_it_is_due(bool isHero, params string[] expected)
    {
        ActionConfig blow = new()
        {
            name = "attack",
            loops = 1,
            screenVibration = [new() { time = 0.2f, shakeID = 1, forceShake = true }, new() { time = 0.1f, shakeID = 2 }],
            flickWhite = [new() { time = 0.2f }, new() { time = 0.2f, duration = 0.5f }],
            radialBlur = [new() { time = 0.2f, duration = 0.25f }],
        };
        BaseEntity fighter = isHero ? Scene.GetObjectById<HeroEntity>(HERO)! : EnterWindling(blow);
        if (isHero)
            Actions(1).actionDic["attack"] = blow;
        OpenBundles("resources_prefab_role*");
        Until(() => fighter.isActive);
        fighter.PlayMotion("attack", true);
        Step(2);
        Assert.Empty(mHeard);
        Step(8);
        Assert.Equal(expected.Order(), mHeard.Order());
    }

    /// <summary>Whoever holds the stick doesn't have to let it go first.</summary>
    [Fact]
    public void Who_is_to_run_before_his_model_is_there_does_so_as_soon_as_it_is()
    {
        HeroEntity hero = Scene.GetObjectById<HeroEntity>(HERO)!;
        Scene.GetHeroData()!.isDead = false;
        Scene.JoystickControl(Vector3.UnitX);
        Step(5);
        OpenBundles("resources_prefab_role*");
        Until(() => hero.isActive);
        Step(10);
        Assert.InRange(hero.position.X, 0.5f, 5);
    }

    [Fact]
    public void A_motion_takes_the_entity_along_as_it_looks()
    {
        MonsterEntity windling = EnterWindling(new()
        {
            name = "attack",
            loops = 1,
            offset = [new() { time = 0.1f, offset = [0, 0, 2], duration = 0.2f }],
        });
        windling.FaceToDirection(Vector3.UnitX);
        windling.PlayMotion("attack", true);
        Step(14);
        Assert.Equal(2, windling.position.X, 3);
    }

    [Fact]
    public void Who_disappears_fades_and_is_gone()
    {
        MonsterEntity windling = EnterWindling(new());
        windling.SetCurState(State.DISAPPEAR);
        Step(20);
        Assert.True(Scene.IsEntityExist(windling.id));
        Step(20);
        Assert.False(Scene.IsEntityExist(windling.id));
    }

    private MonsterEntity EnterWindling(ActionConfig action)
    {
        OpenBundles("resources_prefab_role*");
        if (action.name is { } name)
            Actions(WINDLING).actionDic[name] = action;
        long id = Scene.CreateEntity(new MonsterCoreData
        {
            etype = EntityType.Monster,
            configID = WINDLING,
            rotation = Quaternion.Identity,
        });
        Step(3);
        return Scene.GetObjectById<MonsterEntity>(id)!;
    }

    private static ActionListConfig Actions(int model) =>
        ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, model)!;

    /// <summary>Once the last one has faded.</summary>
    private string Playing(BaseEntity entity)
    {
        Step(10);
        return entity.transform!.GetComponent<AnimationPlayer>()!.Single(motion => motion.Enabled).Name;
    }
}

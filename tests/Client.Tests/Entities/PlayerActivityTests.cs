using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>What people do when nobody strikes them.</summary>
public sealed class PlayerActivityTests : FightTest
{
    private const int HORSE = 4, BOW = 5, HAT = 6;

    /// <summary>The second of the gestures.</summary>
    private const int DANCE = 2;

    private readonly PlayerEntity mDancer;
    private readonly PlayerData mData;

    public PlayerActivityTests()
    {
        mDancer = AddPlayer(DANCER);
        mData = (PlayerData)GetData(mDancer);
    }

    /// <summary>Also with who is seen only now, or begins later.</summary>
    [Fact]
    public void All_who_dance_are_in_step()
    {
        mData.coreProp.SetProp(PropDefine.emoji, DANCE);
        Until(() => GetMotion(mDancer, "dance") is { Enabled: true });
        StepFor(0.7f);
        PlayerEntity archer = AddPlayer(ARCHER, new(2, 0, 0), props: new() { [PropDefine.emoji] = DANCE });
        Until(() => GetMotion(archer, "dance") is { Enabled: true });
        Step();
        AnimationState first = GetMotion(mDancer, "dance"), second = GetMotion(archer, "dance");
        float apart = Math.Abs(first.Time - second.Time) % first.Length;
        Assert.InRange(Math.Min(apart, first.Length - apart), 0, 0.2f);
    }

    /// <summary>He gets off his horse for it, and nothing but a gesture ends by itself.</summary>
    [Theory]
    [InlineData(PropDefine.collectState, State.COLLECT, "collect")]
    [InlineData(PropDefine.impart, State.MEDITATION, "meditation")]
    [InlineData(PropDefine.danceId, State.DANCEID, "dance")]
    [InlineData(PropDefine.emoji, State.EMOJI, "wave")]
    public void He_does_what_his_data_says_until_it_says_no_more(string prop, int state, string motion)
    {
        if (state != State.COLLECT)
            Mount();
        object on = state == State.COLLECT ? true : 1, off = state == State.COLLECT ? false : 0;
        mData.coreProp.SetProp(prop, on);
        Until(() => mDancer.IsStateOn(state));
        Step(12);
        Assert.True(GetMotion(mDancer, motion).Enabled, $"the motion {motion}");
        Assert.False(mData.isRide);
        StepFor(5);
        Assert.True(mDancer.IsStateOn(state));

        mData.coreProp.SetProp(prop, off);
        Step(2);
        Assert.Equal(state == State.EMOJI, mDancer.IsStateOn(state));
        mDancer.MoveToPoint(new(3, 0, 0), false, false);
        Until(() => mDancer.position.X > 1);
    }

    [Theory]
    [InlineData(PropDefine.impart, 1, State.MEDITATION)]
    [InlineData(PropDefine.danceId, 1, State.DANCEID)]
    [InlineData(PropDefine.collectState, true, State.COLLECT)]
    public void What_somebody_does_who_comes_into_view_is_seen_at_once(string prop, object value, int state)
    {
        PlayerEntity archer = AddPlayer(ARCHER, new(2, 0, 0), props: new() { [prop] = value });
        Until(() => archer.IsStateOn(state));
    }

    /// <summary>The wish to do it would hold him in the saddle for as long as it lasts.</summary>
    [Theory]
    [InlineData(PropDefine.collectState, true)]
    [InlineData(PropDefine.danceId, 1)]
    public void Who_mounts_as_he_begins_it_rides_on(string prop, object value)
    {
        mData.coreProp.SetProp(prop, value);
        Mount();
        mDancer.MoveToPoint(new(3, 0, 0), false, false);
        Until(() => mDancer.position.X > 1);
        Assert.True(mData.isRide);
    }

    /// <summary>Another one may take its place first.</summary>
    [Fact]
    public void Whose_horse_cannot_be_loaded_does_not_ride_through_the_air()
    {
        Mount();
        mDancer.LoadError("Prefab/Nothing/nothing.prefab");
        Assert.True(mData.isRide);
        for (int i = 0; i < 2; i++)
            mDancer.LoadError(ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, mData.outlook.rideModelId)!.modelPath!);
        Assert.False(mData.isRide);
    }

    /// <summary>A game may let what waits for its next use stay switched on, far away.</summary>
    [Fact]
    public void His_horse_is_seen_each_time_he_rides_it()
    {
        int Size() => mDancer.transform!.GetComponent<SkinnedMeshRenderer>()!.Mesh!.VertexCount;
        ConfigHelper.GetParamConfig()!.SetValue("newLoadEntityGOFlag", "2");
        GlobalContext.resMgr.InitAssetLoadParam();
        Step(3);
        int own = Size();
        for (int i = 0; i < 2; i++)
        {
            Mount();
            Until(() => Size() > own, "a horse under him");
            mData.coreProp.SetProp(PropDefine.rideId, 0);
            Until(() => Size() == own, "his own feet");
        }
    }

    [Fact]
    public void A_jump_takes_him_from_rock_to_rock()
    {
        List<JumpPathInfoConfig> path = LayRocks();
        Mount();
        mData.coreProp.SetProp(PropDefine.jumpId, 1);
        float highest = 0;
        HashSet<string> motions = [];
        List<Vector3> rocks = [];
        Until(() =>
        {
            highest = Math.Max(highest, mDancer.position.Y);
            foreach (string motion in (string[])["jump", "jump_decline", "jump_down"])
                if (GetMotion(mDancer, motion).Enabled)
                    motions.Add(motion);
            if (rocks.Count < 2 && mDancer.position == MathHelper.ToVector3(path[rocks.Count].downPos))
                rocks.Add(mDancer.position);
            return mDancer.IsStateOn(State.STAND) && highest > 0;
        });
        Assert.InRange(highest, 3.3f, 3.6f);
        Assert.Equal(2, rocks.Count);
        Assert.True(Vector3.Distance(mDancer.position, new(0, 0, 8)) < 0.01f, $"he landed at {mDancer.position}");
        Assert.Equal(["jump", "jump_decline", "jump_down"], motions.Order());
        Assert.Equal(0, mData.coreProp.GetIntProp(PropDefine.jumpId, true));
        Assert.True(mDancer.CanMove(false));
    }

    /// <summary>He stands where he comes down or was put, and can be hit again.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_jump_that_is_cut_off_doesnt_go_on(bool isPutElsewhere)
    {
        LayRocks();
        mData.coreProp.SetProp(PropDefine.jumpId, 1);
        Until(() => mDancer.position.Y > 1);
        if (isPutElsewhere)
            mDancer.position = new(-5, 0, -5);
        else
            mData.coreProp.SetProp(PropDefine.jumpId, 0);
        Vector3 place = mDancer.position;
        Assert.Equal(0, place.Y, 0.01f);
        Until(() => mDancer.IsStateOn(State.STAND));
        StepFor(2);
        Assert.Equal((place, State.STAND, false), (mDancer.position, mData.stateData.state, mData.isForbid));
        Assert.Equal(0, mData.coreProp.GetIntProp(PropDefine.jumpId, true));
    }

    [Fact]
    public void Where_no_path_leads_nobody_jumps()
    {
        mData.coreProp.SetProp(PropDefine.jumpId, 77);
        Step(5);
        Assert.True(mDancer.IsStateOn(State.STAND));
    }

    /// <summary>Only what makes him stagger leaves him in the saddle.</summary>
    [Theory]
    [InlineData("hit", true)]
    [InlineData("float", false)]
    public void A_blow_may_throw_him_off_his_horse(string motion, bool stays)
    {
        Mount();
        GetData(mDancer).coreData.behitBox.Damage(
            9, 30, false, false, false, 0, true, new() { targetMotion = motion }, EntityType.Monster, false, true);
        Step(2);
        Assert.Equal((stays, HEALTH - 30, stays ? State.STAND : State.FLOAT), (mData.isRide, GetHealth(mDancer), mDancer.GetCurState()));
    }

    [Fact]
    public void Who_shows_himself_again_on_horseback_sits_there_at_once()
    {
        Mount();
        mData.isInHide = true;
        Step(3);
        mData.isInHide = false;
        Step();
        Assert.True(mDancer.isActive);
        Assert.NotNull(CommonHelper.FindChild(mDancer.transform, Kestrun.Com.KxAnimation.MOUNT_BONE).OrNull());
        Assert.True(GetMotion(mDancer, "ride_stand").Enabled);
    }

    /// <summary>On stone he runs by another motion, which neither his horse nor a beast has.</summary>
    [Theory]
    [InlineData(false, "mount_run")]
    [InlineData(true, "run_quick")]
    public void Who_runs_in_his_own_way_gallops_as_others_do(bool isBeast, string motion)
    {
        mData.ChangeMotion(State.RUN, "run_stone", "");
        if (isBeast)
            mData.buffData.AddBuff(103);
        else
            Mount();
        Until(() => mDancer.isActive && (!isBeast || GetMotion(mDancer, "run_stone") is null), "his shape");
        mDancer.MoveToPoint(new(8, 0, 0), false, false);
        Until(() => mDancer.position.X > 1);
        Assert.True(GetMotion(mDancer, motion).Enabled);
    }

    /// <summary>What others see of him comes after his step, and is drawn before the next one.</summary>
    [Fact]
    public void Who_puts_on_a_hat_on_horseback_stays_there()
    {
        Mount();
        Step(10);
        float time = GetMotion(mDancer, "ride_stand").Time;
        mData.magicalList = [HORSE, 1];
        Assert.NotNull(CommonHelper.FindChild(mDancer.transform, Kestrun.Com.KxAnimation.MOUNT_BONE).OrNull());
        Step(3);
        Assert.True(GetMotion(mDancer, "ride_stand").Time > time);
        mData.magicalList = [1];
        Assert.False(mData.isRide);
    }

    /// <summary>On a slow machine others do without what only adorns them.</summary>
    [Fact]
    public void Others_keep_what_they_have_on_their_backs_where_effects_have_no_room()
    {
        const int SPEAR = 2, KITE = 14;
        mData.magicalList = [SPEAR, KITE];
        foreach (bool hasRoom in (bool[])[true, false, true])
        {
            mData.isShowEffect = hasRoom;
            Until(() => Wears("glints") == hasRoom);
            Assert.True(Wears("back_kite"));
        }

        bool Wears(string effect) => CommonHelper.FindChild(mDancer.transform, effect).OrNull()?.SceneObject.ActiveInHierarchy == true;
    }

    /// <summary>Whoever drives shows both, and nobody sees the other one walk beside them.</summary>
    [Fact]
    public void Two_share_a_horse()
    {
        PlayerEntity archer = AddPlayer(ARCHER, new(2, 0, 0));
        Mount();
        foreach (PlayerEntity rider in (PlayerEntity[])[mDancer, archer])
        {
            PropData props = GetData(rider).coreProp;
            props.SetProp(PropDefine.driverMagicalId, HORSE);
            props.SetProp(PropDefine.passengerId, rider == archer ? 2 : 1);
            props.SetProp(PropDefine.driverId, mDancer.id);
        }
        mData.coreProp.SetProp(PropDefine.passengerProfs, """["1", "2"]""");
        Until(() => CommonHelper.FindChild(mDancer.transform, "passenger_archer") != null);
        Assert.False(archer.isActive);
        SkinnedMeshRenderer seated = CommonHelper.FindChild(mDancer.transform, "passenger_archer")!.GetChild(0)
            .GetComponent<SkinnedMeshRenderer>()!;
        foreach (int[] worn in (int[][])[[HAT], [HAT, BOW], []])
        {
            Mesh before = seated.Mesh!;
            GetData(archer).magicalList = worn;
            Until(() => seated.Mesh != before, "what he puts on as he rides");
        }
        foreach (bool isHidden in (bool[])[true, false])
            GetData(archer).SetHideState(isHidden);
        Assert.False(archer.isActive);

        mData.coreProp.SetProp(PropDefine.passengerProfs, "");
        GetData(archer).coreProp.SetProp(PropDefine.driverId, 0L);
        Step(5);
        Assert.Null(CommonHelper.FindChild(mDancer.transform, "passenger_archer").OrNull());
        Assert.True(archer.isActive);
    }

    /// <summary>Until they show him again, whatever he wears or rides meanwhile.</summary>
    [Fact]
    public void Whom_the_scripts_hide_nobody_sees()
    {
        mData.SetHideState(true);
        mData.magicalList = [HORSE];
        mData.coreProp.SetProp(PropDefine.rideId, 1);
        Step(5);
        mData.coreProp.SetProp(PropDefine.rideId, 0);
        Step(5);
        Assert.False(mDancer.isActive);
        mData.SetHideState(false);
        Assert.True(mDancer.isActive);
    }

    [Fact]
    public void Nobody_sees_another_players_soul()
    {
        StartSkill(mDancer, 101);
        mData.coreProp.SetProp(PropDefine.isSoul, 1);
        Step();
        Assert.Equal((false, State.STAND), (mDancer.isActive, mDancer.GetCurState()));
        mData.coreProp.SetProp(PropDefine.isSoul, 0);
        Assert.True(mDancer.isActive);
    }

    /// <summary>Up onto a rock, straight to the next one, and down to the ground.</summary>
    private static List<JumpPathInfoConfig> LayRocks()
    {
        List<JumpPathInfoConfig> path = ConfigHelper.GetConfig<JumpPathConfig>(ResourceDefine.JumpPathCfg, "1")!.paths;
        path.Clear();
        path.AddRange(
        [
            new() { continueTime = 1, downPos = [0, 2, 3], jumpType = (int)JumpTweenType.Up },
            new() { continueTime = 0.4f, downPos = [0, 2, 5] },
            new() { downPos = [0, 0.3f, 8], jumpType = (int)JumpTweenType.Down, gravitySpeed = -9 },
        ]);
        return path;
    }

    private void Mount()
    {
        mData.magicalList = [HORSE];
        mData.coreProp.SetProp(PropDefine.rideId, 1);
        Until(() => mData.isRide && CommonHelper.FindChild(mDancer.transform, Kestrun.Com.KxAnimation.MOUNT_BONE) != null);
    }
}

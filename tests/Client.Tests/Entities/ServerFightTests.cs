using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Fights that the server decides: the client shows what it is told, and takes no life by itself.</summary>
public sealed class ServerFightTests : FightTest
{
    private const int TAILWIND = 101;
    private const int RAMS_COAT = 103;
    private const int STUNNED = 201;
    private const int SPARKS = 1;
    private const int MARKER = 4;
    private const int AIM = 46;
    private const int HORSE = 4;

    private readonly PlayerEntity mDancer;
    private readonly MonsterEntity mRam;

    public ServerFightTests()
    {
        mDancer = AddPlayer(DANCER, id: 7);
        mRam = AddRam(new(0, 0, 1.5f), id: 8);
    }

    [Fact]
    public void A_skill_plays_where_and_as_the_server_saw_it_but_hurts_nobody()
    {
        SkillHandler handler = GetFightData(mDancer).skillHandler;
        handler.skillData = new() { skillID = 102, skillLvl = 1, step = 1, pos = new(1, 0, 0), forward = Vector3.UnitX };
        handler.UseSkill();
        Until(() => mDancer.IsStateOn(State.SKILL));
        Assert.Equal(1, mDancer.forward.X, 0.01f);
        Step(10);
        Assert.Equal(1, mDancer.position.X, 0.05f);
        float time = GetMotion(mDancer, "attack2").Time;
        handler.UseSkill();
        Step();
        Assert.True(GetMotion(mDancer, "attack2").Time > time, "the same skill began anew");
        Assert.Empty(RecordLosses(mRam, 1.5));
        Assert.Equal(State.STAND, mDancer.GetCurState());

        handler.UseSkill();
        Until(() => mDancer.IsStateOn(State.SKILL));
        handler.StopAttack();
        Step(2);
        Assert.Equal(State.STAND, mDancer.GetCurState());
    }

    /// <summary>They let others' skills sound.</summary>
    [Fact]
    public void The_scripts_hear_of_each_skill_that_follows_another_at_once()
    {
        SkillHandler handler = GetFightData(mDancer).skillHandler;
        int told = 0;
        GetData(mDancer).stateData.Bind(node => told += ((StateData)node).state == State.SKILL ? 1 : 0);
        foreach (int skill in (int[])[101, 111])
        {
            handler.skillData = new() { skillID = skill, skillLvl = 1, step = 1, forward = Vector3.UnitZ };
            handler.UseSkill();
            Step(10);
        }
        Assert.Equal(2, told);
    }

    /// <summary>Whoever tells of it shoots again as soon as he can, and messages come unevenly.</summary>
    [Fact]
    public void Each_of_several_shots_is_seen()
    {
        const int RUNE_SHOT = 202;
        int arrows = 0;
        Scene.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) =>
            arrows += Scene.GetEntityData(id) is BulletData ? 1 : 0);
        PlayerEntity archer = AddPlayer(ARCHER, new(3, 0, 0), id: 9);
        SkillHandler handler = GetFightData(archer).skillHandler;
        handler.skillData = new() { skillID = RUNE_SHOT, skillLvl = 1, step = 1, pos = archer.position, forward = Vector3.UnitX };
        for (int shot = 0; shot < 5; shot++)
        {
            handler.UseSkill();
            StepFor(shot % 2 == 0 ? 0.88 : 1.1);
        }
        StepFor(0.5);
        Assert.Equal(5, arrows);
    }

    [Fact]
    public void Who_goes_aside_in_a_skill_without_turning_there_is_seen_so()
    {
        ExpreSkillConfig row = GetSkillRow(102);
        (row.specialSkillClass, row.specialSkillData) = ("MoveRotate", "[3]");
        FightData data = GetFightData(mDancer);
        data.skillHandler.skillData = new() { skillID = 102, skillLvl = 1, step = 1, pos = mDancer.position, forward = Vector3.UnitZ };
        data.skillHandler.UseSkill();
        Until(() => mDancer.IsStateOn(State.SKILL));
        data.moveHandler.SetTaget(new(2, 0, 0), 3);
        Step(10);
        Assert.InRange(mDancer.position.X, 0.5f, 1.1f);
        Assert.Equal(1, mDancer.forward.Z, 0.01f);
    }

    /// <summary>Numbers and life come apart from it.</summary>
    [Fact]
    public void A_blow_makes_him_stagger_and_costs_no_life()
    {
        StrikeRam();
        Step();
        Assert.Equal((State.RIGIDITY, HEALTH), (mRam.GetCurState(), GetHealth(mRam)));
        Until(() => mRam.IsStateOn(State.STAND));
    }

    /// <summary>As where the client decides.</summary>
    [Theory]
    [InlineData("hit_slight", State.RigiditySlight)]
    [InlineData("hit", State.RIGIDITY)]
    [InlineData("float", State.FLOAT)]
    public void Each_blow_that_the_server_tells_of_looks_and_sounds_as_its_row_says(string motion, int state)
    {
        var blow = new DamageInfo
        {
            hitId = mDancer.id, eid = mRam.id, damage = 30, hitBox = new() { targetMotion = motion, hitEffectId = SPARKS },
        };
        Assert.True(new PushMgr(Scene).HandlerOneDamagePack(blow));
        Assert.NotNull(mRam.transform!.GetComponent<AudioSource>().OrNull());
        Step();
        Assert.Equal(state, mRam.GetCurState());
    }

    /// <summary>On the server no blow of that kind holds him up, and he comes to rest there.</summary>
    [Fact]
    public void Blows_keep_nobody_from_the_last_piece_of_his_way()
    {
        GetData(mRam).coreProp.SetProp(PropDefine.speed, 3f);
        StrikeRam();
        Step();
        mRam.SetGoal(new(0, 0, 3.5f), Vector3.UnitX);
        for (int i = 0; i < 4; i++)
        {
            Step(10);
            StrikeRam();
        }
        Assert.Equal(3.5f, mRam.position.Z, 0.1f);
        Until(() => mRam.forward.X > 0.99f);
    }

    /// <summary>He is told of both at once, after a frame that took long.</summary>
    [Fact]
    public void Who_stands_elsewhere_after_a_blow_strikes_before_he_goes_there()
    {
        GetData(mDancer).coreProp.SetProp(PropDefine.speed, 5f);
        mDancer.MoveToPoint(new(-8, 0, 0), true, false);
        Until(() => mDancer.IsStateOn(State.RUN));
        Step(5);
        SkillHandler handler = GetFightData(mDancer).skillHandler;
        handler.skillData = new() { skillID = 102, skillLvl = 1, step = 1, pos = mDancer.position, forward = -Vector3.UnitX };
        handler.UseSkill();
        mDancer.SetGoal(new(-5, 0, 0), Vector3.UnitZ);
        Until(() => mDancer.IsStateOn(State.SKILL));
        Until(() => mDancer.IsStateOn(State.STAND) && Vector3.Distance(mDancer.position, new(-5, 0, 0)) < 0.5f);
    }

    /// <summary>He may be on his way there, or about to roll first.</summary>
    [Theory]
    [InlineData("a blow", false)]
    [InlineData("a blow", true)]
    [InlineData("a roll", false)]
    [InlineData("a roll", true)]
    [InlineData("a throw", false)]
    [InlineData("a throw", true)]
    [InlineData("a jump", false)]
    [InlineData("a jump", true)]
    [InlineData("another place", false)]
    [InlineData("another place", true)]
    [InlineData("a stop", false)]
    [InlineData("a stop", true)]
    public void Who_was_to_stand_somewhere_does_not_go_back_there_after_something_new(string what, bool isAboutToRoll)
    {
        var place = new Vector3(-5, 0, 0);
        FightData data = GetFightData(mDancer);
        data.coreProp.SetProp(PropDefine.speed, 5f);
        if (isAboutToRoll)
            Roll();
        mDancer.SetGoal(place, Vector3.UnitZ);
        if (!isAboutToRoll)
            Step(5);
        switch (what)
        {
            case "a blow":
                data.skillHandler.skillData = new() { skillID = 102, skillLvl = 1, pos = mDancer.position, forward = Vector3.UnitX };
                data.skillHandler.UseSkill();
                break;
            case "a roll":
                Roll();
                break;
            case "a throw":
                data.flyHandler.pos = mDancer.position + Vector3.UnitX;
                data.flyHandler.duration = 0.2f;
                data.flyHandler.DirtyData();
                break;
            case "a jump":
                data.coreProp.SetProp(PropDefine.jumpId, 1);
                break;
            case "another place":
                mDancer.position = Vector3.UnitX;
                break;
            default:
                KxLuaWrapper.RoleStop(mDancer.id);
                break;
        }
        Step(5);
        Until(() => mDancer.IsStateOn(State.STAND), "its end");
        Step(60);
        Assert.True(Vector3.Distance(mDancer.position, place) > 2, $"he stands at {mDancer.position}");

        void Roll()
        {
            data.rollHandler.pos = mDancer.position + Vector3.UnitX;
            data.rollHandler.DirtyData();
        }
    }

    /// <summary>He is told of both at once, after a frame that took long, and of nothing more as long as he stands there.</summary>
    [Theory]
    [InlineData(RAMS_COAT, false)]
    [InlineData(STUNNED, true)]
    public void What_stops_somebody_keeps_him_from_the_place_where_he_stands_only_for_a_while(int buff, bool isGiven)
    {
        BuffData buffs = GetFightData(mDancer).buffData;
        GetData(mDancer).coreProp.SetProp(PropDefine.speed, 5f);
        if (!isGiven)
            buffs.AddBuff(buff, 1, 0, 60_000, 0);
        Step(5);
        mDancer.SetGoal(new(-5, 0, 0), Vector3.UnitZ);
        if (isGiven)
            buffs.AddBuff(buff, 1, 0, 500, 0);
        else
            buffs.RemoveBuff(buff);
        Until(() => mDancer.IsStateOn(State.STAND) && Vector3.Distance(mDancer.position, new(-5, 0, 0)) < 0.5f);
        Until(() => mDancer.forward.Z > 0.99f);
    }

    [Fact]
    public void Who_sits_down_before_he_could_go_there_sits_there()
    {
        PropData props = GetData(mDancer).coreProp;
        props.SetProp(PropDefine.speed, 5f);
        mDancer.SetGoal(new(-5, 0, 0), Vector3.UnitZ);
        props.SetProp(PropDefine.impart, 1);
        Until(() => mDancer.IsStateOn(State.MEDITATION));
        Step(2);
        Assert.Equal(-5, mDancer.position.X, 0.5f);
    }

    /// <summary>He was still on the way there when it began.</summary>
    [Fact]
    public void Who_waves_a_little_beside_his_place_goes_on_waving_there()
    {
        PropData props = GetData(mDancer).coreProp;
        props.SetProp(PropDefine.speed, 5f);
        props.SetProp(PropDefine.emoji, 1);
        Until(() => mDancer.IsStateOn(State.EMOJI));
        Vector3 place = mDancer.position + 0.6f * Vector3.UnitX;
        mDancer.SetGoal(place, Vector3.UnitZ);
        Step(5);
        Assert.True(mDancer.IsStateOn(State.EMOJI));
        Assert.Equal(place.X, mDancer.position.X, 0.1f);
    }

    [Theory]
    [InlineData(0.2f)]
    [InlineData(1.5f)]
    public void Who_has_done_with_waving_stands_where_he_rests(float away)
    {
        PropData props = GetData(mDancer).coreProp;
        props.SetProp(PropDefine.speed, 5f);
        props.SetProp(PropDefine.emoji, 1);
        Until(() => mDancer.IsStateOn(State.EMOJI));
        props.SetProp(PropDefine.emoji, 0);
        Vector3 place = mDancer.position + away * Vector3.UnitX;
        mDancer.SetGoal(place, Vector3.UnitZ);
        Until(() => mDancer.IsStateOn(State.STAND));
        Assert.Equal(place.X, mDancer.position.X, 0.4f);
    }

    /// <summary>He was told of that while he still struck.</summary>
    [Fact]
    public void Who_goes_on_from_a_blow_on_horseback_rides()
    {
        var dancer = (PlayerData)GetData(mDancer);
        dancer.magicalList = [HORSE];
        dancer.coreProp.SetProp(PropDefine.speed, 5f);
        StartSkill(mDancer, 102);
        dancer.coreProp.SetProp(PropDefine.rideId, 1);
        Step();
        Assert.Equal((State.SKILL, false), (mDancer.GetCurState(), dancer.isRide));
        mDancer.MoveToPoint(new(-8, 0, 0), true, false);
        Until(() => mDancer.IsStateOn(State.RUN));
        Step();
        Assert.Equal((State.RUN, true), (mDancer.GetCurState(), dancer.isRide));
    }

    /// <summary>Without life, but not dead yet, he goes on until the server says so.</summary>
    [Fact]
    public void He_dies_when_the_server_says_so()
    {
        GetData(mRam).coreProp.SetProp(PropDefine.hp, 0L);
        Step(5);
        Assert.Equal(State.STAND, mRam.GetCurState());
        GetData(mRam).isDead = true;
        Step();
        Assert.Equal(State.DIE, mRam.GetCurState());
    }

    [Fact]
    public void A_throw_takes_him_to_the_point_and_he_gets_up_again()
    {
        FlyHandler fly = GetData(mRam).flyHandler;
        (fly.pos, fly.duration) = (new(0, 0, 5), 0.4f);
        fly.DirtyData();
        Step();
        Assert.Equal((State.FLY, -1f), (mRam.GetCurState(), MathF.Round(mRam.forward.Z, 3)));
        Until(() => mRam.IsStateOn(State.CLIMBUP));
        Assert.Equal(5, mRam.position.Z, 0.05f);
        Until(() => mRam.IsStateOn(State.STAND));
    }

    /// <summary>Where he was to stand after the first one no longer counts.</summary>
    [Fact]
    public void Who_is_thrown_once_more_ends_where_the_last_throw_takes_him()
    {
        FlyHandler fly = GetData(mRam).flyHandler;
        (fly.pos, fly.duration) = (new(0, 0, 5), 0.4f);
        fly.DirtyData();
        mRam.SetGoal(fly.pos, Vector3.UnitX);
        Step(2);
        fly.pos = new(3, 0, 3);
        fly.DirtyData();
        Until(() => mRam.IsStateOn(State.CLIMBUP));
        Assert.Equal(3, mRam.position.X, 0.05f);
    }

    /// <summary>The server gave it before he came into view.</summary>
    [Fact]
    public void Buffs_that_he_comes_with_begin_with_his_model()
    {
        MonsterEntity other = AddRam(new(3, 0, 0), 9, new Buff { buffId = 201, layer = 1, duration = 500 });
        Until(() => other.IsStateOn(State.STUN));
        Assert.Empty(GetData(other).coreData.buffList!);
    }

    /// <summary>Whoever sees him sees what he has, but not how he once got it, however often he comes into view.</summary>
    [Fact]
    public void Blessings_glow_on_who_comes_into_view_and_on_each_of_his_models()
    {
        MonsterEntity ram = AddRam(new(3, 0, 0), 9, new Buff { buffId = TAILWIND, layer = 1, passTime = 9000, duration = 60_000 });
        PlayerEntity archer = AddPlayer(ARCHER, new(5, 0, 0), 10);
        GetData(archer).isInHide = true;
        GetFightData(archer).buffData.AddBuff(TAILWIND, 1, 0, 60_000, 0);
        Assert.Equal((0, 0), Count(archer));
        foreach (FightEntity being in (FightEntity[])[ram, archer])
        {
            for (int i = 0; i < 2; i++)
            {
                GetData(being).isInHide = true;
                Step();
                GetData(being).isInHide = false;
                Until(() => being.isActive, "a model");
                Step();
                Assert.Equal((1, 0), Count(being));
            }
            GetData(being).outlook.curModel = KESTREL;
            Until(() => being.isActive, "another model");
            Step();
            Assert.Equal((1, 0), Count(being));
        }

        // Who looks on while he gets it sees how.
        GetFightData(archer).buffData.RemoveBuff(TAILWIND);
        GetFightData(archer).buffData.AddBuff(TAILWIND, 1, 0, 60_000, 0);
        Step();
        Assert.Equal((1, 1), Count(archer));

        (int, int) Count(FightEntity being) => (Find(being, "tailwind"), Find(being, "bloom"));
        int Find(FightEntity being, string effect) => CommonHelper.FindChildList(being.transform, effect)!
            .Count(node => node.SceneObject.GetInChildren<ParticleSystem>()!.Enabled);
    }

    /// <summary>The cloud in which he changes, what he wears, and what somebody marked him with.</summary>
    [Fact]
    public void Effects_on_him_outlast_his_shape()
    {
        EntityData data = GetData(mRam);
        data.outlook.effectList.Add(MARKER);
        data.outlook.curModel = KESTREL;
        Until(() => mRam.isActive, "another model");
        // A buff may have the number of what he wears.
        GetFightData(mRam).buffData.notify.Notify(BuffEvent.DEL, MARKER, 0);
        Step();
        long mark = mRam.OnCreateEffectToEntity(AIM, 0);
        Assert.Equal((1, 1), (Count("marker"), Count("aim")));
        GetFightData(mRam).buffData.AddBuff(RAMS_COAT, 1, 0, 60_000, 0);
        Assert.Equal(1, Count("ram_coat"));
        Until(() => mRam.isActive, "his shape");
        Step();
        Assert.Equal((0, 1), (Count("marker"), Count("aim")));
        GetFightData(mRam).buffData.RemoveBuff(RAMS_COAT);
        Until(() => mRam.isActive, "himself");
        Assert.Equal((1, 1), (Count("marker"), Count("aim")));
        mRam.OnRemoveEffectToEntity(mark);
        Step(2);
        Assert.Equal(0, Count("aim"));

        int Count(string effect) => CommonHelper.FindChildList(mRam.transform, effect)!.Count +
            CommonHelper.FindChildList(GlobalContext.effectParent.Transform, effect)!.Count;
    }

    [Fact]
    public void An_archer_s_arrow_leaves_his_hand_when_the_motion_says()
    {
        PlayerEntity archer = AddPlayer(ARCHER, new(5, 0, 0));
        List<long> arrows = [];
        Scene.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool _) => arrows.Add(id));
        StartSkill(archer, 201);
        double start = Time.ExactNow;
        Until(() => arrows.Count == 1);
        Assert.InRange(Time.ExactNow - start, 0.33, 0.43);
        var arrow = (BulletCoreData)Scene.GetEntityData(arrows[0])!.coreData;
        Assert.Equal((EntityType.Bullet, 201L, archer.id, 201), (arrow.etype, arrow.configID, arrow.belongID, arrow.skillID));
        Assert.True(Vector3.Distance(new(5, 1.2f, 0), arrow.position) < 0.05f, $"it begins at {arrow.position}");
    }

    private void StrikeRam()
    {
        BeHitBoxData body = GetData(mRam).coreData.behitBox;
        (body.hitId, body.hurt, body.hitBoxConfig) = (7, 30, GetHitRow(DANCER, "attack"));
        (body.isShowDamage, body.isShowBehitEffect) = (false, true);
        body.DirtyData();
    }
}

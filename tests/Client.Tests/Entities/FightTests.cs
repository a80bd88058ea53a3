using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Fights that the client simulates, from the skill to the end of whom it hits.</summary>
public sealed class FightTests : FightTest
{
    private const int LUNGE = 101;
    private const int REAPING_TURN = 102;
    private const int STUNNED = 201;
    private const int FROZEN = 202;
    private const int RAMS_COAT = 103;

    private readonly PlayerEntity mDancer;
    private readonly MonsterEntity mRam;

    public FightTests()
    {
        mDancer = AddPlayer(DANCER);
        mRam = AddRam(new(0, 0, 1.5f));
    }

    /// <param name="away">In front of her; behind, if it is negative.</param>
    /// <param name="blows">When they land, in seconds after the motion's start.</param>
    [Theory]
    [InlineData(LUNGE, 1.5f, 0.46)]
    [InlineData(LUNGE, 4f)]
    [InlineData(LUNGE, -1.5f)]
    [InlineData(REAPING_TURN, 1.5f, 0.44, 0.6)]
    [InlineData(REAPING_TURN, -1.5f, 0.44, 0.6)]
    [InlineData(REAPING_TURN, 4f)]
    public void Each_skill_strikes_when_and_where_its_motion_does(int skill, float away, params double[] blows)
    {
        mRam.position = new(0, 0, away);
        Step();
        StartSkill(mDancer, skill);
        List<(double Time, long Loss)> losses = RecordLosses(mRam, 1.5);
        Assert.Equal(blows.Length, losses.Count);
        for (int i = 0; i < blows.Length; i++)
            Assert.InRange(losses[i].Time, blows[i] - 0.04, blows[i] + 0.07);
        Assert.Equal(State.STAND, mDancer.GetCurState());
    }

    /// <param name="skill">A plain arrow ends in the first one that it meets; one with a rune goes on.</param>
    [Theory]
    [InlineData(201, 1)]
    [InlineData(202, 2)]
    public void An_arrow_strikes_for_whoever_sent_it(int skill, int struck)
    {
        PlayerEntity archer = AddPlayer(ARCHER, new(8, 0, 0));
        MonsterEntity[] rams = [AddRam(new(8, 0, 4)), AddRam(new(8, 0, 8))];
        int[] blows = [0, 0];
        for (int i = 0; i < rams.Length; i++)
        {
            int ram = i;
            GetData(rams[i]).coreData.behitBox.Bind(body =>
            {
                blows[ram]++;
                Assert.Equal(archer.id, ((BeHitBoxData)body).hitId);
            });
        }
        StartSkill(archer, skill);
        RecordLosses(mRam, 1.6);
        Assert.Equal([1, struck - 1], blows);
        Assert.True(archer.IsStateOn(State.STAND));
    }

    /// <summary>The motion that a blow asks for, unless he can't be moved.</summary>
    [Theory]
    [InlineData("hit_slight", 0, State.RigiditySlight)]
    [InlineData("hit", 0, State.RIGIDITY)]
    [InlineData("float", 0, State.FLOAT)]
    [InlineData("float", BuffEffectType.Endure, State.STAND)]
    [InlineData("hit", BuffEffectType.Endure, State.RIGIDITY)]
    [InlineData("fly", 0, State.FLY)]
    [InlineData("fly", BuffEffectType.Endure, State.STAND)]
    public void Who_is_struck_shows_it(string motion, int effect, int state)
    {
        HitBoxStruct blow = GetHitRow(DANCER, "attack");
        blow.targetMotion = motion;
        blow.flyParams = motion == "fly" ? new() { dis = 2, duration = 0.3f } : null;
        GetFightData(mRam).buffData.AddState(effect);
        StartSkill(mDancer, LUNGE);
        Until(() => GetHealth(mRam) < HEALTH);
        Step();
        Assert.Equal(State.GetStateName(state), State.GetStateName(mRam.GetCurState()));
        Until(() => mRam.IsStateOn(State.STAND));
        Assert.Equal(state == State.FLY ? 3.5f : 1.5f, mRam.position.Z, 0.1f);
    }

    /// <summary>A blow that costs nothing was dodged.</summary>
    [Theory]
    [InlineData("hit")]
    [InlineData("float")]
    [InlineData("fly")]
    public void Who_dodges_a_blow_stands(string motion)
    {
        HitBoxStruct blow = GetHitRow(DANCER, "attack");
        blow.targetMotion = motion;
        blow.flyParams = motion == "fly" ? new() { dis = 2, duration = 0.3f } : null;
        ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, MOSSRAM)!.clientConsumeHp = 0;
        RandomHelper.globalRandom = new Lowest();
        List<DamageType> shown = [];
        GetFightData(mRam).damage.Bind(number => shown.Add(((DamageData)number).type));
        StartSkill(mDancer, LUNGE);
        Until(() => shown.Count > 0);
        Step(2);
        Assert.Equal([DamageType.DODGE], shown);
        Assert.Equal((State.STAND, 1.5f), (mRam.GetCurState(), mRam.position.Z));
    }

    [Fact]
    public void Who_is_dead_falls_fades_and_goes()
    {
        GetData(mRam).coreProp.SetProp(PropDefine.hp, 20L);
        List<int> states = [];
        long killer = 0;
        Scene.CreateListeners().Listen(MgrEvent.OnEntityDead, args => killer = (long)args[1]!);
        StartSkill(mDancer, LUNGE);
        Until(() =>
        {
            if (states.Count == 0 || !mRam.IsStateOn(states[^1]))
                states.Add(mRam.GetCurState());
            return mRam.IsStateOn(State.DISAPPEAR);
        });
        Assert.Equal([State.STAND, State.DIE, State.DISAPPEAR], states);
        Assert.Equal((mDancer.id, 0L), (killer, GetHealth(mRam)));
        Assert.True(GetMotion(mRam, "die").Time > 1, "he falls once more while he fades");
        long ram = mRam.id;
        Until(() => !Scene.IsEntityExist(ram));
    }

    /// <summary>A shape may have a life of its own. Some end with it, in others one dies, and their end revives nobody.</summary>
    [Theory]
    [InlineData("hp")]
    [InlineData("")]
    public void Who_is_struck_down_in_another_shape_loses_only_that_or_dies(string endsWithout)
    {
        ConfigHelper.GetConfig<BuffConfig>(ResourceDefine.BuffCfg, RAMS_COAT)!.isRemovePropertyZero = endsWithout;
        ConfigHelper.GetConfig<BuffEffectConfig>(ResourceDefine.BuffEffectCfg, RAMS_COAT)!.GetLayerConfig(1)![0]
            .effectType = BuffEffectType.CosPlayProp;
        FightData dancer = GetFightData(mDancer);
        dancer.buffData.AddBuff(RAMS_COAT);
        Until(() => mDancer.isActive, "the shape");
        dancer.propertyData.SetProp(PropDefine.hp, 20L);
        dancer.coreData.behitBox.Damage(mRam.id, 30, false, false, false, 0, false, null, EntityType.Monster, false, false);
        Step(2);
        Assert.Equal(endsWithout == "", mDancer.IsStateOn(State.DIE));
        Assert.Equal(endsWithout == "" ? 0 : HEALTH, GetHealth(mDancer));
        dancer.buffData.RemoveBuff(RAMS_COAT);
        Step(2);
        Assert.Equal(endsWithout == "", mDancer.IsStateOn(State.DIE));
        Assert.Equal((endsWithout == "", DANCER), (dancer.isDead, dancer.outlook.curModel));
    }

    /// <summary>Also the first one after another shape, in which he has lost nothing.</summary>
    [Fact]
    public void Each_blow_costs_what_it_shows()
    {
        FightData dancer = GetFightData(mDancer);
        dancer.buffData.AddBuff(RAMS_COAT);
        Until(() => mDancer.isActive, "the shape");
        dancer.buffData.RemoveBuff(RAMS_COAT);
        dancer.coreData.behitBox.Damage(mRam.id, 30, false, false, false, 0, false, null, EntityType.Monster, false, false);
        Assert.Equal(HEALTH - 30, GetHealth(mDancer));
    }

    /// <summary>A blow finds whom it will meet a moment before it lands.</summary>
    [Fact]
    public void Who_is_spared_by_the_end_of_a_blow_is_not_said_to_be_dead()
    {
        List<long> dead = [];
        Scene.CreateListeners().Listen(MgrEvent.OnEntityDead, told => dead.Add((long)told[0]!));
        SetHealth(GetFightData(mRam), 1);
        GetHitRow(DANCER, "attack").time = 0.55f;
        StartSkill(mDancer, LUNGE);
        Until(() => GetData(mDancer).coreData.attackBox.damageList.Count > 0, "whom it finds");
        mDancer.StopAttack();
        Step(10);
        Assert.Equal((1, 0), (GetHealth(mRam), dead.Count));
    }

    /// <summary>Whoever else looks around meanwhile.</summary>
    [Fact]
    public void A_skill_for_one_strikes_the_nearer_of_two()
    {
        GetSkillRow(REAPING_TURN).targetQuantity = 1;
        MonsterEntity other = AddRam(new(0, 0, 2.2f));
        HashSet<long> struck = [];
        foreach (MonsterEntity ram in (MonsterEntity[])[mRam, other])
            GetData(ram).coreData.behitBox.Bind(_ => struck.Add(ram.id));
        mDancer.UseSkill(REAPING_TURN, 1, -1, false);
        for (int i = 0; i < 45; i++)
        {
            GetData(mDancer).GetPosData().GetAroundList(0);
            GetData(other).GetPosData().GetAroundList(0);
            Step();
        }
        Assert.Equal([mRam.id], struck);
    }

    [Theory]
    [InlineData(STUNNED, State.STUN)]
    [InlineData(FROZEN, State.FROZEN)]
    public void Who_is_stunned_does_nothing_until_it_is_over(int buff, int state)
    {
        StartSkill(mRam, 301);
        GetFightData(mRam).buffData.AddBuff(buff);
        Until(() => mRam.IsStateOn(state));
        Assert.False(mRam.UseSkill(301, 1, -1, false));
        Assert.Empty(RecordLosses(mDancer, 1));
        Until(() => mRam.IsStateOn(State.STAND));
        Assert.True(mRam.CanAttack());
    }

    /// <summary>By when the first skill is asked for again, as fractions of its motion.</summary>
    [Theory]
    [InlineData(0.1, false)]
    [InlineData(0.5, true)]
    [InlineData(0.75, false)]
    [InlineData(0.95, true)]
    public void The_next_skill_of_a_chain_follows_if_it_is_asked_for_in_time(double when, bool follows)
    {
        Chain();
        StartSkill(mDancer, LUNGE);
        float length = GetMotion(mDancer, "attack").Length;
        RecordLosses(mRam, when * length);
        mDancer.UseSkill(LUNGE, 1, -1, false);
        RecordLosses(mRam, 1.02 * length - when * length);
        Assert.Equal(follows, GetMotion(mDancer, "attack2").Enabled);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_chain_goes_on_by_itself_while_its_target_lives(bool lives)
    {
        Chain();
        StartSkill(mDancer, LUNGE, isAutoNext: true, mRam.id);
        if (!lives)
            SetHealth(GetFightData(mRam), 0);
        RecordLosses(mDancer, GetMotion(mDancer, "attack").Length);
        Assert.Equal(lives, GetMotion(mDancer, "attack2").Enabled);
    }

    [Fact]
    public void The_dancer_strikes_to_one_side_and_back()
    {
        StartSkill(mDancer, LUNGE, isAutoNext: true, mRam.id);
        List<double> blows = [.. RecordLosses(mRam, 2.2).Select(loss => loss.Time)];
        Assert.Equal(2, blows.Count);
        Assert.InRange(blows[1] - blows[0], 0.5, 0.65);
        Assert.True(mDancer.IsStateOn(State.STAND));
    }

    /// <summary>A part that follows in any case, and one for whom has hit somebody.</summary>
    [Theory]
    [InlineData(true, 1.5f, true)]
    [InlineData(true, 9f, true)]
    [InlineData(false, 1.5f, true)]
    [InlineData(false, 9f, false)]
    public void Skills_have_further_parts(bool isAlways, float away, bool follows)
    {
        ExpreSkillConfig lunge = GetSkillRow(LUNGE);
        (lunge.nextPartSkill, lunge.hitNextPartSkill) = isAlways ? (REAPING_TURN, 0) : (0, REAPING_TURN);
        mRam.position = new(0, 0, away);
        int begun = 0;
        GetFightData(mDancer).skillCDData.Bind(node => begun += ((SkillCDData)node).cdType == CDHandleType.START ? 1 : 0);
        StartSkill(mDancer, LUNGE);
        RecordLosses(mRam, GetMotion(mDancer, "attack").Length + 0.1);
        Assert.Equal(follows, GetMotion(mDancer, "attack2").Enabled);
        Assert.Equal(follows ? 1 : 0, begun);
    }

    /// <summary>Who is thrown up dies when he lies on the ground. Blows still reach him, but nobody defeats him again.</summary>
    [Fact]
    public void Nobody_is_defeated_twice()
    {
        const int ANGRY = 301;
        FeatureInfoConfig row = ConfigHelper.GetConfig<FeatureListConfig>(ResourceDefine.FeatureCfg, ANGRY)!.effects[0];
        (row.triggerOccasion, row.judgeId, row.isFightCheck, row.cd) = (FeaTriggerType.TARGET_DEAD, 0, 0, 0);
        GetFightData(mDancer).featureData.AddFeature(ANGRY, false);
        int victories = 0;
        GetFightData(mDancer).buffData.notify.Bind(
            node => victories += node is BuffNotifyData { buffEvent: BuffEvent.ADD, buffID: ANGRY } ? 1 : 0);
        SetHealth(GetFightData(mRam), 1);
        for (int i = 0; i < 15; i++)
        {
            GetData(mRam).coreData.behitBox.Damage(
                HERO, 0, false, false, false, 0, true, new() { targetMotion = "float" }, EntityType.Hero, false, true);
            mDancer.UseSkill(LUNGE, 1, -1, false);
            Step(5);
        }
        Assert.Equal((State.FLOAT, 1), (mRam.GetCurState(), victories));
    }

    [Fact]
    public void A_skill_rests_after_its_use()
    {
        FightData data = GetFightData(mDancer);
        StartSkill(mDancer, REAPING_TURN);
        RecordLosses(mRam, 2);
        Assert.False(mDancer.UseSkill(REAPING_TURN, 1, -1, false));
        data.skillCDData.SpeedUp(2, CDHandleType.SPEED);
        RecordLosses(mRam, 1.9);
        Assert.False(mDancer.UseSkill(REAPING_TURN, 1, -1, false));
        RecordLosses(mRam, 0.2);
        StartSkill(mDancer, REAPING_TURN);
        RecordLosses(mRam, 1.5);
        data.skillCDData.Change(REAPING_TURN, CDHandleType.CLEAR);
        Step();
        StartSkill(mDancer, REAPING_TURN);
    }

    /// <summary>Also when the one in its place is another of her own.</summary>
    [Fact]
    public void A_skill_rests_too_when_another_was_used_in_its_place()
    {
        const int DIVE = 103;
        GestSkillData skills = GetFightData(mDancer).gestData;
        skills.ChangeSkill(REAPING_TURN, DIVE);
        StartSkill(mDancer, REAPING_TURN);
        Assert.Equal(DIVE, GetFightData(mDancer).aoiSkillData.skillID);
        skills.RemoveSkill(REAPING_TURN);
        RecordLosses(mRam, 2);
        Assert.False(mDancer.UseSkill(REAPING_TURN, 1, -1, false));
        Assert.False(mDancer.UseSkill(DIVE, 1, -1, false));
        RecordLosses(mRam, 4.5);
        StartSkill(mDancer, REAPING_TURN);
    }

    [Fact]
    public void What_helps_goes_to_the_friend_who_needs_it_most()
    {
        PlayerEntity friend = AddPlayer(ARCHER, new(1, 0, 1));
        foreach (PlayerEntity player in (PlayerEntity[])[mDancer, friend])
            GetData(player).coreProp.SetProp(PropDefine.teamId, 1L);
        GetData(friend).coreProp.SetProp(PropDefine.hp, 10L);
        GetSkillRow(LUNGE).selectType = SelectType.SELF_TEAM;
        ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, DANCER)!.GetActionCfg("attack")!.bullet =
            [new() { time = 0.6f, bulletId = 202, findWeekBuddy = true }];
        Vector3? start = null;
        Scene.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) => start = Scene.GetEntityData(id)!.coreData.position);
        StartSkill(mDancer, LUNGE);
        Until(() => start is not null, "the bullet");
        Assert.Equal(friend.position, start);
    }

    private static void Chain()
    {
        ExpreSkillConfig lunge = GetSkillRow(LUNGE);
        (lunge.headInputSkill, lunge.nextInputSkill) = (LUNGE, REAPING_TURN);
        (lunge.recordPoint, lunge.hitBackPoint, lunge.canRunPoint) = (0.3f, 0.7f, 0.9f);
    }

    /// <summary>Chance adds nothing.</summary>
    private sealed class Lowest : Random
    {
        public override int Next(int minValue, int maxValue) => minValue;
    }
}

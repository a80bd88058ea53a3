using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Fights that the client simulates. A dancer is at the origin and faces along z. A ram is 1.5 metres in front of the
/// dancer.
/// </summary>
public sealed class FightTests : FightTest
{
    private const float RAM_DISTANCE = 1.5f;
    /// <summary>A distance, in metres, at which the dancer's skills don't reach the ram.</summary>
    private const float OUT_OF_REACH = 9;
    /// <summary>The cooldown of a reaping turn in seconds, from the table of skills.</summary>
    private const float REAPING_TURN_COOLDOWN = 6;

    // Skills of archers.
    private const int QUICK_SHOT = 201;
    private const int RUNE_SHOT = 202;

    private readonly PlayerEntity mDancer;
    private readonly MonsterEntity mRam;

    public FightTests()
    {
        mDancer = AddPlayer(DANCER);
        mRam = AddRam(new(0, 0, RAM_DISTANCE));
    }

    /// <param name="ramDistance">The distance of the ram in metres. It is negative if the ram is behind the dancer.</param>
    /// <param name="hitTimes">
    /// The times of the hits in the table of actions, in seconds after the start of the skill. None if the ram isn't in the
    /// skill's area.
    /// </param>
    [Theory]
    [InlineData(LUNGE, 1.5f, 0.46)]
    [InlineData(LUNGE, 4f)]
    [InlineData(LUNGE, -1.5f)]
    [InlineData(REAPING_TURN, 1.5f, 0.44, 0.6)]
    [InlineData(REAPING_TURN, -1.5f, 0.44, 0.6)]
    [InlineData(REAPING_TURN, 4f)]
    public void A_skill_hits_at_the_times_and_in_the_area_of_its_action(int skill, float ramDistance, params double[] hitTimes)
    {
        mRam.position = new(0, 0, ramDistance);
        Step();

        StartSkill(mDancer, skill);
        List<(double Time, long Loss)> losses = RecordLosses(mRam, seconds: 1.5);

        Assert.Equal(hitTimes.Length, losses.Count);
        for (int i = 0; i < hitTimes.Length; i++)
            Assert.InRange(losses[i].Time, hitTimes[i] - 0.04, hitTimes[i] + 0.07);
        Assert.Equal(State.STAND, mDancer.GetCurState());
    }

    /// <summary>A normal arrow ends at the first target. A rune arrow flies on.</summary>
    /// <param name="expectedHits">The number of hits for the nearer and for the farther ram.</param>
    [Theory]
    [InlineData(QUICK_SHOT, new[] { 1, 0 })]
    [InlineData(RUNE_SHOT, new[] { 1, 1 })]
    public void An_arrow_hits_for_its_archer(int skill, int[] expectedHits)
    {
        PlayerEntity archer = AddPlayer(ARCHER, new(8, 0, 0));
        MonsterEntity[] rams = [AddRam(new(8, 0, 4)), AddRam(new(8, 0, 8))];
        int[] hits = [0, 0];
        for (int i = 0; i < rams.Length; i++)
        {
            int ram = i;
            GetData(rams[i]).coreData.behitBox.Bind(node =>
            {
                hits[ram]++;
                Assert.Equal(archer.id, ((BeHitBoxData)node).hitId);
            });
        }

        StartSkill(archer, skill);
        StepFor(1.6);

        Assert.Equal(expectedHits, hits);
        Assert.True(archer.IsStateOn(State.STAND));
    }

    /// <param name="buffEffect">An effect of a buff on the ram, or 0. With Endure, it can't be lifted or thrown.</param>
    [Theory]
    [InlineData("hit_slight", 0, State.RigiditySlight)]
    [InlineData("hit", 0, State.RIGIDITY)]
    [InlineData("float", 0, State.FLOAT)]
    [InlineData("float", BuffEffectType.Endure, State.STAND)]
    [InlineData("hit", BuffEffectType.Endure, State.RIGIDITY)]
    [InlineData("fly", 0, State.FLY)]
    [InlineData("fly", BuffEffectType.Endure, State.STAND)]
    public void A_hit_causes_the_motion_in_its_row(string motion, int buffEffect, int expectedState)
    {
        const float THROW_DISTANCE = 2;
        SetMotionOfLunge(motion, THROW_DISTANCE);
        GetFightData(mRam).buffData.AddState(buffEffect);

        StartSkill(mDancer, LUNGE);
        Until(() => GetHealth(mRam) < HEALTH);
        Step();
        Assert.Equal(State.GetStateName(expectedState), State.GetStateName(mRam.GetCurState()));

        Until(() => mRam.IsStateOn(State.STAND));
        float expectedZ = expectedState == State.FLY ? RAM_DISTANCE + THROW_DISTANCE : RAM_DISTANCE;
        Assert.Equal(expectedZ, mRam.position.Z, 0.1f);
    }

    [Theory]
    [InlineData("hit")]
    [InlineData("float")]
    [InlineData("fly")]
    public void A_dodged_hit_causes_no_motion(string motion)
    {
        SetMotionOfLunge(motion, throwDistance: 2);
        // A hit without damage counts as dodged. The damage is a share of the target's health, which is "clientConsumeHp",
        // plus a random number. So both must be 0.
        ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, MOSSRAM)!.clientConsumeHp = 0;
        RandomHelper.globalRandom = new MinRandom();
        List<DamageType> shownTypes = [];
        GetFightData(mRam).damage.Bind(node => shownTypes.Add(((DamageData)node).type));

        StartSkill(mDancer, LUNGE);
        Until(() => shownTypes.Count > 0);
        Step(2);

        Assert.Equal([DamageType.DODGE], shownTypes);
        Assert.Equal(State.STAND, mRam.GetCurState());
        Assert.Equal(RAM_DISTANCE, mRam.position.Z);
    }

    [Fact]
    public void A_dead_monster_falls_fades_out_and_is_removed()
    {
        // The ram has less health than the first hit takes.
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
        Assert.Equal(mDancer.id, killer);
        Assert.Equal(0, GetHealth(mRam));
        Assert.True(GetMotion(mRam, "die").Time > 1, "the ram falls again while it fades out");
        long ramId = mRam.id;
        Until(() => !Scene.IsEntityExist(ramId));
    }

    [Fact]
    public void A_transformed_player_survives_if_the_transformation_ends_without_health()
    {
        // The dancer becomes a ram with a health of its own. The transformation ends when that is 0.
        TransformWithSeparateHealth(endsWithoutHealth: true);

        SendDeadlyDamageToTransformedDancer();

        Assert.False(mDancer.IsStateOn(State.DIE));
        Assert.Equal(HEALTH, GetHealth(mDancer));
        AssertAfterTransformation(isDead: false);
    }

    [Fact]
    public void A_transformed_player_who_dies_is_not_revived_by_the_end_of_the_transformation()
    {
        // The dancer becomes a ram with a health of its own, and dies as a ram.
        TransformWithSeparateHealth(endsWithoutHealth: false);

        SendDeadlyDamageToTransformedDancer();

        Assert.True(mDancer.IsStateOn(State.DIE));
        Assert.Equal(0, GetHealth(mDancer));
        AssertAfterTransformation(isDead: true);
    }

    /// <summary>Transforms the dancer into a ram, which has its own health.</summary>
    /// <param name="endsWithoutHealth">True if the transformation ends when the ram has no health left.</param>
    private void TransformWithSeparateHealth(bool endsWithoutHealth)
    {
        // This field is the name of a property. The buff ends when that property is 0.
        ConfigHelper.GetConfig<BuffConfig>(ResourceDefine.BuffCfg, RAMS_COAT)!.isRemovePropertyZero =
            endsWithoutHealth ? PropDefine.hp : "";
        ConfigHelper.GetConfig<BuffEffectConfig>(ResourceDefine.BuffEffectCfg, RAMS_COAT)!.GetLayerConfig(1)![0]
            .effectType = BuffEffectType.CosPlayProp;
        GetFightData(mDancer).buffData.AddBuff(RAMS_COAT);
        Until(() => mDancer.isActive, "the transformation");
    }

    private void SendDeadlyDamageToTransformedDancer()
    {
        GetFightData(mDancer).propertyData.SetProp(PropDefine.hp, 20L);
        SendDamageToDancer(30);
        Step(2);
    }

    private void AssertAfterTransformation(bool isDead)
    {
        FightData data = GetFightData(mDancer);
        data.buffData.RemoveBuff(RAMS_COAT);
        Step(2);
        Assert.Equal(isDead, mDancer.IsStateOn(State.DIE));
        Assert.Equal(isDead, data.isDead);
        Assert.Equal(DANCER, data.outlook.curModel);
    }

    /// <summary>
    /// In an online game, the first hit after a transformation isn't subtracted, because the health that the server has sent
    /// already includes it. Here the client simulates the fight, so it must subtract the hit.
    /// </summary>
    [Fact]
    public void The_first_hit_after_a_transformation_causes_its_full_damage()
    {
        const int DAMAGE = 30;
        FightData data = GetFightData(mDancer);
        data.buffData.AddBuff(RAMS_COAT);
        Until(() => mDancer.isActive, "the transformation");
        data.buffData.RemoveBuff(RAMS_COAT);

        SendDamageToDancer(DAMAGE);

        Assert.Equal(HEALTH - DAMAGE, GetHealth(mDancer));
    }

    /// <summary>Reports damage by the ram, without a motion.</summary>
    private void SendDamageToDancer(int damage) => GetData(mDancer).coreData.behitBox.Damage(
        mRam.id, damage, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0, isShake: false,
        hitBox: null, EntityType.Monster, isHitterHide: false, isShowEffect: false);

    /// <summary>An attack finds its targets shortly before it hits them.</summary>
    [Fact]
    public void A_target_that_an_interrupted_attack_does_not_hit_is_not_reported_as_dead()
    {
        List<long> deadIds = [];
        Scene.CreateListeners().Listen(MgrEvent.OnEntityDead, args => deadIds.Add((long)args[0]!));
        SetHealth(GetFightData(mRam), 1);
        // The lunge finds its targets after 0.42 seconds. With this, it hits them later than usual.
        GetHitRow(DANCER, "attack").time = 0.55f;
        StartSkill(mDancer, LUNGE);
        Until(() => GetData(mDancer).coreData.attackBox.damageList.Count > 0, "the targets");

        mDancer.StopAttack();
        Step(10);

        Assert.Equal(1, GetHealth(mRam));
        Assert.Empty(deadIds);
    }

    [Fact]
    public void A_skill_with_one_target_hits_the_nearest_one()
    {
        GetSkillRow(REAPING_TURN).targetQuantity = 1;
        MonsterEntity fartherRam = AddRam(new(0, 0, 2.2f));
        HashSet<long> hitIds = [];
        foreach (MonsterEntity ram in (MonsterEntity[])[mRam, fartherRam])
            GetData(ram).coreData.behitBox.Bind(_ => hitIds.Add(ram.id));

        // The skill is over after 45 frames.
        TryUseSkill(mDancer, REAPING_TURN);
        for (int i = 0; i < 45; i++)
        {
            // Other searches for entities must not change the result.
            GetData(mDancer).GetPosData().GetAroundList(0);
            GetData(fartherRam).GetPosData().GetAroundList(0);
            Step();
        }

        Assert.Equal([mRam.id], hitIds);
    }

    [Theory]
    [InlineData(STUNNED, State.STUN)]
    [InlineData(FROZEN, State.FROZEN)]
    public void A_stunned_or_frozen_monster_cannot_attack_until_the_buff_ends(int buff, int state)
    {
        StartSkill(mRam, BUTT);

        GetFightData(mRam).buffData.AddBuff(buff);
        Until(() => mRam.IsStateOn(state));
        Assert.False(TryUseSkill(mRam, BUTT));
        Assert.Empty(RecordLosses(mDancer, seconds: 1));

        Until(() => mRam.IsStateOn(State.STAND));
        Assert.True(mRam.CanAttack());
    }

    /// <summary>
    /// The player requests the first skill of the chain again. The next skill follows if this happens between 30 % and 70 % of
    /// the first one's motion, or from 90 % on, when the dancer can act again.
    /// </summary>
    /// <param name="requestTime">The time of the request, as a fraction of the first skill's motion.</param>
    [Theory]
    [InlineData(0.1, false)]
    [InlineData(0.5, true)]
    [InlineData(0.75, false)]
    [InlineData(0.95, true)]
    public void The_next_skill_of_a_chain_follows_if_it_is_requested_in_time(double requestTime, bool isNextExpected)
    {
        LetReapingTurnFollowLunge();
        StartSkill(mDancer, LUNGE);
        float length = GetMotion(mDancer, "attack").Length;
        StepFor(requestTime * length);

        TryUseSkill(mDancer, LUNGE);

        // Shortly after the end of the first skill.
        StepFor(1.02 * length - requestTime * length);
        Assert.Equal(isNextExpected, IsPlayingReapingTurn());
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_automatic_chain_continues_while_its_target_is_alive(bool isTargetAlive)
    {
        LetReapingTurnFollowLunge();
        StartSkill(mDancer, LUNGE, isAutoNext: true, mRam.id);
        if (!isTargetAlive)
            SetHealth(GetFightData(mRam), 0);

        StepFor(GetMotion(mDancer, "attack").Length);

        Assert.Equal(isTargetAlive, IsPlayingReapingTurn());
    }

    /// <summary>The sample game has a chain of two skills for the dancer.</summary>
    [Fact]
    public void The_dancers_chain_hits_twice()
    {
        StartSkill(mDancer, LUNGE, isAutoNext: true, mRam.id);

        List<double> hitTimes = [.. RecordLosses(mRam, seconds: 2.2).Select(loss => loss.Time)];

        Assert.Equal(2, hitTimes.Count);
        // The second skill starts as soon as the first one allows it. That follows from the table of skills.
        Assert.InRange(hitTimes[1] - hitTimes[0], 0.5, 0.65);
        Assert.True(mDancer.IsStateOn(State.STAND));
    }

    /// <param name="needsHit">True if the next part only follows when the first one has hit something.</param>
    [Theory]
    [InlineData(false, RAM_DISTANCE, true)]
    [InlineData(false, OUT_OF_REACH, true)]
    [InlineData(true, RAM_DISTANCE, true)]
    [InlineData(true, OUT_OF_REACH, false)]
    public void The_next_part_of_a_skill_follows_always_or_after_a_hit(bool needsHit, float ramDistance, bool isNextExpected)
    {
        ExpreSkillConfig lunge = GetSkillRow(LUNGE);
        lunge.nextPartSkill = needsHit ? 0 : REAPING_TURN;
        lunge.hitNextPartSkill = needsHit ? REAPING_TURN : 0;
        mRam.position = new(0, 0, ramDistance);
        int cooldownStarts = 0;
        GetFightData(mDancer).skillCDData.Bind(node =>
        {
            if (((SkillCDData)node).cdType == CDHandleType.START)
                cooldownStarts++;
        });

        StartSkill(mDancer, LUNGE);
        StepFor(GetMotion(mDancer, "attack").Length + 0.1);

        Assert.Equal(isNextExpected, IsPlayingReapingTurn());
        // Only the next part has a cooldown.
        Assert.Equal(isNextExpected ? 1 : 0, cooldownStarts);
    }

    /// <summary>
    /// An entity that is thrown up dies when it lies on the ground. Until then, it can still be hit. The dancer has a feature
    /// that adds a buff for each defeated target.
    /// </summary>
    [Fact]
    public void A_defeated_entity_that_is_hit_again_in_the_air_is_not_defeated_again()
    {
        // With these values, the feature adds its buff whenever the dancer defeats a target.
        FeatureInfoConfig feature = ConfigHelper.GetConfig<FeatureListConfig>(ResourceDefine.FeatureCfg, ANGRY)!.effects[0];
        feature.triggerOccasion = FeaTriggerType.TARGET_DEAD;
        feature.judgeId = 0;
        feature.isFightCheck = 0;
        feature.cd = 0;
        GetFightData(mDancer).featureData.AddFeature(ANGRY, isCosPlay: false);
        int defeats = 0;
        GetFightData(mDancer).buffData.notify.Bind(node =>
        {
            if (node is BuffNotifyData { buffEvent: BuffEvent.ADD, buffID: ANGRY })
                defeats++;
        });

        SetHealth(GetFightData(mRam), 1);
        for (int i = 0; i < 15; i++)
        {
            // These hits keep the ram in the air.
            SendHit(GetData(mRam), damage: 0, "float", HERO, EntityType.Hero);
            TryUseSkill(mDancer, LUNGE);
            Step(5);
        }

        // The ram is still in the air, so it isn't dead yet.
        Assert.Equal(State.FLOAT, mRam.GetCurState());
        Assert.Equal(1, defeats);
    }

    [Fact]
    public void A_skill_cannot_be_used_again_during_its_cooldown()
    {
        FightData data = GetFightData(mDancer);
        StartSkill(mDancer, REAPING_TURN);
        StepFor(2);
        Assert.False(TryUseSkill(mDancer, REAPING_TURN));

        // The rest of the cooldown passes twice as fast.
        const float REMAINING = (REAPING_TURN_COOLDOWN - 2) / 2;
        data.skillCDData.SpeedUp(2, CDHandleType.SPEED);
        StepFor(REMAINING - 0.1);
        Assert.False(TryUseSkill(mDancer, REAPING_TURN));
        StepFor(0.2);
        StartSkill(mDancer, REAPING_TURN);

        // The next cooldown is cancelled.
        StepFor(1.5);
        data.skillCDData.Change(REAPING_TURN, CDHandleType.CLEAR);
        Step();
        StartSkill(mDancer, REAPING_TURN);
    }

    [Fact]
    public void The_use_of_a_replacement_starts_the_cooldown_of_both_skills()
    {
        // A dive replaces the reaping turn.
        const int DIVE = 103;
        GestSkillData replacements = GetFightData(mDancer).gestData;
        replacements.ChangeSkill(REAPING_TURN, DIVE);
        StartSkill(mDancer, REAPING_TURN);
        Assert.Equal(DIVE, GetFightData(mDancer).aoiSkillData.skillID);

        // Without the replacement, both skills still have to wait for the end of their cooldowns.
        replacements.RemoveSkill(REAPING_TURN);
        StepFor(2);
        Assert.False(TryUseSkill(mDancer, REAPING_TURN));
        Assert.False(TryUseSkill(mDancer, DIVE));

        StepFor(REAPING_TURN_COOLDOWN - 2 + 0.5);
        StartSkill(mDancer, REAPING_TURN);
    }

    [Fact]
    public void A_bullet_that_helps_starts_at_the_team_member_with_the_least_health()
    {
        // The lunge gets a bullet with "findWeekBuddy", which stands for the weakest member of the team.
        const int RUNE_ARROW = 202;
        PlayerEntity friend = AddPlayer(ARCHER, new(1, 0, 1));
        foreach (PlayerEntity player in (PlayerEntity[])[mDancer, friend])
            GetData(player).coreProp.SetProp(PropDefine.teamId, 1L);
        GetData(friend).coreProp.SetProp(PropDefine.hp, 10L);
        GetSkillRow(LUNGE).selectType = SelectType.SELF_TEAM;
        ActionListConfig actions = ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, DANCER)!;
        actions.GetActionCfg("attack")!.bullet = [new() { time = 0.6f, bulletId = RUNE_ARROW, findWeekBuddy = true }];
        Vector3? bulletStart = null;
        Scene.CreateListeners().Listen(MgrEvent.OnRegEntity,
            (long id, bool isLook) => bulletStart = Scene.GetEntityData(id)!.coreData.position);

        StartSkill(mDancer, LUNGE);
        Until(() => bulletStart is not null, "the bullet");

        Assert.Equal(friend.position, bulletStart);
    }

    /// <summary>Changes the motion that a lunge causes. With "fly", it throws its target by a distance in metres.</summary>
    private static void SetMotionOfLunge(string motion, float throwDistance)
    {
        HitBoxStruct hit = GetHitRow(DANCER, "attack");
        hit.targetMotion = motion;
        hit.flyParams = motion == "fly" ? new() { dis = throwDistance, duration = 0.3f } : null;
    }

    /// <summary>
    /// Lets a reaping turn follow a lunge. It can be requested from 30 % to 70 % of the lunge's motion, and begins then. From
    /// 90 % on, the dancer can act again, and a request starts it at once.
    /// </summary>
    private static void LetReapingTurnFollowLunge()
    {
        ExpreSkillConfig lunge = GetSkillRow(LUNGE);
        lunge.headInputSkill = LUNGE;
        lunge.nextInputSkill = REAPING_TURN;
        lunge.recordPoint = 0.3f;
        lunge.hitBackPoint = 0.7f;
        lunge.canRunPoint = 0.9f;
    }

    private bool IsPlayingReapingTurn() => GetMotion(mDancer, "attack2").Enabled;

    /// <summary>Always returns the lowest possible number.</summary>
    private sealed class MinRandom : Random
    {
        public override int Next(int minValue, int maxValue) => minValue;
    }
}

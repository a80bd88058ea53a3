/*
 * Runs the buffs and features of the game's configuration tables on monsters from CreateMonster,
 * which have known health, attack and speed. One test adds and removes each buff in turn, and
 * another follows the IDs from feature entries to judges and effects, and from effects to buffs.
 * The last two give monsters a feature and drive it by hand with Step, Loop or Trigger, then read
 * the resulting speed or damage.
 */
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The buffs and features of the sample game.</summary>
public sealed class GameBuffTests : FighterTest
{
    [Fact]
    public void Every_buff_can_be_added_and_leaves_nothing_behind()
    {
        MonsterData monster = CreateMonster();

        // All buffs share one monster, so a change that any of them leaves behind is still there
        // for the checks after the loop.
        foreach (BuffConfig buff in ConfigHelper.GetConfigs(ResourceDefine.BuffCfg).Cast<BuffConfig>())
        {
            monster.buffData.AddBuff(buff.id);
            // The name is the failure message, so it tells which row broke the loop.
            Assert.True(monster.buffData.IsHaveBuff(buff.id, layer: 1), buff.name);
            monster.buffData.RemoveBuff(buff.id);
        }

        Assert.Equal(SPEED, monster.mCurProp.GetFloatProp("speed", withVariation: true));
        Assert.Equal(ATTACK, monster.mCurProp.GetFloatProp("atk", withVariation: true));
        Assert.Equal(0, monster.cosPlayData.beforeID);
        Assert.Equal(1, monster.skillCDData.speed);
    }

    [Fact]
    public void The_rows_that_features_refer_to_exist()
    {
        IEnumerable<FeatureInfoConfig> entries = ConfigHelper.GetConfigs(ResourceDefine.FeatureCfg)
            .Cast<FeatureListConfig>().SelectMany(feature => feature.effects);
        foreach (FeatureInfoConfig entry in entries)
        {
            AssertRowExists(ResourceDefine.FeatureJudgeCfg, entry.judgeId);
            AssertRowExists(ResourceDefine.FeatureEffectCfg, entry.trueEffect);
            AssertRowExists(ResourceDefine.FeatureEffectCfg, entry.falseEffect);
        }
        // This covers effects that no feature refers to as well. Unlike the IDs above, a value of
        // 0 isn't exempt here.
        foreach (KxConfig effect in ConfigHelper.GetConfigs(ResourceDefine.FeatureEffectCfg))
            Assert.NotNull(ConfigHelper.GetConfig(ResourceDefine.BuffCfg, ((FeatureEffectConfig)effect).value!));

        // An ID of 0 stands for no row.
        static void AssertRowExists(string table, int id) =>
            Assert.True(id == 0 || ConfigHelper.GetConfig(table, id) is not null, $"{table} {id}");
    }

    [Fact]
    public void A_mossram_runs_faster_if_it_fights_with_less_than_half_its_health()
    {
        const int MOSSRAM = 21;
        // The mossram's feature adds a buff that makes it faster by 2.
        const float FASTER = SPEED + 2;
        MonsterData mossram = CreateMonster();
        // CreateMonster sets only an ID and a type, so the features of the mossram's row are added
        // by hand.
        foreach (int feature in ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, MOSSRAM)!.featureId!)
            mossram.featureData.AddFeature(feature, isCosPlay: false);

        // With a maximum of 1000 this is 501, just above half, and below it is 499. The 1L makes
        // the value a long, like HEALTH.
        mossram.coreProp.SetProp("hp", MAX_HEALTH / 2 + 1L);
        Assert.Equal(SPEED, GetNextSpeed());

        // Now it has less than half its health, but it isn't in a fight yet.
        mossram.coreProp.SetProp("hp", MAX_HEALTH / 2 - 1L);
        Assert.Equal(SPEED, GetNextSpeed());

        mossram.SetFightState(true);
        Assert.Equal(FASTER, GetNextSpeed());

        float GetNextSpeed()
        {
            // The speed is read only after time has passed and the features have run, so that they
            // can react to the new health or fight state.
            Step(1, 0.5f);
            mossram.featureData.Loop();
            return mossram.mCurProp.GetFloatProp("speed", withVariation: true);
        }
    }

    [Fact]
    public void A_fighter_with_the_buff_Stones_Weight_drops_stones_on_its_targets()
    {
        const int FEATURE = 101, STONES_WEIGHT = 102, FALLING_STONE = 111;
        // The damage is 15, and 2 % of the target's maximum health.
        const int STONE_DAMAGE = 15 + MAX_HEALTH * 2 / 100;
        MonsterData attacker = CreateMonster(), target = CreateMonster();
        attacker.camp = Camp.Player;
        target.camp = Camp.Monster;
        attacker.featureData.AddFeature(FEATURE, isCosPlay: false);

        // The feature alone must not drop a stone, so it is triggered once before the attacker has
        // the buff.
        attacker.featureData.Trigger(FeaTriggerType.CHECK_BOX, attacker, [target]);
        Assert.False(target.buffData.IsHaveBuff(FALLING_STONE, layer: 0));

        attacker.buffData.AddBuff(STONES_WEIGHT);
        attacker.featureData.Trigger(FeaTriggerType.CHECK_BOX, attacker, [target]);
        // The stone falls for a quarter of a second.
        Step(1, 0.3f);
        target.buffData.Loop();
        Assert.Equal(attacker.id, target.coreData.behitBox.hitId);
        // 15 + 1000 * 2 / 100 = 35.
        Assert.Equal(STONE_DAMAGE, target.coreData.behitBox.hurt);
    }
}

using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The buffs and features of the sample game.</summary>
public sealed class GameBuffTests : FighterTest
{
    [Fact]
    public void Every_buff_can_be_had_and_leaves_nothing_behind()
    {
        MonsterData ram = NewRam();
        foreach (BuffConfig buff in ConfigHelper.GetConfigs(ResourceDefine.BuffCfg).Cast<BuffConfig>())
        {
            ram.buffData.AddBuff(buff.id);
            Assert.True(ram.buffData.IsHaveBuff(buff.id, 1), buff.name);
            ram.buffData.RemoveBuff(buff.id);
        }

        Assert.Equal((3f, 1234f), (ram.mCurProp.GetFloatProp("speed", true), ram.mCurProp.GetFloatProp("atk", true)));
        Assert.Equal(0, ram.cosPlayData.beforeID);
        Assert.Equal(1, ram.skillCDData.speed);
    }

    [Fact]
    public void Features_name_only_what_there_is()
    {
        foreach (FeatureInfoConfig entry in ConfigHelper.GetConfigs(ResourceDefine.FeatureCfg)
            .Cast<FeatureListConfig>().SelectMany(feature => feature.effects))
        {
            Check(ResourceDefine.FeatureJudgeCfg, entry.judgeId);
            Check(ResourceDefine.FeatureEffectCfg, entry.trueEffect);
            Check(ResourceDefine.FeatureEffectCfg, entry.falseEffect);
        }
        foreach (KxConfig effect in ConfigHelper.GetConfigs(ResourceDefine.FeatureEffectCfg))
            Assert.NotNull(ConfigHelper.GetConfig(ResourceDefine.BuffCfg, ((FeatureEffectConfig)effect).value!));

        static void Check(string table, int id) =>
            Assert.True(id == 0 || ConfigHelper.GetConfig(table, id) is not null, $"{table} {id}");
    }

    [Fact]
    public void A_ram_that_fights_grows_angry_below_half_its_life()
    {
        MonsterData ram = NewRam();
        foreach (int feature in ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, 21)!.featureId!)
            ram.featureData.AddFeature(feature, false);
        ram.coreProp.SetProp("hp", 501L);
        Pass();
        Assert.Equal(3, ram.mCurProp.GetFloatProp("speed", true));
        ram.coreProp.SetProp("hp", 499L);
        Pass();
        Assert.Equal(3, ram.mCurProp.GetFloatProp("speed", true));
        ram.SetFightState(true);
        Pass();
        Assert.Equal(5, ram.mCurProp.GetFloatProp("speed", true));

        void Pass()
        {
            Step(1, 0.5f);
            ram.featureData.Loop();
        }
    }

    [Fact]
    public void The_stones_weight_falls_on_whom_its_bearer_hits()
    {
        MonsterData bearer = NewRam(), victim = NewRam();
        bearer.camp = Camp.Player;
        victim.camp = Camp.Monster;
        bearer.featureData.AddFeature(101, false);
        bearer.featureData.Trigger(FeaTriggerType.CHECK_BOX, bearer, [victim]);
        Assert.False(victim.buffData.IsHaveBuff(111, 0));

        bearer.buffData.AddBuff(102);
        bearer.featureData.Trigger(FeaTriggerType.CHECK_BOX, bearer, [victim]);
        Step(1, 0.3f);
        victim.buffData.Loop();
        Assert.Equal((bearer.id, 35), (victim.coreData.behitBox.hitId, victim.coreData.behitBox.hurt));
    }
}

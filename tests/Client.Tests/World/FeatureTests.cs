using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

public sealed class FeatureTests : FighterTest
{
    private const int BUFF = 1;

    private MonsterData mRam = null!;

    public FeatureTests()
    {
        Replace("buff", """
            {
              "1": { "id": 1, "type": 7, "maxLayer": 1, "duration": 60, "buffEffectId": 1 },
              "2": { "id": 2, "type": 8, "maxLayer": 1, "duration": 60, "buffEffectId": 1 }
            }
            """);
        Replace("buff_effect", """{ "1": [ { "buffEffectId": 1, "layer": 1, "effectType": 8 } ] }""");
        Replace("feature_effect", """
            {
              "1": { "id": 1, "type": "ADD_BUFF", "value": "1", "effectTarget": "SELF" },
              "2": { "id": 2, "type": "ADD_BUFF", "value": "2", "effectTarget": "SELF" },
              "3": { "id": 3, "type": "ADD_BUFF", "value": "1", "effectTarget": "TARGET" },
              "4": { "id": 4, "type": "REMOVE_BUFF", "value": "2", "effectTarget": "SELF" }
            }
            """);
        Replace("feature", """
            {
              "1": [ { "id": 1, "triggerOccasion": "SELF_HURT", "cd": 3000, "executeChance": 10000, "trueEffect": 1 } ],
              "2": [ { "id": 2, "triggerOccasion": "USE_SKILL", "chargeOccasion": "SELF_CURE", "perCharge": 1,
                       "maxChargeNum": 3, "executeChance": 10000, "trueEffect": 1 } ],
              "3": [ { "id": 3, "triggerOccasion": "CREATE", "executeChance": 10000, "trueEffect": 2 },
                     { "id": 3, "triggerOccasion": "SELF_HURT", "executeChance": 10000, "trueEffect": 1 } ],
              "4": [ { "id": 4, "triggerOccasion": "TIME_UP", "triggerValue": 2000, "executeChance": 10000,
                       "trueEffect": 1 } ],
              "5": [ { "id": 5, "triggerOccasion": "TARGET_HURT", "executeChance": 10000, "trueEffect": 3 } ],
              "6": [ { "id": 6, "triggerOccasion": "SELF_HURT", "executeChance": 10000, "judgeId": 1, "trueEffect": 1,
                       "falseEffect": 4 } ]
            }
            """);
    }

    private FeatureData Give(int featureId)
    {
        mRam = NewRam();
        mRam.featureData.AddFeature(featureId, false);
        return mRam.featureData;
    }

    /// <summary>Whether the feature has given its buff since the last question.</summary>
    private bool HasActed()
    {
        bool hasBuff = mRam.buffData.IsHaveBuff(BUFF, 0);
        mRam.buffData.RemoveBuff(BUFF);
        return hasBuff;
    }

    [Fact]
    public void A_feature_acts_at_once_and_then_rests()
    {
        FeatureData features = Give(1);
        features.Trigger(FeaTriggerType.SELF_HURT, null, null);
        Assert.True(HasActed());
        Step(1, 2.9f);
        features.Trigger(FeaTriggerType.SELF_HURT, null, null);
        Assert.False(HasActed());
        Step(1, 0.2f);
        features.Trigger(FeaTriggerType.SELF_HURT, null, null);
        Assert.True(HasActed());
    }

    [Fact]
    public void One_that_is_charged_acts_with_each_full_charge()
    {
        FeatureData features = Give(2);
        for (int use = 1; use <= 2; use++)
        {
            features.Charge(ChargeType.SELF_CURE);
            features.Charge(ChargeType.SELF_HURT);
            features.Charge(ChargeType.SELF_CURE);
            features.Trigger(FeaTriggerType.USE_SKILL, null, null);
            Assert.False(HasActed());
            features.Charge(ChargeType.SELF_CURE);
            features.Trigger(FeaTriggerType.USE_SKILL, null, null);
            Assert.True(HasActed());
        }
    }

    [Fact]
    public void Each_entry_has_its_occasion()
    {
        FeatureData features = Give(3);
        Assert.True(mRam.buffData.IsHaveBuff(2, 0));
        Assert.False(HasActed());
        features.Trigger(FeaTriggerType.SELF_HURT, null, null);
        Assert.True(HasActed());
    }

    [Fact]
    public void Time_is_an_occasion_too()
    {
        FeatureData features = Give(4);
        Step(1, 3);
        features.Loop();
        Assert.True(HasActed());
        Step(1, 1.9f);
        features.Loop();
        Assert.False(HasActed());
        Step(1, 0.2f);
        features.Loop();
        Assert.True(HasActed());
    }

    [Fact]
    public void An_effect_reaches_all_whom_the_occasion_is_about()
    {
        FeatureData features = Give(5);
        MonsterData one = NewRam(), two = NewRam();
        features.Trigger(FeaTriggerType.TARGET_HURT, one, null);
        Assert.True(one.buffData.IsHaveBuff(BUFF, 0));
        features.Trigger(FeaTriggerType.TARGET_HURT, mRam, [one, two]);
        Assert.True(two.buffData.IsHaveBuff(BUFF, 0));
        Assert.False(HasActed());
    }

    /// <summary>Of a ram with buff 2, half its life and skill 301 in use.</summary>
    [Theory]
    [InlineData(true, "HAVE_BUFF", "2", "")]
    [InlineData(false, "HAVE_BUFF", "2", "2")]
    [InlineData(false, "HAVE_BUFF", "two", "")]
    [InlineData(false, "HAVE_BUFF", "2", "", "TARGET")]
    [InlineData(true, "HAVE_BUFF_TYPES", "8", "")]
    [InlineData(true, "PROP_BIGGER", "atk", "")]
    [InlineData(true, "PROP_COMPARE", "hpMax", "twice = hp * 2")]
    [InlineData(false, "PROP_COMPARE", "hp", "hpMax * 0.6")]
    [InlineData(true, "SKILL", "301", "")]
    [InlineData(true, "USE_TYPE_SKILL", "1", "")]
    [InlineData(false, "COUNT_TARGET", "0", "5")]
    [InlineData(false, "IS_LOVER_IN_TEAM", "", "")]
    [InlineData(true, "NONE", "", "", "NONE")]
    public void Conditions_decide_between_two_effects(
        bool isTrue, string method, string first, string second, string target = "SELF")
    {
        Replace("feature_judge", $$"""
            { "1": [ { "judgeId": 1, "judgeMethod": "{{method}}", "judgeTarget": "{{target}}", "parameter1": "{{first}}",
                       "parameter2": "{{second}}" } ] }
            """);
        FeatureData features = Give(6);
        mRam.buffData.AddBuff(2);
        mRam.aoiSkillData.skillID = 301;
        mRam.aoiSkillData.skillType = 1;
        features.Trigger(FeaTriggerType.SELF_HURT, null, null);

        Assert.Equal(isTrue, HasActed());
        Assert.Equal(isTrue, mRam.buffData.IsHaveBuff(2, 0));
    }

    [Fact]
    public void Features_of_another_shape_or_of_the_servers_fighters_rest()
    {
        FeatureData features = Give(1);
        features.SetCosPlay(true);
        features.Trigger(FeaTriggerType.SELF_HURT, null, null);
        Assert.False(HasActed());
        features.SetCosPlay(false);
        mRam.SetMode(EntityMode.MULT);
        features.Trigger(FeaTriggerType.SELF_HURT, null, null);
        mRam.SetMode(EntityMode.SINGLE);
        Assert.False(HasActed());
    }

    [Fact]
    public void One_that_there_is_not_is_reported_and_left_out()
    {
        FeatureData features = Give(99);
        features.AddFeature(4, false);
        features.AddFeature(1, false);
        features.RemoveFeature(4);
        features.AddFeature(5, false);

        Assert.Equal([1, 5], features.GetFeatureList());
        Assert.Equal(1, CountErrors("FeatureData can't find featureId = 99"));
    }
}

using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>When features start, and which of their effects apply. Most features here add <see cref="BUFF"/>.</summary>
public sealed class FeatureTests : FighterTest
{
    private const int BUFF = 1;
    private const int BUFF_TYPE = 7;
    private const int OTHER_BUFF = 2;
    private const int OTHER_BUFF_TYPE = 8;

    // Features.
    private const int WITH_COOLDOWN = 1;
    private const int WITH_CHARGE = 2;
    private const int WITH_TWO_ENTRIES = 3;
    private const int REGULAR = 4;
    private const int FOR_TARGETS = 5;
    private const int WITH_CONDITION = 6;
    private const int UNKNOWN = 99;

    private MonsterData mMonster = null!;

    public FeatureTests()
    {
        ReplaceTable("buff", $$"""
            {
              "{{BUFF}}": { "id": {{BUFF}}, "type": {{BUFF_TYPE}}, "maxLayer": 1, "duration": 60, "buffEffectId": 1 },
              "{{OTHER_BUFF}}": { "id": {{OTHER_BUFF}}, "type": {{OTHER_BUFF_TYPE}}, "maxLayer": 1, "duration": 60,
                                  "buffEffectId": 1 }
            }
            """);
        ReplaceTable("buff_effect", """{ "1": [ { "buffEffectId": 1, "layer": 1, "effectType": 8 } ] }""");
        ReplaceTable("feature_effect", $$"""
            {
              "1": { "id": 1, "type": "ADD_BUFF", "value": "{{BUFF}}", "effectTarget": "SELF" },
              "2": { "id": 2, "type": "ADD_BUFF", "value": "{{OTHER_BUFF}}", "effectTarget": "SELF" },
              "3": { "id": 3, "type": "ADD_BUFF", "value": "{{BUFF}}", "effectTarget": "TARGET" },
              "4": { "id": 4, "type": "REMOVE_BUFF", "value": "{{OTHER_BUFF}}", "effectTarget": "SELF" }
            }
            """);
        ReplaceTable("feature", """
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

    /// <summary>Creates the monster with a feature.</summary>
    private FeatureData CreateMonsterWith(int featureId)
    {
        mMonster = CreateMonster();
        mMonster.featureData.AddFeature(featureId, isCosPlay: false);
        return mMonster.featureData;
    }

    /// <summary>Starts the features that react to an event without a target.</summary>
    private static void TriggerOwnEvent(FeatureData features, FeaTriggerType type) =>
        features.Trigger(type, target: null, targets: null);

    /// <summary>
    /// Returns whether a feature has given the monster the buff since the last call. Also removes the buff, so that the next
    /// call notices a new one.
    /// </summary>
    private bool HasAddedBuffSinceLastCheck()
    {
        bool hasBuff = mMonster.buffData.IsHaveBuff(BUFF, layer: 0);
        mMonster.buffData.RemoveBuff(BUFF);
        return hasBuff;
    }

    [Fact]
    public void A_feature_starts_again_only_after_its_cooldown()
    {
        FeatureData features = CreateMonsterWith(WITH_COOLDOWN);
        TriggerOwnEvent(features, FeaTriggerType.SELF_HURT);
        Assert.True(HasAddedBuffSinceLastCheck());

        // The cooldown lasts 3 seconds.
        Step(1, 2.9f);
        TriggerOwnEvent(features, FeaTriggerType.SELF_HURT);
        Assert.False(HasAddedBuffSinceLastCheck());

        Step(1, 0.2f);
        TriggerOwnEvent(features, FeaTriggerType.SELF_HURT);
        Assert.True(HasAddedBuffSinceLastCheck());
    }

    [Fact]
    public void A_feature_with_a_charge_starts_each_time_the_charge_is_full()
    {
        FeatureData features = CreateMonsterWith(WITH_CHARGE);
        for (int round = 0; round < 2; round++)
        {
            // Healing charges the feature, and three charges are necessary. Damage doesn't charge it.
            features.Charge(ChargeType.SELF_CURE);
            features.Charge(ChargeType.SELF_HURT);
            features.Charge(ChargeType.SELF_CURE);
            TriggerOwnEvent(features, FeaTriggerType.USE_SKILL);
            Assert.False(HasAddedBuffSinceLastCheck());

            features.Charge(ChargeType.SELF_CURE);
            TriggerOwnEvent(features, FeaTriggerType.USE_SKILL);
            Assert.True(HasAddedBuffSinceLastCheck());
        }
    }

    [Fact]
    public void Each_entry_of_a_feature_reacts_to_its_own_event()
    {
        // The first entry reacts to the creation and adds OTHER_BUFF. The second one reacts to a hit and adds BUFF.
        FeatureData features = CreateMonsterWith(WITH_TWO_ENTRIES);
        Assert.True(mMonster.buffData.IsHaveBuff(OTHER_BUFF, layer: 0));
        Assert.False(HasAddedBuffSinceLastCheck());

        TriggerOwnEvent(features, FeaTriggerType.SELF_HURT);
        Assert.True(HasAddedBuffSinceLastCheck());
    }

    [Fact]
    public void A_feature_can_start_at_regular_intervals()
    {
        FeatureData features = CreateMonsterWith(REGULAR);
        Step(1, 3);
        features.Loop();
        Assert.True(HasAddedBuffSinceLastCheck());

        // The interval is 2 seconds.
        Step(1, 1.9f);
        features.Loop();
        Assert.False(HasAddedBuffSinceLastCheck());

        Step(1, 0.2f);
        features.Loop();
        Assert.True(HasAddedBuffSinceLastCheck());
    }

    [Fact]
    public void An_effect_applies_to_all_targets_of_the_event()
    {
        FeatureData features = CreateMonsterWith(FOR_TARGETS);
        MonsterData first = CreateMonster(), second = CreateMonster();

        features.Trigger(FeaTriggerType.TARGET_HURT, first, targets: null);
        Assert.True(first.buffData.IsHaveBuff(BUFF, layer: 0));

        // If the event has a list of targets, the single target is ignored.
        features.Trigger(FeaTriggerType.TARGET_HURT, mMonster, [first, second]);
        Assert.True(second.buffData.IsHaveBuff(BUFF, layer: 0));
        Assert.False(mMonster.buffData.IsHaveBuff(BUFF, layer: 0));
    }

    /// <summary>
    /// The monster has <see cref="OTHER_BUFF"/> and half its health, and uses skill 301 of type 1. If the condition is met,
    /// the feature adds <see cref="BUFF"/>. Otherwise it removes <see cref="OTHER_BUFF"/>.
    /// </summary>
    /// <param name="first">The first parameter of the condition.</param>
    /// <param name="target">The fighter that the condition is about: the monster itself, or the target of the event.</param>
    [Theory]
    // The fighter must have the buff with this ID. The second parameter is the layer, and the buff has only one.
    [InlineData(true, "HAVE_BUFF", "2", "")]
    [InlineData(false, "HAVE_BUFF", "2", "2")]
    [InlineData(false, "HAVE_BUFF", "two", "")]
    // The event has no target.
    [InlineData(false, "HAVE_BUFF", "2", "", "TARGET")]
    // OTHER_BUFF has the type 8.
    [InlineData(true, "HAVE_BUFF_TYPES", "8", "")]
    // The monster's attack must be at least that of the fighter, which is the monster itself here.
    [InlineData(true, "PROP_BIGGER", "atk", "")]
    // The property must be at least the result of the formula. The name before "=" has no meaning.
    [InlineData(true, "PROP_COMPARE", "hpMax", "twice = hp * 2")]
    [InlineData(false, "PROP_COMPARE", "hp", "hpMax * 0.6")]
    [InlineData(true, "SKILL", "301", "")]
    [InlineData(true, "USE_TYPE_SKILL", "1", "")]
    // More than 0 fighters must be within 5 metres of the event's target, but the event has none.
    [InlineData(false, "COUNT_TARGET", "0", "5")]
    // The client doesn't know this condition.
    [InlineData(false, "IS_LOVER_IN_TEAM", "", "")]
    [InlineData(true, "NONE", "", "", "NONE")]
    public void A_condition_decides_which_of_two_effects_applies(
        bool isMet, string method, string first, string second, string target = "SELF")
    {
        ReplaceTable("feature_judge", $$"""
            { "1": [ { "judgeId": 1, "judgeMethod": "{{method}}", "judgeTarget": "{{target}}", "parameter1": "{{first}}",
                       "parameter2": "{{second}}" } ] }
            """);
        FeatureData features = CreateMonsterWith(WITH_CONDITION);
        mMonster.buffData.AddBuff(OTHER_BUFF);
        mMonster.aoiSkillData.skillID = 301;
        mMonster.aoiSkillData.skillType = 1;

        TriggerOwnEvent(features, FeaTriggerType.SELF_HURT);

        Assert.Equal(isMet, HasAddedBuffSinceLastCheck());
        Assert.Equal(isMet, mMonster.buffData.IsHaveBuff(OTHER_BUFF, layer: 0));
    }

    [Fact]
    public void Features_do_not_start_during_a_transformation()
    {
        FeatureData features = CreateMonsterWith(WITH_COOLDOWN);

        features.SetCosPlay(true);
        TriggerOwnEvent(features, FeaTriggerType.SELF_HURT);

        Assert.False(HasAddedBuffSinceLastCheck());
    }

    [Fact]
    public void Features_do_not_start_while_the_server_controls_the_fighter()
    {
        FeatureData features = CreateMonsterWith(WITH_COOLDOWN);

        mMonster.SetMode(EntityMode.MULT);
        TriggerOwnEvent(features, FeaTriggerType.SELF_HURT);
        mMonster.SetMode(EntityMode.SINGLE);

        Assert.False(HasAddedBuffSinceLastCheck());
    }

    [Fact]
    public void An_unknown_feature_is_logged_and_left_out()
    {
        FeatureData features = CreateMonsterWith(UNKNOWN);
        features.AddFeature(WITH_COOLDOWN, isCosPlay: false);

        Assert.Equal([WITH_COOLDOWN], features.GetFeatureList());
        Assert.Equal(1, CountErrors($"FeatureData can't find featureId = {UNKNOWN}"));
    }

    [Fact]
    public void The_list_of_features_contains_those_that_were_not_removed()
    {
        FeatureData features = CreateMonsterWith(REGULAR);
        features.AddFeature(WITH_COOLDOWN, isCosPlay: false);
        features.RemoveFeature(REGULAR);
        features.AddFeature(FOR_TARGETS, isCosPlay: false);

        Assert.Equal([WITH_COOLDOWN, FOR_TARGETS], features.GetFeatureList());
    }
}

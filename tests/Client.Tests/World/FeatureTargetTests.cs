using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>Two friends with a pet, a player who is after them, and two rams.</summary>
public sealed class FeatureTargetTests : FighterTest
{
    private readonly Dictionary<string, FightData> mCrowd = [];

    public FeatureTargetTests()
    {
        Add("me", new PlayerCoreData { etype = EntityType.Player }, Camp.Player, team: 1);
        Add("friend", new PlayerCoreData { etype = EntityType.Player }, Camp.Player, team: 1);
        Add("rival", new PlayerCoreData { etype = EntityType.Player }, Camp.Player, team: 2);
        Add("pet", new PetCoreData { etype = EntityType.Pet, belongID = mCrowd["me"].id }, Camp.Player, team: 0);
        Add("ram", new MonsterCoreData { etype = EntityType.Monster }, Camp.Monster, team: 0);
        Add("far ram", new MonsterCoreData { etype = EntityType.Monster }, Camp.Monster, team: 0);
        mCrowd["far ram"].coreData.position = new(9, 0, 0);
        ((PlayerData)mCrowd["me"]).AddFightBack(mCrowd["rival"].id);
        Step(10);
    }

    private void Add(string name, BaseCoreData core, Camp camp, long team)
    {
        var fighter = (FightData)Scene.CreateEntityAndData(core)!;
        Scene.RegEntityData(fighter.id);
        fighter.camp = camp;
        fighter.coreProp.Parse(new() { ["teamId"] = team, ["level"] = 99 });
        mCrowd.Add(name, fighter);
    }

    [Theory]
    [InlineData(EffectTargetType.SELF, "ram", 5, "ram")]
    [InlineData(EffectTargetType.TARGET, "me", 5, "friend, rival, ram")]
    [InlineData(EffectTargetType.TEAM, "me", 5, "me, friend")]
    [InlineData(EffectTargetType.TEAM, "ram", 5, "")]
    [InlineData(EffectTargetType.ALL_ATTACK, "me", 5, "rival, ram")]
    [InlineData(EffectTargetType.ALL_ATTACK, "me", 15, "rival, ram, far ram")]
    [InlineData(EffectTargetType.SELF_TEAM, "me", 5, "me, friend")]
    [InlineData(EffectTargetType.TARGET_OWNER, "pet", 5, "me")]
    [InlineData(EffectTargetType.TARGET_OWNER, "ram", 5, "")]
    [InlineData(EffectTargetType.TARGET_OWNER_TEAM, "pet", 5, "me, friend")]
    [InlineData(EffectTargetType.TARGET_ENEMY, "me", 5, "rival, ram")]
    [InlineData(EffectTargetType.TARGER_TEAM, "me", 5, "friend")]
    [InlineData(EffectTargetType.SELF_PET, "me", 5, "pet")]
    [InlineData(EffectTargetType.ALL_PLAYER, "me", 5, "rival")]
    [InlineData(EffectTargetType.RANDOM_ATTACK_PLAYER, "me", 15, "rival")]
    [InlineData(EffectTargetType.ALL_MONSTER, "ram", 15, "ram, far ram")]
    [InlineData(EffectTargetType.RANDOM_MONSTER, "ram", 15, "far ram")]
    [InlineData(EffectTargetType.NONE, "me", 5, "")]
    public void The_tables_name_whom_they_mean(EffectTargetType type, string who, float radius, string expected)
    {
        List<FightData> hit = [mCrowd["friend"], mCrowd["rival"], mCrowd["ram"]];
        List<FightData> found = FeatureData.GetTargets(type, mCrowd[who], mCrowd["ram"], radius, hit);

        Assert.Equal(expected, string.Join(", ", found.Select(one => mCrowd.First(entry => entry.Value == one).Key)));
    }

    [Theory]
    [InlineData(1, true)]
    [InlineData(2, false)]
    public void A_crowd_is_counted_around_the_target(int more, bool isCrowd)
    {
        Replace("feature_judge", $$"""
            { "1": [ { "judgeId": 1, "judgeMethod": "COUNT_TARGET", "judgeTarget": "ALL_ATTACK", "parameter1": "{{more}}",
                       "parameter2": "5" } ] }
            """);
        Replace("feature", """
            { "1": [ { "id": 1, "triggerOccasion": "TARGET_HURT", "executeChance": 10000, "judgeId": 1, "trueEffect": 301 } ] }
            """);
        FightData me = mCrowd["me"];
        me.featureData.AddFeature(1, false);
        me.featureData.Trigger(FeaTriggerType.TARGET_HURT, mCrowd["ram"], null);

        Assert.Equal(isCrowd, me.buffData.IsHaveBuff(301, 0));
    }
}

using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>
/// The fighters that an effect or a condition of a feature applies to. There are two players in a team, the pet of one of
/// them, a player from another team, and two monsters. One of the monsters is farther away.
/// </summary>
public sealed class FeatureTargetTests : FighterTest
{
    private readonly Dictionary<string, FightData> mFighters = [];

    public FeatureTargetTests()
    {
        Add("player", new PlayerCoreData { etype = EntityType.Player }, Camp.Player, team: 1);
        Add("friend", new PlayerCoreData { etype = EntityType.Player }, Camp.Player, team: 1);
        Add("rival", new PlayerCoreData { etype = EntityType.Player }, Camp.Player, team: 2);
        Add("pet", new PetCoreData { etype = EntityType.Pet, belongID = mFighters["player"].id }, Camp.Player, team: 0);
        Add("monster", new MonsterCoreData { etype = EntityType.Monster }, Camp.Monster, team: 0);
        Add("far monster", new MonsterCoreData { etype = EntityType.Monster }, Camp.Monster, team: 0);
        mFighters["far monster"].coreData.position = new(9, 0, 0);
        // This makes the rival an enemy.
        ((PlayerData)mFighters["player"]).AddFightBack(mFighters["rival"].id);
        // Positions compute their list of entities nearby only after the first 0.2 seconds.
        Step(10);
    }

    private void Add(string name, BaseCoreData core, Camp camp, long team)
    {
        var fighter = (FightData)Scene.CreateEntityAndData(core)!;
        Scene.RegEntityData(fighter.id);
        fighter.camp = camp;
        fighter.coreProp.Parse(new() { ["teamId"] = team, ["level"] = 99 });
        mFighters.Add(name, fighter);
    }

    /// <summary>
    /// "player" and "friend" are a team, and "pet" belongs to "player". Their enemies are the player "rival", "monster" and
    /// "far monster", which is 9 metres away. All others stand at the same position. The event has "monster" as its target,
    /// and a list of three fighters: "friend", "rival" and "monster".
    /// </summary>
    /// <param name="fighter">The fighter with the feature.</param>
    /// <param name="radius">The distance in metres in which targets are searched.</param>
    /// <param name="expected">The names of the targets, with commas between them.</param>
    [Theory]
    [InlineData(EffectTargetType.SELF, "monster", 5, "monster")]
    [InlineData(EffectTargetType.TARGET, "player", 5, "friend, rival, monster")]
    [InlineData(EffectTargetType.TEAM, "player", 5, "player, friend")]
    // Only players have a team, and only pets have an owner.
    [InlineData(EffectTargetType.TEAM, "monster", 5, "")]
    [InlineData(EffectTargetType.ALL_ATTACK, "player", 5, "rival, monster")]
    [InlineData(EffectTargetType.ALL_ATTACK, "player", 15, "rival, monster, far monster")]
    [InlineData(EffectTargetType.SELF_TEAM, "player", 5, "player, friend")]
    [InlineData(EffectTargetType.TARGET_OWNER, "pet", 5, "player")]
    [InlineData(EffectTargetType.TARGET_OWNER, "monster", 5, "")]
    [InlineData(EffectTargetType.TARGET_OWNER_TEAM, "pet", 5, "player, friend")]
    [InlineData(EffectTargetType.TARGET_ENEMY, "player", 5, "rival, monster")]
    [InlineData(EffectTargetType.TARGER_TEAM, "player", 5, "friend")]
    [InlineData(EffectTargetType.SELF_PET, "player", 5, "pet")]
    // Of the other players, only enemies are targets.
    [InlineData(EffectTargetType.ALL_PLAYER, "player", 5, "rival")]
    [InlineData(EffectTargetType.RANDOM_ATTACK_PLAYER, "player", 15, "rival")]
    // ALL_MONSTER includes the fighter itself, but RANDOM_MONSTER never chooses it.
    [InlineData(EffectTargetType.ALL_MONSTER, "monster", 15, "monster, far monster")]
    [InlineData(EffectTargetType.RANDOM_MONSTER, "monster", 15, "far monster")]
    [InlineData(EffectTargetType.NONE, "player", 5, "")]
    public void Each_type_of_target_stands_for_certain_fighters(
        EffectTargetType type, string fighter, float radius, string expected)
    {
        List<FightData> eventTargets = [mFighters["friend"], mFighters["rival"], mFighters["monster"]];

        List<FightData> found = FeatureData.GetTargets(
            type, mFighters[fighter], mFighters["monster"], radius, eventTargets);

        Assert.Equal(expected, string.Join(", ", found.Select(GetName)));
    }

    private string GetName(FightData fighter) => mFighters.First(entry => entry.Value == fighter).Key;

    /// <summary>There are two enemies within 5 metres of the target: the target itself and the rival.</summary>
    [Theory]
    [InlineData(1, true)]
    [InlineData(2, false)]
    public void A_condition_can_require_more_than_a_certain_number_of_enemies_near_the_target(int limit, bool isMet)
    {
        // In the sample game, the effect 301 adds the buff 301.
        const int BUFF = 301;
        ReplaceTable("feature_judge", $$"""
            { "1": [ { "judgeId": 1, "judgeMethod": "COUNT_TARGET", "judgeTarget": "ALL_ATTACK", "parameter1": "{{limit}}",
                       "parameter2": "5" } ] }
            """);
        ReplaceTable("feature", """
            { "1": [ { "id": 1, "triggerOccasion": "TARGET_HURT", "executeChance": 10000, "judgeId": 1, "trueEffect": 301 } ] }
            """);
        FightData player = mFighters["player"];
        player.featureData.AddFeature(1, isCosPlay: false);

        player.featureData.Trigger(FeaTriggerType.TARGET_HURT, mFighters["monster"], targets: null);

        Assert.Equal(isMet, player.buffData.IsHaveBuff(BUFF, layer: 0));
    }
}

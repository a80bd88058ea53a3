using Kestrun.Config;

namespace Kestrun.Data;

/// <content>Whom the tables mean.</content>
public sealed partial class FeatureData
{
    /// <param name="target">Whom the occasion is about, if anybody.</param>
    /// <param name="radius">For those who are sought around the fighter.</param>
    /// <param name="targets">All whom the occasion is about, if it tells.</param>
    public static List<FightData> GetTargets(
        EffectTargetType type, FightData fighter, FightData? target, float radius, List<FightData>? targets) =>
        type switch
    {
        EffectTargetType.SELF => [fighter],
        EffectTargetType.TARGET => targets ?? ToList(target),
        EffectTargetType.TEAM => GetTeam(fighter, radius),
        EffectTargetType.ALL_ATTACK => fighter.GetAroundEnemy(radius, false),
        EffectTargetType.RANDOM_ATTACK => PickOne(fighter, GetVictims<FightData>(fighter, radius)),
        EffectTargetType.SELF_TEAM when fighter is PlayerData => [.. GetTeam(fighter, radius).Union([fighter])],
        EffectTargetType.TARGET_OWNER => ToList(GetOwner(fighter)),
        EffectTargetType.TARGET_OWNER_TEAM when GetOwner(fighter) is { } owner => GetTeam(owner, radius),
        EffectTargetType.TARGET_ENEMY when targets is not null => targets.FindAll(fighter.IsEnemy),
        EffectTargetType.TARGER_TEAM when targets is not null && fighter is PlayerData player =>
            targets.FindAll(player.IsTeamMember),
        EffectTargetType.SELF_PET when fighter is PlayerData =>
            ToList(fighter.GetAroundFriend(radius).Find(friend => friend is PetData pet && pet.belongID == fighter.id)),
        EffectTargetType.ALL_PLAYER => GetVictims<PlayerData>(fighter, radius),
        EffectTargetType.RANDOM_ATTACK_PLAYER => PickOne(fighter, GetVictims<PlayerData>(fighter, radius)),
        EffectTargetType.ALL_MONSTER => GetMonsters(fighter, radius),
        EffectTargetType.RANDOM_MONSTER => PickOne(fighter, GetMonsters(fighter, radius).FindAll(monster => monster != fighter)),
        _ => [],
    };

    private static List<FightData> GetTeam(FightData fighter, float radius) =>
        fighter is PlayerData player ? player.GetAroundTeam(radius) : [];

    private static FightData? GetOwner(FightData fighter) =>
        fighter is PetData pet ? fighter.scene.GetEntityData(pet.belongID) as FightData : null;

    private static List<FightData> GetVictims<T>(FightData fighter, float radius) where T : FightData =>
        Find<T>(fighter, fighter.GetAttackList(radius, true));

    private static List<FightData> GetMonsters(FightData fighter, float radius) =>
        Find<MonsterData>(fighter, fighter.GetAllAround(radius));

    private static List<FightData> Find<T>(FightData fighter, List<PosData> places) where T : FightData =>
        [.. places.Select(place => fighter.scene.GetEntityData(place.id)).OfType<T>()];

    private static List<FightData> PickOne(FightData fighter, List<FightData> targets) =>
        targets.Count == 0 ? targets : [targets[fighter.scene.Draw(targets.Count)]];

    private static List<FightData> ToList(FightData? target) => target is null ? [] : [target];
}

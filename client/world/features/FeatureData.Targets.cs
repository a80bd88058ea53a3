using Kestrun.Config;

namespace Kestrun.Data;

/// <content>Finds the fighters that a feature affects, as the tables describe them.</content>
public sealed partial class FeatureData
{
    /// <summary>Returns the fighters that an effect or a condition of a feature applies to.</summary>
    /// <param name="target">The fighter that the event concerns, if any.</param>
    /// <param name="radius">The distance from the fighter in which targets are searched, in metres.</param>
    /// <param name="targets">All fighters that the event concerns, if known.</param>
    public static List<FightData> GetTargets(
        EffectTargetType type, FightData fighter, FightData? target, float radius, List<FightData>? targets)
    {
        // A type that doesn't fit the fighter or the event has no targets.
        return type switch
        {
            EffectTargetType.SELF => [fighter],
            EffectTargetType.TARGET => targets ?? ToList(target),
            EffectTargetType.TEAM => GetNearbyTeam(fighter, radius),
            EffectTargetType.ALL_ATTACK => fighter.GetAroundEnemy(radius, checkHide: false),
            EffectTargetType.RANDOM_ATTACK => PickRandom(fighter, GetAttackTargets<FightData>(fighter, radius)),
            EffectTargetType.SELF_TEAM when fighter is PlayerData => [.. GetNearbyTeam(fighter, radius).Union([fighter])],
            EffectTargetType.TARGET_OWNER => ToList(GetPetOwner(fighter)),
            EffectTargetType.TARGET_OWNER_TEAM when GetPetOwner(fighter) is { } owner => GetNearbyTeam(owner, radius),
            EffectTargetType.TARGET_ENEMY when targets is not null => targets.FindAll(fighter.IsEnemy),
            EffectTargetType.TARGER_TEAM when targets is not null && fighter is PlayerData player =>
                targets.FindAll(player.IsTeamMember),
            EffectTargetType.SELF_PET when fighter is PlayerData => ToList(FindOwnPet(fighter, radius)),
            EffectTargetType.ALL_PLAYER => GetAttackTargets<PlayerData>(fighter, radius),
            EffectTargetType.RANDOM_ATTACK_PLAYER => PickRandom(fighter, GetAttackTargets<PlayerData>(fighter, radius)),
            EffectTargetType.ALL_MONSTER => GetNearbyMonsters(fighter, radius),
            EffectTargetType.RANDOM_MONSTER =>
                PickRandom(fighter, GetNearbyMonsters(fighter, radius).FindAll(monster => monster != fighter)),
            _ => [],
        };
    }

    private static List<FightData> GetNearbyTeam(FightData fighter, float radius) =>
        fighter is PlayerData player ? player.GetAroundTeam(radius) : [];

    private static FightData? GetPetOwner(FightData fighter) =>
        fighter is PetData pet ? fighter.scene.GetEntityData(pet.belongID) as FightData : null;

    private static FightData? FindOwnPet(FightData fighter, float radius) =>
        fighter.GetAroundFriend(radius).Find(friend => friend is PetData pet && pet.belongID == fighter.id);

    private static List<FightData> GetAttackTargets<T>(FightData fighter, float radius) where T : FightData =>
        GetEntities<T>(fighter, fighter.GetAttackList(radius, checkHide: true));

    private static List<FightData> GetNearbyMonsters(FightData fighter, float radius) =>
        GetEntities<MonsterData>(fighter, fighter.GetAllAround(radius));

    /// <summary>Returns those entities of type T that the positions belong to. Each position has the ID of its entity.</summary>
    private static List<FightData> GetEntities<T>(FightData fighter, List<PosData> positions) where T : FightData =>
        [.. positions.Select(position => fighter.scene.GetEntityData(position.id)).OfType<T>()];

    private static List<FightData> PickRandom(FightData fighter, List<FightData> targets) =>
        targets.Count == 0 ? targets : [targets[fighter.scene.GetRandom(targets.Count)]];

    private static List<FightData> ToList(FightData? target) => target is null ? [] : [target];
}

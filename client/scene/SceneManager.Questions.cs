using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Game;

/// <content>Short questions about who belongs to whom.</content>
public sealed partial class SceneManager
{
    /// <summary>The hero, what he shoots, and his pets.</summary>
    public bool IsHeroAbout(long id)
    {
        if (IsHero(id))
            return true;
        return GetEntityData(id)?.coreData switch
        {
            { etype: EntityType.HeroBullet } => true,
            PetCoreData pet => IsHero(pet.belongID),
            _ => false,
        };
    }

    /// <param name="data">That of the id, if it is at hand.</param>
    public bool IsHeroPet(long id, EntityData? data = null) =>
        (data as PetData ?? GetEntityData(id) as PetData) is { } pet && IsHero(pet.belongID);

    public bool IsHeroTeamMember(long id) =>
        GetEntityData(id) is { } data && GetHeroData() is { } hero && hero.IsTeamMember(data);

    /// <summary>A tired hero can't fight the monsters that the whole world fights.</summary>
    public bool IsPreventWorldBossSceneAttack(FightData? target) =>
        target is { coreData.etype: EntityType.Monster, config: MonsterConfig { monsterType: MonsterType.SPECIAL } } &&
        GetHeroData() is { } hero && hero.propertyData.GetIntProp(PropDefine.fatigue, true) == 1;

    public int GetHeroLvl(int defaultLevel) =>
        GetHeroData()?.propertyData.GetIntProp(PropDefine.level, true) ?? defaultLevel;
}

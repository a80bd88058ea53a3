using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Game;

/// <content>Queries about the relation between entities and the hero.</content>
public sealed partial class SceneManager
{
    /// <summary>True for the hero, the hero's bullets and the hero's pets.</summary>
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

    /// <param name="data">The data of the entity with this ID, if the caller has them. This saves a look-up.</param>
    public bool IsHeroPet(long id, EntityData? data = null)
    {
        PetData? pet = data as PetData ?? GetEntityData(id) as PetData;
        return pet is not null && IsHero(pet.belongID);
    }

    public bool IsHeroTeamMember(long id)
    {
        EntityData? data = GetEntityData(id);
        return data is not null && GetHeroData() is { } hero && hero.IsTeamMember(data);
    }

    /// <summary>True if the target is a world boss and the hero is too tired to attack it.</summary>
    public bool IsPreventWorldBossSceneAttack(FightData? target)
    {
        const int TOO_TIRED = 1;
        bool isWorldBoss = target is
            { coreData.etype: EntityType.Monster, config: MonsterConfig { monsterType: MonsterType.SPECIAL } };
        return isWorldBoss && GetHeroData() is { } hero &&
            hero.propertyData.GetIntProp(PropDefine.fatigue, withVariation: true) == TOO_TIRED;
    }

    public int GetHeroLvl(int defaultLevel) =>
        GetHeroData()?.propertyData.GetIntProp(PropDefine.level, withVariation: true) ?? defaultLevel;
}

namespace Kestrun.Data;

/// <content>Finds entities nearby.</content>
public partial class EntityData
{
    /// <summary>Returns all entities nearby that can be targeted.</summary>
    public List<PosData> GetAllAround(float radius)
    {
        List<PosData> found = [];
        foreach (long around in GetPosData().GetAroundList(radius))
        {
            if (scene.GetEntityData(around) is { isForbid: false } data)
                found.Add(data.GetPosData());
        }
        return found;
    }

    /// <summary>Returns all entities nearby that this entity may attack.</summary>
    /// <param name="checkHide">True to leave out hidden entities.</param>
    public List<PosData> GetAttackList(float radius, bool checkHide)
    {
        List<PosData> found = [];
        foreach (long around in GetPosData().GetAroundList(radius))
        {
            if (scene.GetEntityData(around) is not { isForbid: false } data || !IsModeCompatible(data, true) ||
                checkHide && data.IsHideState() || data is FightData && data.IsSoulState())
                continue;
            if (data is PlayerData player and not HeroData &&
                (player.phaseData.GetIntTotal() == 1 || player.storyData.GetIntTotal() == 1))
                continue;
            if (IsEnemy(data))
                found.Add(data.GetPosData());
        }
        return found;
    }

    /// <summary>
    /// Returns whether two entities can affect each other. An entity that the client simulates and one that the server
    /// controls can do so only if one of them is the hero.
    /// </summary>
    /// <param name="withBullets">True to treat the hero's bullets like the hero.</param>
    protected bool IsModeCompatible(EntityData other, bool withBullets)
    {
        int etype = coreData.etype;
        bool isHero = etype == EntityType.Hero || withBullets && etype == EntityType.HeroBullet;
        return GetMode() == other.GetMode() || isHero && GetMode() == EntityMode.MULT ||
            other.coreData.etype == EntityType.Hero && GetMode() == EntityMode.SINGLE;
    }
}

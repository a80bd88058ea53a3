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
            // isForbid is true for entities that can't be targeted now, for example dead ones.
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
            if (scene.GetEntityData(around) is { } data && CanAttack(data, checkHide))
                found.Add(data.GetPosData());
        }
        return found;
    }

    private bool CanAttack(EntityData target, bool checkHide)
    {
        if (target.isForbid || !CanInteractWith(target, withBullets: true))
            return false;
        if (checkHide && target.IsHideState())
            return false;
        if (target is FightData && target.IsSoulState())
            return false;
        // Other players can't be attacked while they see their own version of the scene: a phase or a story.
        if (target is PlayerData player and not HeroData &&
            (player.phaseData.GetIntWithVariation() == 1 || player.storyData.GetIntWithVariation() == 1))
            return false;
        return IsEnemy(target);
    }

    /// <summary>
    /// Returns whether two entities can affect each other. An entity that the client simulates and one that the server
    /// controls can do so only if the latter is the hero.
    /// </summary>
    /// <param name="withBullets">True to treat the hero's bullets like the hero.</param>
    protected bool CanInteractWith(EntityData other, bool withBullets)
    {
        if (GetMode() == other.GetMode())
            return true;
        int etype = coreData.etype;
        bool isHero = etype == EntityType.Hero || withBullets && etype == EntityType.HeroBullet;
        bool isOtherHero = other.coreData.etype == EntityType.Hero;
        return isHero && GetMode() == EntityMode.MULT || isOtherHero && GetMode() == EntityMode.SINGLE;
    }
}

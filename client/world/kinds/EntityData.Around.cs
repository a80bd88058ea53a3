namespace Kestrun.Data;

/// <content>Who is around.</content>
public partial class EntityData
{
    /// <summary>Everybody who can be aimed at.</summary>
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

    /// <summary>Everybody whom this entity may strike.</summary>
    /// <param name="checkHide">Leave out who hides.</param>
    public List<PosData> GetAttackList(float radius, bool checkHide)
    {
        List<PosData> found = [];
        foreach (long around in GetPosData().GetAroundList(radius))
        {
            if (scene.GetEntityData(around) is not { isForbid: false } data || !IsModeFit(data, true) ||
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
    /// What the client simulates and what the server drives don't meet, but for the hero, who belongs to both.
    /// </summary>
    protected bool IsModeFit(EntityData other, bool withBullets)
    {
        int etype = coreData.etype;
        bool isHero = etype == EntityType.Hero || withBullets && etype == EntityType.HeroBullet;
        return GetMode() == other.GetMode() || isHero && GetMode() == EntityMode.MULT ||
            other.coreData.etype == EntityType.Hero && GetMode() == EntityMode.SINGLE;
    }
}

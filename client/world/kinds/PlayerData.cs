using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>The data of a player, with the rules for which other players they may attack.</summary>
public class PlayerData(BaseCoreData coreData, PropNotifyType notifyType = PropNotifyType.PART)
    : FightData(coreData, Camp.Player, notifyType)
{
    /// <summary>True if the player is on a mount.</summary>
    public bool isRide;

    private readonly List<long> mFightBackList = [];
    private readonly List<long> mBeFightBackList = [];

    /// <summary>The property "isPhase": 1 while the player is in a phase of the scene that others don't see.</summary>
    public PropBaseData phaseData { get; private set; } = null!;

    protected override bool canHideEffects => true;

    public override void OnCreate()
    {
        base.OnCreate();
        isShowEffect = scene.CanShowPlayerEffect();
        outlook.UpdateModelID(coreData.prof);
        coreProp.SetProp(PropDefine.level, coreData.level);
        phaseData = coreProp.SetProp(PropDefine.isPhase, 0)!;
        coreProp.SetProp(PropDefine.profession, coreData.prof);
    }

    public override void UpdatePropData()
    {
        ParseProp(((PlayerCoreData)coreData).propExtras);
        base.UpdatePropData();
    }

    /// <summary>Allows this player to strike back at another one, even in a peaceful mode.</summary>
    public void AddFightBack(long id) => AddIfMissing(mFightBackList, id);
    public void RemoveFightBack(long id) => mFightBackList.Remove(id);
    /// <summary>Records that another player may strike back at this player.</summary>
    public void AddBeFightBack(long id) => AddIfMissing(mBeFightBackList, id);
    public void RemoveBeFightBack(long id) => mBeFightBackList.Remove(id);

    /// <summary>Returns whether the other entity is this player or in the same team.</summary>
    public bool IsTeamMember(EntityData? other) => other is not null && (other == this || IsSameTeam(other));

    /// <summary>Returns the players of the team who are nearby, including this one. Empty without a team.</summary>
    public List<FightData> GetAroundTeam(float distance)
    {
        List<FightData> found = [];
        foreach (long around in GetPosData().GetAroundList(distance))
        {
            if (scene.GetEntityData(around) is PlayerData player && IsSameTeam(player))
                found.Add(player);
        }
        return found;
    }

    /// <summary>Returns the positions of the players of the team within the default distance.</summary>
    public List<PosData> GetAroundTeam() => GetAroundTeam(0).ConvertAll(player => player.GetPosData());

    protected override bool IsEnemyCore(EntityData target)
    {
        if (camp == Camp.None || target == this || IsSameTeam(target))
            return false;
        int etype = target.coreData.etype;
        // Between two players in the special mode, the camps decide.
        if (etype != EntityType.Npc && GetPkMode(this) == PkMode.Special && GetPkMode(target) == PkMode.Special)
            return camp != target.camp && !target.IsInSafeArea();
        return etype switch
        {
            EntityType.Monster => camp != target.camp && !IsSameGang(target),
            EntityType.Player or EntityType.Hero => CanAttackPlayer(target),
            _ => false,
        };
    }

    /// <summary>
    /// Returns whether this player may attack another player. Beginners and players in safe areas can't be attacked. A
    /// player may strike back at an attacker from another gang. Otherwise the <see cref="PkMode"/> and the "evil"
    /// property decide.
    /// </summary>
    private bool CanAttackPlayer(EntityData target)
    {
        int peaceLevel = GetParameter("pkOpenLevel");
        if (target.IsInSafeArea() || GetLevel(this) <= peaceLevel || GetLevel(target) <= peaceLevel)
            return false;
        // This list has the attackers that this player may strike back at.
        if (mFightBackList.Contains(target.id))
            return !IsSameGang(target);
        // A player with too much "evil" may only strike back.
        bool isTooEvil = coreProp.GetIntProp(PropDefine.evil, withVariation: true) >= GetParameter("evilValueThreshold");
        if (isTooEvil)
            return false;
        PkMode mode = GetPkMode(this);
        switch (mode)
        {
            case PkMode.Peace:
                return false;
            case PkMode.Family:
                return !IsSameGang(target) && GetPkMode(target) != PkMode.Peace;
            case PkMode.Kill:
                return !IsSameGang(target);
            default:
                // Players in the mode Special can attack only each other, which IsEnemyCore has already handled. The mode Free
                // allows no attacks on players. The message calls these two modes unknown, too.
                LogHelper.Warning($"checkIsEnemy: unknow pkMode = {mode}");
                return false;
        }
    }

    private static PkMode GetPkMode(EntityData data) => (PkMode)data.coreProp.GetIntProp(PropDefine.pkMode, withVariation: true);
    private static int GetLevel(EntityData data) => data.coreProp.GetIntProp(PropDefine.level, withVariation: true);
    private int GetParameter(string key) => scene.parameters?.GetInt(key, -1) ?? -1;

    private static void AddIfMissing(List<long> ids, long id)
    {
        if (!ids.Contains(id))
            ids.Add(id);
    }
}

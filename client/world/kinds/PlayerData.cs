using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>A player. Other players may be his friends, his guild's, or fair game.</summary>
public class PlayerData(BaseCoreData coreData, PropNotifyType notifyType = PropNotifyType.PART)
    : FightData(coreData, Camp.Player, notifyType)
{
    /// <summary>On a mount.</summary>
    public bool isRide;

    private readonly List<long> mFightBackList = [];
    private readonly List<long> mBeFightBackList = [];

    /// <summary>The property "isPhase": the player is in a phase of the scene that others don't see.</summary>
    public PropBaseData phaseData { get; private set; } = null!;

    protected override bool hasEffectSwitch => true;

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

    /// <summary>This player may strike back at that one, whatever peace they keep.</summary>
    public void AddFightBack(long id) => AddOnce(mFightBackList, id);
    public void RemoveFightBack(long id) => mFightBackList.Remove(id);
    /// <summary>That player may strike back at this one.</summary>
    public void AddBeFightBack(long id) => AddOnce(mBeFightBackList, id);
    public void RemoveBeFightBack(long id) => mBeFightBackList.Remove(id);

    /// <summary>Himself, or somebody of the same team.</summary>
    public bool IsTeamMember(EntityData? other) => other is not null && (other == this || IsSameTeam(other));

    /// <summary>The players of the team who are near, this one among them; nobody without a team.</summary>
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

    public List<PosData> GetAroundTeam() => GetAroundTeam(0).ConvertAll(player => player.GetPosData());

    protected override bool IsFoe(EntityData target)
    {
        if (camp == Camp.None || target == this || IsSameTeam(target))
            return false;
        int etype = target.coreData.etype;
        if (etype != EntityType.Npc && GetPkMode(this) == PkMode.Special && GetPkMode(target) == PkMode.Special)
            return camp != target.camp && !target.IsInSafeArea();
        return etype switch
        {
            EntityType.Monster => camp != target.camp && !IsSameGang(target),
            EntityType.Player or EntityType.Hero => IsFairGame(target),
            _ => false,
        };
    }

    /// <summary>Beginners are left in peace, and so is who keeps peace, unless he began.</summary>
    private bool IsFairGame(EntityData target)
    {
        int peaceLevel = GetParameter("pkOpenLevel");
        if (target.IsInSafeArea() || GetLevel(this) <= peaceLevel || GetLevel(target) <= peaceLevel)
            return false;
        if (mFightBackList.Contains(target.id))
            return !IsSameGang(target);
        if (coreProp.GetIntProp(PropDefine.evil, true) >= GetParameter("evilValueThreshold"))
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
                LogHelper.Warning($"checkIsEnemy: unknow pkMode = {mode}");
                return false;
        }
    }

    private static PkMode GetPkMode(EntityData data) => (PkMode)data.coreProp.GetIntProp(PropDefine.pkMode, true);
    private static int GetLevel(EntityData data) => data.coreProp.GetIntProp(PropDefine.level, true);
    private int GetParameter(string key) => scene.parameters?.GetInt(key, -1) ?? -1;

    private static void AddOnce(List<long> ids, long id)
    {
        if (!ids.Contains(id))
            ids.Add(id);
    }
}

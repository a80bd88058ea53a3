using Kestrun.Config;

namespace Kestrun.Data;

public sealed class MonsterData(BaseCoreData coreData) : FightData(coreData, notifyType: PropNotifyType.PART)
{
    /// <summary>Whether death throws it into the air has been decided, and how.</summary>
    public bool isDeathFlyCheck;
    public bool isNeedDeathFly;

    public int initState => ((MonsterCoreData)coreData).initState;

    public override void OnCreate()
    {
        base.OnCreate();
        isInHide = false;
        coreProp.SetUseLocal(true);
    }

    public override void UpdatePropData()
    {
        ParseProp(((MonsterCoreData)coreData).propList);
        EntityUtil.ParseMonsterProp(config as MonsterConfig, this, false, false);
        base.UpdatePropData();
    }

    /// <summary>Most are of one camp.</summary>
    public void TakeCamp(MonsterConfig row) => camp = row.monsterCamp is -1 or 0 ? Camp.Monster : (Camp)row.monsterCamp;

    /// <summary>The monsters of the two war camps fight everybody else, and none of them fights the people.</summary>
    protected override bool IsFoe(EntityData target)
    {
        if (camp == Camp.None || target.coreData.etype == EntityType.Npc)
            return false;
        bool isStranger = camp != target.camp;
        return camp is Camp.Yan or Camp.Huang ? isStranger : isStranger && !IsSameGang(target) && !IsSameTeam(target);
    }
}

using Kestrun.Config;

namespace Kestrun.Data;

public sealed class MonsterData(BaseCoreData coreData) : FightData(coreData, notifyType: PropNotifyType.PART)
{
    /// <summary>True once it is decided whether the monster's death throws it into the air.</summary>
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
        EntityUtil.ParseMonsterProp(config as MonsterConfig, this, isForce: false, isBuffMonster: false);
        base.UpdatePropData();
    }

    /// <summary>
    /// Sets the camp from the monster's record. A monster without a camp in its record belongs to
    /// <see cref="Camp.Monster"/>.
    /// </summary>
    public void SetCampFrom(MonsterConfig row)
    {
        var recordCamp = (Camp)row.monsterCamp;
        camp = recordCamp is Camp.Unknown or Camp.None ? Camp.Monster : recordCamp;
    }

    /// <summary>
    /// Monsters of the two camps at war (Yan and Huang) attack all other camps. Other monsters don't attack members of
    /// their own gang or team. No monster attacks NPCs.
    /// </summary>
    protected override bool IsEnemyCore(EntityData target)
    {
        if (camp == Camp.None || camp == target.camp || target.coreData.etype == EntityType.Npc)
            return false;
        if (camp is Camp.Yan or Camp.Huang)
            return true;
        return !IsSameGang(target) && !IsSameTeam(target);
    }
}

using System.Numerics;
using System.Text;

namespace Kestrun.Data;

/// <content>
/// What each type of event does. A record is read whole before anything changes, so that a damaged one changes nothing.
/// </content>
public sealed partial class AoiMgr
{
    private const int ROLL = 1;
    /// <summary>Entities around the hero. A server that is in its senses tells of some hundreds.</summary>
    private const int MOST_ENTITIES = 2000;

    /// <summary>What the server tells of a fighter's life, each maximum before what it limits.</summary>
    private static readonly string[] mVitals =
        [PropDefine.hpMax, PropDefine.hp, PropDefine.shieldMax, PropDefine.shield];

    /// <summary>Properties on their way to an entity.</summary>
    private Dictionary<string, object?> mExtraAttr = [];

    /// <param name="data">That of the entity, which only an announcement can do without.</param>
    public void ParseMsg(int type, SpObject record, long id, EntityData? data)
    {
        try
        {
            if (type == (int)AOIType.EntityAdd)
                AddEntity(record, id);
            else if (data is not null && mHandlers.TryGetValue((AOIType)type, out var handle))
                handle(record, data);
        }
        catch (Exception e)
        {
            EventList.Report($"AoiMgr: parse type error {(AOIType)type}", e);
        }
    }

    private void AddEntity(SpObject record, long id)
    {
        if (mScene.GetEntityCount() + mScene.GetPendingCount() >= MOST_ENTITIES)
        {
            LogHelper.Warning($"There is no room for more than {MOST_ENTITIES} entities.");
            return;
        }
        int etype = record.Need("etype").AsInt();
        if (BaseCoreData.ForType(etype) is not { } core)
        {
            LogHelper.Warning("AOIMgr::AddEntity() can't find entityType =  " + etype);
            return;
        }
        core.scene = mScene;
        core.Parse(record, id);
        // The last announcement counts. The hero needs none.
        if (mScene.GetEntityData(id) is not (null or HeroData))
            mScene.RemoveEntity(id);
        mScene.CreateEntity(core);
    }

    private void RemoveEntity(SpObject record, EntityData data) => mScene.RemoveEntity(data.id);

    private void Roll(SpObject record, EntityData data)
    {
        Vector3 place = ToPosition(record);
        data.rollHandler.forward = ReadForward(record) ?? Vector3.Zero;
        data.rollHandler.pos = place;
        data.rollHandler.type = ROLL;
        data.rollHandler.DirtyData();
    }

    private void EntityFly(SpObject record, EntityData data)
    {
        data.flyHandler.duration = ProtoHelper.ToFloat(record.Need("duration"));
        data.flyHandler.pos = ToPosition(record);
        data.flyHandler.DirtyData();
    }

    private void DeadEntity(SpObject record, EntityData data)
    {
        if (data is not FightData)
            return;
        int isSoul = record.Need(PropDefine.isSoul).AsInt();
        data.SetVital(PropDefine.hp, 0);
        data.SetVital(PropDefine.isSoul, isSoul);
        data.isDead = true;
    }

    private void OnEntityRevive(SpObject record, EntityData data)
    {
        data.isDead = false;
        data.dieHandler.ClearKiller();
        long life = data.coreProp.GetLongTotal(PropDefine.hpMax);
        if (data.coreData.etype == EntityType.Hero)
        {
            mExtraAttr.Clear();
            mExtraAttr[PropDefine.hp] = life;
            mExtraAttr[PropDefine.fightState] = 0;
            mExtraAttr[PropDefine.isSoul] = 0;
            mScene.UpdateHeroExtraProp(mExtraAttr);
            return;
        }
        data.SetVital(PropDefine.hp, life);
        data.coreProp.SetProp(PropDefine.isSoul, 0);
        data.coreProp.SetProp(PropDefine.fightState, 0);
    }

    /// <summary>Where the server sends attributes only when asked, it tells that there are new ones.</summary>
    private void OnEntityAttrChanged(SpObject record, EntityData data)
    {
        if (mScene.oldAsynMode)
            data.coreProp.SetTimeOut(true);
    }

    private void OnEntityInterest(SpObject record, EntityData data)
    {
        if (mScene.oldAsynMode)
            return;
        StringBuilder? log = GlobalConstant.IS_DEBUG_FIGHT ? new($"{data.id} prop aysn ! ") : null;
        foreach (string name in mVitals)
        {
            if (record[name] is not { } value)
                continue;
            data.SetVital(name, value.AsLong());
            log?.Append($" {name} = {value.AsLong()}");
        }
        if (log is not null)
            LogHelper.Warning(log);
    }

    private void OnEntityHpChange(SpObject record, EntityData data)
    {
        long most = record.Need(PropDefine.hpMax).AsLong(), now = record.Need(PropDefine.hp).AsLong();
        data.SetVital(PropDefine.hpMax, most);
        data.SetVital(PropDefine.hp, now);
    }

    private void OnEntityInfoChanged(SpObject record, EntityData data)
    {
        if (record["extraAttr"]?.AsTable() is not { } attributes)
            return;
        ProtoHelper.Convert2PropDic(attributes, ref mExtraAttr);
        data.ParseProp(mExtraAttr);
        (data as HeroData)?.Remember(mExtraAttr);
    }

    private void OnEffectListChange(SpObject record, EntityData data) =>
        data.magicalList = ProtoHelper.ToIntArray(record["magicalList"]);

    /// <summary>The fighter uses a skill. The hero takes on the target of whom he follows.</summary>
    private void NewReleaseSkill(SpObject record, EntityData data)
    {
        if (mScene.oldAsynMode || data is not FightData fighter)
            return;
        int skillId = record.Need("exprId").AsInt();
        Vector3 place = ToPosition(record);
        Vector3 forward = ProtoHelper.ToVector3(record, "forwardx", "forwardy", "forwardz");
        long[] targets = ProtoHelper.ToLongArrays(record["tars"]) ?? [];

        AoiSkillData skill = fighter.skillHandler.skillData ??= new AoiSkillData();
        skill.skillID = skillId;
        skill.skillLvl = 1;
        skill.pos = place;
        skill.forward = forward;
        skill.step = 1;
        // A leading 0 says that he has chosen nobody.
        skill.targetList = [.. targets.Where(target => target > 0)];
        if (targets.Length > 0 && mScene.GetHeroData() is { } hero && hero.IsFollowAttack(data.id))
            hero.SetFightTarget(targets[0] <= 0 && targets.Length > 1 ? targets[1] : targets[0]);
        if (GlobalConstant.IS_DEBUG_FIGHT)
            EntityUtil.LogSkill($"{data.id} [ role ] new aoi skill start :: ", skill);
        fighter.skillHandler.UseSkill();
    }

    private void AddBuff(SpObject record, EntityData data)
    {
        if (data is not FightData fighter)
            return;
        Buff buff = Buff.Parse(record.Need("info"));
        LogBuff(data, "add", buff.buffId);
        fighter.buffData.AddBuff(buff);
    }

    private void RemoveBuff(SpObject record, EntityData data)
    {
        if (data is not FightData fighter)
            return;
        int buffId = record.Need("id").AsInt();
        LogBuff(data, "remove", buffId);
        if (FindBuff(data, buffId) is >= 0 and var place)
            data.coreData.buffList!.RemoveAt(place);
        fighter.buffData.RemoveBuff(buffId);
    }

    private void UpdateBuff(SpObject record, EntityData data)
    {
        if (data is not FightData fighter)
            return;
        Buff buff = Buff.Parse(record.Need("info"));
        LogBuff(data, "update", buff.buffId);
        if (FindBuff(data, buff.buffId) is >= 0 and var place)
            data.coreData.buffList![place] = buff;
        fighter.buffData.UpdateBuff(buff.buffId, buff.layer, buff.duration, buff.passTime, buff.creator);
    }

    private void OnTestAoiData(SpObject record, EntityData data) => mScene.SendEvent(MgrEvent.OnTestRecvAoi,
        [record.Need("index").AsInt(), record.Need("timestamp").AsLong(), record.Need("guid").AsString()]);

    /// <summary>Among those that the entity came with, and hasn't taken over yet.</summary>
    private static int FindBuff(EntityData data, int buffId) =>
        data.coreData.buffList?.FindIndex(buff => buff.buffId == buffId) ?? -1;

    private static void LogBuff(EntityData data, string what, int buffId)
    {
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Info($"{data.id} aoi {what} {buffId}");
    }

    /// <summary>Not every server tells it.</summary>
    private static Vector3? ReadForward(SpObject record) =>
        record["forwardx"] is null ? null : ProtoHelper.ToVector3(record, "forwardx", "forwardy", "forwardz");

    private static Vector3 ToPosition(SpObject record) => ProtoHelper.ToVector3(record, "posx", "posy", "posz");
}

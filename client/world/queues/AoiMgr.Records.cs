using System.Numerics;
using System.Text;

namespace Kestrun.Data;

/// <content>
/// Handles each type of event. Each handler reads the whole record before it changes anything, so that a damaged record
/// changes nothing.
/// </content>
public sealed partial class AoiMgr
{
    /// <summary>The type of all rolls that the server sends.</summary>
    private const int ROLL = 1;
    /// <summary>The maximum number of entities around the hero. A correct server sends some hundreds.</summary>
    private const int MAX_ENTITIES = 2000;

    /// <summary>
    /// The properties for health and shield that the server sends. Each maximum comes before the value that it limits.
    /// </summary>
    private static readonly string[] mHealthProps =
        [PropDefine.hpMax, PropDefine.hp, PropDefine.shieldMax, PropDefine.shield];

    /// <summary>The properties of the event that is being handled. All events use the same dictionary.</summary>
    private Dictionary<string, object?> mExtraAttr = [];

    /// <summary>Handles a decoded event. Logs errors instead of throwing them.</summary>
    /// <param name="data">The data of the entity. It may be null only for <see cref="AOIType.EntityAdd"/>.</param>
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
            EventReader.LogError($"AoiMgr: parse type error {(AOIType)type}", e);
        }
    }

    private void AddEntity(SpObject record, long id)
    {
        if (mScene.GetEntityCount() + mScene.GetPendingEntityCount() >= MAX_ENTITIES)
        {
            LogHelper.Warning($"There is no room for more than {MAX_ENTITIES} entities.");
            return;
        }
        int etype = record.GetRequired("etype").AsInt();
        if (BaseCoreData.CreateForType(etype) is not { } core)
        {
            LogHelper.Warning("AOIMgr::AddEntity() can't find entityType =  " + etype);
            return;
        }
        core.scene = mScene;
        core.Parse(record, id);
        // A new record replaces an entity with the same ID, unless that is the hero.
        if (mScene.GetEntityData(id) is not (null or HeroData))
            mScene.RemoveEntity(id);
        mScene.CreateEntity(core);
    }

    private void RemoveEntity(SpObject record, EntityData data) => mScene.RemoveEntity(data.id);

    private void Roll(SpObject record, EntityData data)
    {
        Vector3 position = ReadPosition(record);
        data.rollHandler.forward = ReadForward(record) ?? Vector3.Zero;
        data.rollHandler.pos = position;
        data.rollHandler.type = ROLL;
        data.rollHandler.DirtyData();
    }

    private void EntityFly(SpObject record, EntityData data)
    {
        data.flyHandler.duration = ProtoHelper.ToFloat(record.GetRequired("duration"));
        data.flyHandler.pos = ReadPosition(record);
        data.flyHandler.DirtyData();
    }

    private void DeadEntity(SpObject record, EntityData data)
    {
        if (data is not FightData)
            return;
        int isSoul = record.GetRequired(PropDefine.isSoul).AsInt();
        data.SetServerProp(PropDefine.hp, 0);
        data.SetServerProp(PropDefine.isSoul, isSoul);
        data.isDead = true;
    }

    private void OnEntityRevive(SpObject record, EntityData data)
    {
        data.isDead = false;
        data.dieHandler.ClearKiller();
        long health = data.coreProp.GetLongWithVariation(PropDefine.hpMax);
        if (data.coreData.etype == EntityType.Hero)
        {
            // This way, the properties are also saved in the player's record.
            mExtraAttr.Clear();
            mExtraAttr[PropDefine.hp] = health;
            mExtraAttr[PropDefine.fightState] = 0;
            mExtraAttr[PropDefine.isSoul] = 0;
            mScene.UpdateHeroExtraProp(mExtraAttr);
            return;
        }
        data.SetServerProp(PropDefine.hp, health);
        data.coreProp.SetProp(PropDefine.isSoul, 0);
        data.coreProp.SetProp(PropDefine.fightState, 0);
    }

    /// <summary>Marks the properties as outdated. Servers that send them only on request report changes in this way.</summary>
    private void OnEntityAttrChanged(SpObject record, EntityData data)
    {
        if (mScene.oldAsynMode)
            data.coreProp.SetTimeOut(true);
    }

    /// <summary>Sets those of the properties for health and shield that the event has.</summary>
    private void OnEntityInterest(SpObject record, EntityData data)
    {
        // The event has the current health and shield of an entity. In this mode, the client calculates them itself.
        if (mScene.oldAsynMode)
            return;
        StringBuilder? log = GlobalConstant.IS_DEBUG_FIGHT ? new($"{data.id} prop aysn ! ") : null;
        foreach (string name in mHealthProps)
        {
            if (record[name] is not { } value)
                continue;
            data.SetServerProp(name, value.AsLong());
            log?.Append($" {name} = {value.AsLong()}");
        }
        if (log is not null)
            LogHelper.Warning(log);
    }

    private void OnEntityHpChange(SpObject record, EntityData data)
    {
        long max = record.GetRequired(PropDefine.hpMax).AsLong();
        long current = record.GetRequired(PropDefine.hp).AsLong();
        data.SetServerProp(PropDefine.hpMax, max);
        data.SetServerProp(PropDefine.hp, current);
    }

    private void OnEntityInfoChanged(SpObject record, EntityData data)
    {
        if (record["extraAttr"]?.AsTable() is not { } attributes)
            return;
        ProtoHelper.Convert2PropDic(attributes, ref mExtraAttr);
        data.ParseProp(mExtraAttr);
        (data as HeroData)?.SaveToPlayerRecord(mExtraAttr);
    }

    private void OnEffectListChange(SpObject record, EntityData data) =>
        data.magicalList = ProtoHelper.ToIntArray(record["magicalList"]);

    /// <summary>
    /// Makes a fighter use a skill. If the hero attacks the same targets as this fighter, the hero's target changes,
    /// too.
    /// </summary>
    private void NewReleaseSkill(SpObject record, EntityData data)
    {
        // In the mode oldAsynMode, the client calculates fights itself.
        if (mScene.oldAsynMode || data is not FightData fighter)
            return;
        int skillId = record.GetRequired("exprId").AsInt();
        Vector3 position = ReadPosition(record);
        Vector3 forward = ProtoHelper.ToVector3(record, "forwardx", "forwardy", "forwardz");
        long[] targets = ProtoHelper.ToLongArrays(record["tars"]) ?? [];

        fighter.skillHandler.skillData ??= new AoiSkillData();
        AoiSkillData skill = fighter.skillHandler.skillData;
        skill.skillID = skillId;
        skill.skillLvl = 1;
        skill.pos = position;
        skill.forward = forward;
        skill.step = 1;
        // The list starts with the target that the fighter has selected, or with 0 if there is none.
        skill.targetList = [.. targets.Where(target => target > 0)];
        // If the hero attacks the same targets as this fighter, it takes over the first one.
        if (targets.Length > 0 && mScene.GetHeroData() is { } hero && hero.IsFollowAttack(data.id))
        {
            bool mustSkipFirst = targets[0] <= 0 && targets.Length > 1;
            hero.SetFightTarget(mustSkipFirst ? targets[1] : targets[0]);
        }

        if (GlobalConstant.IS_DEBUG_FIGHT)
            EntityUtil.LogSkill($"{data.id} [ role ] new aoi skill start :: ", skill);
        fighter.skillHandler.UseSkill();
    }

    private void AddBuff(SpObject record, EntityData data)
    {
        if (data is not FightData fighter)
            return;
        Buff buff = Buff.Parse(record.GetRequired("info"));
        LogBuff(data, "add", buff.buffId);
        fighter.buffData.AddBuff(buff);
    }

    private void RemoveBuff(SpObject record, EntityData data)
    {
        if (data is not FightData fighter)
            return;
        int buffId = record.GetRequired("id").AsInt();
        LogBuff(data, "remove", buffId);
        // If the entity has had the buff from the beginning, the buff may not have started yet.
        int initialIndex = FindInitialBuffIndex(data, buffId);
        if (initialIndex >= 0)
            data.coreData.buffList!.RemoveAt(initialIndex);
        fighter.buffData.RemoveBuff(buffId);
    }

    private void UpdateBuff(SpObject record, EntityData data)
    {
        if (data is not FightData fighter)
            return;
        Buff buff = Buff.Parse(record.GetRequired("info"));
        LogBuff(data, "update", buff.buffId);
        // If the entity has had the buff from the beginning, the buff may not have started yet.
        int initialIndex = FindInitialBuffIndex(data, buff.buffId);
        if (initialIndex >= 0)
            data.coreData.buffList![initialIndex] = buff;
        fighter.buffData.UpdateBuff(buff.buffId, buff.layer, buff.duration, buff.passTime, buff.creator);
    }

    private void OnTestAoiData(SpObject record, EntityData data) => mScene.SendEvent(MgrEvent.OnTestRecvAoi,
        [record.GetRequired("index").AsInt(), record.GetRequired("timestamp").AsLong(), record.GetRequired("guid").AsString()]);

    /// <summary>
    /// Returns the index of a buff that the entity had when it was created and that hasn't started yet, or -1.
    /// </summary>
    private static int FindInitialBuffIndex(EntityData data, int buffId) =>
        data.coreData.buffList?.FindIndex(buff => buff.buffId == buffId) ?? -1;

    private static void LogBuff(EntityData data, string action, int buffId)
    {
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Info($"{data.id} aoi {action} {buffId}");
    }

    /// <summary>Returns the direction that the entity faces, or null if the server doesn't send it.</summary>
    private static Vector3? ReadForward(SpObject record) =>
        record["forwardx"] is null ? null : ProtoHelper.ToVector3(record, "forwardx", "forwardy", "forwardz");

    private static Vector3 ReadPosition(SpObject record) => ProtoHelper.ToVector3(record, "posx", "posy", "posz");
}

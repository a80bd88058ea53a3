namespace Kestrun.Data;

/// <content>What each type of event does, but for the damage.</content>
public sealed partial class PushMgr
{
    /// <summary>Properties on their way to an entity.</summary>
    private Dictionary<string, object?> mExtraAttr = [];

    private void OnHeroExtraProp(SpObject record)
    {
        if (record["extraAttr"]?.AsTable() is not { } attributes)
            return;
        ProtoHelper.Convert2PropDic(attributes, ref mExtraAttr);
        mScene.UpdateHeroExtraProp(mExtraAttr);
    }

    private void OnFightProp(SpObject record)
    {
        if (record["attr"]?.AsTable() is not { } attributes)
            return;
        long id = record.Need("eid").AsLong();
        ProtoHelper.Convert2PropDic(attributes, ref mExtraAttr);
        mScene.UpdateFightProps(mExtraAttr, id);
    }

    private void OnChangeScene(SpObject record) => mScene.ChangeScene(record.Need("sceneId").AsInt(),
        ProtoHelper.ToVector3(record.Need("pos")), record.Need("type").AsInt(), record.Need("dungeonId").AsLong());

    private void OnKickOut(SpObject record) => GlobalContext.appMgr.OnKickOut(record.Need("type").AsInt());

    /// <summary>In a jump the hero's way is known beforehand.</summary>
    private void OnHeroPositionRevise(SpObject record)
    {
        var place = ProtoHelper.ToVector3(record.Need("pos"));
        if (mScene.GetHeroData() is not { } hero || mScene.GetObjectById<ISceneEntity>(hero.id) is not { } entity)
            return;
        if (hero.stateData.state == State.JUMP)
        {
            LogHelper.Warning("Push.OnHeroPositionRevise() ! jump return");
            return;
        }
        entity.position = place;
        LogHelper.Warning($"Push.OnHeroPositionRevise() ! pos = {EntityUtil.ToText(place)}");
    }

    private void OnPushDeputyEntity(SpObject record)
    {
        if (record["deputyInfo"]?.AsTable() is not { } deputies)
            return;
        LogHelper.Info($"create deputys : {deputies.Count}");
        foreach (SpObject deputy in ProtoHelper.ToRecords(record["deputyInfo"]))
        {
            var core = new DeputyCoreData { scene = mScene };
            core.ParsePush(deputy, 0);
            KxListValue skills = KxKeyValuePool.GetListValue();
            foreach (SpObject skill in ProtoHelper.ToRecords(deputy["skills"]))
                skills.AddValue("skill", $"{skill.Need("exprId").AsInt()}-{skill.Need("level").AsInt()}");
            long id = mScene.CreateEntity(core);
            mScene.SendEvent(MgrEvent.OnDeputyCreate, [id, skills.GetList()]);
            skills.Destory();
        }
    }

    private void OnHeroAddFightBack(SpObject record)
    {
        long id = record.Need("eid").AsLong();
        if (mScene.GetHeroData() is not { } hero)
            return;
        hero.AddFightBack(id);
        if (mScene.GetEntityData(id) is not PlayerData player)
            return;
        player.AddBeFightBack(hero.id);
        mScene.SendEvent(MgrEvent.OnFightBackUpdate, id, true);
    }

    private void OnHeroRemoveFightBack(SpObject record)
    {
        long id = record.Need("eid").AsLong();
        if (mScene.GetHeroData() is not { } hero)
            return;
        hero.RemoveFightBack(id);
        if (mScene.GetEntityData(id) is not PlayerData player)
            return;
        player.RemoveBeFightBack(hero.id);
        mScene.SendEvent(MgrEvent.OnFightBackUpdate, id, false);
    }

    private void OnHeroAddBeFightBack(SpObject record)
    {
        long id = record.Need("eid").AsLong();
        if (mScene.GetHeroData() is not { } hero)
            return;
        hero.AddBeFightBack(id);
        (mScene.GetEntityData(id) as PlayerData)?.AddFightBack(hero.id);
    }

    private void OnHeroRemoveBeFightBack(SpObject record)
    {
        if (mScene.GetHeroData() is not { } hero)
            return;
        foreach (long id in ProtoHelper.ToLongArrays(record["eids"]) ?? [])
        {
            hero.RemoveBeFightBack(id);
            (mScene.GetEntityData(id) as PlayerData)?.RemoveFightBack(hero.id);
        }
    }

    private void OnFeatureUpdate(SpObject record)
    {
        int[] gone = ProtoHelper.ToIntArray(record["dels"]) ?? [], added = ProtoHelper.ToIntArray(record["adds"]) ?? [];
        if (mScene.GetHeroData() is not { } hero)
            return;
        foreach (int feature in gone)
            hero.featureData.RemoveFeature(feature);
        foreach (int feature in added)
            hero.featureData.AddFeature(feature, false);
    }

    private void OnTestPushData(SpObject record) => mScene.SendEvent(MgrEvent.OnTestRecvPush,
        [record.Need("index").AsInt(), record.Need("timestamp").AsLong(), record.Need("guid").AsString()]);

    /// <summary>For comparing the server's fights with the client's. The first one only switches that on.</summary>
    private void OnTestLogAttackInfo(SpObject record)
    {
        if (!mScene.oldAsynMode || !GlobalConstant.IS_DEBUG_FIGHT)
            return;
        if (!GlobalConstant.IS_CHECK_FIGHT)
        {
            GlobalConstant.IS_CHECK_FIGHT = true;
            return;
        }
        int id = record.Need("eid").AsInt(), damage = record.Need("damage").AsInt();
        if (mScene.GetEntityData(id) is not { } target || target.propertyData.GetLongProp(PropDefine.hp) - damage <= 0)
            return;
        EntityUtil.LogDamage(new TestDamageInfo
        {
            eid = id,
            damage = damage,
            skillId = record.Need("skillId").AsInt(),
            timeSeed = record.Need("timeSeed").AsInt() + record.Need("index").AsInt() - 1,
            revenge = record.Need("revenge").AsInt(),
            shield = record.Need("shield").AsInt(),
            isCrit = record.Need("isCrit").AsBoolean(),
            isRout = record.Need("isRout").AsBoolean(),
            isBlock = record.Need("isBlock").AsBoolean(),
            isDodge = record.Need("isDodge").AsBoolean(),
            hurtRate = ProtoHelper.ToFloat(record.Need("hurtRate")),
            skillMultiple = ProtoHelper.ToFloat(record.Need("skillMultiple")),
        });
    }
}

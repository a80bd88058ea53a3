namespace Kestrun.Data;

/// <content>Handles each type of event, except damage.</content>
public sealed partial class PushMgr
{
    /// <summary>The properties of the event that is being handled. All events use the same dictionary.</summary>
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
        long id = record.GetRequired("eid").AsLong();
        ProtoHelper.Convert2PropDic(attributes, ref mExtraAttr);
        mScene.UpdateFightProps(mExtraAttr, id);
    }

    private void OnChangeScene(SpObject record) => mScene.ChangeScene(record.GetRequired("sceneId").AsInt(),
        ProtoHelper.ToVector3(record.GetRequired("pos")), record.GetRequired("type").AsInt(), record.GetRequired("dungeonId").AsLong());

    private void OnKickOut(SpObject record) => GlobalContext.appMgr.OnKickOut(record.GetRequired("type").AsInt());

    /// <summary>Corrects the hero's position, except during a jump.</summary>
    private void OnHeroPositionRevise(SpObject record)
    {
        var position = ProtoHelper.ToVector3(record.GetRequired("pos"));
        if (mScene.GetHeroData() is not { } hero || mScene.GetObjectById<ISceneEntity>(hero.id) is not { } entity)
            return;
        // A jump has a fixed path, so its position isn't corrected.
        if (hero.stateData.state == State.JUMP)
        {
            LogHelper.Warning("Push.OnHeroPositionRevise() ! jump return");
            return;
        }
        entity.position = position;
        LogHelper.Warning($"Push.OnHeroPositionRevise() ! pos = {EntityUtil.ToText(position)}");
    }

    private void OnPushDeputyEntity(SpObject record)
    {
        if (record["deputyInfo"]?.AsTable() is not { } deputies)
            return;
        LogHelper.Info($"create deputys : {deputies.Count}");
        foreach (SpObject deputy in ProtoHelper.ToRecords(record["deputyInfo"]))
        {
            var core = new DeputyCoreData { scene = mScene };
            core.ParsePush(deputy, entityId: 0);
            KxListValue skills = KxKeyValuePool.GetListValue();
            foreach (SpObject skill in ProtoHelper.ToRecords(deputy["skills"]))
                skills.AddValue("skill", $"{skill.GetRequired("exprId").AsInt()}-{skill.GetRequired("level").AsInt()}");
            long id = mScene.CreateEntity(core);
            mScene.SendEvent(MgrEvent.OnDeputyCreate, [id, skills.GetList()]);
            skills.Destory();
        }
    }

    /// <summary>
    /// Called when the hero may strike back at another player. The last argument of the event is true for this, and false
    /// when the permission ends.
    /// </summary>
    private void OnHeroAddFightBack(SpObject record)
    {
        long id = record.GetRequired("eid").AsLong();
        if (mScene.GetHeroData() is not { } hero)
            return;
        // Both players store the permission: the hero may strike back at this player, even in a peaceful mode.
        hero.AddFightBack(id);
        if (mScene.GetEntityData(id) is not PlayerData player)
            return;
        player.AddBeFightBack(hero.id);
        mScene.SendEvent(MgrEvent.OnFightBackUpdate, id, true);
    }

    private void OnHeroRemoveFightBack(SpObject record)
    {
        long id = record.GetRequired("eid").AsLong();
        if (mScene.GetHeroData() is not { } hero)
            return;
        // The hero may no longer strike back at this player. Both players have stored the permission.
        hero.RemoveFightBack(id);
        if (mScene.GetEntityData(id) is not PlayerData player)
            return;
        player.RemoveBeFightBack(hero.id);
        mScene.SendEvent(MgrEvent.OnFightBackUpdate, id, false);
    }

    /// <summary>Called when another player may strike back at the hero.</summary>
    private void OnHeroAddBeFightBack(SpObject record)
    {
        long id = record.GetRequired("eid").AsLong();
        if (mScene.GetHeroData() is not { } hero)
            return;
        // Both players store the permission: this player may strike back at the hero.
        hero.AddBeFightBack(id);
        (mScene.GetEntityData(id) as PlayerData)?.AddFightBack(hero.id);
    }

    private void OnHeroRemoveBeFightBack(SpObject record)
    {
        if (mScene.GetHeroData() is not { } hero)
            return;
        // These players may no longer strike back at the hero. The hero has stored that as "BeFightBack", and each of them as
        // "FightBack".
        foreach (long id in ProtoHelper.ToLongArrays(record["eids"]) ?? [])
        {
            hero.RemoveBeFightBack(id);
            (mScene.GetEntityData(id) as PlayerData)?.RemoveFightBack(hero.id);
        }
    }

    private void OnFeatureUpdate(SpObject record)
    {
        int[] removed = ProtoHelper.ToIntArray(record["dels"]) ?? [];
        int[] added = ProtoHelper.ToIntArray(record["adds"]) ?? [];
        if (mScene.GetHeroData() is not { } hero)
            return;
        foreach (int feature in removed)
            hero.featureData.RemoveFeature(feature);
        foreach (int feature in added)
            hero.featureData.AddFeature(feature, isCosPlay: false);
    }

    private void OnTestPushData(SpObject record) => mScene.SendEvent(MgrEvent.OnTestRecvPush,
        [record.GetRequired("index").AsInt(), record.GetRequired("timestamp").AsLong(), record.GetRequired("guid").AsString()]);

    /// <summary>Compares the server's damage with the client's.</summary>
    private void OnTestLogAttackInfo(SpObject record)
    {
        // The client calculates damage itself only in this mode.
        if (!mScene.oldAsynMode || !GlobalConstant.IS_DEBUG_FIGHT)
            return;
        if (!GlobalConstant.IS_CHECK_FIGHT)
        {
            // The first event only turns the comparison on.
            GlobalConstant.IS_CHECK_FIGHT = true;
            return;
        }
        int id = record.GetRequired("eid").AsInt();
        int damage = record.GetRequired("damage").AsInt();
        if (mScene.GetEntityData(id) is not { } target)
            return;
        // Hits that kill their target aren't compared.
        if (target.propertyData.GetLongProp(PropDefine.hp) - damage <= 0)
            return;
        EntityUtil.LogDamage(new TestDamageInfo
        {
            eid = id,
            damage = damage,
            skillId = record.GetRequired("skillId").AsInt(),
            // Each hit of an attack has its own seed. The first one, with the index 1, has the seed of the attack.
            timeSeed = record.GetRequired("timeSeed").AsInt() + record.GetRequired("index").AsInt() - 1,
            revenge = record.GetRequired("revenge").AsInt(),
            shield = record.GetRequired("shield").AsInt(),
            isCrit = record.GetRequired("isCrit").AsBoolean(),
            isRout = record.GetRequired("isRout").AsBoolean(),
            isBlock = record.GetRequired("isBlock").AsBoolean(),
            isDodge = record.GetRequired("isDodge").AsBoolean(),
            hurtRate = ProtoHelper.ToFloat(record.GetRequired("hurtRate")),
            skillMultiple = ProtoHelper.ToFloat(record.GetRequired("skillMultiple")),
        });
    }
}

using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Transforms the fighter into a monster, with or without the monster's properties. If there are several such effects,
/// only the newest one applies. After the last one ends, the fighter has its own form again.
/// </summary>
public sealed class CosplayBuffEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
    /// <summary>The monster that the fighter turns into, or null if the tables don't contain it.</summary>
    private MonsterConfig? mMonsterConfig;

    public override void Excute()
    {
        base.Excute();
        mSelfData.buffData.AddState(effectType);
        // An unknown monster doesn't change the model, but the fighter still counts as transformed.
        mSelfData.buffData.SetCosPlay(true, buffId);
        int monsterId = ToInt(effectValue);
        mMonsterConfig = mSelfData.scene.GetRow<MonsterConfig>(ResourceDefine.MonsterCfg, monsterId);
        if (mMonsterConfig is null)
        {
            LogHelper.Error($"BuffData:Cosplay() can't find monsterID = {monsterId} !!");
            return;
        }
        UpdateModel();
        UpdateProps();
    }

    public override void Destroy()
    {
        mSelfData.buffData.RemoveState(effectType);
        // If no known monster has changed the model, there is nothing to undo.
        if (mSelfData.cosPlayData.beforeID <= 0)
            return;
        UpdateProps();
        UpdateModel();
    }

    /// <summary>Shows the model of the newest transformation, or the fighter's own model if there is none.</summary>
    private void UpdateModel()
    {
        var newest = (CosplayBuffEffect?)mSelfData.buffData.FindNewestEffect(static effect => IsTransformation(effect));
        if (newest == mSelfData.cosPlayData.modelEffect)
            return;
        mSelfData.cosPlayData.modelEffect = newest;
        if (newest is null)
            RevertModel();
        else
            ChangeModel(newest.mMonsterConfig!);
    }

    /// <summary>
    /// Uses the properties of the newest transformation that has its own, or the fighter's own properties if there is none.
    /// </summary>
    private void UpdateProps()
    {
        var newest = (CosplayBuffEffect?)mSelfData.buffData.FindNewestEffect(
            static effect => effect.effectType == BuffEffectType.CosPlayProp && IsTransformation(effect));
        if (newest == mSelfData.cosPlayData.propsEffect)
            return;
        // A fighter that was killed by a hit stays dead when a transformation starts or ends.
        bool isDead = mSelfData.isDead || mSelfData.cosPlayData.isChangeProp && mSelfData.IsOutOfHealth();
        mSelfData.cosPlayData.propsEffect = newest;
        if (newest is null)
            RevertProps(isDead);
        else
            ChangeProps(newest.mMonsterConfig!, isDead);
    }

    private static bool IsTransformation(BuffEffect effect) => effect is CosplayBuffEffect { mMonsterConfig: not null };

    private void ChangeModel(MonsterConfig monster)
    {
        CosPlayData cosPlay = mSelfData.cosPlayData;
        mSelfData.coreProp.SetProp(PropDefine.rideId, 0);
        cosPlay.monsterID = monster.configId;
        // The first transformation stores the fighter's own model, which also calls the handlers. Further transformations
        // keep that model, so the handlers must be called here.
        if (cosPlay.beforeID > 0)
            cosPlay.DirtyData();
        else
            cosPlay.beforeID = mSelfData.outlook.curModel;
        cosPlay.afterID = monster.modelId;
        SetModel(monster.modelId);
        mSelfData.featureData.SetCosPlay(true);
        StopActions();
    }

    private void RevertModel()
    {
        CosPlayData cosPlay = mSelfData.cosPlayData;
        // If aysnHp is true, the client doesn't subtract the next hit from the fighter's health. If the server controls the
        // fighter, the health that it sends after the transformation already includes that hit.
        cosPlay.aysnHp = !mSelfData.IsSingleMode();
        cosPlay.monsterID = 0;
        cosPlay.afterID = 0;
        SetModel(cosPlay.beforeID);
        cosPlay.beforeID = 0;
        mSelfData.featureData.SetCosPlay(false);
        mSelfData.buffData.SetCosPlay(false, buffId);
        StopActions();
    }

    /// <summary>
    /// Sets the fighter's model. Notifies the entity even if the value is the same, because the value may have been set
    /// during another transformation, when the entity showed a different model.
    /// </summary>
    private void SetModel(int model)
    {
        if (mSelfData.outlook.curModel == model)
            mSelfData.outlook.DirtyData();
        else
            mSelfData.outlook.curModel = model;
    }

    /// <summary>
    /// Switches to the monster's properties. If the server controls the fighter, only the server knows their values, so
    /// the health stays the same until the server sends it.
    /// </summary>
    private void ChangeProps(MonsterConfig monster, bool isDead)
    {
        // From now on, the fighter uses the changed properties. The monster's values are stored there.
        PropData own = mSelfData.coreProp, changed = mSelfData.changeProp;
        CosPlayData cosPlay = mSelfData.cosPlayData;
        mSelfData.mCurProp = changed;
        EntityUtil.ParseMonsterProp(monster, mSelfData, isForce: true, isBuffMonster: true);

        // Only the server knows the monster's health if it controls the fighter. Until it sends that, nothing changes.
        long ownMax = own.GetLongProp(PropDefine.hpMax);
        if (!mSelfData.IsSingleMode())
            changed.SetProp(PropDefine.hpMax, ownMax);

        // If the monster has another maximum, the fighter starts with the monster's full health.
        long max = changed.GetLongProp(PropDefine.hpMax);
        bool hasOtherMax = max != ownMax;
        long health = hasOtherMax ? max : own.GetLongProp(PropDefine.hp);
        changed.SetProp(PropDefine.hp, isDead ? 0L : health);

        // The fighter's own properties get the monster's maximum, too. Code that revives the fighter reads it there. RevertProps
        // restores the original one.
        if (hasOtherMax)
        {
            // If this is 0, no earlier transformation has replaced the maximum.
            if (cosPlay.beforeHpMax == 0)
                cosPlay.beforeHpMax = ownMax;
            own.SetProp(PropDefine.hpMax, max);
        }
        changed.SetProp(PropDefine.fightState, 1);
        SendHealthToScripts(changed);
    }

    private void RevertProps(bool isDead)
    {
        PropData own = mSelfData.coreProp;
        CosPlayData cosPlay = mSelfData.cosPlayData;
        mSelfData.mCurProp = own;
        if (cosPlay.beforeHpMax > 0)
            own.SetProp(PropDefine.hpMax, cosPlay.beforeHpMax);
        cosPlay.beforeHpMax = 0;
        // The end of a transformation restores the full health, unless the server decides about the health.
        if (!own.IsSetByServer(PropDefine.hp))
            own.SetProp(PropDefine.hp, isDead ? 0L : own.GetLongWithVariation(PropDefine.hpMax));
        SendHealthToScripts(own);
        // In this mode, the server sends properties only on request.
        if (mSelfData.IsServerObj() && mSelfData.scene.oldAsynMode)
            ProtoHelper.QueryPlayerData(mSelfData.id);
    }

    /// <summary>
    /// Sends the health to the scripts, even if the numbers haven't changed, because they now come from another set of
    /// properties.
    /// </summary>
    private static void SendHealthToScripts(PropData props)
    {
        props.GetProp(PropDefine.hp)!.isNeedAysn = true;
        props.GetProp(PropDefine.hpMax)!.isNeedAysn = true;
        props.DirtyData();
    }

    /// <summary>
    /// Stops the fighter, because the new model starts without an action. The hero walks on if the player still holds
    /// the joystick.
    /// </summary>
    private void StopActions()
    {
        mSelfData.skillHandler.StopAttack();
        mSelfData.moveHandler.StopMove();
        (mSelfData as HeroData)?.ResumeWalk();
    }
}

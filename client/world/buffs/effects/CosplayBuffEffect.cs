using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Turns its fighter into a monster, perhaps with the monster's properties. When several do, the newest one shows, and
/// the fighter is himself again after the last.
/// </summary>
public sealed class CosplayBuffEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
    /// <summary>None for one that there isn't.</summary>
    private MonsterConfig? mMonsterConfig;

    public override void Excute()
    {
        base.Excute();
        mSelfData.buffData.AddState(effectType);
        // Also for a monster that there isn't, which leaves the fighter in the transformed state.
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
        if (mSelfData.cosPlayData.beforeID <= 0)
            return;
        UpdateProps();
        UpdateModel();
    }

    private void UpdateModel()
    {
        var newest = (CosplayBuffEffect?)mSelfData.buffData.FindNewest(static effect => IsShape(effect));
        if (newest == mSelfData.cosPlayData.shape)
            return;
        mSelfData.cosPlayData.shape = newest;
        if (newest is null)
            RevertModel();
        else
            ChangeModel(newest.mMonsterConfig!);
    }

    private void UpdateProps()
    {
        var newest = (CosplayBuffEffect?)mSelfData.buffData.FindNewest(
            static effect => effect.effectType == BuffEffectType.CosPlayProp && IsShape(effect));
        if (newest == mSelfData.cosPlayData.life)
            return;
        // Neither the end of a shape nor another one revives whom a blow has killed.
        bool isDead = mSelfData.isDead || mSelfData.cosPlayData.isChangeProp && mSelfData.IsDying();
        mSelfData.cosPlayData.life = newest;
        if (newest is null)
            RevertProps(isDead);
        else
            ChangeProps(newest.mMonsterConfig!, isDead);
    }

    private static bool IsShape(BuffEffect effect) => effect is CosplayBuffEffect { mMonsterConfig: not null };

    private void ChangeModel(MonsterConfig monster)
    {
        CosPlayData cosPlay = mSelfData.cosPlayData;
        mSelfData.coreProp.SetProp(PropDefine.rideId, 0);
        cosPlay.monsterID = monster.configId;
        if (cosPlay.beforeID > 0)
            cosPlay.DirtyData();
        else
            cosPlay.beforeID = mSelfData.outlook.curModel;
        cosPlay.afterID = monster.modelId;
        LookLike(monster.modelId);
        mSelfData.featureData.SetCosPlay(true);
        Halt();
    }

    private void RevertModel()
    {
        CosPlayData cosPlay = mSelfData.cosPlayData;
        // Where the client decides, he has lost nothing yet that the next blow would count once more.
        cosPlay.aysnHp = !mSelfData.IsSingleMode();
        cosPlay.monsterID = 0;
        cosPlay.afterID = 0;
        LookLike(cosPlay.beforeID);
        cosPlay.beforeID = 0;
        mSelfData.featureData.SetCosPlay(false);
        mSelfData.buffData.SetCosPlay(false, buffId);
        Halt();
    }

    /// <summary>Somebody may have told him of that model before, when another shape counted.</summary>
    private void LookLike(int model)
    {
        if (mSelfData.outlook.curModel == model)
            mSelfData.outlook.DirtyData();
        else
            mSelfData.outlook.curModel = model;
    }

    /// <summary>
    /// The monster's properties count from now on. Those of a fighter whom the server drives only the server knows, so
    /// he keeps his life until it tells.
    /// </summary>
    private void ChangeProps(MonsterConfig monster, bool isDead)
    {
        PropData own = mSelfData.coreProp, changed = mSelfData.changeProp;
        CosPlayData cosPlay = mSelfData.cosPlayData;
        mSelfData.mCurProp = changed;
        EntityUtil.ParseMonsterProp(monster, mSelfData, isForce: true, isBuffMonster: true);
        long ownMax = own.GetLongProp(PropDefine.hpMax);
        if (!mSelfData.IsSingleMode())
            changed.SetProp(PropDefine.hpMax, ownMax);

        long max = changed.GetLongProp(PropDefine.hpMax);
        changed.SetProp(PropDefine.hp, isDead ? 0L : max == ownMax ? own.GetLongProp(PropDefine.hp) : max);
        if (max != ownMax)
        {
            if (cosPlay.beforeHpMax == 0)
                cosPlay.beforeHpMax = ownMax;
            own.SetProp(PropDefine.hpMax, max);
        }
        changed.SetProp(PropDefine.fightState, 1);
        TellLife(changed);
    }

    private void RevertProps(bool isDead)
    {
        PropData own = mSelfData.coreProp;
        CosPlayData cosPlay = mSelfData.cosPlayData;
        mSelfData.mCurProp = own;
        if (cosPlay.beforeHpMax > 0)
            own.SetProp(PropDefine.hpMax, cosPlay.beforeHpMax);
        cosPlay.beforeHpMax = 0;
        if (!own.IsTold(PropDefine.hp))
            own.SetProp(PropDefine.hp, isDead ? 0L : own.GetLongTotal(PropDefine.hpMax));
        TellLife(own);
        if (mSelfData.IsServerObj() && mSelfData.scene.oldAsynMode)
            ProtoHelper.QueryPlayerData(mSelfData.id);
    }

    /// <summary>The scripts get it even if the figures are the same: they are another set's.</summary>
    private static void TellLife(PropData props)
    {
        props.GetProp(PropDefine.hp)!.isNeedAysn = true;
        props.GetProp(PropDefine.hpMax)!.isNeedAysn = true;
        props.DirtyData();
    }

    /// <summary>The new body begins from rest.</summary>
    private void Halt()
    {
        mSelfData.skillHandler.StopAttack();
        mSelfData.moveHandler.StopMove();
        (mSelfData as HeroData)?.WalkOn();
    }
}

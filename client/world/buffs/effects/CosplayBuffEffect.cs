using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Turns its fighter into a monster, perhaps with the monster's properties. When several do, the newest one shows, and
/// the fighter is himself again after the last.
/// </summary>
public sealed class CosplayBuffEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
    public override void Excute()
    {
        base.Excute();
        mSelfData.buffData.AddState(effectType);
        if (ChangeModel() is { } monster && effectType == BuffEffectType.CosPlayProp)
            ChangeProps(monster);
    }

    public override void Destroy()
    {
        BuffData buffs = mSelfData.buffData;
        CosPlayData cosPlay = mSelfData.cosPlayData;
        buffs.RemoveState(effectType);
        if (cosPlay.beforeID <= 0)
            return;
        if (cosPlay.isChangeProp && !buffs.IsHaveEffect(BuffEffectType.CosPlayProp))
            RevertProps();
        if (buffs.IsHaveEffect(BuffEffectType.CosPlay) || buffs.IsHaveEffect(BuffEffectType.CosPlayProp))
            return;

        cosPlay.aysnHp = true;
        cosPlay.monsterID = 0;
        cosPlay.afterID = 0;
        mSelfData.outlook.curModel = cosPlay.beforeID;
        cosPlay.beforeID = 0;
        mSelfData.featureData.SetCosPlay(false);
        buffs.SetCosPlay(false);
        Halt();
    }

    /// <returns>Whom the fighter imitates now; none when there is no such monster.</returns>
    private MonsterConfig? ChangeModel()
    {
        int monsterId = ToInt(effectValue);
        // Also for a monster that there isn't, which leaves the fighter in the transformed state.
        mSelfData.buffData.SetCosPlay(true);
        if (ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, monsterId) is not { } monster)
        {
            LogHelper.Error($"BuffData:Cosplay() can't find monsterID = {monsterId} !!");
            return null;
        }

        CosPlayData cosPlay = mSelfData.cosPlayData;
        mSelfData.coreProp.SetProp(PropDefine.rideId, 0);
        cosPlay.monsterID = monster.configId;
        if (cosPlay.beforeID > 0)
            cosPlay.DirtyData();
        else
            cosPlay.beforeID = mSelfData.outlook.curModel;
        cosPlay.afterID = monster.modelId;
        mSelfData.outlook.curModel = monster.modelId;
        mSelfData.featureData.SetCosPlay(true);
        Halt();
        return monster;
    }

    /// <summary>
    /// The monster's properties count from now on. Those of a fighter whom the server drives only the server knows, so
    /// he keeps his life until it tells.
    /// </summary>
    private void ChangeProps(MonsterConfig monster)
    {
        PropData own = mSelfData.coreProp, changed = mSelfData.changeProp;
        CosPlayData cosPlay = mSelfData.cosPlayData;
        cosPlay.isChangeProp = true;
        mSelfData.mCurProp = changed;
        EntityUtil.ParseMonsterProp(monster, mSelfData, isForce: true, isBuffMonster: true);
        long ownMax = own.GetLongProp(PropDefine.hpMax);
        if (!mSelfData.IsSingleMode())
            changed.SetProp(PropDefine.hpMax, ownMax);

        long max = changed.GetLongProp(PropDefine.hpMax);
        changed.SetProp(PropDefine.hp, max == ownMax ? own.GetLongProp(PropDefine.hp) : max);
        if (max != ownMax)
        {
            if (cosPlay.beforeHpMax == 0)
                cosPlay.beforeHpMax = ownMax;
            own.SetProp(PropDefine.hpMax, max);
        }
        changed.SetProp(PropDefine.fightState, 1);
        TellLife(changed);
    }

    private void RevertProps()
    {
        PropData own = mSelfData.coreProp;
        CosPlayData cosPlay = mSelfData.cosPlayData;
        cosPlay.isChangeProp = false;
        mSelfData.mCurProp = own;
        if (cosPlay.beforeHpMax > 0)
            own.SetProp(PropDefine.hpMax, cosPlay.beforeHpMax);
        cosPlay.beforeHpMax = 0;
        own.SetProp(PropDefine.hp, own.GetLongProp(PropDefine.hpMax));
        TellLife(own);
        if (mSelfData.IsServerObj())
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
        WalkOn();
    }
}

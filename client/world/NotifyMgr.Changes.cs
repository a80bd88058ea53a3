using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>What becomes of each change. A node of another kind than expected is nobody's business.</content>
public sealed partial class NotifyMgr
{
    public void ToLua(long id, List<KxKeyValue> values) =>
        mScene.TellScripts(mScene.IsHero(id) ? KxDataType.Hero : KxDataType.Entity, values);

    /// <summary>One at a time: who comes may ask for others through the same node.</summary>
    private void OnCreateEntity(KxData? data)
    {
        if (data is not CreateHandler handler)
            return;
        List<BaseCoreData> waiting = handler.GetCreateList();
        while (waiting.Count > 0)
        {
            BaseCoreData core = waiting[0];
            waiting.RemoveAt(0);
            long id = mScene.CreateEntity(core);
            if (core.etype == EntityType.Follow)
                handler.AddFollow(id);
        }
    }

    private void OnDelEntity(KxData? data)
    {
        if (data is not DelHandler handler)
            return;
        List<long> waiting = handler.GetDelList();
        while (waiting.Count > 0)
        {
            long id = waiting[0];
            waiting.RemoveAt(0);
            mScene.RemoveEntity(id);
        }
    }

    private void OnDeadEntity(KxData? data)
    {
        if (data is DieHandler handler)
            mScene.SendEvent(MgrEvent.OnEntityDead, [handler.id, handler.killerID]);
    }

    private void OnFadeHandler(KxData? data)
    {
        if (data is FadeHandler { faded: true })
            mScene.SendEvent(MgrEvent.OnRoleDeathFadeCompleted, data.id);
    }

    private void OnLootStateData(KxData? data)
    {
        if (data is LootStateHandler { State: LootState.Overdue })
            mScene.RemoveEntity(data.id);
    }

    private void OnEntityPosChange(KxData? data)
    {
        if (data is PosData place)
            mScene.TellScripts(KxDataType.Pos, place.GetAysnPosData());
    }

    private void OnHeroForwardChange(KxData? data)
    {
        if (data is ForwardData forward)
            mScene.TellScripts(KxDataType.Forward, forward.GetAysnPosData());
    }

    private void OnStateChange(KxData? data)
    {
        if (data is StateData { parent: not BulletData } state)
            ToLua(state.id, state.GetAysnData());
    }

    private void OnPropUpdate(KxData? data)
    {
        if (data is PropData props && props.GenAysnList() is { Count: > 0 } changed)
            ToLua(props.id, changed);
    }

    private void OnHeroBuffUpdate(KxData? data)
    {
        if (data is BuffData buffs)
            mScene.TellScripts(KxDataType.HeroBuff, buffs.GetAysnList());
    }

    private void OnHeroOutlookChange(KxData? data)
    {
        if (data is OutLookData)
            mScene.SendEvent(MgrEvent.OnHeroOutlookChange, []);
    }

    private void OnEntityPhaseChange(KxData? data)
    {
        if (data is PropBaseData)
            mScene.SendEvent(MgrEvent.OnEntityPhaseChange, data.id);
    }

    private void OnEntityStoryChange(KxData? data)
    {
        if (data is PropBaseData)
            mScene.SendEvent(MgrEvent.OnEntityStoryChange, data.id);
    }

    /// <summary>The scripts hear of the model that an entity has of its own, not of a disguise.</summary>
    private void OnModelChange(KxData? data)
    {
        if (data is not ModelData model)
            return;
        mScene.SendEvent(MgrEvent.OnRoleChange, model.id);
        if (model.parent is not FightData fighter || fighter is BulletData ||
            fighter.buffData.IsHaveEffect(BuffEffectType.CosPlay) ||
            fighter.buffData.IsHaveEffect(BuffEffectType.CosPlayProp))
            return;
        KxListValue values = KxKeyValuePool.GetListValue();
        values.UpdateID(model.id);
        values.AddValue("modelId", model.modelId);
        ToLua(model.id, values.GetList());
        values.Destory();
    }

    private void OnEffectChange(KxData? data)
    {
        if (data is not EffectData effect)
            return;
        MgrEvent told = effect.type switch
        {
            SpecialEffect.WhiteScreen => MgrEvent.OnWhiteScreen,
            SpecialEffect.RadialBlur => MgrEvent.OnRadialBlur,
            SpecialEffect.ShakeCamera => MgrEvent.OnShakeCamera,
            _ => MgrEvent.OnNone,
        };
        if (told != MgrEvent.OnNone)
            mScene.SendEvent(told, effect.dataParams);
    }

    private void OnSkillCDChange(KxData? data)
    {
        if (data is not SkillCDData { cdType: not CDHandleType.CLEAR } cooldown ||
            cooldown.parent is not FightData fighter || fighter is BulletData ||
            fighter is not HeroData && !fighter.IsSingleMode())
            return;
        KxListValue changes = KxKeyValuePool.GetListValue(), values = KxKeyValuePool.GetListValue();
        string key = cooldown.cdType == CDHandleType.SPEED
            ? cooldown.speed.ToString("G7", CultureInfo.InvariantCulture)
            : cooldown.skillId.ToString(CultureInfo.InvariantCulture);
        changes.AddValue(key, (int)cooldown.cdType);
        values.UpdateID(cooldown.id);
        values.AddValue("skillCds", changes.GetList());
        ToLua(cooldown.id, values.GetList());
        values.Destory();
        changes.Destory();
    }

    /// <summary>Shows the number of a blow. Those that the hero has no part in are only shown where he plays alone.</summary>
    private void OnDamageChange(KxData? data)
    {
        if (data is not DamageData blow)
            return;
        bool isHeros = mScene.IsHero(blow.hitId);
        if (isHeros)
        {
            if (blow.isShake && blow.parent is MonsterData { config: MonsterConfig { monsterType: MonsterType.BOSS } })
                mScene.SendEvent(MgrEvent.OnBossBeAttack, blow.id);
        }
        else if (mScene.IsHero(blow.id))
        {
            isHeros = true;
            if (blow.type is DamageType.HURT or DamageType.CRIT)
                blow.type = DamageType.HERO_HURT;
        }
        else if (mScene.GetEntityData(blow.hitId) is { } hitter)
            isHeros = IsBlowForHero(hitter.coreData, blow.value);
        else
            return;
        if (isHeros || mScene.GetSceneData().singleScene)
            mScene.SendEvent(MgrEvent.OnRoleDamage, blow.hitId, blow.id, blow.value, (int)blow.type, isHeros);
    }

    private bool IsBlowForHero(BaseCoreData hitter, int value) => hitter switch
    {
        PetCoreData pet => value > 0 && mScene.IsHero(pet.belongID),
        BulletCoreData { etype: EntityType.HeroBullet } bullet => mScene.IsHero(bullet.belongID),
        _ => false,
    };
}

using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>
/// Handles changes in the data of entities. There is one method for each type of node, and it ignores all other types.
/// </content>
public sealed partial class NotifyMgr
{
    /// <summary>Sends data of an entity to the scripts.</summary>
    public void ToLua(long id, List<KxKeyValue> values) =>
        mScene.SendToScripts(mScene.IsHero(id) ? KxDataType.Hero : KxDataType.Entity, values);

    /// <summary>
    /// Creates the entities that another entity has requested. Takes one request at a time from the list, because a new
    /// entity may add requests to the same list.
    /// </summary>
    private void OnCreateEntity(KxData? data)
    {
        if (data is not CreateHandler handler)
            return;
        List<BaseCoreData> requests = handler.GetCreateList();
        while (requests.Count > 0)
        {
            BaseCoreData core = requests[0];
            requests.RemoveAt(0);
            long id = mScene.CreateEntity(core);
            if (core.etype == EntityType.Follow)
                handler.AddFollow(id);
        }
    }

    private void OnDelEntity(KxData? data)
    {
        if (data is not DelHandler handler)
            return;
        List<long> requests = handler.GetDelList();
        while (requests.Count > 0)
        {
            long id = requests[0];
            requests.RemoveAt(0);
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
        if (data is PosData position)
            mScene.SendToScripts(KxDataType.Pos, position.GetAysnPosData());
    }

    private void OnHeroForwardChange(KxData? data)
    {
        if (data is ForwardData forward)
            mScene.SendToScripts(KxDataType.Forward, forward.GetAysnPosData());
    }

    private void OnStateChange(KxData? data)
    {
        if (data is StateData { parent: not BulletData } state)
            ToLua(state.id, state.GetAysnData());
    }

    private void OnPropUpdate(KxData? data)
    {
        if (data is not PropData props)
            return;
        List<KxKeyValue> changed = props.GenAysnList();
        if (changed.Count > 0)
            ToLua(props.id, changed);
    }

    private void OnHeroBuffUpdate(KxData? data)
    {
        if (data is BuffData buffs)
            mScene.SendToScripts(KxDataType.HeroBuff, buffs.GetAysnList());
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

    /// <summary>
    /// Raises an event when an entity gets another model. Scripts also receive the model's ID, unless the entity is
    /// transformed.
    /// </summary>
    private void OnModelChange(KxData? data)
    {
        if (data is not ModelData model)
            return;
        mScene.SendEvent(MgrEvent.OnRoleChange, model.id);
        if (model.parent is not FightData fighter || fighter is BulletData)
            return;
        // A buff with one of these effects transforms the fighter for a while. Scripts need the fighter's own model, not that
        // of the transformation.
        BuffData buffs = fighter.buffData;
        if (buffs.IsHaveEffect(BuffEffectType.CosPlay) || buffs.IsHaveEffect(BuffEffectType.CosPlayProp))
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
        MgrEvent sceneEvent = effect.type switch
        {
            SpecialEffect.WhiteScreen => MgrEvent.OnWhiteScreen,
            SpecialEffect.RadialBlur => MgrEvent.OnRadialBlur,
            SpecialEffect.ShakeCamera => MgrEvent.OnShakeCamera,
            _ => MgrEvent.OnNone,
        };
        if (sceneEvent != MgrEvent.OnNone)
            mScene.SendEvent(sceneEvent, effect.dataParams);
    }

    /// <summary>
    /// Sends a change of a fighter's cooldowns to the scripts: the ID of the skill, or the new speed of all cooldowns, with
    /// the type of the change.
    /// </summary>
    private void OnSkillCDChange(KxData? data)
    {
        if (data is not SkillCDData { cdType: not CDHandleType.CLEAR } cooldown)
            return;
        if (cooldown.parent is not FightData fighter || fighter is BulletData)
            return;
        // The server handles the cooldowns of other fighters.
        if (fighter is not HeroData && !fighter.IsSingleMode())
            return;

        // Scripts receive one pair. Its value is the type of the change, which decides what the key means: the new speed of
        // all cooldowns, or the ID of the skill whose cooldown has changed.
        KxListValue changes = KxKeyValuePool.GetListValue();
        KxListValue values = KxKeyValuePool.GetListValue();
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

    /// <summary>
    /// Raises the event that shows the damage of a hit as a number. Hits that don't concern the hero are shown only in
    /// single-player scenes.
    /// </summary>
    private void OnDamageChange(KxData? data)
    {
        if (data is not DamageData hit)
            return;
        // The attacker is hit.hitId, and the target is hit.id.
        bool concernsHero;
        if (mScene.IsHero(hit.hitId))
        {
            concernsHero = true;
            bool isBoss = hit.parent is MonsterData { config: MonsterConfig { monsterType: MonsterType.BOSS } };
            if (hit.isShake && isBoss)
                mScene.SendEvent(MgrEvent.OnBossBeAttack, hit.id);
        }
        else if (mScene.IsHero(hit.id))
        {
            concernsHero = true;
            if (hit.type is DamageType.HURT or DamageType.CRIT)
                hit.type = DamageType.HERO_HURT;
        }
        else if (mScene.GetEntityData(hit.hitId) is { } hitter)
            concernsHero = IsDamageByHeroCompanion(hitter.coreData, hit.value);
        else
        {
            // The attacker is unknown.
            return;
        }

        if (concernsHero || mScene.GetSceneData().singleScene)
            mScene.SendEvent(MgrEvent.OnRoleDamage, hit.hitId, hit.id, hit.value, (int)hit.type, concernsHero);
    }

    /// <summary>
    /// Returns whether the hero's pet or one of the hero's bullets has caused the damage. A hit by the pet counts only if
    /// it causes damage.
    /// </summary>
    private bool IsDamageByHeroCompanion(BaseCoreData hitter, int damage) => hitter switch
    {
        PetCoreData pet => damage > 0 && mScene.IsHero(pet.belongID),
        BulletCoreData { etype: EntityType.HeroBullet } bullet => mScene.IsHero(bullet.belongID),
        _ => false,
    };
}

using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>The data of an entity that can fight.</summary>
public class FightData(
    BaseCoreData coreData, Camp defaultCamp = Camp.None, PropNotifyType notifyType = PropNotifyType.NEVER)
    : EntityData(coreData, defaultCamp, notifyType)
{
    private const int ALL = 0;
    private const int FRIENDS = 1;
    private const int ENEMIES = 2;

    /// <summary>Seconds between two ticks of regeneration.</summary>
    public float RECOVER_INTERVAL => EntityUtil.GetReversionDuration();

    /// <summary>The skill in use, or the last one.</summary>
    public readonly AoiSkillData aoiSkillData = new();
    public readonly SkillHandler skillHandler = new();
    public readonly SkillCDData skillCDData = new();
    public readonly FeatureData featureData = new();
    public readonly BuffData buffData = new();
    public readonly GestSkillData gestData = new();
    public readonly DamageData damage = new();
    /// <summary>The properties of the current transformation, if it has its own.</summary>
    public readonly PropData changeProp = new() { name = DataDefine.ChangeProp };
    public readonly CosPlayData cosPlayData = new();
    public readonly ClickData clickData = new();

    /// <summary>
    /// The number of the last check box that the attack has reached, from 1, or 0 without an attack. A check box is the
    /// moment at which an attack finds its targets.
    /// </summary>
    public int checkBoxStep;

    private double mReversionTime;
    private PropBaseData mCampProp = null!;

    /// <summary>The special part of the skill in use, or null.</summary>
    public SpecialSkillData? specialSkillData { get; private set; }

    public override Camp camp
    {
        get => (Camp)mCampProp.GetIntWithVariation();
        set => coreProp.SetProp(PropDefine.campId, (int)value);
    }

    public override void OnCreate()
    {
        base.OnCreate();
        mCampProp = coreProp.GetProp(PropDefine.campId)!;
        // changeProp has the properties of a transformation. Scripts receive only a part of them.
        changeProp.SetNotifyType(PropNotifyType.PART);
        AddData(cosPlayData);
        AddData(damage);
        AddData(featureData);
        AddData(buffData);
        AddData(aoiSkillData);
        AddData(skillCDData);
        AddData(skillHandler);
        AddData(gestData);
        AddData(changeProp);
        AddData(clickData);
        // The client never requests the properties of a transformation from the server.
        changeProp.SetUseLocal(true);
    }

    protected override bool isHiddenByBuff => buffData.IsHaveEffect(BuffEffectType.Hide);

    public override void ParseProp(Dictionary<string, object?>? props)
    {
        base.ParseProp(props);
        if (!cosPlayData.isChangeProp)
            return;
        changeProp.Parse(props);
        // When the transformation ends, beforeHpMax becomes the fighter's maximum again. It must be the new one.
        if (cosPlayData.beforeHpMax > 0 && props?.ContainsKey(PropDefine.hpMax) == true)
            cosPlayData.beforeHpMax = coreProp.GetLongProp(PropDefine.hpMax);
    }

    public override void SetMode(EntityMode mode)
    {
        base.SetMode(mode);
        buffData.SetMode(mode);
        featureData.SetMode(mode);
    }

    /// <summary>Returns whether this fighter may attack the target. Pets and bullets are never enemies.</summary>
    public sealed override bool IsEnemy(EntityData? target)
    {
        if (target is null || target.coreData.etype is EntityType.Pet or EntityType.Bullet or EntityType.HeroBullet)
            return false;
        return target.camp != Camp.None && IsEnemyCore(target);
    }

    /// <summary>
    /// Returns whether the fighter has no health left, or would have none after further damage. Returns false if the
    /// damage only ends a transformation that has its own health.
    /// </summary>
    /// <param name="damage">Damage that the fighter is about to take.</param>
    public bool IsOutOfHealth(int damage = 0)
    {
        bool isUsedUp = mCurProp.GetLongProp(PropDefine.hp) - damage <= 0;
        // If a transformation ends at 0, the fighter goes on with its own health.
        return isUsedUp && !cosPlayData.endsAtZeroHp;
    }

    // The following states are caused by buffs.

    /// <summary>True if the fighter is stunned or frozen, so it can't do anything.</summary>
    public bool isStunnedOrFrozen => buffData.IsHaveEffect(BuffEffectType.Stun) || buffData.IsHaveEffect(BuffEffectType.Frozen);
    /// <summary>True if hits don't move the fighter.</summary>
    public bool isImmovable => buffData.IsHaveEffect(BuffEffectType.Endure) || buffData.IsHaveEffect(BuffEffectType.Frozen);
    public bool isInvincible => buffData.IsHaveEffect(BuffEffectType.Invincible);
    public bool isRooted => buffData.IsHaveEffect(BuffEffectType.LockMove);
    public bool canRoll => !isRooted && !buffData.IsHaveEffect(BuffEffectType.ForbidSprint);

    /// <summary>
    /// If a hit kills its target, starts the features of both fighters that react to this. Must be called before the
    /// damage is subtracted.
    /// </summary>
    public void TriggerKillFeatures(FightData target, int damage)
    {
        // A dead target that is still in the air doesn't die again.
        if (target.isDead || !target.IsOutOfHealth(damage))
            return;
        target.featureData.Trigger(FeaTriggerType.SELF_DEAD, target: this, targets: null);
        featureData.Trigger(FeaTriggerType.TARGET_DEAD, target, targets: null);
    }

    public bool IsFightState() => coreProp.GetIntProp(PropDefine.fightState, withVariation: true) == 1;
    public void SetFightState(bool state) => coreProp.SetProp(PropDefine.fightState, state ? 1 : 0);

    /// <summary>Ends the special part of the last skill, and starts that of a new skill if it has one.</summary>
    public void CreateSpecialSkill(int skillId)
    {
        var row = scene.GetRow<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skillId);
        ClearSpecialSkill();
        moveHandler.ResetTarget();
        specialSkillData = SkillFactory.CreateSkill(coreData, row);
        AddData(specialSkillData);
    }

    public void ClearSpecialSkill()
    {
        if (specialSkillData is not { } skill)
            return;
        specialSkillData = null;
        skill.Trigger(SkillTriggerType.OnSkillEnd, null);
        RemoveData(skill);
    }

    /// <summary>Returns the fighters within a distance.</summary>
    /// <param name="type">0 for all fighters, 1 for friends, 2 for enemies.</param>
    /// <param name="checkHide">True to leave out hidden enemies.</param>
    public List<FightData> GetArounds(float distance, int type, bool checkHide)
    {
        List<FightData> found = [];
        foreach (long around in GetPosData().GetAroundList(distance))
        {
            if (scene.GetEntityData(around) is not FightData data)
                continue;
            if (data.IsSoulState() || !CanInteractWith(data, withBullets: false))
                continue;
            bool isWanted = type switch
            {
                ALL => true,
                FRIENDS => !IsEnemy(data),
                _ => IsEnemy(data) && !(checkHide && data.IsHideState()),
            };
            if (isWanted)
                found.Add(data);
        }
        return found;
    }

    public List<FightData> GetAroundEnemy(float distance, bool checkHide) => GetArounds(distance, ENEMIES, checkHide);
    public List<FightData> GetAroundFriend(float distance) => GetArounds(distance, FRIENDS, checkHide: false);

    /// <summary>Restores some health at regular intervals.</summary>
    public virtual void OnUpdateReversion()
    {
        if (!isDead && scene.oldAsynMode)
            RestoreHealthIfDue();
    }

    public override void Loop()
    {
        base.Loop();
        if (cosPlayData.isChangeProp && changeProp.IsNeedAsyn())
            changeProp.DirtyData();
        OnUpdateReversion();
    }

    public override void Destroy()
    {
        ClearSpecialSkill();
        base.Destroy();
    }

    /// <summary>
    /// The rules of each type of fighter for <see cref="IsEnemy"/>. Called only for targets that can be an enemy at
    /// all.
    /// </summary>
    protected virtual bool IsEnemyCore(EntityData target) => false;

    /// <summary>Restores some health, if enough time has passed since the last time.</summary>
    /// <returns>The health that was restored.</returns>
    protected float RestoreHealthIfDue()
    {
        float amount = mCurProp.GetFloatProp(PropDefine.reversion, withVariation: true);
        if (amount <= 0 || scene.now - mReversionTime < RECOVER_INTERVAL)
            return 0;
        mReversionTime = scene.now;
        return mCurProp.AddVar(PropDefine.hp, amount);
    }
}

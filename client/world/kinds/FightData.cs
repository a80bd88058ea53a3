using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>The data of everybody who fights.</summary>
public class FightData(
    BaseCoreData coreData, Camp ownCamp = Camp.None, PropNotifyType notifyType = PropNotifyType.NEVER)
    : EntityData(coreData, ownCamp, notifyType)
{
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
    /// <summary>The properties of a transformation that has its own.</summary>
    public readonly PropData changeProp = new() { name = DataDefine.ChangeProp };
    public readonly CosPlayData cosPlayData = new();
    public readonly ClickData clickData = new();

    /// <summary>The number of the attack's check box that was reached last, from 1; 0 without an attack.</summary>
    public int checkBoxStep;

    private double mReversionTime;
    private PropBaseData mCampId = null!;

    /// <summary>The skill of a special kind that runs at the moment.</summary>
    public SpecialSkillData? specialSkillData { get; private set; }

    public override Camp camp
    {
        get => (Camp)mCampId.GetIntTotal();
        set => coreProp.SetProp(PropDefine.campId, (int)value);
    }

    public override void OnCreate()
    {
        base.OnCreate();
        mCampId = coreProp.GetProp(PropDefine.campId)!;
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
        changeProp.SetUseLocal(true);
    }

    protected override bool hidesByBuff => buffData.IsHaveEffect(BuffEffectType.Hide);

    public override void ParseProp(Dictionary<string, object?>? props)
    {
        base.ParseProp(props);
        if (!cosPlayData.isChangeProp)
            return;
        changeProp.Parse(props);
        // It counts in his own shape, too.
        if (cosPlayData.beforeHpMax > 0 && props?.ContainsKey(PropDefine.hpMax) == true)
            cosPlayData.beforeHpMax = coreProp.GetLongProp(PropDefine.hpMax);
    }

    public override void SetMode(EntityMode mode)
    {
        base.SetMode(mode);
        buffData.SetMode(mode);
        featureData.SetMode(mode);
    }

    /// <summary>Pets and bullets are never worth a blow.</summary>
    public sealed override bool IsEnemy(EntityData? target) =>
        target is { coreData.etype: not (EntityType.Pet or EntityType.Bullet or EntityType.HeroBullet) } &&
        target.camp != Camp.None && IsFoe(target);

    /// <summary>No life is left to him. Some shapes have a life of their own and end with it, and he goes on.</summary>
    /// <param name="damage">What he is about to suffer.</param>
    public bool IsDying(int damage = 0) =>
        mCurProp.GetLongProp(PropDefine.hp) - damage <= 0 && !cosPlayData.isOverWithLife;

    // What his buffs do to him.

    /// <summary>Stunned or frozen: he can do nothing.</summary>
    public bool isHeld => buffData.IsHaveEffect(BuffEffectType.Stun) || buffData.IsHaveEffect(BuffEffectType.Frozen);
    /// <summary>No blow moves him.</summary>
    public bool isFirm => buffData.IsHaveEffect(BuffEffectType.Endure) || buffData.IsHaveEffect(BuffEffectType.Frozen);
    public bool isInvincible => buffData.IsHaveEffect(BuffEffectType.Invincible);
    public bool isRooted => buffData.IsHaveEffect(BuffEffectType.LockMove);
    public bool canRoll => !isRooted && !buffData.IsHaveEffect(BuffEffectType.ForbidSprint);

    /// <summary>For a blow of his that is yet to cost its damage: if it kills, that is an occasion for the features of both.</summary>
    public void RespondToKill(FightData target, int damage)
    {
        // Who is dead already, and still in the air, doesn't die again.
        if (target.isDead || !target.IsDying(damage))
            return;
        target.featureData.Trigger(FeaTriggerType.SELF_DEAD, this, null);
        featureData.Trigger(FeaTriggerType.TARGET_DEAD, target, null);
    }

    public bool IsFightState() => coreProp.GetIntProp(PropDefine.fightState, true) == 1;
    public void SetFightState(bool state) => coreProp.SetProp(PropDefine.fightState, state ? 1 : 0);

    /// <summary>Begins the special part of a skill, if it has one; an earlier one ends.</summary>
    public void CreateSpecialSkill(int skillId)
    {
        var row = scene.GetRow<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skillId);
        ClearSpecialSkill();
        moveHandler.Forget();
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

    /// <param name="type">0 for all, 1 for friends, 2 for enemies.</param>
    /// <param name="checkHide">Leave out enemies who hide.</param>
    public List<FightData> GetArounds(float distance, int type, bool checkHide)
    {
        List<FightData> found = [];
        foreach (long around in GetPosData().GetAroundList(distance))
        {
            if (scene.GetEntityData(around) is not FightData data || data.IsSoulState() || !IsModeFit(data, false))
                continue;
            bool isMeant = type switch
            {
                0 => true,
                FRIENDS => !IsEnemy(data),
                _ => IsEnemy(data) && !(checkHide && data.IsHideState()),
            };
            if (isMeant)
                found.Add(data);
        }
        return found;
    }

    public List<FightData> GetAroundEnemy(float distance, bool checkHide) => GetArounds(distance, ENEMIES, checkHide);
    public List<FightData> GetAroundFriend(float distance) => GetArounds(distance, FRIENDS, false);

    /// <summary>Gives some life back from time to time.</summary>
    public virtual void OnUpdateReversion()
    {
        if (!isDead && scene.oldAsynMode)
            Recover();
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

    /// <summary>The rule of the kind, for a target that has a camp.</summary>
    protected virtual bool IsFoe(EntityData target) => false;

    /// <returns>How much life that really gave.</returns>
    protected float Recover()
    {
        float amount = mCurProp.GetFloatProp(PropDefine.reversion, true);
        if (amount <= 0 || scene.now - mReversionTime < RECOVER_INTERVAL)
            return 0;
        mReversionTime = scene.now;
        return mCurProp.AddVar(PropDefine.hp, amount);
    }
}

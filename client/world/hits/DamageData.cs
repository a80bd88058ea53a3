namespace Kestrun.Data;

/// <summary>The styles of the numbers that appear above an entity, for example for damage and healing.</summary>
public enum DamageType
{
    HURT = 1,
    HERO_HURT = 2,
    CRIT = 3,
    DODGE = 4,
    DEFENSE = 5,
    CURE = 6,
    BLOCK = 13,
    ROUT = 14,
    ROUT_CRIT = 15,
    // The following types are for hits between players that an attribute has made stronger.
    HH_HURT = 16,
    CQ_HURT = 17,
    HD_HURT = 18,
    SB_HURT = 19,
    ZM_HURT = 20,
    QK_HURT = 21,
    WX_HURT = 22,
}

/// <summary>A node that shows a damage number above a fighter.</summary>
public sealed class DamageData() : KxData(DataDefine.Damage, isAtOnce: true, isUpNotify: false)
{
    public DamageType type;
    /// <summary>The ID of the attacker.</summary>
    public long hitId;
    public int value;
    public bool isShake;

    /// <summary>Shows a number above the fighter. A value of 0 is shown as a dodge, and damage below 0 isn't shown.</summary>
    public void Trigger(DamageType type, long hitId, int value, bool isShake)
    {
        bool isDamage = type is DamageType.HURT or DamageType.HERO_HURT or DamageType.CRIT;
        if (isDamage && value < 0)
            return;
        this.type = value == 0 ? DamageType.DODGE : type;
        this.hitId = hitId;
        this.value = value;
        this.isShake = isShake;
        DirtyData();
    }
}

namespace Kestrun.Config;

/// <summary>An effect of a feature, which is a passive ability of a fighter.</summary>
public sealed class FeatureEffectConfig : KxConfig
{
    public int id;
    public FeaEffectType type;
    [RowOf(ResourceDefine.BuffCfg, Where = nameof(type), Is = FeaEffectType.ADD_BUFF)]
    [RowOf(ResourceDefine.BuffCfg, Where = nameof(type), Is = FeaEffectType.REMOVE_BUFF)]
    [RowOf(ResourceDefine.BuffCfg, Where = nameof(type), Is = FeaEffectType.ADD_BUFF_CHECK)]
    public string? value;
    public EffectTargetType effectTarget;
    public int area;
}

public enum FeaEffectType
{
    ADD_PROP = 0,
    ADD_BUFF = 1,
    REMOVE_BUFF = 2,
    REMOVE_BUFFS = 3,
    ADD_BUFF_CHECK = 4,
}

/// <summary>
/// The entities that a feature checks or affects. A feature is a passive ability of a fighter. The tables use the same
/// names.
/// </summary>
public enum EffectTargetType
{
    NONE = 0,
    SELF = 1,
    TARGET = 2,
    TEAM = 3,
    ALL_ATTACK = 4,
    RANDOM_ATTACK = 5,
    SELF_TEAM = 6,
    TARGET_OWNER = 7,
    TARGET_OWNER_TEAM = 8,
    TARGET_ENEMY = 9,
    TARGER_TEAM = 10,
    SELF_PET = 11,
    ALL_PLAYER = 12,
    RANDOM_ATTACK_PLAYER = 13,
    ALL_MONSTER = 14,
    RANDOM_MONSTER = 15,
}

namespace Kestrun.Config;

/// <summary>A visual effect. The record says where on an entity the effect appears, and when it ends.</summary>
public sealed class EffectConfig : KxConfig
{
    [OwnKey]
    public int effectId;
    [RowOf(ResourceDefine.ModelCfg)]
    public int modelId;
    public string? effectName;
    public EffectLocType effectType;
    public EffectBindRoleType bindRoleType;
    [Numbers(3)]
    public float[]? selfPos;
    [Numbers(3)]
    public float[]? targetPos;
    [Numbers(3)]
    public float[]? selfRot;
    [RowOf(ResourceDefine.SoundCfg)]
    public int soundId;
    public float duration;
    public bool isStickFloor;
    /// <summary>True if the effect is a part of an entity's body or clothes.</summary>
    public bool isPartEffect;
    /// <summary>True if the effect ends when the entity's animation is interrupted.</summary>
    public bool isMotionBreakRemove;
    /// <summary>True if the effect ends with the entity's animation.</summary>
    public bool isMotionEndBreak;
    /// <summary>True if the effect only plays while the entity moves.</summary>
    public bool isMovePlay;
    public bool isBillboard;
}

public enum EffectLocType
{
    Self = 1,
    Target = 2,
    Back = 3,
    Head = 4,
    LeftHand = 5,
    RightHand = 6,
    LeftWeapon = 7,
    RightWeapon = 8,
}

/// <summary>Which parts of its entity's position and rotation an effect follows.</summary>
public enum EffectBindRoleType
{
    None = 0,
    All = 1,
    PosHorizontalRot = 2,
    Pos = 3,
}

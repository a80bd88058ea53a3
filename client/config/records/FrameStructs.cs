namespace Kestrun.Config;

public sealed class AudioStruct : KxFrame
{
    [RowOf(ResourceDefine.SoundCfg)]
    public int audioId;
}

/// <summary>The box in which an attack looks for its targets.</summary>
public sealed class CheckBoxStruct : KxFrame
{
    /// <summary>True if the box is as far ahead as the current target.</summary>
    public bool targetCheck;
    public float hurtRate = 1;
    [Needed, Numbers(3)]
    public float[]? hitBoxCenter = [0, 0, 0];
    [Needed, Numbers(3)]
    public float[]? hitBoxSize = [0, 0, 0];
}

public sealed class ShakeStruct : KxFrame
{
    public int shakeID;
    public bool forceShake;
}

public sealed class BlurStruct : KxFrame
{
    public float duration;
    public float dist;
    public float strength;
}

public sealed class FlickWhiteStruct : KxFrame
{
    public float duration;
}

public sealed class EffectStruct : KxFrame
{
    [RowOf(ResourceDefine.EffectCfg)]
    public int[]? effectIds = [];
}

public sealed class OffsetStruct : KxFrame
{
    [Numbers(3)]
    public float[]? offset = [0, 0, 0];
    public float duration;
}

public sealed class WeaponHideStruct : KxFrame
{
    public bool isHide;
}

public sealed class BulletStruct : KxFrame
{
    [RowOf(ResourceDefine.BulletCfg)]
    public int bulletId;
    /// <summary>True if the bullet appears at the attacker's target.</summary>
    public bool targetCheck;
    /// <summary>True if the bullet appears at the team member who has the least health left.</summary>
    public bool findWeekBuddy;
    /// <summary>The offset from the attacker. It isn't used if the bullet appears at another entity.</summary>
    [Numbers(3)]
    public float[]? relativePos;
    [Numbers(3)]
    public float[]? relativeRot;
}

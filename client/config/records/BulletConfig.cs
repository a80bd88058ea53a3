namespace Kestrun.Config;

/// <summary>
/// A bullet: anything that flies by itself, such as a projectile. Its model has the same ID as the bullet.
/// </summary>
[RowOf(ResourceDefine.ModelCfg)]
public sealed class BulletConfig : KxConfig
{
    public string? pathData;
    public PathType pathType;
    /// <summary>The time in seconds for which the bullet exists.</summary>
    public float duration;
    /// <summary>The bullet that appears when the time of this one is over.</summary>
    [RowOf(ResourceDefine.BulletCfg)]
    public int durationEndBulletId;
    /// <summary>The bullet that appears when this one hits.</summary>
    [RowOf(ResourceDefine.BulletCfg)]
    public int hitTargetBulletId;
    public bool isBornFaceToTarget;
    public bool isRemoveOnHitTarget;
    /// <summary>
    /// True if the bullet hits each target only once. Otherwise each of its check boxes can hit the target again.
    /// </summary>
    public bool isCheckOneTime;
    public int loops;
    public HitBoxStruct[]? hitBox;
    public AudioStruct[]? audios;
    public CheckBoxStruct[]? checkBox;
    public ShakeStruct[]? screenVibration;
    public FlickWhiteStruct[]? flickWhite;
    public BlurStruct[]? radialBlur;
}

namespace Kestrun.Config;

/// <summary>
/// A bullet: anything that flies by itself, such as a projectile. Its model has the same ID as the bullet.
/// </summary>
[RowOf(ResourceDefine.ModelCfg)]
public sealed class BulletConfig : KxConfig
{
    public string? pathData;
    public PathType pathType;
    public float duration;
    [RowOf(ResourceDefine.BulletCfg)]
    public int durationEndBulletId;
    [RowOf(ResourceDefine.BulletCfg)]
    public int hitTargetBulletId;
    public bool isBornFaceToTarget;
    public bool isRemoveOnHitTarget;
    public bool isCheckOneTime;
    public int loops;
    public HitBoxStruct[]? hitBox;
    public AudioStruct[]? audios;
    public CheckBoxStruct[]? checkBox;
    public ShakeStruct[]? screenVibration;
    public FlickWhiteStruct[]? flickWhite;
    public BlurStruct[]? radialBlur;
}

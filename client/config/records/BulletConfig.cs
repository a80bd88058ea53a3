namespace Kestrun.Config;

public sealed class BulletConfig : KxConfig
{
    public string? pathData;
    public PathType pathType;
    public float duration;
    public int durationEndBulletId;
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

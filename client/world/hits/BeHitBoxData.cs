using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>Where an entity can be hit, and the last hit that it took.</summary>
public sealed class BeHitBoxData() : BaseBoxData(DataDefine.BehitBox)
{
    public const string DEFALUT_MOTION = "rigidity_slight";

    public bool isShowDamage;
    public bool isAttackerHide;
    public bool isCrit;
    public bool isRout;
    public bool isBlock;
    public bool isShowBehitEffect;
    public bool isShake;
    /// <summary>The kind of entity that attacked.</summary>
    public int belongType;
    public int pvpAttr;
    public int hurt;
    /// <summary>Who struck.</summary>
    public long hitId;
    public HitBoxStruct? hitBoxConfig;

    public string targetMotion => hitBoxConfig is null ? DEFALUT_MOTION : hitBoxConfig.targetMotion ?? "";

    /// <summary>The box goes with its owner.</summary>
    public override Bounds GetBound()
    {
        if (parent is BaseCoreData owner)
            mBox.Center = owner.position + mMult;
        return mBox;
    }

    /// <summary>The entity has reacted when this returns.</summary>
    /// <param name="hitBox">The moment of the attack in which it landed; none for what was left of one.</param>
    public void Damage(long hitterId, int hurt, bool isCrit, bool isRout, bool isBlock, int pvpAttr, bool isShake,
        HitBoxStruct? hitBox, int hitterType, bool isHitterHide, bool isShowEffect)
    {
        hitId = hitterId;
        this.hurt = hurt;
        this.isCrit = isCrit;
        this.isRout = isRout;
        this.isBlock = isBlock;
        this.pvpAttr = pvpAttr;
        this.isShake = isShake;
        hitBoxConfig = hitBox;
        belongType = hitterType;
        isAttackerHide = isHitterHide;
        isShowBehitEffect = isShowEffect;
        isShowDamage = true;
        DirtyData();
    }
}

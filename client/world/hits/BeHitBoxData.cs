using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>The box in which an entity can be hit, and the data of the last hit.</summary>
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
    /// <summary>The type of the attacker.</summary>
    public int belongType;
    public int pvpAttr;
    public int hurt;
    /// <summary>The ID of the attacker.</summary>
    public long hitId;
    public HitBoxStruct? hitBoxConfig;

    public string targetMotion => hitBoxConfig is null ? DEFALUT_MOTION : hitBoxConfig.targetMotion ?? "";

    /// <summary>Returns the box at the current position of its owner.</summary>
    public override Bounds GetBound()
    {
        if (parent is BaseCoreData owner)
            mBox.Center = owner.position + mMult;
        return mBox;
    }

    /// <summary>Reports a hit to the entity, which reacts before this method returns.</summary>
    /// <param name="hitBox">
    /// The hit as the table of the attack describes it, or null for the damage that is left when an attack ends.
    /// </param>
    public void Damage(long hitterId, int damage, bool isCrit, bool isRout, bool isBlock, int pvpAttr, bool isShake,
        HitBoxStruct? hitBox, int hitterType, bool isHitterHide, bool isShowEffect)
    {
        hitId = hitterId;
        hurt = damage;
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

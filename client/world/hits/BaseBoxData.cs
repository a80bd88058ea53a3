using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>A box around an entity.</summary>
public abstract class BaseBoxData(string name) : KxData(name, true, false)
{
    public void SetBound(Bounds bounds) => throw new NotImplementedException();
    public virtual Bounds GetBound() => throw new NotImplementedException();
    public bool IsCollide(Bounds bounds) => throw new NotImplementedException();
}

/// <summary>Whom an attack has hit, and how hard.</summary>
public sealed class HitBoxData() : BaseBoxData(DataDefine.AttackBox)
{
    /// <summary>The kind of entity that attacks.</summary>
    public int belongType;
    public readonly List<long> damageList = [];

    public void AddDamage(long targetId, int damage, bool isCrit, bool isRout, bool isBlock, int pvpAttr) =>
        throw new NotImplementedException();

    public HurtData? GetDamage(long targetId) => throw new NotImplementedException();
    public void ClearDamage() => throw new NotImplementedException();
}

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
    public long hitId;
    public HitBoxStruct? hitBoxConfig;

    public string targetMotion => hitBoxConfig is null ? DEFALUT_MOTION : hitBoxConfig.targetMotion ?? "";

    /// <summary>The entity has reacted when this returns.</summary>
    public void Damage(long hitterId, int hurt, bool isCrit, bool isRout, bool isBlock, int pvpAttr, bool isShake,
        HitBoxStruct? hitBox, int hitterType, bool isHitterHide, bool isShowEffect) => throw new NotImplementedException();
}

/// <summary>What an attack does to one target, taken in slices as the blows land.</summary>
public sealed class HurtData(int damage, bool isCrit, bool isRout, bool isBlock, int pvpAttr)
{
    public readonly bool isCrit = isCrit;
    public readonly bool isRout = isRout;
    public readonly bool isBlock = isBlock;
    public readonly bool isDodge = damage == 0;
    public readonly int pvpAttr = pvpAttr;
    public readonly int totalHurt = damage;

    /// <summary>A share of the whole; -1 when nothing is left.</summary>
    public int GetDamage(float rate) => throw new NotImplementedException();
    public bool IsHaveDamage() => throw new NotImplementedException();
    public int GetRestHurt() => throw new NotImplementedException();
    public int GetShowHurt() => throw new NotImplementedException();
}

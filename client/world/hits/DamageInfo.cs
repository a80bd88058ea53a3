using System.Text;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>One blow as the server reports it, until it is shown.</summary>
public sealed class DamageInfo
{
    /// <summary>Who struck.</summary>
    public long hitId;
    /// <summary>Whom he has struck.</summary>
    public long eid;
    public long damage;
    public int revenge;
    public bool isCrit;
    public bool isRout;
    public bool isBlock;
    public bool isDodge;
    public int pvpAttr;
    /// <summary>The moment of the attack in which it lands.</summary>
    public HitBoxStruct? hitBox;
    /// <summary>Frames that it has waited.</summary>
    public int curCount;

    /// <summary>Forgets all but who hit whom.</summary>
    public void Clear()
    {
        damage = 0;
        revenge = 0;
        isCrit = isRout = isBlock = isDodge = false;
        pvpAttr = 0;
        hitBox = null;
        curCount = 0;
    }

    /// <summary>Only a blow that did damage can have been a special one.</summary>
    public void Parse(long hitterId, long targetId, SpObject entry)
    {
        hitId = hitterId;
        eid = targetId;
        Clear();
        damage = entry["damage"]?.AsLong() ?? 0;
        revenge = entry["revenge"]?.AsInt() ?? 0;
        isDodge = entry["isDodge"]?.AsBoolean() ?? false;
        if (!isDodge && damage > 0)
        {
            isRout = entry["isRout"]?.AsBoolean() ?? false;
            isCrit = entry["isCrit"]?.AsBoolean() ?? false;
            isBlock = entry["isBlock"]?.AsBoolean() ?? false;
            pvpAttr = entry["pvpAttr"]?.AsInt() ?? 0;
        }
        Log();
    }

    /// <summary>Makes another record like this one, but for where it lands.</summary>
    public void Copy(DamageInfo other)
    {
        other.Clear();
        other.hitId = hitId;
        other.eid = eid;
        other.damage = damage;
        other.revenge = revenge;
        other.isCrit = isCrit;
        other.isRout = isRout;
        other.isBlock = isBlock;
        other.isDodge = isDodge;
        other.pvpAttr = pvpAttr;
    }

    public void Log()
    {
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Warning($"\t{eid} 's damage = {damage} revenge = {revenge} isDodge = {isDodge} isCrit = {isCrit}" +
                $" isRout = {isRout} isBlock = {isBlock} pvpAttr = {pvpAttr}");
    }
}

/// <summary>One blow as the client or the server computed it, to compare the two.</summary>
public sealed class TestDamageInfo
{
    public bool isClient;
    public long eid;
    public int damage;
    public int revenge;
    public int skillId;
    public float hurtRate;
    public int timeSeed;
    public int shield;
    public bool isCrit;
    public bool isRout;
    public bool isBlock;
    public bool isDodge;
    public double createTime;
    public float skillMultiple;

    public void Log() => LogHelper.Warning(new StringBuilder($"\n[ {(isClient ? "client" : "server")} ] ")
        .Append($"{eid} 's fdamage = {damage} seed = {timeSeed} rdamage = {revenge}\tskill = {skillId}")
        .Append($"\tshield = {shield}\thurtRate = {hurtRate}\tskillMultiple = {skillMultiple}\tisDodge = {isDodge}")
        .Append($"\tisCrit = {isCrit}\tisRout = {isRout}\tisBlock = {isBlock}").ToString());
}

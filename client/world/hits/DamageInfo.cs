using System.Text;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>A hit that the server has reported and that hasn't been shown yet.</summary>
public sealed class DamageInfo
{
    /// <summary>The ID of the attacker.</summary>
    public long hitId;
    /// <summary>The ID of the target.</summary>
    public long eid;
    public long damage;
    /// <summary>
    /// Returned damage. It is shown above the target: as healing if it is above 0, as damage if it is below 0.
    /// </summary>
    public int revenge;
    public bool isCrit;
    public bool isRout;
    public bool isBlock;
    public bool isDodge;
    /// <summary>The attribute that made a hit between players stronger, from 1, or 0 if there is none.</summary>
    public int pvpAttr;
    /// <summary>The hit as the table of the attack describes it, for example with its share of the damage.</summary>
    public HitBoxStruct? hitBox;
    /// <summary>The number of frames that the hit has waited.</summary>
    public int curCount;

    /// <summary>Resets everything except the attacker and the target.</summary>
    public void Clear()
    {
        damage = 0;
        revenge = 0;
        isCrit = isRout = isBlock = isDodge = false;
        pvpAttr = 0;
        hitBox = null;
        curCount = 0;
    }

    /// <summary>Reads a hit from the server. Only a hit with damage can be critical, blocked and so on.</summary>
    public void Parse(long hitterId, long targetId, SpObject entry)
    {
        hitId = hitterId;
        eid = targetId;
        // The object may have been used for another hit. This resets everything except the two IDs.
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

    /// <summary>Copies this hit to another record, except <see cref="hitBox"/>.</summary>
    public void Copy(DamageInfo target)
    {
        target.Clear();
        target.hitId = hitId;
        target.eid = eid;
        target.damage = damage;
        target.revenge = revenge;
        target.isCrit = isCrit;
        target.isRout = isRout;
        target.isBlock = isBlock;
        target.isDodge = isDodge;
        target.pvpAttr = pvpAttr;
    }

    public void Log()
    {
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Warning($"\t{eid} 's damage = {damage} revenge = {revenge} isDodge = {isDodge} isCrit = {isCrit}" +
                $" isRout = {isRout} isBlock = {isBlock} pvpAttr = {pvpAttr}");
    }
}

/// <summary>The result of a hit, as either the client or the server has computed it. The two results are compared.</summary>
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

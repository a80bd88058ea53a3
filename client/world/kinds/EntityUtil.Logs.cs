using System.Globalization;
using System.Numerics;
using System.Text;
using Engine;
using Kestrun.Game;

namespace Kestrun.Data;

/// <content>For those who look into fights: do client and server agree?</content>
public static partial class EntityUtil
{
    /// <summary>Seconds that a blow waits for its counterpart.</summary>
    private const double MAX_WAIT = 5;

    /// <summary>Revenge is rounded differently on both sides.</summary>
    private const int REVENGE_ROUNDING = 1;

    private static readonly Dictionary<(long Entity, int Seed), TestDamageInfo> mDamageDic = [];
    private static readonly List<(long, int)> mDelDamgeKey = [];

    /// <summary>Compares a blow as one side computed it with the other side's, whichever comes first.</summary>
    public static void LogDamage(TestDamageInfo info)
    {
        if (!mDamageDic.Remove((info.eid, info.timeSeed), out TestDamageInfo? other))
        {
            info.createTime = Time.ExactNow;
            mDamageDic.Add((info.eid, info.timeSeed), info);
            return;
        }
        if (Math.Abs((long)other.revenge - info.revenge) <= REVENGE_ROUNDING && other.damage == info.damage)
            return;
        LogHelper.Error("[error] damage is not equal !! please check the data !");
        other.Log();
        info.Log();
    }

    /// <summary>Tells of blows that only one side knows of, unless their target is gone or dead.</summary>
    public static void TickToCheckDamage(SceneManager scene)
    {
        foreach (var (key, info) in mDamageDic)
        {
            if (Time.ExactNow - info.createTime <= MAX_WAIT)
                continue;
            mDelDamgeKey.Add(key);
            if (scene.GetEntityData(info.eid) is not FightData data ||
                data.propertyData.GetLongProp(PropDefine.hp) <= 0)
                continue;
            LogHelper.Error("[error] damage is timeout ! please check it !");
            info.Log();
        }
        foreach (var key in mDelDamgeKey)
            mDamageDic.Remove(key);
        mDelDamgeKey.Clear();
    }

    public static void LogSkill(string head, AoiSkillData skill)
    {
        if (!GlobalConstant.IS_DEBUG_FIGHT)
            return;
        var text = new StringBuilder($"\n{head}{skill.skillID}\n\tskillLvl = {skill.skillLvl}")
            .Append($"\n\tpos = {ToText(skill.pos)}\n\tforward = {ToText(skill.forward)}")
            .Append($"\n\ttime = {skill.seed}\n\tstep = {skill.step}\n\tbullet = {skill.bullet}");
        AddTargets(text, "\n\ttarget counts = ", skill.targetList);
        AddTargets(text, "\n\treqList counts = ", skill.reqList);
        LogHelper.Info(text.ToString());
    }

    private static void AddTargets(StringBuilder text, string head, List<long>? targets)
    {
        if (targets is null)
            return;
        text.Append(head).Append(targets.Count);
        foreach (long target in targets)
            text.Append("\n\t\t").Append(target).Append(" , ");
    }

    internal static string ToText(Vector3 value) =>
        string.Format(CultureInfo.InvariantCulture, "({0:F1}, {1:F1}, {2:F1})", value.X, value.Y, value.Z);
}

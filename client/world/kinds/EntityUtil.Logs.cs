using System.Globalization;
using System.Numerics;
using System.Text;
using Engine;
using Kestrun.Game;

namespace Kestrun.Data;

/// <content>Logs whether client and server compute the same damage.</content>
public static partial class EntityUtil
{
    /// <summary>A hit that only the client or only the server has reported is logged after this many seconds.</summary>
    private const double MAX_WAIT = 5;

    /// <summary>
    /// Client and server round the returned damage ("revenge") differently. Their results may differ by this much.
    /// </summary>
    private const int REVENGE_ROUNDING = 1;

    private static readonly Dictionary<(long Entity, int Seed), TestDamageInfo> mDamageDic = [];
    private static readonly List<(long, int)> mDelDamgeKey = [];

    /// <summary>Compares the client's result for a hit with the server's, and logs a difference.</summary>
    public static void LogDamage(TestDamageInfo info)
    {
        // This method is called twice for each hit: with the client's result and with the server's.
        bool hasBothResults = mDamageDic.Remove((info.eid, info.timeSeed), out TestDamageInfo? other);
        if (!hasBothResults)
        {
            // Store the first result until the second one arrives.
            info.createTime = Time.ExactNow;
            mDamageDic.Add((info.eid, info.timeSeed), info);
            return;
        }
        // "Revenge" is returned damage. Client and server round it differently.
        bool isRevengeEqual = Math.Abs((long)other!.revenge - info.revenge) <= REVENGE_ROUNDING;
        if (isRevengeEqual && other.damage == info.damage)
            return;
        LogHelper.Error("[error] damage is not equal !! please check the data !");
        other.Log();
        info.Log();
    }

    /// <summary>
    /// Logs hits that only the client or only the server has reported. Ignores hits whose target is gone or dead.
    /// </summary>
    public static void TickToCheckDamage(SceneManager scene)
    {
        foreach (var (key, info) in mDamageDic)
        {
            if (Time.ExactNow - info.createTime <= MAX_WAIT)
                continue;
            mDelDamgeKey.Add(key);
            bool isTargetAlive = scene.GetEntityData(info.eid) is FightData target &&
                target.propertyData.GetLongProp(PropDefine.hp) > 0;
            if (!isTargetAlive)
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
        // Like the message to the server, the log calls the seed of the random numbers "time".
        var text = new StringBuilder($"\n{head}{skill.skillID}\n\tskillLvl = {skill.skillLvl}")
            .Append($"\n\tpos = {ToText(skill.pos)}\n\tforward = {ToText(skill.forward)}")
            .Append($"\n\ttime = {skill.seed}\n\tstep = {skill.step}\n\tbullet = {skill.bullet}");
        AppendTargets(text, "\n\ttarget counts = ", skill.targetList);
        AppendTargets(text, "\n\treqList counts = ", skill.reqList);
        LogHelper.Info(text.ToString());
    }

    private static void AppendTargets(StringBuilder text, string head, List<long>? targets)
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

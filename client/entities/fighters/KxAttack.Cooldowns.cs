using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>Cooldowns of skills.</content>
public sealed partial class KxAttack
{
    private const float DEFAULT_SPEED = 1;
    /// <summary>The values that the event for cooldowns contains.</summary>
    private const int STARTED = 1, ENDED = 0;

    private readonly OrderedDictionary<int, CDData> mCDDic = [];
    private float mCDSpeed = DEFAULT_SPEED;

    /// <summary>A cooldown that has started.</summary>
    private sealed class CDData
    {
        /// <summary>The time when the cooldown was last updated.</summary>
        public double curTime;
        /// <summary>Seconds that have passed, multiplied by the speed of cooldowns.</summary>
        public double passTime;
        /// <summary>The whole duration of the cooldown in seconds.</summary>
        public float maxTime;
    }

    public bool IsSkillAtCD(int skillId) => mCDDic.ContainsKey(skillId);

    /// <summary>Starts a cooldown. Skills without a cooldown in their row never get one.</summary>
    public void SetSkillCD(int skillId, float seconds)
    {
        if (ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skillId) is not { skillCD: > 0 } skill)
            return;
        mCDDic[skillId] = new() { curTime = Time.ExactNow, maxTime = seconds > 0 ? seconds : skill.skillCD };
        SendEvent(ComEvent.ATTACK_CD_EVENT, skillId, STARTED);
    }

    /// <summary>Ends a cooldown. The event for its end follows in the next update.</summary>
    public void ClearCD(int skillId)
    {
        if (mCDDic.TryGetValue(skillId, out CDData? cooldown))
            cooldown.passTime = cooldown.maxTime;
    }

    public void SetCDSpeed(float speed) => mCDSpeed = Math.Max(DEFAULT_SPEED, speed);

    public override void Loop()
    {
        double now = Time.ExactNow;
        for (int i = 0; i < mCDDic.Count; i++)
        {
            CDData cooldown = mCDDic.GetAt(i).Value;
            cooldown.passTime += (now - cooldown.curTime) * mCDSpeed;
            cooldown.curTime = now;
        }
        int index = 0;
        while (index < mCDDic.Count)
        {
            (int skillId, CDData cooldown) = mCDDic.GetAt(index);
            bool isOver = cooldown.passTime >= cooldown.maxTime;
            bool isRemoved = isOver && EndCooldown(skillId, cooldown);
            // If the cooldown was removed, the next one has moved to this index.
            if (!isRemoved)
                index++;
        }
    }

    /// <summary>
    /// Raises the event for the end of a cooldown and removes it. The cooldown still counts during the event, and a
    /// handler can start a new one.
    /// </summary>
    /// <returns>False if there is a new one.</returns>
    private bool EndCooldown(int skillId, CDData cooldown)
    {
        SendEvent(ComEvent.ATTACK_CD_EVENT, skillId, ENDED);
        bool isNew = mCDDic.TryGetValue(skillId, out CDData? current) && current != cooldown;
        if (isNew)
            return false;
        mCDDic.Remove(skillId);
        return true;
    }

    private void ClearCooldowns()
    {
        mCDDic.Clear();
        mCDSpeed = DEFAULT_SPEED;
    }
}

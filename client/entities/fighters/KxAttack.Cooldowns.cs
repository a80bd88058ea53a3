using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>Skills that rest for a while after their use.</content>
public sealed partial class KxAttack
{
    private const float USUAL_SPEED = 1;

    private readonly OrderedDictionary<int, CDData> mCDDic = [];
    private float mCDSpeed = USUAL_SPEED;

    private sealed class CDData
    {
        public double curTime;
        public double passTime;
        public float maxTime;
    }

    public bool IsSkillAtCD(int skillId) => mCDDic.ContainsKey(skillId);

    /// <summary>A skill that doesn't rest by its row never does.</summary>
    public void SetSkillCD(int skillId, float seconds)
    {
        if (ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skillId) is not { skillCD: > 0 } skill)
            return;
        mCDDic[skillId] = new() { curTime = Time.ExactNow, maxTime = seconds > 0 ? seconds : skill.skillCD };
        SendEvent(ComEvent.ATTACK_CD_EVENT, skillId, 1);
    }

    /// <summary>It ends in the next loop, as any other.</summary>
    public void ClearCD(int skillId)
    {
        if (mCDDic.TryGetValue(skillId, out CDData? cooldown))
            cooldown.passTime = cooldown.maxTime;
    }

    public void SetCDSpeed(float speed) => mCDSpeed = Math.Max(USUAL_SPEED, speed);

    public override void Loop()
    {
        double now = Time.ExactNow;
        for (int i = 0; i < mCDDic.Count; i++)
        {
            CDData cooldown = mCDDic.GetAt(i).Value;
            cooldown.passTime += (now - cooldown.curTime) * mCDSpeed;
            cooldown.curTime = now;
        }
        for (int i = 0; i < mCDDic.Count;)
        {
            (int skillId, CDData cooldown) = mCDDic.GetAt(i);
            if (cooldown.passTime < cooldown.maxTime || !End(skillId, cooldown))
                i++;
        }
    }

    /// <summary>Whoever hears of it still finds the skill at rest, and may let it rest anew.</summary>
    /// <returns>False in that case.</returns>
    private bool End(int skillId, CDData cooldown)
    {
        SendEvent(ComEvent.ATTACK_CD_EVENT, skillId, 0);
        return !mCDDic.TryGetValue(skillId, out CDData? now) || now == cooldown && mCDDic.Remove(skillId);
    }

    private void ForgetCooldowns()
    {
        mCDDic.Clear();
        mCDSpeed = USUAL_SPEED;
    }
}

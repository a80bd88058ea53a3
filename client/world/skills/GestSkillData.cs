namespace Kestrun.Data;

/// <summary>What buffs make of a fighter's skills: stronger ones, other ones.</summary>
public sealed class GestSkillData() : KxData(DataDefine.GestSkill, true, false)
{
    private const int NONE = -1;

    private readonly Dictionary<int, float> mSkillPower = [];
    private readonly Dictionary<int, float> mTypeSkillPower = [];
    private readonly Dictionary<int, int> mSKillChange = [];
    private readonly Dictionary<int, int> mCdSkill = [];

    public void AddSkillPower(int skillId, float power) => Add(mSkillPower, skillId, power);
    public void RemoveSkillPower(int skillId, float power) => Remove(mSkillPower, skillId, power);
    public void AddTypePower(int skillType, float power) => Add(mTypeSkillPower, skillType, power);
    public void RemoveTypePower(int skillType, float power) => Remove(mTypeSkillPower, skillType, power);

    /// <summary>What a skill gains by itself and by its type.</summary>
    [Given] public float GetSkillPower(int skillId, int skillType) =>
        mSkillPower.GetValueOrDefault(skillId) + mTypeSkillPower.GetValueOrDefault(skillType);

    /// <summary>From now on another skill comes in place of this one, with its levels.</summary>
    public void ChangeSkill(int gestSkillId, int skillId)
    {
        mSKillChange[gestSkillId] = skillId;
        scene.ShareLevels(gestSkillId, skillId);
    }

    public void RemoveSkill(int gestSkillId)
    {
        if (mSKillChange.Remove(gestSkillId, out int standIn))
            mCdSkill.Remove(standIn);
    }

    /// <returns>What comes in place of the skill, or -1.</returns>
    public int GetSkill(int gestSkillId) => mSKillChange.GetValueOrDefault(gestSkillId, NONE);

    /// <summary>Remembers who rests too when a skill begins that stands in for him.</summary>
    public void AddCDSkill(int standIn, int skillId) => mCdSkill[standIn] = skillId;

    /// <returns>That skill, once; -1 for none.</returns>
    public int GetCDSkill(int standIn) => mCdSkill.Remove(standIn, out int skillId) ? skillId : NONE;

    private static void Add(Dictionary<int, float> powers, int key, float power) =>
        powers[key] = powers.GetValueOrDefault(key) + power;

    private static void Remove(Dictionary<int, float> powers, int key, float power)
    {
        if (powers.TryGetValue(key, out float now))
            powers[key] = Math.Max(0, now - power);
    }
}

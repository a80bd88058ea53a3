namespace Kestrun.Data;

/// <summary>Changes of a fighter's skills by buffs: stronger skills, and skills that replace others.</summary>
public sealed class GestSkillData() : KxData(DataDefine.GestSkill, isAtOnce: true, isUpNotify: false)
{
    private const int NONE = -1;

    private readonly Dictionary<int, float> mSkillPower = [];
    private readonly Dictionary<int, float> mTypeSkillPower = [];
    /// <summary>The skills that replace others. The key is the replaced skill.</summary>
    private readonly Dictionary<int, int> mSKillChange = [];
    /// <summary>The replaced skills whose cooldown starts together with that of the replacement, which is the key.</summary>
    private readonly Dictionary<int, int> mCdSkill = [];

    public void AddSkillPower(int skillId, float power) => AddPower(mSkillPower, skillId, power);
    public void RemoveSkillPower(int skillId, float power) => RemovePower(mSkillPower, skillId, power);
    public void AddTypePower(int skillType, float power) => AddPower(mTypeSkillPower, skillType, power);
    public void RemoveTypePower(int skillType, float power) => RemovePower(mTypeSkillPower, skillType, power);

    /// <summary>Returns by how much a skill is stronger: the sum of its own bonus and the bonus for its type.</summary>
    [Given] public float GetSkillPower(int skillId, int skillType) =>
        mSkillPower.GetValueOrDefault(skillId) + mTypeSkillPower.GetValueOrDefault(skillType);

    /// <summary>Replaces a skill by another one, which gets the same levels.</summary>
    public void ChangeSkill(int gestSkillId, int skillId)
    {
        mSKillChange[gestSkillId] = skillId;
        scene.CopySkillLevels(gestSkillId, skillId);
    }

    public void RemoveSkill(int gestSkillId)
    {
        if (mSKillChange.Remove(gestSkillId, out int replacement))
            mCdSkill.Remove(replacement);
    }

    /// <summary>Returns the skill that replaces another one.</summary>
    /// <param name="gestSkillId">The replaced skill.</param>
    /// <returns>The skill that replaces it, or -1 if there is none.</returns>
    public int GetSkill(int gestSkillId) => mSKillChange.GetValueOrDefault(gestSkillId, NONE);

    /// <summary>Stores which skill a replacement stands for. The cooldowns of both skills start together.</summary>
    public void AddCDSkill(int replacement, int skillId) => mCdSkill[replacement] = skillId;

    /// <summary>Returns the skill that a replacement stands for, and removes the entry.</summary>
    /// <returns>The replaced skill, or -1 if there is no entry.</returns>
    public int GetCDSkill(int replacement)
    {
        bool hasEntry = mCdSkill.Remove(replacement, out int skillId);
        return hasEntry ? skillId : NONE;
    }

    private static void AddPower(Dictionary<int, float> powers, int key, float power) =>
        powers[key] = powers.GetValueOrDefault(key) + power;

    private static void RemovePower(Dictionary<int, float> powers, int key, float power)
    {
        if (powers.TryGetValue(key, out float current))
            powers[key] = Math.Max(0, current - power);
    }
}

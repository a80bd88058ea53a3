namespace Kestrun.Data;

/// <summary>What buffs make of a fighter's skills: stronger ones, other ones.</summary>
public sealed class GestSkillData() : KxData(DataDefine.GestSkill, true, false)
{
    public void AddSkillPower(int skillId, float power) => throw new NotImplementedException();
    public void RemoveSkillPower(int skillId, float power) => throw new NotImplementedException();
    public void AddTypePower(int skillType, float power) => throw new NotImplementedException();
    public void RemoveTypePower(int skillType, float power) => throw new NotImplementedException();
    public float GetSkillPower(int skillId, int skillType) => throw new NotImplementedException();
    public void ChangeSkill(int gestSkillId, int skillId) => throw new NotImplementedException();
    public void RemoveSkill(int gestSkillId) => throw new NotImplementedException();
    public int GetSkill(int gestSkillId) => throw new NotImplementedException();
    public void AddCDSkill(int gestSkillId, int skillId) => throw new NotImplementedException();
    public int GetCDSkill(int gestSkillId) => throw new NotImplementedException();
}

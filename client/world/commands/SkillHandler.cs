namespace Kestrun.Data;

/// <summary>Through this node the data lets its entity use a skill, or stop it.</summary>
public sealed class SkillHandler() : KxData(DataDefine.SkillHandler, true, false)
{
    public bool stopAttack;
    /// <summary>The skill to use; none before the first.</summary>
    public AoiSkillData? skillData;

    public void UseSkill()
    {
        stopAttack = false;
        DirtyData();
    }

    public void StopAttack()
    {
        stopAttack = true;
        DirtyData();
    }
}

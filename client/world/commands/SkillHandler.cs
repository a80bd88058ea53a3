namespace Kestrun.Data;

/// <summary>
/// A node that makes the entity use a skill, or stop the skill in use. Buffs and events from the server use it.
/// </summary>
public sealed class SkillHandler() : KxData(DataDefine.SkillHandler, isAtOnce: true, isUpNotify: false)
{
    public bool stopAttack;
    /// <summary>The skill to use, or null before the first one.</summary>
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

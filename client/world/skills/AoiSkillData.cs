using System.Numerics;

namespace Kestrun.Data;

/// <summary>One use of a skill, with its targets, position and direction.</summary>
public sealed class AoiSkillData() : KxData(DataDefine.AoiSkill, isAtOnce: true, isUpNotify: false)
{
    public int skillID;
    public int skillLvl;
    public int skillType;
    /// <summary>The seed of random numbers. All players use the same one, so they see the same result.</summary>
    public int seed;
    /// <summary>1 while the skill moves its user.</summary>
    public int canMove;
    public List<long>? targetList;
    /// <summary>The targets whose current properties this client still needs from the server.</summary>
    public List<long>? reqList;
    public Vector3 pos;
    public Vector3 forward;
    /// <summary>
    /// The number of the check box that found the targets, from 1. A check box is the moment at which an attack finds its
    /// targets.
    /// </summary>
    public int step;
    /// <summary>The ID of the bullet that hits the targets, or 0 for an attack without a bullet.</summary>
    public int bullet;

    /// <summary>Copies this use of a skill to another object, except <see cref="reqList"/> and the bullet.</summary>
    public void Copy(AoiSkillData? other)
    {
        if (other is null)
            return;
        other.skillType = skillType;
        other.seed = seed;
        other.canMove = canMove;
        other.skillID = skillID;
        other.skillLvl = skillLvl;
        other.pos = pos;
        other.forward = forward;
        other.step = step;
        other.targetList?.Clear();
        if (targetList is not null)
            (other.targetList ??= []).AddRange(targetList);
    }
}

public enum CDHandleType
{
    END = 0,
    START = 1,
    SPEED = 2,
    CLEAR = 3,
    SET_CD = 4,
}

/// <summary>A node through which cooldowns start, end or become faster.</summary>
public sealed class SkillCDData() : KxData(DataDefine.SkillCD, isAtOnce: true, isUpNotify: false)
{
    /// <summary>
    /// The new speed factor of all cooldowns. If <see cref="cdType"/> is <see cref="CDHandleType.SET_CD"/>, the length
    /// of one cooldown in seconds.
    /// </summary>
    public float speed;
    public int skillId;
    public CDHandleType cdType;

    public void Change(int skill, CDHandleType type)
    {
        skillId = skill;
        cdType = type;
        DirtyData();
    }

    public void SpeedUp(float factor, CDHandleType type)
    {
        speed = factor;
        cdType = type;
        DirtyData();
    }

    public void SetCD(int skill, float seconds)
    {
        // For this type of change, "speed" is the length of the cooldown.
        speed = seconds;
        Change(skill, CDHandleType.SET_CD);
    }
}

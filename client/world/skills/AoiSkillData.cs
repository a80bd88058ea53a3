using System.Numerics;

namespace Kestrun.Data;

/// <summary>One use of a skill.</summary>
public sealed class AoiSkillData() : KxData(DataDefine.AoiSkill, true, false)
{
    public int skillID;
    public int skillLvl;
    public int skillType;
    /// <summary>Everyone draws the same random numbers from it.</summary>
    public int seed;
    /// <summary>1 while the skill lets its user move.</summary>
    public int canMove;
    public List<long>? targetList;
    public List<long>? reqList;
    public Vector3 pos;
    public Vector3 forward;
    public int step;
    public int bullet;

    /// <summary>Makes another record like this one. Whom the server was asked about, and the bullet, stay behind.</summary>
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

/// <summary>Through this node a cooldown begins, ends or runs faster.</summary>
public sealed class SkillCDData() : KxData(DataDefine.SkillCD, true, false)
{
    /// <summary>A factor; for <see cref="CDHandleType.SET_CD"/>, seconds.</summary>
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
        speed = seconds;
        Change(skill, CDHandleType.SET_CD);
    }
}

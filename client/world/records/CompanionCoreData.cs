namespace Kestrun.Data;

// The core data of entities that belong to another entity.

public sealed class BulletCoreData : BaseCoreData
{
    /// <summary>The ID of the entity that fired the bullet.</summary>
    public long belongID;
    public int skillID;
    public int skillLvl;
    public AoiSkillData? skillData;

    public override void Copy(BaseCoreData? newData)
    {
        if (newData is not BulletCoreData other)
            return;
        base.Copy(other);
        other.belongID = belongID;
        other.skillID = skillID;
        other.skillLvl = skillLvl;
        other.skillData = skillData is null ? null : new AoiSkillData();
        skillData?.Copy(other.skillData);
    }
}

/// <summary>The core data of an item that follows the entity that wears it. Only the client creates it.</summary>
public sealed class FollowCoreData : BaseCoreData
{
    /// <summary>The ID of the entity that wears the item.</summary>
    public long belongID;

    public override void Parse(SpObject data, long entityId) { }

    public override void Copy(BaseCoreData? newData)
    {
        if (newData is not FollowCoreData other)
            return;
        base.Copy(other);
        other.belongID = belongID;
    }
}

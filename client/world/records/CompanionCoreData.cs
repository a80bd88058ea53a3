namespace Kestrun.Data;

// Those who only come with somebody else.

public sealed class BulletCoreData : BaseCoreData
{
    /// <summary>Who shot it.</summary>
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
        other.skillData = null;
        skillData?.Copy(other.skillData = new AoiSkillData());
    }
}

/// <summary>Something that an entity wears and that follows it. Only the client makes them.</summary>
public sealed class FollowCoreData : BaseCoreData
{
    /// <summary>Whom it follows.</summary>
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

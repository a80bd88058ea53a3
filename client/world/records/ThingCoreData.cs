using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Data;

// The core data of objects that lie on the ground or grow there.

public sealed class DropCoreData : BaseCoreData
{
    public long ownerId;
    public Dictionary<string, object?>? propList;
    /// <summary>The position from which the item fell.</summary>
    public Vector3 beginPos;

    public override void Parse(SpObject data, long entityId)
    {
        base.Parse(data, entityId);
        ParseText(data["extra"], "LootExtraInfo", extra =>
        {
            propList = [];
            ownerId = extra.GetRequired("ownerId").AsLong();
            beginPos = ProtoHelper.ToVector3(extra.GetRequired("origPos"));
            UpdateProp(extra, PropDefine.createTime);
            UpdateProp(extra, PropDefine.itemId);
            UpdateProp(extra, PropDefine.teamId);
        });
    }

    public override void Copy(BaseCoreData? newData)
    {
        if (newData is not DropCoreData other)
            return;
        base.Copy(other);
        other.ownerId = ownerId;
        other.beginPos = beginPos;
    }

    /// <summary>Copies a property from the record if it is a text or a whole number.</summary>
    public void UpdateProp(SpObject data, string prop)
    {
        if (data[prop] is { } value && (value.IsInt() || value.IsLong() || value.IsString()))
            (propList ??= [])[prop] = value.Value;
    }
}

public sealed class LootCoreData : BaseCoreData
{
    /// <summary>The path on which the loot flies to its owner.</summary>
    public string? param;
    /// <summary>The ID of the entity that the loot flies to.</summary>
    public long traceEid;
    /// <summary>The position where the loot lands first.</summary>
    public Vector3 targetPos;

    /// <summary>Reads loot that the server has sent. It stays where it is, because only scripts define flight paths.</summary>
    public override void Parse(SpObject data, long entityId)
    {
        base.Parse(data, entityId);
        targetPos = position;
        ParseText(data["extra"], "LootExtraInfo", extra => itemId = extra["itemId"]?.AsInt() ?? 0);
    }

    public override void Copy(BaseCoreData? newData)
    {
        if (newData is not LootCoreData other)
            return;
        // Loot has no name, profession or level, so this doesn't call the base method, which copies them, too.
        other.forward = forward;
        other.rotation = rotation;
        other.etype = etype;
        other.configID = configID;
        other.position = position;
        other.param = param;
        other.traceEid = traceEid;
        other.targetPos = targetPos;
    }
}

public sealed class PlantCoreData : BaseCoreData
{
    public PlantType plantType;
    public Dictionary<string, object?>? propList;

    public override void Parse(SpObject data, long entityId)
    {
        base.Parse(data, entityId);
        ParseText(data["extra"], "PlantExtraInfo", extra => propList = ToProps(extra["extraAttr"]));
    }

    public override void Copy(BaseCoreData? newData)
    {
        if (newData is not PlantCoreData other)
            return;
        base.Copy(other);
        other.plantType = plantType;
        other.config = config;
    }
}

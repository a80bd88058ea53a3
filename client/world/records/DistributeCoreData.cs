/*
 * Reads and copies the core data of entities that a level places. Each Parse override runs the
 * base version first, which reads the members common to these entities, and then decodes the
 * "extra" text with the schema for its own type. If that text is missing or damaged, ParseText
 * skips the callback and the fields keep their earlier values.
 */
using System.Numerics;

namespace Kestrun.Data;

/// <summary>The core data of entities that a level places.</summary>
public class DistributeCoreData : BaseCoreData
{
    public override void Parse(SpObject data, long entityId)
    {
        base.Parse(data, entityId);
        distData.groupId = data.GetRequired("groupId").AsInt();
        // Stays 0 unless a subclass reads an ID afterwards, as DoodadCoreData does.
        distData.distId = 0;
    }

    public override void Copy(BaseCoreData? newData)
    {
        // The pattern also rejects null, so nothing is copied then.
        if (newData is not DistributeCoreData other)
            return;
        base.Copy(other);
        other.distData.bornPos = distData.bornPos;
        other.distData.groupId = distData.groupId;
        other.distData.pathId = distData.pathId;
        other.distData.distId = distData.distId;
    }
}

public sealed class MonsterCoreData : DistributeCoreData
{
    public int initState = State.APPEAR;
    public int pathId;
    public Vector3 bornPos;
    public Dictionary<string, object?>? propList;

    public override void Parse(SpObject data, long entityId)
    {
        base.Parse(data, entityId);
        ParseText(data["extra"], "MonsterExtraInfo", extra =>
        {
            // Without the flag the state is left alone; a flag of false gives STAND.
            if (extra["isAppearing"] is { } isAppearing)
                initState = isAppearing.AsBoolean() ? State.APPEAR : State.STAND;
            propList = ToProps(extra["extraAttr"]);
        });
    }
}

public sealed class NpcCoreData : DistributeCoreData
{
    public Vector3 bornPos;
    public int pathId;

    public override void Parse(SpObject data, long entityId)
    {
        base.Parse(data, entityId);
        ParseText(data["extra"], "NpcExtraInfo", extra =>
        {
            // Once the text is decoded, both members are required, and a missing one throws out of
            // Parse.
            bornPos = ProtoHelper.ToVector3(extra.GetRequired("bornPos"));
            pathId = extra.GetRequired("pathId").AsInt();
        });
    }

    public override void Copy(BaseCoreData? newData)
    {
        if (newData is not NpcCoreData other)
            return;
        base.Copy(other);
        // Both objects then refer to the same row.
        other.config = config;
    }
}

/*
 * Adds to the level data who owns the object, what kind it is and, for teleporters and jumps,
 * where it leads. Parse reads the common members and then passes the decoded "extra" text to
 * ParseExtra, which may decode a second text nested inside it.
 */
namespace Kestrun.Data;

/// <summary>The core data of an object with a function in the level, such as a barrier or a teleporter.</summary>
public sealed class DoodadCoreData : DistributeCoreData
{
    private const int TELEPORTER = 2;
    private const int JUMP = 6;

    public int ownerType;
    public long owner;
    public int doodadType;

    public override void Parse(SpObject data, long entityId)
    {
        // This must run first, because it sets distId to 0 and ParseExtra then stores the real ID.
        base.Parse(data, entityId);
        ParseText(data["extra"], "DoodadExtraInfo", ParseExtra);
    }

    public override void Copy(BaseCoreData? newData)
    {
        if (newData is not DoodadCoreData other)
            return;
        base.Copy(other);
        other.config = config;
        other.ownerType = ownerType;
        other.owner = owner;
        other.doodadType = doodadType;
        // The base class copies only the group, path, level ID and birth position of distData, so
        // the destination is copied here.
        other.distData.sceneId = distData.sceneId;
        other.distData.isToSpawnPos = distData.isToSpawnPos;
        other.distData.toPos = distData.toPos;
        other.distData.jumpId = distData.jumpId;
    }

    private void ParseExtra(SpObject extra)
    {
        ownerType = extra.GetRequired("ownerType").AsInt();
        owner = extra.GetRequired("owner").AsLong();
        doodadType = extra.GetRequired("doodadType").AsInt();
        distData.distId = extra.GetRequired("distId").AsInt();
        // The index is optional; without it distIndex keeps its value, which is 0 in a new object.
        if (extra["index"] is { } index)
            distData.distIndex = index.AsInt();
        // The type, read above, decides which schema fits "extraData"; for other types that text
        // isn't read.
        if (doodadType == JUMP)
            ParseText(extra["extraData"], "JumpInfo", jump => distData.jumpId = jump.GetRequired("jumpId").AsInt());
        else if (doodadType == TELEPORTER)
            ParseText(extra["extraData"], "TeleporterInfo", teleporter =>
            {
                distData.sceneId = teleporter.GetRequired("sceneId").AsInt();
                distData.isToSpawnPos = teleporter.GetRequired("isToSpawnPos").AsBoolean();
                // Required even if isToSpawnPos is true.
                distData.toPos = ProtoHelper.ToVector3(teleporter.GetRequired("toPos"));
            });
    }
}

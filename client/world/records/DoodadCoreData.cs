namespace Kestrun.Data;

/// <summary>Something of the place that does something: it blocks the way, or leads elsewhere.</summary>
public sealed class DoodadCoreData : DistributeCoreData
{
    private const int TELEPORTER = 2;
    private const int JUMP = 6;

    public int ownerType;
    public long owner;
    public int doodadType;

    public override void Parse(SpObject data, long entityId)
    {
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
        other.distData.sceneId = distData.sceneId;
        other.distData.isToSpawnPos = distData.isToSpawnPos;
        other.distData.toPos = distData.toPos;
        other.distData.jumpId = distData.jumpId;
    }

    private void ParseExtra(SpObject extra)
    {
        ownerType = extra.Need("ownerType").AsInt();
        owner = extra.Need("owner").AsLong();
        doodadType = extra.Need("doodadType").AsInt();
        distData.distId = extra.Need("distId").AsInt();
        if (extra["index"] is { } index)
            distData.distIndex = index.AsInt();
        if (doodadType == JUMP)
            ParseText(extra["extraData"], "JumpInfo", jump => distData.jumpId = jump.Need("jumpId").AsInt());
        else if (doodadType == TELEPORTER)
            ParseText(extra["extraData"], "TeleporterInfo", teleporter =>
            {
                distData.sceneId = teleporter.Need("sceneId").AsInt();
                distData.isToSpawnPos = teleporter.Need("isToSpawnPos").AsBoolean();
                distData.toPos = ProtoHelper.ToVector3(teleporter.Need("toPos"));
            });
    }
}

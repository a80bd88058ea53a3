namespace Kestrun.Data;

public sealed class PlayerCoreData : BaseCoreData
{
    public int mapId;
    public Dictionary<string, object?>? propExtras;
    public bool isRobot;
    public string aiName = "";

    public override void Parse(SpObject data, long entityId)
    {
        base.Parse(data, entityId);
        ParseText(data["extra"], "PlayerExtraInfo", extra =>
        {
            magicalList = ProtoHelper.ToIntArray(extra["magicalList"]);
            propExtras = ToProps(extra["extraAttr"]);
        });
    }

    public override void Copy(BaseCoreData? newData)
    {
        if (newData is not PlayerCoreData other)
            return;
        base.Copy(other);
        other.mapId = mapId;
        other.isRobot = isRobot;
        other.aiName = aiName;
        other.magicalList = magicalList?.ToArray();
    }
}

namespace Kestrun.Data;

public sealed class DeputyCoreData : BaseCoreData
{
    private const int SPEED = 5;

    /// <summary>What a push tells of a deputy besides his strength.</summary>
    private static readonly string[] mPushed =
    [
        PropDefine.gangId, PropDefine.gangName, PropDefine.gangSuffix, PropDefine.titleId, PropDefine.honourId,
        PropDefine.pkMode, PropDefine.campId, PropDefine.titleArgs,
    ];

    public int[]? features;
    public Dictionary<string, object?>? propExtras;
    public Dictionary<string, object?>? fightAttrs;

    public override void Parse(SpObject data, long entityId)
    {
        base.Parse(data, entityId);
        ParseText(data["extra"], "DeputyExtraInfo", extra =>
        {
            magicalList = ProtoHelper.ToIntArray(extra["magicalList"]);
            propExtras = ToProps(extra["extraAttr"]);
        });
    }

    public override void Copy(BaseCoreData? newData)
    {
        if (newData is not DeputyCoreData other)
            return;
        base.Copy(other);
        other.magicalList = magicalList?.ToArray();
    }

    /// <param name="entityId">0 for one of the client's own.</param>
    public void ParsePush(SpObject data, long entityId)
    {
        id = entityId;
        etype = EntityType.Deputy;
        configID = data.Need("avatarId").AsInt();
        nickName = data.Need("name").AsString();
        prof = data.Need("prof").AsInt();
        level = data.Need("level").AsInt();
        position = ProtoHelper.ToVector3(data.Need("pos"));
        Face(ProtoHelper.ToVector3(data.Need("face")));
        magicalList = ProtoHelper.ToIntArray(data["magicalList"]);
        features = ProtoHelper.ToIntArray(data["feature"]);
        fightAttrs = ToProps(data["fightAttr"]);
        propExtras = new() { [PropDefine.speed] = SPEED };
        foreach (string prop in mPushed)
            UpdateProp(data, prop);
    }

    /// <summary>Takes a property over if it is a text or a number of up to 32 bits.</summary>
    public void UpdateProp(SpObject data, string prop)
    {
        if (data[prop] is { } value && (value.IsInt() || value.IsString()))
            (propExtras ??= [])[prop] = value.Value;
    }
}

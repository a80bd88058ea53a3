namespace Kestrun.Data;

public sealed class DeputyCoreData : BaseCoreData
{
    private const int SPEED = 5;

    /// <summary>The properties that <see cref="ParsePush"/> reads, in addition to the fight attributes.</summary>
    private static readonly string[] mPushedProps =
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

    /// <summary>Reads a deputy from a push event.</summary>
    /// <param name="entityId">0 if the client should choose an ID.</param>
    public void ParsePush(SpObject data, long entityId)
    {
        id = entityId;
        etype = EntityType.Deputy;
        configID = data.GetRequired("avatarId").AsInt();
        nickName = data.GetRequired("name").AsString();
        prof = data.GetRequired("prof").AsInt();
        level = data.GetRequired("level").AsInt();
        position = ProtoHelper.ToVector3(data.GetRequired("pos"));
        FaceDirection(ProtoHelper.ToVector3(data.GetRequired("face")));
        magicalList = ProtoHelper.ToIntArray(data["magicalList"]);
        features = ProtoHelper.ToIntArray(data["feature"]);
        fightAttrs = ToProps(data["fightAttr"]);
        propExtras = new() { [PropDefine.speed] = SPEED };
        foreach (string prop in mPushedProps)
            UpdateProp(data, prop);
    }

    /// <summary>Copies a property from the record if it is a text or a 32-bit number.</summary>
    public void UpdateProp(SpObject data, string prop)
    {
        if (data[prop] is { } value && (value.IsInt() || value.IsString()))
            (propExtras ??= [])[prop] = value.Value;
    }
}

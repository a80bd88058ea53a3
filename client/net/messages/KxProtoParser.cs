namespace Kestrun;

/// <summary>Reads the replies to one request into a record.</summary>
public class KxProtoParser
{
    private const string RET_CODE = "retcode";

    /// <summary>Made once by the derived parser.</summary>
    public KxProto? protoObj;

    /// <summary>A reply that has no code has succeeded.</summary>
    public void Parse(SpObject data)
    {
        if (data[RET_CODE] is { } code && protoObj is not null)
            protoObj.retCode = code.AsInt();
        ParseData(data);
    }

    public virtual void ParseData(SpObject data) { }
    public virtual void Reset() => protoObj?.Reset();
    public virtual void Clean() => protoObj?.Clean();
}

/// <summary>For those who read the reply's values themselves.</summary>
public sealed class CommonProtoParser : KxProtoParser
{
    public CommonProtoParser() => protoObj = new KxProto();

    public override void ParseData(SpObject data) => protoObj!.originObj = data;
}

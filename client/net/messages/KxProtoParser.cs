namespace Kestrun;

/// <summary>Reads the replies to one kind of request into a <see cref="KxProto"/>.</summary>
public class KxProtoParser
{
    private const string RET_CODE = "retcode";

    /// <summary>The object that receives the values of each reply. The derived parser creates it once.</summary>
    public KxProto? protoObj;

    /// <summary>Reads a reply. If it contains no code, the request has succeeded.</summary>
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

/// <summary>
/// A parser that stores the whole reply in <see cref="KxProto.originObj"/>, for callbacks that read its values
/// themselves.
/// </summary>
public sealed class CommonProtoParser : KxProtoParser
{
    public CommonProtoParser() => protoObj = new KxProto();

    public override void ParseData(SpObject data) => protoObj!.originObj = data;
}

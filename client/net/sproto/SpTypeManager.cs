namespace Kestrun;

/// <summary>Receives each type and protocol that the parser has read completely.</summary>
public interface SpProtoParserListener
{
    [Given] void OnNewType(SpType type);
    [Given] void OnNewProtocol(SpProtocol protocol);
}

/// <summary>
/// The types and protocols of a schema. They may refer to one another in any order. A type is complete when all types
/// that it refers to are declared, and only complete types can be encoded and decoded.
/// </summary>
public sealed class SpTypeManager : SpProtoParserListener
{
    private readonly Dictionary<string, SpProtocol> mProtocols = [];
    private readonly Dictionary<int, SpProtocol> mProtocolsByTag = [];
    private readonly Dictionary<string, SpType> mTypes = [];
    private readonly Dictionary<string, SpType> mIncompleteTypes = [];
    private readonly SpType mTypeInteger = new("integer");
    private readonly SpType mTypeString = new("string");
    private readonly SpType mTypeBoolean = new("boolean");
    private readonly SpCodec mCodec;

    public SpTypeManager()
    {
        OnNewType(mTypeInteger);
        OnNewType(mTypeString);
        OnNewType(mTypeBoolean);
        mCodec = new SpCodec(this);
    }

    public SpType Integer => mTypeInteger;
    public SpType String => mTypeString;
    public SpType Boolean => mTypeBoolean;
    public SpCodec Codec => mCodec;

    public static SpTypeManager Import(string text)
    {
        var manager = new SpTypeManager();
        new SpProtoParser(manager).Parse(text);
        return manager;
    }

    /// <summary>Adds a type, unless there is already a complete one with this name.</summary>
    public void OnNewType(SpType type)
    {
        if (GetType(type.Name) is not null)
            return;
        if (IsTypeComplete(type))
            mTypes.Add(type.Name, type);
        else
            mIncompleteTypes.Add(type.Name, type);
    }

    /// <summary>Adds a protocol, unless its name or its tag is already used.</summary>
    public void OnNewProtocol(SpProtocol protocol)
    {
        if (!mProtocols.ContainsKey(protocol.Name) && mProtocolsByTag.TryAdd(protocol.Tag, protocol))
            mProtocols.Add(protocol.Name, protocol);
    }

    public bool IsTypeComplete(SpType type) => type.CheckAndUpdate();

    /// <summary>Returns a type. Null if it is unknown or refers to an undeclared type.</summary>
    public SpType? GetType(string name)
    {
        if (mTypes.TryGetValue(name, out SpType? type))
            return type;
        if (!mIncompleteTypes.TryGetValue(name, out type) || !IsTypeComplete(type))
            return null;
        mIncompleteTypes.Remove(name);
        mTypes.Add(name, type);
        return type;
    }

    public SpType? GetTypeNoCheck(string name) =>
        mTypes.GetValueOrDefault(name) ?? mIncompleteTypes.GetValueOrDefault(name);

    public SpProtocol? GetProtocolByName(string name) => mProtocols.GetValueOrDefault(name);
    public SpProtocol? GetProtocolByTag(int tag) => mProtocolsByTag.GetValueOrDefault(tag);

    public bool IsBuildinType(SpType type) => GetKind(type) != SpValueKind.Record;

    internal SpValueKind GetKind(SpType type)
    {
        if (type == mTypeInteger)
            return SpValueKind.Integer;
        if (type == mTypeString)
            return SpValueKind.Text;
        return type == mTypeBoolean ? SpValueKind.Boolean : SpValueKind.Record;
    }
}

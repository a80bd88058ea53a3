namespace Kestrun;

/// <summary>Hears of each type and protocol that a parser has read to its end.</summary>
public interface SpProtoParserListener
{
    [Given] void OnNewType(SpType type);
    [Given] void OnNewProtocol(SpProtocol protocol);
}

/// <summary>
/// The types and protocols of a schema. They may refer to one another in any order: a type is complete as soon as all
/// that it names has been declared, and only complete types are encoded and decoded.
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

    /// <summary>The first complete type of a name stays.</summary>
    public void OnNewType(SpType type)
    {
        if (GetType(type.Name) is not null)
            return;
        if (IsTypeComplete(type))
            mTypes.Add(type.Name, type);
        else
            mIncompleteTypes.Add(type.Name, type);
    }

    /// <summary>The first protocol of a name or a tag stays.</summary>
    public void OnNewProtocol(SpProtocol protocol)
    {
        if (!mProtocols.ContainsKey(protocol.Name) && mProtocolsByTag.TryAdd(protocol.Tag, protocol))
            mProtocols.Add(protocol.Name, protocol);
    }

    public bool IsTypeComplete(SpType type) => type.CheckAndUpdate();

    /// <summary>Null also for a type that refers to an undeclared one.</summary>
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

    public bool IsBuildinType(SpType type) => KindOf(type) != SpValueKind.Record;

    internal SpValueKind KindOf(SpType type) =>
        type == mTypeInteger ? SpValueKind.Integer
        : type == mTypeString ? SpValueKind.Text
        : type == mTypeBoolean ? SpValueKind.Boolean
        : SpValueKind.Record;
}

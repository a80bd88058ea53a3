namespace Kestrun;

/// <summary>
/// Reads compiled schemas. A compiled schema is itself a message, whose types are described by <see cref="FORMAT"/>.
/// </summary>
internal static class SprotoSchema
{
    private const string FORMAT = """
        .type {
            .field {
                name 0 : string
                buildin 1 : integer
                type 2 : integer
                tag 3 : integer
                array 4 : boolean
                key 5 : integer
            }
            name 0 : string
            fields 1 : *field
        }
        .protocol {
            name 0 : string
            tag 1 : integer
            request 2 : integer
            response 3 : integer
            confirm 4 : boolean
        }
        .group {
            type 0 : *type
            protocol 1 : *protocol
        }

        """;

    /// <summary>The types to which the numbers in the field "buildin" refer.</summary>
    private static readonly string[] mBuiltInTypes = ["integer", "boolean", "string"];

    private static readonly SpTypeManager mFormat = SpTypeManager.Import(FORMAT);

    /// <summary>Reads a compiled schema. Returns null if it is invalid.</summary>
    public static SpTypeManager? Read(byte[] schema)
    {
        SpObject? group = mFormat.Codec.Decode("group", new SpStream(schema, 0, schema.Length, schema.Length));
        if (group?["type"]?.AsTable() is not { } types)
            return null;

        var manager = new SpTypeManager();
        // Fields and protocols refer to a type by its index in this array.
        SpObject[] typeRecords = [.. types.Select(pair => pair.Value!)];
        SpType[] readTypes = Array.ConvertAll(typeRecords, record => ReadType(manager, record, typeRecords));
        foreach (SpType type in readTypes)
            manager.OnNewType(type);
        foreach ((_, SpObject? protocol) in group["protocol"]?.AsTable() ?? [])
            manager.OnNewProtocol(ReadProtocol(protocol!, readTypes));
        group.DestroyObj();
        return manager;
    }

    private static SpType ReadType(SpTypeManager manager, SpObject typeRecord, SpObject[] typeRecords)
    {
        var type = new SpType(GetTypeName(typeRecord));
        foreach ((_, SpObject? field) in typeRecord["fields"]?.AsTable() ?? [])
        {
            int typeIndex = field!["type"]?.AsInt() ?? 0;
            string typeName = field["buildin"] is { } builtInIndex
                ? mBuiltInTypes[builtInIndex.AsInt()]
                : GetTypeName(typeRecords[typeIndex]);
            // An array can have a key: the field of its elements by which they are identified.
            string? key = field["key"] is { } keyTag ? FindFieldName(typeRecords[typeIndex], keyTag.AsInt()) : null;
            string name = field["name"]!.AsString()!;
            short tag = (short)field["tag"]!.AsInt();
            bool isArray = field["array"]?.AsBoolean() ?? false;
            type.AddField(new SpField(manager, name, tag, typeName, isArray, key));
        }

        return type;
    }

    private static string GetTypeName(SpObject typeRecord) => typeRecord["name"]?.AsString() ?? "";

    private static string? FindFieldName(SpObject typeRecord, int tag)
    {
        foreach ((_, SpObject? field) in typeRecord["fields"]?.AsTable() ?? [])
            if (field!["tag"]!.AsInt() == tag)
                return field["name"]?.AsString();
        return null;
    }

    private static SpProtocol ReadProtocol(SpObject protocol, SpType[] types)
    {
        return new SpProtocol(protocol["name"]!.AsString()!, protocol["tag"]!.AsInt())
        {
            Request = GetType("request"),
            Response = GetType("response"),
        };

        SpType? GetType(string part) => protocol[part] is { } index ? types[index.AsInt()] : null;
    }
}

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
        SpObject[] all = [.. types.Select(pair => pair.Value!)];
        string[] names = Array.ConvertAll(all, type => type["name"]?.AsString() ?? "");
        SpType[] read =
            [.. all.Select((type, i) => ReadType(manager, names, names[i], type["fields"]?.AsTable(), all))];
        foreach (SpType type in read)
            manager.OnNewType(type);
        foreach ((_, SpObject? protocol) in group["protocol"]?.AsTable() ?? [])
            manager.OnNewProtocol(ReadProtocol(protocol!, read));
        group.DestroyObj();
        return manager;
    }

    private static SpType ReadType(SpTypeManager manager, string[] names, string name, SpTable? fields, SpObject[] all)
    {
        var type = new SpType(name);
        foreach ((_, SpObject? field) in fields ?? [])
        {
            int index = field!["type"]?.AsInt() ?? 0;
            bool isPlain = field["buildin"] is not null;
            string typeName = isPlain ? mBuiltInTypes[field["buildin"]!.AsInt()] : names[index];
            string? key = field["key"] is { } tag ? FindFieldName(all[index], tag.AsInt()) : null;
            type.AddField(new SpField(manager, field["name"]!.AsString()!, (short)field["tag"]!.AsInt(), typeName,
                field["array"]?.AsBoolean() ?? false, key));
        }

        return type;
    }

    private static string? FindFieldName(SpObject type, int tag) => type["fields"]?.AsTable()?
        .FirstOrDefault(field => field.Value!["tag"]!.AsInt() == tag).Value?["name"]?.AsString();

    private static SpProtocol ReadProtocol(SpObject protocol, SpType[] types)
    {
        return new SpProtocol(protocol["name"]!.AsString()!, protocol["tag"]!.AsInt())
        {
            Request = TypeOf("request"),
            Response = TypeOf("response"),
        };

        SpType? TypeOf(string part) => protocol[part] is { } index ? types[index.AsInt()] : null;
    }
}

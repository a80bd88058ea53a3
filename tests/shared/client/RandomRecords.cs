namespace Kestrun.Tests;

/// <summary>
/// Creates records that fit the schemas but have random content: any field can be missing, and the values make no sense together.
/// </summary>
internal sealed class RandomRecords(Random random, SpTypeManager types)
{
    /// <summary>Numbers that have a meaning in some field: types, buffs, skills, scenes, and the limits of number types.</summary>
    private static readonly long[] mNumbers =
    [
        0, 1, 2, 3, 4, 5, 6, 8, 9, 12, 13, 20, 21, 101, 102, 103, 105, 110, 201, 202, 301, 401, 1003, 100_000, -1,
        int.MaxValue, int.MinValue, long.MaxValue, long.MinValue,
    ];

    private static readonly string[] mTexts =
    [
        "", "0", "Wren", "Wren\nWren", "<size=200>W</size>", "<quad name=hat size=99 width=99 />", "%s%n", "[[1, [", "[\"1\",\"2\"]",
        "\u202Eneddih", new('W', 2000),
    ];

    /// <summary>Types whose records are sent as encoded text, in fields that begin with "extra".</summary>
    private static readonly string[] mExtraTypes =
    [
        "MonsterExtraInfo", "NpcExtraInfo", "DoodadExtraInfo", "JumpInfo", "TeleporterInfo", "PlayerExtraInfo",
        "PetExtraInfo", "DeputyExtraInfo", "PlantExtraInfo", "LootExtraInfo",
    ];

    /// <summary>Returns the ID for a field that names an entity. By default a random one of the first that a server gives out.</summary>
    public Func<long> GetEntityId { get; init; } = () => random.Next(100, 140);

    /// <summary>Creates a record and encodes it.</summary>
    /// <param name="typeName">The name of its type in the schemas.</param>
    public byte[] CreateEncoded(string typeName)
    {
        SpType type = types.GetType(typeName)!;
        SpObject record = Create(type);
        var stream = new SpStream(1 << 16);
        types.Codec.Encode(type, record, stream);
        record.DestroyObj();
        return stream.Buffer[..stream.Position];
    }

    public SpObject Create(SpType type)
    {
        SpObject record = ProtoHelper.GetObj();
        foreach (SpField field in type.Fields.Values)
        {
            bool isMissing = random.Next(8) == 0;
            if (!isMissing)
                record.Insert(field.Name, CreateField(field));
        }
        return record;
    }

    public object CreateField(SpField field) => field.IsTable ? CreateList(field) : CreateValue(field);

    private SpObject CreateList(SpField field)
    {
        SpObject list = ProtoHelper.GetObj();
        for (int i = random.Next(4); i > 0; i--)
            list.Append(CreateValue(field));
        return list;
    }

    private object CreateValue(SpField field) => field.TypeName switch
    {
        "integer" => CreateNumber(field.Name),
        "boolean" => random.Next(2) == 0,
        "string" => CreateText(field.Name),
        _ => Create(field.Type!),
    };

    private string CreateText(string fieldName)
    {
        if (!fieldName.StartsWith("extra", StringComparison.Ordinal))
            return mTexts[random.Next(mTexts.Length)];
        string typeName = mExtraTypes[random.Next(mExtraTypes.Length)];
        return Convert.ToBase64String(CreateEncoded(typeName));
    }

    /// <summary>Returns a number for a field. Seven of eight numbers for the field "eid" are from <see cref="GetEntityId"/>.</summary>
    private object CreateNumber(string fieldName)
    {
        if (fieldName == "eid" && random.Next(8) > 0)
            return GetEntityId();
        long number = mNumbers[random.Next(mNumbers.Length)];
        return number is >= int.MinValue and <= int.MaxValue ? (int)number : number;
    }
}

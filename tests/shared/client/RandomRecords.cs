namespace Kestrun.Tests;

/// <summary>Makes records that are well-formed but senseless: a member may be missing, and mean anything.</summary>
internal sealed class RandomRecords(Random random, SpTypeManager types)
{
    /// <summary>Numbers that mean something: types, buffs, skills, scenes, and the ends of ranges.</summary>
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

    /// <summary>What records of entities carry as text.</summary>
    private static readonly string[] mExtras =
    [
        "MonsterExtraInfo", "NpcExtraInfo", "DoodadExtraInfo", "JumpInfo", "TeleporterInfo", "PlayerExtraInfo",
        "PetExtraInfo", "DeputyExtraInfo", "PlantExtraInfo", "LootExtraInfo",
    ];

    /// <summary>Somebody who may be there.</summary>
    public Func<long> Somebody { get; init; } = () => random.Next(100, 140);

    /// <param name="name">That of its type in the schemas.</param>
    public byte[] Write(string name)
    {
        SpType type = types.GetType(name)!;
        SpObject record = Make(type);
        var stream = new SpStream(1 << 16);
        types.Codec.Encode(type, record, stream);
        record.DestroyObj();
        return stream.Buffer[..stream.Position];
    }

    public SpObject Make(SpType type)
    {
        SpObject record = ProtoHelper.GetObj();
        foreach (SpField field in type.Fields.Values)
        {
            if (random.Next(8) > 0)
                record.Insert(field.Name, MakeMember(field));
        }
        return record;
    }

    public object MakeMember(SpField field) => field.IsTable ? MakeList(field) : MakeValue(field);

    private SpObject MakeList(SpField field)
    {
        SpObject list = ProtoHelper.GetObj();
        for (int i = random.Next(4); i > 0; i--)
            list.Append(MakeValue(field));
        return list;
    }

    private object MakeValue(SpField field) => field.TypeName switch
    {
        "integer" => MakeNumber(field.Name),
        "boolean" => random.Next(2) == 0,
        "string" => field.Name.StartsWith("extra", StringComparison.Ordinal)
            ? Convert.ToBase64String(Write(mExtras[random.Next(mExtras.Length)]))
            : mTexts[random.Next(mTexts.Length)],
        _ => Make(field.Type!),
    };

    /// <summary>Most are about somebody who is there.</summary>
    private object MakeNumber(string name)
    {
        if (name == "eid" && random.Next(8) > 0)
            return Somebody();
        long number = mNumbers[random.Next(mNumbers.Length)];
        return number is >= int.MinValue and <= int.MaxValue ? (int)number : number;
    }
}

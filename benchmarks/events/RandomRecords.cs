/*
 * Builds random records from the protocol schemas and encodes them as bytes. Write drives the
 * work: Make fills a table field by field and takes the contents from MakeList and MakeValue,
 * which lead back to Make for nested types and to Write for records carried as text. They share
 * one Random, so what a record holds depends on the calls made before it.
 */
namespace Kestrun.Benchmarks;

/// <summary>Makes records that are well-formed but senseless: a member may be missing, and mean anything.</summary>
internal sealed class RandomRecords(Random random)
{
    /// <summary>Numbers that mean something: types, buffs, skills, scenes, and the ends of ranges.</summary>
    private static readonly long[] mNumbers =
    [
        0, 1, 2, 3, 4, 5, 6, 8, 9, 12, 13, 20, 21, 101, 102, 103, 105, 110, 201, 202, 301, 401, 1003, 100_000, -1,
        int.MaxValue, int.MinValue, long.MaxValue, long.MinValue,
    ];

    /// <summary>What records of entities carry as text.</summary>
    private static readonly string[] mExtras =
    [
        "MonsterExtraInfo", "NpcExtraInfo", "DoodadExtraInfo", "JumpInfo", "TeleporterInfo", "PlayerExtraInfo",
        "PetExtraInfo", "DeputyExtraInfo", "PlantExtraInfo", "LootExtraInfo",
    ];

    private readonly SpTypeManager mTypes = SpTypeManager.Import(
        string.Concat(ResourceDefine.protoDefines.Select(name => ResourceHelper.LoadTxt($"Proto/{name}.txt"))));

    /// <param name="name">That of its type in the schemas.</param>
    public byte[] Write(string name)
    {
        SpType type = mTypes.GetType(name)!;
        SpObject record = Make(type);
        var stream = new SpStream(1 << 16);
        mTypes.Codec.Encode(type, record, stream);
        record.DestroyObj();
        // The range copies the written part, so the result doesn't hold on to the 64 KB buffer.
        return stream.Buffer[..stream.Position];
    }

    private SpObject Make(SpType type)
    {
        SpObject record = ProtoHelper.GetObj();
        foreach (SpField field in type.Fields.Values)
        {
            // About one field in eight is left out. A type that contains itself comes to an end
            // only through such a gap or an empty list.
            if (random.Next(8) == 0)
                continue;
            if (field.IsTable)
                record.Insert(field.Name, MakeList(field));
            else
                record.Insert(field.Name, MakeValue(field));
        }
        return record;
    }

    private SpObject MakeList(SpField field)
    {
        SpObject list = ProtoHelper.GetObj();
        // Gives 0 to 3 items, so empty lists occur too.
        for (int i = random.Next(4); i > 0; i--)
            list.Append(MakeValue(field));
        return list;
    }

    /// <summary>
    /// A type name other than the three basic ones is taken for a nested record, so the field must
    /// have its Type then.
    /// </summary>
    private object MakeValue(SpField field) => field.TypeName switch
    {
        "integer" => MakeNumber(field.Name),
        "boolean" => random.Next(2) == 0,
        "string" => field.Name.StartsWith("extra", StringComparison.Ordinal)
            ? Convert.ToBase64String(Write(mExtras[random.Next(mExtras.Length)]))
            : new string('x', random.Next(20)),
        _ => Make(field.Type!),
    };

    /// <summary>Most are about somebody who is there.</summary>
    private object MakeNumber(string name)
    {
        // Seven of eight IDs lie between 100 and 139; the others are drawn from mNumbers like the
        // rest.
        if (name == "eid" && random.Next(8) > 0)
            return random.Next(100, 140);
        long number = mNumbers[random.Next(mNumbers.Length)];
        return number is >= int.MinValue and <= int.MaxValue ? (int)number : number;
    }
}

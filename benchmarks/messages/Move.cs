/*
 * Holds the test data of the message benchmarks. Move.Create derives a move from its index alone,
 * so each run gets the same values, and the two conversions carry them over to sproto and
 * protobuf, while MessagePack serializes the classes directly by their keys.
 */
using MessagePack;

namespace Kestrun.Benchmarks;

/// <summary>The moves of several entities, in the form that MessagePack needs.</summary>
[MessagePackObject]
public sealed class MoveBatch
{
    [Key(0)] public Move[] records = [];
}

/// <summary>The position and the target of an entity that walks, in centimetres.</summary>
[MessagePackObject]
public sealed class Move
{
    /// <summary>
    /// The number is the position of the value in the MessagePack array, so the keys must stay
    /// distinct.
    /// </summary>
    [Key(0)] public long eid;
    [Key(1)] public long curx;
    [Key(2)] public long cury;
    [Key(3)] public long curz;
    [Key(4)] public long tarx;
    [Key(5)] public long tary;
    [Key(6)] public long tarz;
    [Key(7)] public int speed;
    [Key(8)] public bool isSkilling;
    [Key(9)] public string name = "";

    /// <summary>
    /// For example, 41 gives the ID 70,000,000,041, which needs more than 32 bits, curx 13,616,
    /// tarx 13,771, isSkilling false and the name "Rune archer 1". The target is 155 away in x and
    /// 100 in z for each index.
    /// </summary>
    public static Move Create(int i) => new()
    {
        eid = 70_000_000_000 + i,
        curx = 12_345 + 31 * i,
        cury = 210 + i % 9,
        curz = -8_000 + 17 * i,
        tarx = 12_500 + 31 * i,
        tary = 214 + i % 7,
        tarz = -7_900 + 17 * i,
        speed = 500,
        isSkilling = i % 5 == 0,
        name = $"Rune archer {i % 40}",
    };

    public SpObject ToSproto()
    {
        SpObject tree = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        // The key is the name of the C# field, so renaming a field here also requires the change
        // in the benchmark's schema.
        tree.Insert(nameof(eid), eid);
        tree.Insert(nameof(curx), curx);
        tree.Insert(nameof(cury), cury);
        tree.Insert(nameof(curz), curz);
        tree.Insert(nameof(tarx), tarx);
        tree.Insert(nameof(tary), tary);
        tree.Insert(nameof(tarz), tarz);
        tree.Insert(nameof(speed), speed);
        tree.Insert(nameof(isSkilling), isSkilling);
        tree.Insert(nameof(name), name);
        return tree;
    }

    public Protobuf.Record ToProtobuf() => new()
    {
        Eid = eid,
        Curx = curx,
        Cury = cury,
        Curz = curz,
        Tarx = tarx,
        Tary = tary,
        Tarz = tarz,
        Speed = speed,
        IsSkilling = isSkilling,
        Name = name,
    };
}

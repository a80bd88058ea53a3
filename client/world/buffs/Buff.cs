namespace Kestrun.Data;

/// <summary>A buff that an entity has when the server first tells of it.</summary>
public sealed class Buff
{
    public int buffId;
    public int layer;
    /// <summary>Milliseconds, as is the duration.</summary>
    public int passTime;
    public int duration;
    public long creator;

    public static Buff Parse(SpObject record) => new()
    {
        buffId = record.Need("id").AsInt(),
        layer = record.Need("curLayer").AsInt(),
        passTime = record.Need("totalTick").AsInt(),
        duration = record.Need("duration").AsInt(),
        creator = record.Need("creator").AsLong(),
    };
}

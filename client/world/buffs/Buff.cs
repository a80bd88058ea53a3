namespace Kestrun.Data;

/// <summary>A buff that an entity already has when the server first sends the entity.</summary>
public sealed class Buff
{
    public int buffId;
    public int layer;
    /// <summary>The elapsed time in milliseconds. The duration is in milliseconds, too.</summary>
    public int passTime;
    public int duration;
    public long creator;

    public static Buff Parse(SpObject record) => new()
    {
        buffId = record.GetRequired("id").AsInt(),
        layer = record.GetRequired("curLayer").AsInt(),
        passTime = record.GetRequired("totalTick").AsInt(),
        duration = record.GetRequired("duration").AsInt(),
        creator = record.GetRequired("creator").AsLong(),
    };
}

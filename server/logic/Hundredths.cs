using System.Numerics;

namespace Kestrun.Server;

/// <summary>Places and directions as messages and files hold them: each part by itself, in whole hundredths.</summary>
internal static class Hundredths
{
    private const float ONE = 100;

    public static long[] From(Vector3 vector) => [From(vector.X), From(vector.Y), From(vector.Z)];
    public static Vector3 ToVector(long[] parts) => new Vector3(parts[0], parts[1], parts[2]) / ONE;

    /// <param name="name">"pos" for the members "posx", "posy" and "posz".</param>
    public static void InsertVector(this SpObject record, string name, Vector3 vector)
    {
        record.Insert(name + "x", From(vector.X));
        record.Insert(name + "y", From(vector.Y));
        record.Insert(name + "z", From(vector.Z));
    }

    /// <summary>The counterpart of <see cref="InsertVector"/>.</summary>
    public static Vector3 ReadVector(this SpObject record, string name = "") =>
        ToVector([record.Need(name + "x").AsLong(), record.Need(name + "y").AsLong(), record.Need(name + "z").AsLong()]);

    public static long From(float value) => (long)MathF.Round(value * ONE);
}

using System.Numerics;

namespace Kestrun.Server;

/// <summary>
/// Converts vectors to the form that messages and files use, in which each coordinate is a whole number of hundredths.
/// </summary>
internal static class FixedPoint
{
    private const float FACTOR = 100;

    public static long[] From(Vector3 vector) => [From(vector.X), From(vector.Y), From(vector.Z)];
    public static Vector3 ToVector(long[] parts) => new Vector3(parts[0], parts[1], parts[2]) / FACTOR;

    /// <summary>Adds a vector to a record, in one field for each coordinate.</summary>
    /// <param name="name">The common part of the fields' names: "pos" for "posx", "posy" and "posz".</param>
    public static void InsertVector(this SpObject record, string name, Vector3 vector)
    {
        record.Insert(name + "x", From(vector.X));
        record.Insert(name + "y", From(vector.Y));
        record.Insert(name + "z", From(vector.Z));
    }

    /// <summary>Reads a vector from the fields that <see cref="InsertVector"/> writes.</summary>
    public static Vector3 ReadVector(this SpObject record, string name = "") =>
        ToVector([record.GetRequired(name + "x").AsLong(), record.GetRequired(name + "y").AsLong(),
            record.GetRequired(name + "z").AsLong()]);

    public static long From(float value) => (long)MathF.Round(value * FACTOR);
}

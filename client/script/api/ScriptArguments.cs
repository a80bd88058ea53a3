using System.Numerics;
using Lua;

namespace Kestrun;

/// <summary>What no type can say of an argument. A script that gives anything else hears of it at once.</summary>
internal static class ScriptArguments
{
    /// <summary>Metres. Beyond them a step no longer changes a place, and ways there have no length.</summary>
    private const float FARTHEST = 1e6f;

    /// <summary>An entity at a place that isn't one would be lost for good.</summary>
    public static Vector3 Place(float x, float y, float z) => Place(new Vector3(x, y, z));

    public static Vector3 Place(Vector3 place) => place.Length() <= FARTHEST
        ? place
        : throw new LuaArgumentException(
            $"three numbers up to a million expected, got ({place.X}, {place.Y}, {place.Z})");

    public static Quaternion Turn(float x, float y, float z, float w)
    {
        float length = new Vector4(x, y, z, w).Length();
        return length > 0 && float.IsFinite(length)
            ? new Quaternion(x, y, z, w)
            : throw new LuaArgumentException($"a rotation expected, got ({x}, {y}, {z}, {w})");
    }

    public static float Number(float value, string name) => float.IsFinite(value)
        ? value
        : throw new LuaArgumentException($"a finite {name} expected, got {value}");
}

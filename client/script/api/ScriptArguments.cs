using System.Numerics;
using Lua;

namespace Kestrun;

/// <summary>
/// Checks what the types of arguments can't express, so that a script with a wrong argument gets an error immediately.
/// </summary>
internal static class ScriptArguments
{
    /// <summary>
    /// The maximum distance from the origin in metres. Beyond it, numbers are too inexact to move an entity or to
    /// measure a path.
    /// </summary>
    private const float MAX_DISTANCE = 1e6f;

    /// <summary>
    /// Checks a position. An entity that was moved to an invalid position could never be found again.
    /// </summary>
    public static Vector3 CheckPosition(float x, float y, float z) => CheckPosition(new Vector3(x, y, z));

    public static Vector3 CheckPosition(Vector3 position) => position.Length() <= MAX_DISTANCE
        ? position
        : throw new LuaArgumentException(
            $"three numbers up to a million expected, got ({position.X}, {position.Y}, {position.Z})");

    public static Quaternion CheckRotation(float x, float y, float z, float w)
    {
        float length = new Vector4(x, y, z, w).Length();
        return length > 0 && float.IsFinite(length)
            ? new Quaternion(x, y, z, w)
            : throw new LuaArgumentException($"a rotation expected, got ({x}, {y}, {z}, {w})");
    }

    public static float CheckNumber(float value, string name) => float.IsFinite(value)
        ? value
        : throw new LuaArgumentException($"a finite {name} expected, got {value}");
}

/*
 * Moves the engine's time forward by hand: Advance adds one step to both clocks and stores it as
 * Delta, writing each property by reflection.
 */
using System.Reflection;
using Engine;

namespace Kestrun.Tests.Util;

/// <summary>Holds the engine's clocks.</summary>
internal static class EngineClock
{
    public static void Advance(double seconds)
    {
        Set(nameof(Time.RealNow), Time.RealNow + seconds);
        Set(nameof(Time.Now), Time.Now + (float)seconds);
        Set(nameof(Time.Delta), (float)seconds);
    }

    /// <summary>
    /// SetValue doesn't narrow a double to a float, so callers must cast first.
    /// </summary>
    private static void Set(string property, object value) =>
        typeof(Time).GetProperty(property, BindingFlags.Public | BindingFlags.Static)!.SetValue(null, value);
}

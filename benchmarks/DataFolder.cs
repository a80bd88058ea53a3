using System.Runtime.CompilerServices;

namespace Kestrun.Benchmarks;

/// <summary>Makes the benchmarks write to a folder of their own, so that the player's settings stay as they are.</summary>
internal static class DataFolder
{
    [ModuleInitializer]
    internal static void Set() =>
        Environment.SetEnvironmentVariable("XDG_DATA_HOME", Path.Combine(AppContext.BaseDirectory, "data"));
}

using System.Runtime.CompilerServices;

namespace Kestrun.Benchmarks;

/// <summary>Nothing that is measured writes where the player's own settings lie.</summary>
internal static class Places
{
    [ModuleInitializer]
    internal static void Choose() =>
        Environment.SetEnvironmentVariable("XDG_DATA_HOME", Path.Combine(AppContext.BaseDirectory, "data"));
}

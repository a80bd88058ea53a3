using System.Runtime.InteropServices;
using Engine;
using Lua;

namespace Kestrun.Game;

/// <summary>
/// What the game needs of the system. Whoever gets the game as a folder has never built it, and may lack some.
/// </summary>
public static class SystemLibraries
{
    /// <summary>Any of these will do.</summary>
    private static readonly string[] mSsl = ["libssl.so.3", "libssl.so.1.1"];

    /// <summary>Beside a window, by their Debian packages.</summary>
    private static readonly (string Package, Func<bool> IsThere)[] mNeeded =
    [
        ("libssl3", () => !OperatingSystem.IsLinux() || Array.Exists(mSsl, file => NativeLibrary.TryLoad(file, out _))),
        ("liblua5.3-0", () => LuaLibrary.IsInstalled),
        ("lua-cjson", () => LuaLibrary.IsInstalled && LuaLibrary.FindOpener("cjson") != 0),
        ("lua-lpeg", () => LuaLibrary.IsInstalled && LuaLibrary.FindOpener("lpeg") != 0),
    ];

    /// <summary>What is missing, and what to do; null when all is there.</summary>
    public static string? FindFault()
    {
        string missing = string.Join(' ',
            [.. XDisplay.MissingPackages, .. mNeeded.Where(library => !library.IsThere()).Select(library => library.Package)]);
        if (missing == "")
            return null;
        // There they lie beside the program.
        return OperatingSystem.IsWindows()
            ? $"The game's folder isn't whole any more:\n{missing}\n\nPlease install the game again."
            : $"The game needs what this system hasn't got yet:\n{missing}\n\n" +
                $"On Debian and Ubuntu this installs it:\nsudo apt install {missing}";
    }
}

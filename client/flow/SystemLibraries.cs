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

    /// <summary>Beside a window, by their Debian packages and by their files on Windows.</summary>
    private static readonly (string Package, string File, Func<bool> IsThere)[] mNeeded =
    [
        ("libssl3", "", () => !OperatingSystem.IsLinux() || Array.Exists(mSsl, file => NativeLibrary.TryLoad(file, out _))),
        ("liblua5.3-0", "lua53.dll", () => LuaLibrary.IsInstalled),
        ("lua-cjson", "cjson.dll", () => HasModule("cjson")),
        ("lua-lpeg", "lpeg.dll", () => HasModule("lpeg")),
    ];

    /// <summary>What is missing, and what to do; null when all is there.</summary>
    public static string? FindFault()
    {
        bool isWindows = OperatingSystem.IsWindows();
        string missing = string.Join(' ', [.. XDisplay.MissingPackages,
            .. mNeeded.Where(library => !library.IsThere()).Select(library => isWindows ? library.File : library.Package)]);
        if (missing == "")
            return null;
        // There they lie beside the program.
        return isWindows
            ? $"The game's folder isn't whole any more:\n{missing}\n\nPlease install the game again."
            : $"The game needs what this system hasn't got yet:\n{missing}\n\n" +
                $"On Debian and Ubuntu this installs it:\nsudo apt install {missing}";
    }

    /// <summary>Without Lua nobody can tell. Who installs that installs them too, and where they are files they lie there.</summary>
    private static bool HasModule(string name) =>
        LuaLibrary.IsInstalled ? LuaLibrary.FindOpener(name) != 0 : OperatingSystem.IsWindows();
}

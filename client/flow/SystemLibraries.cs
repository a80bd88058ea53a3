using System.Runtime.InteropServices;
using Engine;
using Lua;

namespace Kestrun.Game;

/// <summary>
/// Finds out whether the system has the libraries that the game needs. Players who got the game as a finished folder
/// may lack some.
/// </summary>
public static class SystemLibraries
{
    /// <summary>The versions of the SSL library. One of them is enough.</summary>
    private static readonly string[] mSslLibraries = ["libssl.so.3", "libssl.so.1.1"];

    /// <summary>
    /// The libraries that the game needs in addition to those for its window. Each row contains the name of the Debian
    /// package, the name of the file on Windows, and a test whether the library is installed.
    /// </summary>
    private static readonly (string Package, string File, Func<bool> IsInstalled)[] mRequiredLibraries =
    [
        ("libssl3", "", HasSslLibrary),
        ("liblua5.3-0", "lua53.dll", () => LuaLibrary.IsInstalled),
        ("lua-cjson", "cjson.dll", () => HasLuaModule("cjson")),
        ("lua-lpeg", "lpeg.dll", () => HasLuaModule("lpeg")),
    ];

    /// <summary>Returns a message for the player that names the missing libraries, or null if all are there.</summary>
    public static string? FindProblem()
    {
        bool isWindows = OperatingSystem.IsWindows();
        List<string> missingLibraries = [.. X11Display.MissingPackages];
        foreach (var (package, file, isInstalled) in mRequiredLibraries)
        {
            if (!isInstalled())
                missingLibraries.Add(isWindows ? file : package);
        }

        if (missingLibraries.Count == 0)
            return null;
        string missing = string.Join(' ', missingLibraries);
        // On Windows the libraries are files in the game's folder.
        return isWindows
            ? $"Some files are missing in the game's folder:\n{missing}\n\nPlease install the game again."
            : $"The game needs these packages, which aren't installed:\n{missing}\n\n" +
                $"On Debian and Ubuntu, this command installs them:\nsudo apt install {missing}";
    }

    /// <summary>Returns whether the SSL library is installed. Only Linux needs it.</summary>
    private static bool HasSslLibrary() =>
        !OperatingSystem.IsLinux() || Array.Exists(mSslLibraries, file => NativeLibrary.TryLoad(file, out _));

    /// <summary>
    /// Returns whether a Lua module is installed. If Lua itself is missing, this can't be tested. Then the module
    /// counts as missing on Linux, where one command installs everything. On Windows it counts as installed, because it
    /// is a file in the game's folder.
    /// </summary>
    private static bool HasLuaModule(string name) =>
        LuaLibrary.IsInstalled ? LuaLibrary.FindOpener(name) != 0 : OperatingSystem.IsWindows();
}

using System.Reflection;
using System.Runtime.InteropServices;

namespace Lua;

/// <summary>Finds the native libraries of Lua and of Lua modules that are written in C.</summary>
public static class LuaLibrary
{
    private const int RTLD_NOW = 2;
    /// <summary>The value of RTLD_GLOBAL, which lets other libraries use the functions of the opened one.</summary>
    private static readonly int mGlobalFlag = OperatingSystem.IsMacOS() ? 8 : 0x100;

    private static readonly string mFileName = GetFileName();
    private static readonly Lazy<nint> mLuaLibrary = new(() => Open(mFileName));

    /// <summary>True if Lua 5.3 is installed on this machine.</summary>
    public static bool IsInstalled => TryLoad(mFileName, out _);

    /// <summary>Returns the function that opens a C module, such as "cjson"; 0 if the module isn't installed.</summary>
    public static nint FindOpener(string module)
    {
        // C modules use Lua's own functions, so Lua must be loaded first.
        _ = mLuaLibrary.Value;
        string file = OperatingSystem.IsWindows() ? $"{module}.dll" : $"liblua5.3-{module}.so";
        // On Linux, the file names end with the version of the module.
        string[] names = OperatingSystem.IsLinux() ? [$"{file}.0", $"{file}.2", file] : [file];
        foreach (string name in names)
        {
            if (TryLoad(name, out nint library)
                && NativeLibrary.TryGetExport(library, "luaopen_" + module, out nint opener))
                return opener;
        }

        return 0;
    }

    private static string GetFileName()
    {
        if (OperatingSystem.IsWindows())
            return "lua53.dll";
        return OperatingSystem.IsMacOS() ? "liblua5.3.dylib" : "liblua5.3.so.0";
    }

    internal static void Register() =>
        NativeLibrary.SetDllImportResolver(typeof(LuaLibrary).Assembly, Resolve);

    private static nint Resolve(string name, Assembly assembly, DllImportSearchPath? path) =>
        name == Native.LIBRARY ? mLuaLibrary.Value : 0;

    /// <summary>
    /// Loads a library. It also searches the folder of this assembly, because the program may have been started from
    /// another one.
    /// </summary>
    private static bool TryLoad(string file, out nint library) =>
        NativeLibrary.TryLoad(file, typeof(LuaLibrary).Assembly, null, out library);

    private static nint Open(string file)
    {
        nint library;
        if (OperatingSystem.IsWindows())
            TryLoad(file, out library);
        else
            library = OpenShared(file, RTLD_NOW | mGlobalFlag);
        if (library == 0)
        {
            throw new DllNotFoundException(
                $"the scripts need Lua 5.3, but {file} isn't installed (the Debian package is liblua5.3-0)");
        }
        return library;
    }

    [DllImport("libc", EntryPoint = "dlopen")]
    private static extern nint OpenShared([MarshalAs(UnmanagedType.LPUTF8Str)] string file, int flags);
}

using Lua;

namespace Kestrun;

/// <summary>
/// The modules that aren't written in Lua. Scripts load them with <c>require</c> like any other module.
/// </summary>
public static class Lua3rdDLL
{
    /// <summary>
    /// The names of the modules and the functions that open them, in the order in which they are registered.
    /// </summary>
    public static readonly List<KeyValuePair<string, nint>> DLLRegFuncs = [];

    static Lua3rdDLL()
    {
        CjsonLib.Reg(DLLRegFuncs);
        SprotoLib.Reg(DLLRegFuncs);
    }

    /// <summary>
    /// Registers the modules with a Lua machine. If a module isn't installed, an error is logged and scripts can't load
    /// it.
    /// </summary>
    public static void open(LuaMachine machine)
    {
        foreach ((string name, nint opener) in DLLRegFuncs)
        {
            if (opener != 0)
                machine.RegisterModule(name, opener);
            else
                LogHelper.Error($"the script module {name} isn't installed on this machine");
        }
    }
}

/// <summary>The module that reads and writes JSON.</summary>
public static class CjsonLib
{
    public static void Reg(List<KeyValuePair<string, nint>> modules) =>
        modules.Add(new("cjson", LuaLibrary.FindOpener("cjson")));
}

/// <summary>
/// The modules with which scripts encode and decode their own messages. One parses the schemas of the messages, the
/// other is the codec.
/// </summary>
public static class SprotoLib
{
    public static void Reg(List<KeyValuePair<string, nint>> modules)
    {
        modules.Add(new("lpeg", LuaLibrary.FindOpener("lpeg")));
        modules.Add(new("sproto.core", SprotoCore.Opener));
    }
}

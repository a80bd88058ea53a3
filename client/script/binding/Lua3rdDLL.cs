using Lua;

namespace Kestrun;

/// <summary>The modules that aren't scripts themselves: scripts load them with <c>require</c> like any other.</summary>
public static class Lua3rdDLL
{
    /// <summary>The functions that open them, by the modules' names; in this order.</summary>
    public static readonly List<KeyValuePair<string, nint>> DLLRegFuncs = [];

    static Lua3rdDLL()
    {
        CjsonLib.Reg(DLLRegFuncs);
        SprotoLib.Reg(DLLRegFuncs);
    }

    /// <summary>
    /// Makes the modules known to a machine. One that isn't installed can't be required, and is logged.
    /// </summary>
    public static void open(LuaMachine machine)
    {
        foreach ((string name, nint opener) in DLLRegFuncs)
        {
            if (opener != 0)
                machine.Preload(name, opener);
            else
                LogHelper.Error($"the script module {name} isn't installed on this machine");
        }
    }
}

/// <summary>JSON for scripts.</summary>
public static class CjsonLib
{
    public static void Reg(List<KeyValuePair<string, nint>> modules) =>
        modules.Add(new("cjson", LuaLibrary.FindOpener("cjson")));
}

/// <summary>What the scripts' own messages need: the parser that reads their schemas, and the codec.</summary>
public static class SprotoLib
{
    public static void Reg(List<KeyValuePair<string, nint>> modules)
    {
        modules.Add(new("lpeg", LuaLibrary.FindOpener("lpeg")));
        modules.Add(new("sproto.core", SprotoCore.Opener));
    }
}

using System.Globalization;

namespace Lua;

/// <summary>Tells whether a text is a script, without running it.</summary>
public static class LuaSyntax
{
    private const string NAME = "script";

    /// <returns>The line that can't be read, and why; null for a script without fault.</returns>
    public static (int Line, string Problem)? FindError(ReadOnlySpan<byte> code)
    {
        nint L = Native.luaL_newstate();
        try
        {
            return LuaMachine.Load(L, code, NAME) ? null : Split(Values.ToText(L, -1));
        }
        finally
        {
            Native.lua_close(L);
        }
    }

    /// <summary>The machine writes "script:12: unexpected symbol near 'x'".</summary>
    private static (int, string) Split(string error)
    {
        string[] parts = error.Split(':', 3);
        return parts is [NAME, _, _] && int.TryParse(parts[1], CultureInfo.InvariantCulture, out int line)
            ? (line, parts[2].Trim())
            : (0, error);
    }
}

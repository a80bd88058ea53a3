using System.Globalization;

namespace Lua;

/// <summary>Checks the syntax of scripts without running them.</summary>
public static class LuaSyntax
{
    private const string NAME = "script";

    /// <returns>The line and the description of the first error; null if there is none.</returns>
    public static (int Line, string Problem)? FindError(ReadOnlySpan<byte> code)
    {
        nint L = Native.luaL_newstate();
        try
        {
            bool isValid = LuaMachine.Load(L, code, NAME);
            return isValid ? null : SplitMessage(Values.ToText(L, -1));
        }
        finally
        {
            Native.lua_close(L);
        }
    }

    /// <summary>
    /// Splits an error message of Lua into line and description. An example is "script:12: unexpected symbol near 'x'".
    /// </summary>
    private static (int Line, string Problem) SplitMessage(string error)
    {
        string[] parts = error.Split(':', 3);
        if (parts is [NAME, _, _] && int.TryParse(parts[1], CultureInfo.InvariantCulture, out int line))
            return (line, parts[2].Trim());
        return (0, error);
    }
}

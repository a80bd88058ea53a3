namespace Lua;

/// <summary>A script gave a value that the client can't take.</summary>
public sealed class LuaArgumentException(string message, int index = 0) : Exception(message)
{
    /// <summary>The argument's place on the stack, or 0.</summary>
    public int Index => index;
}

namespace Lua;

/// <summary>Thrown if a script passes a value that C# code can't use.</summary>
public sealed class LuaArgumentException(string message, int index = 0) : Exception(message)
{
    /// <summary>The index of the argument on the stack; 0 if the error isn't about a particular argument.</summary>
    public int Index => index;
}

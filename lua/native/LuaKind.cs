namespace Lua;

/// <summary>
/// The types of script values, with the numbers that Lua uses. <see cref="None"/> means that there is no value at a
/// stack index, and <see cref="Handle"/> is what Lua calls userdata.
/// </summary>
public enum LuaKind
{
    None = -1,
    Nil = 0,
    Boolean = 1,
    LightPointer = 2,
    Number = 3,
    Text = 4,
    Table = 5,
    Function = 6,
    Handle = 7,
    Coroutine = 8,
}

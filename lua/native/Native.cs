using System.Runtime.InteropServices;

namespace Lua;

/// <summary>
/// The functions of Lua's C API that this project uses. A Lua error must never be raised in them directly, because it
/// would skip C# code that is still running and damage the .NET runtime. So everything that can fail is called through
/// <see cref="lua_pcallk"/>.
/// </summary>
internal static unsafe partial class Native
{
    public const string LIBRARY = "lua5.3";

    /// <summary>
    /// The stack index that always means the registry. In this table, C# code keeps the Lua values that it needs later.
    /// </summary>
    public const int REGISTRY = -1_001_000;
    /// <summary>The key in the registry of the table with all global variables.</summary>
    public const int GLOBALS = 2;

    static Native() => LuaLibrary.Register();

    /// <summary>
    /// Returns the stack index of an upvalue. This is a value that is stored in the running C function. The first
    /// upvalue has the number 1.
    /// </summary>
    public static int Upvalue(int n) => REGISTRY - n;

    /// <summary>Removes some values from the top of the stack. The index -1 means the value on top.</summary>
    public static void Pop(nint L, int count) => lua_settop(L, -count - 1);

    public static void Remove(nint L, int index)
    {
        // Move the value to the top.
        lua_rotate(L, index, -1);
        Pop(L, 1);
    }

    [DllImport(LIBRARY)] public static extern nint luaL_newstate();
    [DllImport(LIBRARY)] public static extern void lua_close(nint L);
    [DllImport(LIBRARY)] public static extern void luaL_openlibs(nint L);
    [DllImport(LIBRARY)] public static extern int luaL_ref(nint L, int table);
    [DllImport(LIBRARY)] public static extern void luaL_unref(nint L, int table, int reference);
    [DllImport(LIBRARY)] public static extern int lua_gc(nint L, int what, int data);
    [DllImport(LIBRARY)]
    public static extern int lua_pcallk(
        nint L, int arguments, int results, int handler, nint context, nint continuation);
    [DllImport(LIBRARY)]
    public static extern int luaL_loadbufferx(
        nint L, byte* code, nuint size, byte* name, byte* mode);
    [DllImport(LIBRARY)] public static extern void lua_createtable(nint L, int elements, int fields);
    [DllImport(LIBRARY)] public static extern byte* lua_newuserdata(nint L, nuint size);
    [DllImport(LIBRARY)] public static extern void lua_pushcclosure(nint L, nint function, int upvalues);
    [DllImport(LIBRARY)] public static extern byte* lua_pushlstring(nint L, byte* text, nuint size);

    // The following functions take only a few nanoseconds and never call C# code. So they can leave out the
    // preparations for the garbage collector that native calls normally need.

    [SuppressGCTransition, DllImport(LIBRARY)] public static extern int lua_checkstack(nint L, int count);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern int lua_gettop(nint L);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern void lua_settop(nint L, int top);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern void lua_pushvalue(nint L, int index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern void lua_rotate(nint L, int index, int by);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern LuaKind lua_type(nint L, int index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern int lua_isinteger(nint L, int index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern long lua_tointegerx(nint L, int index, int* valid);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern double lua_tonumberx(nint L, int index, int* valid);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern int lua_toboolean(nint L, int index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern byte* lua_tolstring(nint L, int index, nuint* size);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern byte* lua_touserdata(nint L, int index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern nuint lua_rawlen(nint L, int index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern nint lua_topointer(nint L, int index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern void lua_pushnil(nint L);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern void lua_pushinteger(nint L, long value);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern void lua_pushnumber(nint L, double value);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern void lua_pushboolean(nint L, int value);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern void lua_pushlightuserdata(nint L, nint value);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern LuaKind lua_rawget(nint L, int table);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern LuaKind lua_rawgeti(nint L, int table, long index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern void lua_rawset(nint L, int table);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern void lua_rawseti(nint L, int table, long index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern int lua_getmetatable(nint L, int index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern int lua_setmetatable(nint L, int index);
    [SuppressGCTransition, DllImport(LIBRARY)] public static extern int lua_next(nint L, int table);
}

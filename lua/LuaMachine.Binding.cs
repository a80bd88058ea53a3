using System.Collections;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Lua;

/// <content>Makes modules and classes available to scripts. The Lua part of this is in binding.lua.</content>
public partial class LuaMachine
{
    /// <summary>
    /// For each class, by its number, a reference to the Lua metatable of its objects; 0 if this metatable doesn't
    /// exist yet.
    /// </summary>
    private int[] mMetatables = [];
    // References to functions of binding.lua. The other fields of this kind are in LuaMachine.cs.
    private int mCreateMetatable;
    private int mExport;

    /// <summary>
    /// Called with a module's name when a script requires it. A handler returns the module's code, or null if it
    /// doesn't know the module. If there are several handlers, the result of the last one counts.
    /// </summary>
    public event Func<string, byte[]?>? ModuleLoaders;

    /// <summary>Makes a class available to scripts, with its constructor and all its public members.</summary>
    /// <param name="name">The name that scripts use, such as "Kestrun.KxLuaHelper".</param>
    public void Export(Type type, string name)
    {
        nint L = CurrentState;
        Native.lua_checkstack(L, 8);
        PushErrorHandler(L);
        Native.lua_rawgeti(L, Native.REGISTRY, mExport);
        Values.PushText(L, name);
        Native.lua_pushinteger(L, ScriptClass.Get(type).Number);
        if (type.IsEnum)
            PushConstants(L, type);
        else
            Native.lua_pushnil(L);
        Call(L, arguments: 3, results: 0);
    }

    /// <summary>Lets scripts require a module that is written in C.</summary>
    /// <param name="opener">The C function that opens it.</param>
    public void RegisterModule(string module, nint opener)
    {
        nint L = MainState;
        int top = Native.lua_gettop(L);
        Native.lua_checkstack(L, 8);
        // Lua looks for such modules in the table "package.preload".
        Native.lua_rawgeti(L, Native.REGISTRY, Native.GLOBALS);
        foreach (string name in (ReadOnlySpan<string>)["package", "preload"])
        {
            Values.PushText(L, name);
            Native.lua_rawget(L, -2);
        }

        Values.PushText(L, module);
        Native.lua_pushcclosure(L, opener, upvalues: 0);
        Native.lua_rawset(L, -3);
        Native.lua_settop(L, top);
    }

    /// <summary>
    /// Opens a module that is written in C#: it pushes the module's class onto the stack of the state that requires it.
    /// </summary>
    /// <returns>The number of results, as Lua expects it from a function that opens a module.</returns>
    public static int OpenModule(nint state, Type type)
    {
        LuaMachine machine = FromState(state);
        machine.PushErrorHandler(state);
        Native.lua_rawgeti(state, Native.REGISTRY, machine.mExport);
        // This function of binding.lua stores a class under a global name, or returns it if the name is nil. A module has no
        // global name, so the script receives the returned class.
        Native.lua_pushnil(state);
        Native.lua_pushinteger(state, ScriptClass.Get(type).Number);
        bool isSuccess = machine.Call(state, arguments: 2, results: 1);
        return isSuccess ? 1 : 0;
    }

    /// <summary>Pushes the metatable for a class's objects onto the stack.</summary>
    internal void PushMetatable(nint L, ScriptClass type)
    {
        int number = type.Number;
        if (number >= mMetatables.Length)
            Array.Resize(ref mMetatables, Math.Max(64, number * 2));
        if (mMetatables[number] == 0)
        {
            Native.lua_checkstack(L, 20);
            PushErrorHandler(L);
            Native.lua_rawgeti(L, Native.REGISTRY, mCreateMetatable);
            Native.lua_pushinteger(L, number);
            Values.PushText(L, type.Name);
            Native.lua_pushboolean(L, type.IsPlainValue ? 1 : 0);
            bool isSuccess = Call(L, arguments: 3, results: 1);
            if (!isSuccess)
                throw new InvalidOperationException($"the class {type.Name} can't be made available to scripts");
            mMetatables[number] = Native.luaL_ref(L, Native.REGISTRY);
        }

        Native.lua_rawgeti(L, Native.REGISTRY, mMetatables[number]);
    }

    private static void PushConstants(nint L, Type type)
    {
        string[] names = Enum.GetNames(type);
        Array values = Enum.GetValuesAsUnderlyingType(type);
        Native.lua_createtable(L, 0, names.Length);
        for (int i = 0; i < names.Length; i++)
        {
            Values.PushText(L, names[i]);
            Values.PushObject(L, values.GetValue(i));
            Native.lua_rawset(L, -3);
        }
    }

    /// <summary>
    /// Runs binding.lua. It receives C# functions as arguments and returns the Lua functions that this class needs.
    /// </summary>
    private unsafe void RunBindingScript()
    {
        nint L = MainState;
        using Stream source = typeof(LuaMachine).Assembly.GetManifestResourceStream("binding.lua")!;
        var code = new byte[source.Length];
        source.ReadExactly(code);
        if (!Load(L, code, "client"))
            throw new InvalidOperationException(Values.ToText(L, -1));

        Native.lua_pushlightuserdata(L, mFailureMark);
        PushFunction(L, &FindMember);
        PushFunction(L, &ReleaseHandle);
        PushFunction(L, &LoadModule);
        PushFunction(L, &IsNull);
        PushFunction(L, &ReportError);
        PushFunction(L, &GetItems);
        int error = Native.lua_pcallk(L, arguments: 7, results: 4, handler: 0, context: 0, continuation: 0);
        if (error != 0)
            throw new InvalidOperationException(Values.ToText(L, -1));
        // Each of these calls takes a function from the top of the stack, so the last result comes first.
        mExport = Native.luaL_ref(L, Native.REGISTRY);
        mCreateMetatable = Native.luaL_ref(L, Native.REGISTRY);
        mAssign = Native.luaL_ref(L, Native.REGISTRY);
        mTraceback = Native.luaL_ref(L, Native.REGISTRY);
    }

    /// <summary>
    /// Finds a member of a class for binding.lua. The arguments are the number of the class, the name of the member,
    /// and true to search the members of the class's objects instead of those of the class itself. The results are how
    /// the member is used, its function, and its number of arguments, which is nil if it varies. There are no results
    /// if the member doesn't exist.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static unsafe int FindMember(nint L)
    {
        try
        {
            ScriptClass type = ScriptClass.Get((int)Native.lua_tointegerx(L, 1, null));
            string name = Values.ToText(L, 2);
            bool onObjects = Native.lua_toboolean(L, 3) != 0;
            ScriptMember? member = type.FindMember(name, onObjects);
            if (member is null)
                return 0;
            // The results are the use of the member, its function, and the number of arguments.
            Native.lua_settop(L, 0);
            Native.lua_pushinteger(L, (int)member.Use);
            PushOperation(L, member.Operation);
            if (member.Operation.ArgumentCount is { } count)
                Native.lua_pushinteger(L, count);
            else
                Native.lua_pushnil(L);
            return 3;
        }
        catch (Exception e)
        {
            return FromState(L).PushFailure(L, e.Message, e);
        }
    }

    /// <summary>
    /// Releases the object of a handle. Lua calls this when it collects a handle that no script uses any more.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int ReleaseHandle(nint L)
    {
        FromState(L).Handles.Release(L);
        return 0;
    }

    /// <summary>
    /// Loads a module for "require" in scripts. The argument is the module's name. The result is the module's code as a
    /// function, nothing if there is no such module, or nil and a message if the code is wrong.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int LoadModule(nint L)
    {
        LuaMachine machine = FromState(L);
        try
        {
            string name = Values.ToText(L, 1);
            byte[]? code = machine.ModuleLoaders?.Invoke(name);
            if (code is null)
                return 0;
            if (Load(L, code, name))
                return 1;
        }
        catch (Exception e)
        {
            machine.PushFailure(L, e.Message, e);
        }

        // The message is on top of the stack. Insert nil below it.
        Native.lua_pushnil(L);
        Native.lua_rotate(L, -2, 1);
        return 2;
    }

    /// <summary>Returns to a script whether a value is nil or an object that has been destroyed.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int IsNull(nint L)
    {
        bool isNull = Native.lua_type(L, 1) switch
        {
            LuaKind.Nil or LuaKind.None => true,
            LuaKind.Handle => FromState(L).Handles.IsDestroyed(L, 1),
            _ => false,
        };
        Native.lua_pushboolean(L, isNull ? 1 : 0);
        return 1;
    }

    /// <summary>
    /// Reports an error for binding.lua. The argument is the message. This is for errors that have no caller to receive
    /// them, such as those in finalizers.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int ReportError(nint L)
    {
        try
        {
            FromState(L).Report(Values.ToText(L, 1));
        }
        catch (Exception e)
        {
            // Exceptions must not reach Lua, which is native code. The log has failed, so only the console is left.
            Console.Error.WriteLine(e);
        }

        return 0;
    }

    /// <summary>
    /// Returns the items of a collection for "pairs" in scripts, as a table that contains each key followed by its
    /// value. There is no result for a list, because scripts read lists by index.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int GetItems(nint L)
    {
        try
        {
            // Scripts read lists by index, so a list needs no table.
            if (Values.ConvertTo<object>(L, 1) is not IEnumerable collection || collection is IList)
                return 0;
            Native.lua_createtable(L, 0, 0);
            int itemCount = 0;
            if (collection is IDictionary dictionary)
            {
                foreach (DictionaryEntry entry in dictionary)
                    Add(entry.Key, entry.Value);
            }
            else
            {
                foreach (object? item in collection)
                    Add(itemCount, item);
            }
            return 1;

            // The first item has the indices 1 and 2 in the table.
            void Add(object key, object? value)
            {
                Values.PushObject(L, key);
                Native.lua_rawseti(L, -2, 2 * itemCount + 1);
                Values.PushObject(L, value);
                Native.lua_rawseti(L, -2, 2 * itemCount + 2);
                itemCount++;
            }
        }
        catch (Exception e)
        {
            return FromState(L).PushFailure(L, e.Message, e);
        }
    }
}

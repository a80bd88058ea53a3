using System.Collections;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Lua;

/// <content>Modules and classes, as scripts see them. The other half is binding.lua.</content>
public partial class LuaMachine
{
    /// <summary>The scripts' table with the behaviour of each class's objects, by the class's number.</summary>
    private int[] mMetatables = [];
    private int mNewClass;
    private int mExport;

    /// <summary>
    /// Asked for the code of each required module, in turn; the last one's answer counts, and null means that it isn't
    /// there.
    /// </summary>
    public event Func<string, byte[]?>? Loaders;

    /// <summary>Makes a class known to scripts, with its constructor and all that is public on it.</summary>
    /// <param name="name">Where they find it, such as "Kestrun.KxLuaHelper".</param>
    public void Export(Type type, string name)
    {
        nint L = Current;
        Native.lua_checkstack(L, 8);
        PushHandler(L);
        Native.lua_rawgeti(L, Native.REGISTRY, mExport);
        Values.PushText(L, name);
        ScriptClass known = ScriptClass.Of(type);
        Native.lua_pushinteger(L, known.Number);
        if (type.IsEnum)
            PushConstants(L, type);
        else
            Native.lua_pushnil(L);
        Call(L, 3, 0);
    }

    /// <summary>Lets scripts require a module that is written in C.</summary>
    /// <param name="opener">The C function that opens it.</param>
    public void Preload(string module, nint opener)
    {
        nint L = Main;
        int top = Native.lua_gettop(L);
        Native.lua_checkstack(L, 8);
        Native.lua_rawgeti(L, Native.REGISTRY, Native.GLOBALS);
        foreach (string name in (ReadOnlySpan<string>)["package", "preload"])
        {
            Values.PushText(L, name);
            Native.lua_rawget(L, -2);
        }

        Values.PushText(L, module);
        Native.lua_pushcclosure(L, opener, 0);
        Native.lua_rawset(L, -3);
        Native.lua_settop(L, top);
    }

    /// <summary>For a module written in C#: leaves its class on the stack of the state that requires it.</summary>
    /// <returns>The number of results, as the machine wants it from an opener.</returns>
    public static int OpenModule(nint state, Type type)
    {
        LuaMachine machine = Of(state);
        machine.PushHandler(state);
        Native.lua_rawgeti(state, Native.REGISTRY, machine.mExport);
        Native.lua_pushnil(state);
        Native.lua_pushinteger(state, ScriptClass.Of(type).Number);
        return machine.Call(state, 2, 1) ? 1 : 0;
    }

    /// <summary>Puts the behaviour of a class's objects on the stack.</summary>
    internal void PushMetatable(nint L, ScriptClass type)
    {
        int number = type.Number;
        if (number >= mMetatables.Length)
            Array.Resize(ref mMetatables, Math.Max(64, number * 2));
        if (mMetatables[number] == 0)
        {
            Native.lua_checkstack(L, 20);
            PushHandler(L);
            Native.lua_rawgeti(L, Native.REGISTRY, mNewClass);
            Native.lua_pushinteger(L, number);
            Values.PushText(L, type.Name);
            Native.lua_pushboolean(L, type.IsPlainValue ? 1 : 0);
            if (!Call(L, 3, 1))
                throw new InvalidOperationException($"the class {type.Name} can't be bound");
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

    /// <summary>Runs the Lua half, which takes these functions and gives back those that this half calls.</summary>
    private unsafe void Bind()
    {
        nint L = Main;
        using Stream source = typeof(LuaMachine).Assembly.GetManifestResourceStream("binding.lua")!;
        var code = new byte[source.Length];
        source.ReadExactly(code);
        if (!Load(L, code, "client"))
            throw new InvalidOperationException(Values.ToText(L, -1));

        Native.lua_pushlightuserdata(L, mFailed);
        PushFunction(L, &FindMember);
        PushFunction(L, &Release);
        PushFunction(L, &LoadModule);
        PushFunction(L, &IsNull);
        PushFunction(L, &ReportError);
        PushFunction(L, &ItemsOf);
        if (Native.lua_pcallk(L, 7, 4, 0, 0, 0) != 0)
            throw new InvalidOperationException(Values.ToText(L, -1));
        mExport = Native.luaL_ref(L, Native.REGISTRY);
        mNewClass = Native.luaL_ref(L, Native.REGISTRY);
        mAssign = Native.luaL_ref(L, Native.REGISTRY);
        mTraceback = Native.luaL_ref(L, Native.REGISTRY);
    }

    /// <summary>
    /// (class, name, for objects?) → (kind, function, number of arguments or none), or nothing for an unknown member.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static unsafe int FindMember(nint L)
    {
        try
        {
            ScriptClass type = ScriptClass.Get((int)Native.lua_tointegerx(L, 1, null));
            string name = Values.ToText(L, 2);
            if (type.FindMember(name, Native.lua_toboolean(L, 3) != 0) is not { } member)
                return 0;
            Native.lua_settop(L, 0);
            Native.lua_pushinteger(L, (int)member.Use);
            PushOperation(L, member.Operation);
            if (member.Operation.Arity is { } arity)
                Native.lua_pushinteger(L, arity);
            else
                Native.lua_pushnil(L);
            return 3;
        }
        catch (Exception e)
        {
            return Of(L).Fail(L, e.Message, e);
        }
    }

    /// <summary>The scripts hold a handle no longer.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Release(nint L)
    {
        Of(L).Handles.Release(L);
        return 0;
    }

    /// <summary>(module name) → its chunk; nothing when it isn't there; nil and why when it can't be loaded.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int LoadModule(nint L)
    {
        LuaMachine machine = Of(L);
        try
        {
            string name = Values.ToText(L, 1);
            if (machine.Loaders?.Invoke(name) is not { } code)
                return 0;
            if (Load(L, code, name))
                return 1;
            Native.lua_pushnil(L);
            Native.lua_rotate(L, -2, 1);
            return 2;
        }
        catch (Exception e)
        {
            machine.Fail(L, e.Message, e);
            Native.lua_pushnil(L);
            Native.lua_rotate(L, -2, 1);
            return 2;
        }
    }

    /// <summary>Whether a value is nil or an object that has been destroyed.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int IsNull(nint L)
    {
        bool none = Native.lua_type(L, 1) switch
        {
            LuaKind.Nil or LuaKind.None => true,
            LuaKind.Handle => Of(L).Handles.IsDestroyed(L, 1),
            _ => false,
        };
        Native.lua_pushboolean(L, none ? 1 : 0);
        return 1;
    }

    /// <summary>(text): an error that can go nowhere else.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int ReportError(nint L)
    {
        try
        {
            Of(L).Report(Values.ToText(L, 1));
        }
        catch (Exception e)
        {
            Console.Error.WriteLine(e);
        }

        return 0;
    }

    /// <summary>
    /// (collection) → a table of what it holds now, each key before its value; nothing for a list, which scripts go
    /// through by its numbers.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int ItemsOf(nint L)
    {
        try
        {
            if (Values.To<object>(L, 1) is not IEnumerable collection || collection is IList)
                return 0;
            Native.lua_createtable(L, 0, 0);
            int count = 0;
            if (collection is IDictionary dictionary)
                foreach (DictionaryEntry entry in dictionary)
                    Add(entry.Key, entry.Value);
            else
                foreach (object? item in collection)
                    Add(count / 2, item);
            return 1;

            void Add(object key, object? value)
            {
                Values.PushObject(L, key);
                Native.lua_rawseti(L, -2, ++count);
                Values.PushObject(L, value);
                Native.lua_rawseti(L, -2, ++count);
            }
        }
        catch (Exception e)
        {
            return Of(L).Fail(L, e.Message, e);
        }
    }
}

namespace Lua;

/// <summary>A Lua table of the scripts, for use in C# code.</summary>
public sealed class LuaTable : LuaReference
{
    internal LuaTable(LuaMachine machine, int reference) : base(machine, reference)
    {
    }

    public object? this[string key]
    {
        get => Get<object?>(key);
        set => Set(key, value);
    }

    public T Get<T>(string key)
    {
        nint L = PushTable();
        try
        {
            Values.PushText(L, key);
            Native.lua_rawget(L, -2);
            return Values.ConvertTo<T>(L, Native.lua_gettop(L));
        }
        finally
        {
            Native.Pop(L, 2);
        }
    }

    public void Set<T>(string key, T value)
    {
        nint L = PushTable();
        Values.PushText(L, key);
        Values.Push(L, value);
        Native.lua_rawset(L, -3);
        Native.Pop(L, 1);
    }

    /// <summary>Stores an element at an index. The first index is 1.</summary>
    public void Set<T>(int index, T value)
    {
        nint L = PushTable();
        Values.Push(L, value);
        Native.lua_rawseti(L, -2, index);
        Native.Pop(L, 1);
    }

    /// <summary>Returns all keys with their values, in the order in which "next" returns them in scripts.</summary>
    public List<KeyValuePair<TKey, TValue>> GetPairs<TKey, TValue>()
    {
        nint L = PushTable();
        var pairs = new List<KeyValuePair<TKey, TValue>>();
        int top = Native.lua_gettop(L);
        try
        {
            Native.lua_pushnil(L);
            while (Native.lua_next(L, top) != 0)
            {
                pairs.Add(new(Values.ConvertTo<TKey>(L, top + 1), Values.ConvertTo<TValue>(L, top + 2)));
                Native.Pop(L, 1);
            }
        }
        finally
        {
            Native.lua_settop(L, top - 1);
        }

        return pairs;
    }

    private nint PushTable()
    {
        if (!IsAlive)
            throw new ObjectDisposedException(nameof(LuaTable));
        nint L = Machine.CurrentState;
        Native.lua_checkstack(L, 16);
        Push(L);
        return L;
    }
}

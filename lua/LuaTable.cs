namespace Lua;

/// <summary>A table of the scripts.</summary>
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
        nint L = Begin();
        try
        {
            Values.PushText(L, key);
            Native.lua_rawget(L, -2);
            return Values.To<T>(L, Native.lua_gettop(L));
        }
        finally
        {
            Native.Pop(L, 2);
        }
    }

    public void Set<T>(string key, T value)
    {
        nint L = Begin();
        Values.PushText(L, key);
        Values.Push(L, value);
        Native.lua_rawset(L, -3);
        Native.Pop(L, 1);
    }

    /// <summary>Stores an element; the first one's place is 1.</summary>
    public void Set<T>(int place, T value)
    {
        nint L = Begin();
        Values.Push(L, value);
        Native.lua_rawseti(L, -2, place);
        Native.Pop(L, 1);
    }

    /// <summary>All pairs, in the table's own order: elements from 1 on come first.</summary>
    public List<KeyValuePair<TKey, TValue>> GetPairs<TKey, TValue>()
    {
        nint L = Begin();
        var pairs = new List<KeyValuePair<TKey, TValue>>();
        int top = Native.lua_gettop(L);
        try
        {
            Native.lua_pushnil(L);
            while (Native.lua_next(L, top) != 0)
            {
                pairs.Add(new(Values.To<TKey>(L, top + 1), Values.To<TValue>(L, top + 2)));
                Native.Pop(L, 1);
            }
        }
        finally
        {
            Native.lua_settop(L, top - 1);
        }

        return pairs;
    }

    private nint Begin()
    {
        if (!IsAlive)
            throw new ObjectDisposedException(nameof(LuaTable));
        nint L = Machine.Current;
        Native.lua_checkstack(L, 16);
        Push(L);
        return L;
    }
}

namespace Lua;

/// <summary>Writes into a table that a script function has given, without taking hold of it. Dispose it soon.</summary>
public readonly ref struct TableWriter
{
    private readonly LuaMachine? mMachine;
    private readonly nint mState;
    private readonly int mPlace;

    /// <summary>The function lies on top of the stack, and the handler below it.</summary>
    internal TableWriter(LuaMachine machine, nint L)
    {
        mPlace = Native.lua_gettop(L) - 1;
        if (!machine.Call(L, 0, 1))
            return;
        if (Native.lua_type(L, -1) is LuaKind.Table or LuaKind.Handle)
        {
            mMachine = machine;
            mState = L;
            return;
        }

        machine.Report($"a table expected from the scripts, got {Values.Describe(L, -1)}");
        Native.Pop(L, 1);
    }

    /// <summary>False when there was an error, which has been reported.</summary>
    public bool IsOpen => mMachine is not null;

    /// <summary>Stores a value as a script would; a table may refuse it, which is reported.</summary>
    public bool Write(string key, object? value)
    {
        if (mMachine is null)
            return false;
        Values.PushText(mState, key);
        Values.PushObject(mState, value);
        return Assign(mMachine);
    }

    /// <inheritdoc cref="Write"/>
    public bool WriteNumber(string key, double value)
    {
        if (mMachine is null)
            return false;
        Values.PushText(mState, key);
        Native.lua_pushnumber(mState, value);
        return Assign(mMachine);
    }

    public void Dispose()
    {
        if (mMachine is not null)
            Native.lua_settop(mState, mPlace - 1);
    }

    private bool Assign(LuaMachine machine)
    {
        if (machine.Assign(mState, mPlace))
            return true;
        machine.Report(Values.ToText(mState, -1));
        Native.lua_settop(mState, mPlace);
        return false;
    }
}

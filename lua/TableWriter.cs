namespace Lua;

/// <summary>
/// Writes values into a table that a script function has returned. The table stays on the Lua stack until the writer is
/// disposed, so this should happen soon.
/// </summary>
public readonly ref struct TableWriter
{
    private readonly LuaMachine? mMachine;
    private readonly nint mState;
    private readonly int mTableIndex;

    /// <summary>
    /// Calls the function on top of the stack, and keeps the table that it returns. The error handler must be below the
    /// function.
    /// </summary>
    internal TableWriter(LuaMachine machine, nint L)
    {
        // The table will take the place of the error handler.
        mTableIndex = Native.lua_gettop(L) - 1;
        bool isSuccess = machine.Call(L, arguments: 0, results: 1);
        if (!isSuccess)
            return;
        if (Native.lua_type(L, -1) is LuaKind.Table or LuaKind.Handle)
        {
            mMachine = machine;
            mState = L;
            return;
        }

        machine.Report($"a table expected from the scripts, got {Values.DescribeValue(L, -1)}");
        Native.Pop(L, 1);
    }

    /// <summary>False if the function had an error or returned no table. This has been reported.</summary>
    public bool IsOpen => mMachine is not null;

    /// <summary>
    /// Stores a value in the table. The table's metatable may refuse this; then the error is reported and the result is
    /// false.
    /// </summary>
    public bool Write(string key, object? value)
    {
        if (mMachine is null)
            return false;
        Values.PushText(mState, key);
        Values.PushObject(mState, value);
        return StoreFromStack(mMachine);
    }

    /// <summary>Does the same as <see cref="Write"/>, but allocates no memory for the number.</summary>
    public bool WriteNumber(string key, double value)
    {
        if (mMachine is null)
            return false;
        Values.PushText(mState, key);
        Native.lua_pushnumber(mState, value);
        return StoreFromStack(mMachine);
    }

    public void Dispose()
    {
        if (mMachine is not null)
            Native.lua_settop(mState, mTableIndex - 1);
    }

    private bool StoreFromStack(LuaMachine machine)
    {
        bool isStored = machine.Assign(mState, mTableIndex);
        if (isStored)
            return true;
        machine.Report(Values.ToText(mState, -1));
        Native.lua_settop(mState, mTableIndex);
        return false;
    }
}

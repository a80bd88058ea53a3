namespace Lua;

/// <summary>
/// A script function or table that C# code can use. It is released when it is disposed or collected as garbage.
/// </summary>
public abstract class LuaReference : IDisposable
{
    private int mReference;

    private protected LuaReference(LuaMachine machine, int reference)
    {
        Machine = machine;
        mReference = reference;
    }

    ~LuaReference() => Release();

    /// <summary>False if the machine is closed or this reference has been disposed.</summary>
    public bool IsAlive => mReference != 0 && Machine.IsOpen;

    internal LuaMachine Machine { get; }

    /// <summary>Releases the function or table at once.</summary>
    public void Dispose()
    {
        Release();
        GC.SuppressFinalize(this);
    }

    internal void Push(nint L)
    {
        if (IsAlive)
            Native.lua_rawgeti(L, Native.REGISTRY, mReference);
        else
            Native.lua_pushnil(L);
    }

    private void Release()
    {
        int reference = Interlocked.Exchange(ref mReference, 0);
        if (reference != 0)
            Machine.References.Drop(reference);
    }
}

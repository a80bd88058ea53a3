namespace Lua;

/// <summary>
/// A function or table of the scripts that the client holds. It is released when the client forgets it.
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

    /// <summary>False once the machine is closed, or this was given back.</summary>
    public bool IsAlive => mReference != 0 && Machine.IsOpen;

    internal LuaMachine Machine { get; }

    /// <summary>Gives it back now; nobody may use it after that.</summary>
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

using System.Collections.Concurrent;

namespace Lua;

/// <summary>Counts what the client holds of the scripts, and gives it back on the main thread.</summary>
internal sealed class ReferenceTable(LuaMachine machine)
{
    private readonly ConcurrentQueue<int> mDropped = [];
    /// <summary>One object for each script function, so that delegates made from it are equal.</summary>
    private readonly Dictionary<nint, (int Reference, WeakReference<LuaFunction> Function)> mFunctions = [];
    private readonly Dictionary<int, nint> mAddresses = [];

    public int Count { get; private set; }

    /// <summary>Takes the value on top off the stack and keeps it.</summary>
    public int Take(nint L)
    {
        ReleaseDropped();
        Count++;
        return Native.luaL_ref(L, Native.REGISTRY);
    }

    public LuaFunction GetFunction(nint L, int index)
    {
        nint address = Native.lua_topointer(L, index);
        if (mFunctions.TryGetValue(address, out var known) && known.Function.TryGetTarget(out LuaFunction? function)
            && function.IsAlive)
            return function;

        Native.lua_pushvalue(L, index);
        int reference = Take(L);
        function = new LuaFunction(machine, reference);
        mFunctions[address] = (reference, new WeakReference<LuaFunction>(function));
        mAddresses[reference] = address;
        return function;
    }

    /// <summary>From any thread: finalizers have their own.</summary>
    public void Drop(int reference) => mDropped.Enqueue(reference);

    public void ReleaseDropped()
    {
        while (machine.IsOpen && mDropped.TryDequeue(out int reference))
        {
            // A function that was taken again meanwhile is known by its later reference, which may have gone first.
            if (mAddresses.Remove(reference, out nint address) &&
                mFunctions.TryGetValue(address, out var known) && known.Reference == reference)
                mFunctions.Remove(address);
            Native.luaL_unref(machine.Main, Native.REGISTRY, reference);
            Count--;
        }
    }
}

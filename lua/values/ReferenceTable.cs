using System.Collections.Concurrent;

namespace Lua;

/// <summary>
/// The script functions and tables that C# code uses. It counts them, and releases them on the main thread.
/// </summary>
internal sealed class ReferenceTable(LuaMachine machine)
{
    /// <summary>The references that <see cref="ReleaseDroppedReferences"/> has to release.</summary>
    private readonly ConcurrentQueue<int> mDropped = [];
    /// <summary>
    /// The <see cref="LuaFunction"/> of each script function, by the address of the function in Lua. If a script passes the
    /// same function twice, C# code receives the same object. So a listener can be removed with the function that was added.
    /// </summary>
    private readonly Dictionary<nint, (int Reference, WeakReference<LuaFunction> Function)> mFunctions = [];
    /// <summary>The address of the function that belongs to each reference.</summary>
    private readonly Dictionary<int, nint> mAddresses = [];

    public int Count { get; private set; }

    /// <summary>Takes a value from the top of the stack and keeps it until the returned reference is dropped.</summary>
    public int Add(nint L)
    {
        ReleaseDroppedReferences();
        Count++;
        return Native.luaL_ref(L, Native.REGISTRY);
    }

    /// <summary>Returns the object for the script function at an index, and creates it if there is none.</summary>
    public LuaFunction GetFunction(nint L, int index)
    {
        // Return the same object for the same script function, so that scripts can remove their listeners.
        nint address = Native.lua_topointer(L, index);
        if (mFunctions.TryGetValue(address, out var known) && known.Function.TryGetTarget(out LuaFunction? function)
            && function.IsAlive)
            return function;

        Native.lua_pushvalue(L, index);
        int reference = Add(L);
        function = new LuaFunction(machine, reference);
        mFunctions[address] = (reference, new WeakReference<LuaFunction>(function));
        mAddresses[reference] = address;
        return function;
    }

    /// <summary>
    /// Marks a reference to be released later. All threads can call this, because finalizers run on their own thread.
    /// </summary>
    public void Drop(int reference) => mDropped.Enqueue(reference);

    public void ReleaseDroppedReferences()
    {
        while (machine.IsOpen && mDropped.TryDequeue(out int reference))
        {
            // The function may have a newer reference by now. In this case its entry in the dictionary stays.
            bool isFunction = mAddresses.Remove(reference, out nint address);
            if (isFunction && mFunctions.TryGetValue(address, out var known) && known.Reference == reference)
                mFunctions.Remove(address);
            Native.luaL_unref(machine.MainState, Native.REGISTRY, reference);
            Count--;
        }
    }
}

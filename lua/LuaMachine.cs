using System.Runtime.CompilerServices;
using Engine;

namespace Lua;

/// <summary>
/// Runs Lua 5.3 scripts that can use .NET objects. Use it on the main thread only. Errors in scripts are reported with
/// a traceback; the caller never receives them as exceptions.
/// </summary>
public sealed partial class LuaMachine
{
    /// <summary>
    /// All open machines by their numbers. Each Lua state has its machine's number in the memory directly before it.
    /// </summary>
    private static LuaMachine?[] mMachines = [];
    private static readonly Lock mLock = new();

    private readonly int mNumber;
    private readonly Action<string> mReport;
    /// <summary>A reference to the error handler, which is a function of binding.lua.</summary>
    private int mTraceback;
    /// <summary>A reference to the function of binding.lua that stores a value in a table.</summary>
    private int mAssign;
    private bool mIsClosing;
    /// <summary>
    /// The exception of the last failed operation, until the next error of a script is reported. It may have caused that
    /// error.
    /// </summary>
    private Exception? mLastFailure;

    /// <summary>Creates a machine that is ready to run scripts.</summary>
    /// <param name="report">Receives the error messages of scripts. By default they are written to the log.</param>
    public unsafe LuaMachine(Action<string>? report = null)
    {
        mReport = report ?? Log.Error;
        MainState = Native.luaL_newstate();
        lock (mLock)
        {
            mNumber = Array.IndexOf(mMachines, null);
            if (mNumber < 0)
            {
                mNumber = mMachines.Length;
                Array.Resize(ref mMachines, mNumber + 8);
            }

            mMachines[mNumber] = this;
        }

        // Store the machine's number before the main state. Lua copies it for the state of each new coroutine.
        ((nint*)MainState)[-1] = mNumber;
        Native.luaL_openlibs(MainState);
        Handles = new HandleTable(MainState);
        References = new ReferenceTable(this);
        RunBindingScript();
    }

    /// <summary>The main Lua state, for functions of Lua's C API; 0 if the machine is closed.</summary>
    public nint MainState { get; private set; }

    /// <summary>False if the machine has been closed. Its functions and tables can't be used any more then.</summary>
    public bool IsOpen => MainState != 0;

    /// <summary>The number of .NET objects to which scripts have a reference at the moment.</summary>
    public int HandleCount => Handles.Count;

    /// <summary>The number of script functions and tables to which C# code has a reference at the moment.</summary>
    public int ReferenceCount => References.Count;

    /// <summary>
    /// The Lua state of the script that is calling C# code at the moment, or the main one if there is none.
    /// </summary>
    internal nint CurrentState => CallingState != 0 ? CallingState : MainState;

    /// <summary>The Lua state of the script that is calling C# code at the moment; 0 if there is none.</summary>
    internal nint CallingState { get; set; }
    internal HandleTable Handles { get; }
    internal ReferenceTable References { get; }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static unsafe LuaMachine FromState(nint state) => mMachines[(int)((nint*)state)[-1]]!;

    /// <summary>Runs a script. Returns false if there was an error; it has been reported.</summary>
    /// <param name="name">The name of the script in error messages.</param>
    public bool Run(string code, string name = "script")
    {
        nint L = CurrentState;
        PushErrorHandler(L);
        if (Load(L, System.Text.Encoding.UTF8.GetBytes(code), name))
            return Call(L, arguments: 0, results: 0);
        Report(Values.ToText(L, -1));
        // Remove the message and the error handler.
        Native.Pop(L, 2);
        return false;
    }

    /// <summary>Creates an empty table.</summary>
    public LuaTable CreateTable()
    {
        nint L = CurrentState;
        Native.lua_checkstack(L, 4);
        Native.lua_createtable(L, 0, 0);
        return new LuaTable(this, References.Add(L));
    }

    /// <summary>Returns the table with all global variables of the scripts.</summary>
    public LuaTable GetGlobals()
    {
        nint L = CurrentState;
        Native.lua_checkstack(L, 4);
        Native.lua_rawgeti(L, Native.REGISTRY, Native.GLOBALS);
        return new LuaTable(this, References.Add(L));
    }

    /// <summary>
    /// Releases objects, functions and tables that are no longer used. This must be called in each frame.
    /// </summary>
    public void Update()
    {
        if (!IsOpen)
            return;
        References.ReleaseDroppedReferences();
        Handles.ReleaseDestroyedObjects();
    }

    /// <summary>Collects all garbage of the scripts at once.</summary>
    public void CollectGarbage()
    {
        const int COLLECT = 2;
        References.ReleaseDroppedReferences();
        Native.lua_gc(CurrentState, COLLECT, 0);
    }

    /// <summary>
    /// Closes the machine. If one of its own scripts calls this, the machine is closed after the script has returned.
    /// </summary>
    public void Close()
    {
        if (!IsOpen)
            return;
        mIsClosing = true;
        // While a script is running, the machine can't be closed. The method Call does it when the script has returned.
        if (mCallDepth > 0 || CallingState != 0)
            return;

        nint main = MainState;
        MainState = 0;
        Native.lua_close(main);
        Handles.Clear();
        lock (mLock)
            mMachines[mNumber] = null;
    }
}

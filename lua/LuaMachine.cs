using System.Runtime.CompilerServices;
using Engine;

namespace Lua;

/// <summary>
/// A Lua 5.3 machine whose scripts can use .NET objects. It lives on the main thread. Whatever goes wrong in a script
/// is reported with the scripts' traceback, and never reaches the caller.
/// </summary>
public sealed partial class LuaMachine
{
    /// <summary>Machines by their number, which the machine's states carry in the word before them.</summary>
    private static LuaMachine?[] mMachines = [];
    private static readonly Lock mLock = new();

    private readonly int mNumber;
    private readonly Action<string> mReport;
    private int mTraceback;
    private int mAssign;
    private bool mIsClosing;
    private Exception? mLastFailure;

    /// <summary>Creates the machine with the binding in it; scripts can run at once.</summary>
    /// <param name="report">Takes the scripts' errors; without it they are logged.</param>
    public unsafe LuaMachine(Action<string>? report = null)
    {
        mReport = report ?? Log.Error;
        Main = Native.luaL_newstate();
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

        // Coroutines get a copy of the word.
        ((nint*)Main)[-1] = mNumber;
        Native.luaL_openlibs(Main);
        Handles = new HandleTable(Main);
        References = new ReferenceTable(this);
        Bind();
    }

    /// <summary>The main state, for the C API.</summary>
    public nint Main { get; private set; }

    /// <summary>False once the machine has been closed; references into it are dead then.</summary>
    public bool IsOpen => Main != 0;

    /// <summary>The objects that scripts hold.</summary>
    public int HandleCount => Handles.Count;

    /// <summary>The functions and tables of scripts that the client holds.</summary>
    public int ReferenceCount => References.Count;

    /// <summary>The state whose script is calling the client right now, or the main one.</summary>
    internal nint Current => Running != 0 ? Running : Main;

    internal nint Running { get; set; }
    internal HandleTable Handles { get; }
    internal ReferenceTable References { get; }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static unsafe LuaMachine Of(nint state) => mMachines[(int)((nint*)state)[-1]]!;

    /// <summary>Runs a text; an error in it is reported.</summary>
    /// <param name="name">What error messages call it.</param>
    public bool Run(string code, string name = "script")
    {
        nint L = Current;
        PushHandler(L);
        if (Load(L, System.Text.Encoding.UTF8.GetBytes(code), name))
            return Call(L, 0, 0);
        Report(Values.ToText(L, -1));
        Native.Pop(L, 2);
        return false;
    }

    /// <summary>A new empty table.</summary>
    public LuaTable CreateTable()
    {
        nint L = Current;
        Native.lua_checkstack(L, 4);
        Native.lua_createtable(L, 0, 0);
        return new LuaTable(this, References.Take(L));
    }

    /// <summary>The table of the scripts' global names.</summary>
    public LuaTable GetGlobals()
    {
        nint L = Current;
        Native.lua_checkstack(L, 4);
        Native.lua_rawgeti(L, Native.REGISTRY, Native.GLOBALS);
        return new LuaTable(this, References.Take(L));
    }

    /// <summary>Once a frame: gives back what neither side holds any more.</summary>
    public void Tick()
    {
        if (!IsOpen)
            return;
        References.ReleaseDropped();
        Handles.LetGoOfDestroyed();
    }

    /// <summary>Collects all garbage of the scripts at once.</summary>
    public void Collect()
    {
        const int COLLECT = 2;
        References.ReleaseDropped();
        Native.lua_gc(Current, COLLECT, 0);
    }

    /// <summary>Ends the machine. Asked by one of its own scripts, it does so once that has returned.</summary>
    public void Close()
    {
        if (!IsOpen)
            return;
        mIsClosing = true;
        if (mDepth > 0 || Running != 0)
            return;

        nint main = Main;
        Main = 0;
        Native.lua_close(main);
        Handles.Clear();
        lock (mLock)
            mMachines[mNumber] = null;
    }
}

using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;

namespace Lua;

/// <content>The way into scripts and the way out of them.</content>
public partial class LuaMachine
{
    /// <summary>Its address marks a failed operation: scripts have no other value that equals it.</summary>
    private static readonly nint mFailed = Marshal.AllocHGlobal(1);

    /// <summary>How many calls into scripts are going on, each inside the one before.</summary>
    private int mDepth;

    /// <summary>Loads a chunk and leaves it as a function on the stack, or else the error's text.</summary>
    internal static unsafe bool Load(nint L, ReadOnlySpan<byte> code, string name)
    {
        byte[] label = Encoding.UTF8.GetBytes("=" + name + "\0");
        // A mark that editors leave at the start of a file is no code.
        if (code.StartsWith(Encoding.UTF8.Preamble))
            code = code[3..];
        fixed (byte* text = code, chunkName = label)
            return Native.luaL_loadbufferx(L, text, (nuint)code.Length, chunkName, null) == 0;
    }

    /// <summary>To be pushed before a function that <see cref="Call"/> will call.</summary>
    internal void PushHandler(nint L) => Native.lua_rawgeti(L, Native.REGISTRY, mTraceback);

    /// <summary>
    /// Calls a function that lies between the handler and its arguments. Its results take the place of all that, or
    /// else there is nothing, and what went wrong is reported.
    /// </summary>
    /// <returns>False also when the script has closed the machine: the state is gone then.</returns>
    internal bool Call(nint L, int arguments, int results)
    {
        mDepth++;
        int error = Native.lua_pcallk(L, arguments, results, -arguments - 2, 0, 0);
        mDepth--;
        if (error != 0)
        {
            string text = Values.ToText(L, -1);
            Native.Pop(L, 2);
            Report(text);
        }
        else if (results == 0)
            Native.Pop(L, 1);
        else
            Native.Remove(L, -results - 1);

        if (mIsClosing && mDepth == 0)
            Close();
        return error == 0 && IsOpen;
    }

    /// <summary>
    /// Stores the value on top under the key below it, in the table at an index; the table's own rules apply. On an
    /// error its text is left on the stack.
    /// </summary>
    internal bool Assign(nint L, int table)
    {
        if (Native.lua_type(L, table) == LuaKind.Table)
        {
            if (Native.lua_getmetatable(L, table) == 0)
            {
                Native.lua_rawset(L, table);
                return true;
            }

            Native.Pop(L, 1);
        }

        Native.lua_rawgeti(L, Native.REGISTRY, mAssign);
        Native.lua_pushvalue(L, table);
        Native.lua_rotate(L, -4, 2);
        return Native.lua_pcallk(L, 3, 0, 0, 0, 0) == 0;
    }

    /// <summary>Reports a script's error; what the client threw into the script comes with its own stack.</summary>
    internal void Report(string text)
    {
        if (mLastFailure is { Message.Length: > 0 } failure && text.Contains(failure.Message, StringComparison.Ordinal))
            text += "\n" + failure.StackTrace;
        mLastFailure = null;
        mReport(text);
    }

    /// <summary>Adds to a text from where in the scripts the client was called, if it was.</summary>
    public string WithPlace(string text)
    {
        nint L = Running;
        if (L == 0)
            return text;
        Native.lua_checkstack(L, 8);
        PushHandler(L);
        Values.PushText(L, text);
        if (Native.lua_pcallk(L, 1, 1, 0, 0, 0) == 0)
            text = Values.ToText(L, -1);
        Native.Pop(L, 1);
        return text;
    }

    private static unsafe void PushFunction(nint L, delegate* unmanaged[Cdecl]<nint, int> function) =>
        Native.lua_pushcclosure(L, (nint)function, 0);

    /// <summary>Puts an operation on the stack as a C function that carries its number.</summary>
    internal static unsafe void PushOperation(nint L, Operation operation)
    {
        Native.lua_pushinteger(L, operation.Number);
        delegate* unmanaged[Cdecl]<nint, int> invoke = &Invoke;
        Native.lua_pushcclosure(L, (nint)invoke, 1);
    }

    /// <summary>
    /// Every call of the client by a script comes through here. An exception becomes two results, the mark and a text,
    /// which the Lua side of the binding turns into an error: only there may one be raised.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static unsafe int Invoke(nint L)
    {
        LuaMachine machine = Of(L);
        nint outer = machine.Running;
        machine.Running = L;
        Operation operation = Operation.Get((int)Native.lua_tointegerx(L, Native.Upvalue(1), null));
        try
        {
            return operation.Run(L);
        }
        catch (Exception e)
        {
            return machine.Fail(L, operation.Describe(e, L), e);
        }
        finally
        {
            machine.Running = outer;
        }
    }

    private int Fail(nint L, string text, Exception exception)
    {
        mLastFailure = exception is LuaArgumentException ? null : exception;
        Native.lua_settop(L, 0);
        Native.lua_pushlightuserdata(L, mFailed);
        Values.PushText(L, text);
        return 2;
    }
}

using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;

namespace Lua;

/// <content>The calls from C# to scripts, and from scripts to C#.</content>
public partial class LuaMachine
{
    /// <summary>
    /// A pointer that marks the result of a failed operation. It differs from all values that scripts can have.
    /// </summary>
    private static readonly nint mFailureMark = Marshal.AllocHGlobal(1);

    /// <summary>
    /// The number of calls from C# to scripts that are running now. Each of them is nested in the previous one.
    /// </summary>
    private int mCallDepth;

    /// <summary>
    /// Compiles a script and pushes it onto the stack as a function. If that fails, it pushes the error message instead
    /// and returns false.
    /// </summary>
    internal static unsafe bool Load(nint L, ReadOnlySpan<byte> code, string name)
    {
        byte[] label = Encoding.UTF8.GetBytes("=" + name + "\0");
        // Skip the byte order mark that some editors write at the start of a file.
        if (code.StartsWith(Encoding.UTF8.Preamble))
            code = code[Encoding.UTF8.Preamble.Length..];
        fixed (byte* text = code, chunkName = label)
            return Native.luaL_loadbufferx(L, text, (nuint)code.Length, chunkName, mode: null) == 0;
    }

    /// <summary>Pushes the error handler. This must be done before pushing a function for <see cref="Call"/>.</summary>
    internal void PushErrorHandler(nint L) => Native.lua_rawgeti(L, Native.REGISTRY, mTraceback);

    /// <summary>
    /// Calls the function on the stack. The error handler must be below it, and its arguments above it. The results
    /// take the place of all these. If there is an error, it is reported, and there are no results.
    /// </summary>
    /// <returns>False if there was an error, or if the script has closed the machine. The Lua state can't be used any
    /// more after the machine was closed.</returns>
    internal bool Call(nint L, int arguments, int results)
    {
        mCallDepth++;
        // The error handler is below the function, and the function is below its arguments.
        int error = Native.lua_pcallk(L, arguments, results, handler: -arguments - 2, context: 0, continuation: 0);
        mCallDepth--;
        if (error != 0)
        {
            string text = Values.ToText(L, -1);
            // Remove the message and the error handler.
            Native.Pop(L, 2);
            Report(text);
        }
        else if (results == 0)
        {
            // Remove the error handler.
            Native.Pop(L, 1);
        }
        else
        {
            // Remove the error handler, which is below the results.
            Native.Remove(L, -results - 1);
        }

        if (mIsClosing && mCallDepth == 0)
            Close();
        return error == 0 && IsOpen;
    }

    /// <summary>
    /// Stores a value in the table at an index. The value must be on top of the stack and the key below it; both are
    /// removed. The table's metatable may handle or refuse the change. On an error, the result is false and the message
    /// is left on the stack.
    /// </summary>
    internal bool Assign(nint L, int table)
    {
        if (Native.lua_type(L, table) == LuaKind.Table)
        {
            bool hasMetatable = Native.lua_getmetatable(L, table) != 0;
            // Without a metatable, storing the value can't call any script code, so it needs no protected call.
            if (!hasMetatable)
            {
                Native.lua_rawset(L, table);
                return true;
            }

            // Remove the metatable from the stack.
            Native.Pop(L, 1);
        }

        // Call assign(table, key, value) in binding.lua.
        Native.lua_rawgeti(L, Native.REGISTRY, mAssign);
        Native.lua_pushvalue(L, table);
        // Move the function and its first argument below the key and the value.
        Native.lua_rotate(L, -4, 2);
        int error = Native.lua_pcallk(L, arguments: 3, results: 0, handler: 0, context: 0, continuation: 0);
        return error == 0;
    }

    /// <summary>Reports an error in a script. If an exception in C# code caused it, its stack trace is added.</summary>
    internal void Report(string text)
    {
        Exception? failure = mLastFailure;
        mLastFailure = null;
        bool isCause = failure is { Message.Length: > 0 } && text.Contains(failure.Message, StringComparison.Ordinal);
        if (isCause)
            text += "\n" + failure!.StackTrace;
        mReport(text);
    }

    /// <summary>
    /// Adds the current position in the scripts to a message. If no script is calling C# code at the moment, the
    /// message stays the same.
    /// </summary>
    public string AddScriptPosition(string text)
    {
        nint L = CallingState;
        if (L == 0)
            return text;
        Native.lua_checkstack(L, 8);
        // The error handler returns a message with the position.
        PushErrorHandler(L);
        Values.PushText(L, text);
        int error = Native.lua_pcallk(L, arguments: 1, results: 1, handler: 0, context: 0, continuation: 0);
        if (error == 0)
            text = Values.ToText(L, -1);
        Native.Pop(L, 1);
        return text;
    }

    private static unsafe void PushFunction(nint L, delegate* unmanaged[Cdecl]<nint, int> function) =>
        Native.lua_pushcclosure(L, (nint)function, upvalues: 0);

    /// <summary>
    /// Pushes a C function that runs an operation. The operation's number is stored in this function.
    /// </summary>
    internal static unsafe void PushOperation(nint L, Operation operation)
    {
        Native.lua_pushinteger(L, operation.Number);
        delegate* unmanaged[Cdecl]<nint, int> invoke = &Invoke;
        Native.lua_pushcclosure(L, (nint)invoke, upvalues: 1);
    }

    /// <summary>
    /// Runs an operation for a script. All calls from scripts to C# code go through this method. If there is an
    /// exception, it returns the mark for a failure and a message. binding.lua raises the Lua error, because raising it
    /// here would skip C# code that is still running.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static unsafe int Invoke(nint L)
    {
        LuaMachine machine = FromState(L);
        nint outerState = machine.CallingState;
        machine.CallingState = L;
        Operation operation = Operation.Get((int)Native.lua_tointegerx(L, Native.Upvalue(1), null));
        try
        {
            return operation.Run(L);
        }
        catch (Exception e)
        {
            return machine.PushFailure(L, operation.DescribeError(e, L), e);
        }
        finally
        {
            machine.CallingState = outerState;
        }
    }

    /// <summary>Replaces everything on the stack by the two results of a failed operation.</summary>
    /// <returns>The number of results.</returns>
    private int PushFailure(nint L, string text, Exception exception)
    {
        // A wrong argument is a mistake in the script, so the stack trace of the C# code wouldn't help.
        mLastFailure = exception is LuaArgumentException ? null : exception;
        Native.lua_settop(L, 0);
        Native.lua_pushlightuserdata(L, mFailureMark);
        Values.PushText(L, text);
        return 2;
    }
}

using System.Reflection;

namespace Lua;

/// <summary>
/// A function of the scripts that C# code can call. If the function causes an error, the error is reported and the call
/// returns the default value. All delegates that are created from the same script function are equal. So to remove a
/// listener, pass the function with which it was added.
/// </summary>
public sealed class LuaFunction : LuaReference
{
    internal LuaFunction(LuaMachine machine, int reference) : base(machine, reference)
    {
    }

    public void Call()
    {
        nint L = PrepareCall();
        RunCall(L, 0);
    }

    public void Call<T1>(T1 a1)
    {
        nint L = PrepareCall();
        if (L == 0)
            return;
        Values.Push(L, a1);
        RunCall(L, 1);
    }

    public void Call<T1, T2>(T1 a1, T2 a2)
    {
        nint L = PrepareCall();
        if (L == 0)
            return;
        Values.Push(L, a1);
        Values.Push(L, a2);
        RunCall(L, 2);
    }

    public void Call<T1, T2, T3>(T1 a1, T2 a2, T3 a3)
    {
        nint L = PrepareCall();
        if (L == 0)
            return;
        Values.Push(L, a1);
        Values.Push(L, a2);
        Values.Push(L, a3);
        RunCall(L, 3);
    }

    public void Call<T1, T2, T3, T4>(T1 a1, T2 a2, T3 a3, T4 a4)
    {
        nint L = PrepareCall();
        if (L == 0)
            return;
        Values.Push(L, a1);
        Values.Push(L, a2);
        Values.Push(L, a3);
        Values.Push(L, a4);
        RunCall(L, 4);
    }

    public void Call<T1, T2, T3, T4, T5>(T1 a1, T2 a2, T3 a3, T4 a4, T5 a5)
    {
        nint L = PrepareCall();
        if (L == 0)
            return;
        Values.Push(L, a1);
        Values.Push(L, a2);
        Values.Push(L, a3);
        Values.Push(L, a4);
        Values.Push(L, a5);
        RunCall(L, 5);
    }

    /// <summary>Calls the function with a value and all elements of an array, each as a separate argument.</summary>
    /// <returns>
    /// False if there was an error in the function. It has been reported. If the function can't be called any more, the
    /// result is true.
    /// </returns>
    public bool CallWithArray<T>(T first, object?[] rest)
    {
        nint L = PrepareCall();
        // A function that can't be called any more isn't an error.
        if (L == 0)
            return true;
        // Lua's stack needs some more room than for the arguments, because pushing an object uses it for a moment.
        if (Native.lua_checkstack(L, rest.Length + 8) == 0)
        {
            // Remove the error handler and the function.
            Native.Pop(L, 2);
            Machine.Report($"a script function can't take {rest.Length + 1} arguments");
            return false;
        }

        Values.Push(L, first);
        foreach (object? value in rest)
            Values.PushObject(L, value);
        return Machine.Call(L, rest.Length + 1, results: 0);
    }

    public TResult CallWithResult<TResult>()
    {
        nint L = PrepareCall();
        return RunCallWithResult<TResult>(L, 0);
    }

    public TResult CallWithResult<T1, TResult>(T1 a1)
    {
        nint L = PrepareCall();
        if (L != 0)
            Values.Push(L, a1);
        return RunCallWithResult<TResult>(L, 1);
    }

    public TResult CallWithResult<T1, T2, TResult>(T1 a1, T2 a2)
    {
        nint L = PrepareCall();
        if (L != 0)
        {
            Values.Push(L, a1);
            Values.Push(L, a2);
        }

        return RunCallWithResult<TResult>(L, 2);
    }

    /// <summary>Calls the function and returns a writer for the table that it returns.</summary>
    public TableWriter CallAndOpenReturnedTable()
    {
        nint L = PrepareCall();
        return L == 0 ? default : new TableWriter(Machine, L);
    }

    /// <summary>Creates a delegate that calls this function.</summary>
    public Delegate ToDelegate(Type type)
    {
        MethodInfo invoke = type.GetMethod("Invoke")!;
        List<Type> types = [.. invoke.GetParameters().Select(parameter => parameter.ParameterType)];
        bool hasResult = invoke.ReturnType != typeof(void);
        if (hasResult)
            types.Add(invoke.ReturnType);

        // Find the overload of "Call" or "CallWithResult" that takes the same number of types.
        string name = hasResult ? nameof(CallWithResult) : nameof(Call);
        MethodInfo? method = typeof(LuaFunction).GetMethods().FirstOrDefault(candidate =>
            candidate.Name == name && candidate.GetGenericArguments().Length == types.Count);
        if (method is null || types.Exists(part => part.IsByRef || part.IsByRefLike))
            throw new LuaArgumentException($"a script function can't be converted to {ScriptClass.Get(type).Name}");
        if (types.Count > 0)
            method = method.MakeGenericMethod([.. types]);
        return Delegate.CreateDelegate(type, this, method);
    }

    /// <summary>Pushes the error handler and the function.</summary>
    /// <returns>
    /// The Lua state onto which the arguments must be pushed; 0 if the machine is closed or this function is disposed.
    /// </returns>
    private nint PrepareCall()
    {
        if (!IsAlive)
            return 0;
        // Lua always has room for 20 more values on the stack here, which is enough for all the calls above.
        nint L = Machine.CurrentState;
        Machine.PushErrorHandler(L);
        Push(L);
        return L;
    }

    private void RunCall(nint L, int arguments)
    {
        // PrepareCall returns 0 if the function can't be called any more.
        if (L != 0)
            Machine.Call(L, arguments, results: 0);
    }

    private TResult RunCallWithResult<TResult>(nint L, int arguments)
    {
        // PrepareCall returns 0 if the function can't be called any more.
        if (L == 0)
            return default!;
        bool isSuccess = Machine.Call(L, arguments, results: 1);
        if (!isSuccess)
            return default!;
        try
        {
            return Values.ConvertTo<TResult>(L, Native.lua_gettop(L));
        }
        catch (LuaArgumentException e)
        {
            Machine.Report($"a script function returned a wrong result: {e.Message}");
            return default!;
        }
        finally
        {
            Native.Pop(L, 1);
        }
    }
}

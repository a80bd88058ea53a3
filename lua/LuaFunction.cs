using System.Reflection;

namespace Lua;

/// <summary>
/// A function of the scripts. An error in it is reported, and the call gives the default value. The same function
/// always gives equal delegates, so a listener can be removed with the function that added it.
/// </summary>
public sealed class LuaFunction : LuaReference
{
    internal LuaFunction(LuaMachine machine, int reference) : base(machine, reference)
    {
    }

    public void Call() => End(Begin(), 0);

    public void Call<T1>(T1 a1)
    {
        nint L = Begin();
        if (L == 0)
            return;
        Values.Push(L, a1);
        End(L, 1);
    }

    public void Call<T1, T2>(T1 a1, T2 a2)
    {
        nint L = Begin();
        if (L == 0)
            return;
        Values.Push(L, a1);
        Values.Push(L, a2);
        End(L, 2);
    }

    public void Call<T1, T2, T3>(T1 a1, T2 a2, T3 a3)
    {
        nint L = Begin();
        if (L == 0)
            return;
        Values.Push(L, a1);
        Values.Push(L, a2);
        Values.Push(L, a3);
        End(L, 3);
    }

    public void Call<T1, T2, T3, T4>(T1 a1, T2 a2, T3 a3, T4 a4)
    {
        nint L = Begin();
        if (L == 0)
            return;
        Values.Push(L, a1);
        Values.Push(L, a2);
        Values.Push(L, a3);
        Values.Push(L, a4);
        End(L, 4);
    }

    public void Call<T1, T2, T3, T4, T5>(T1 a1, T2 a2, T3 a3, T4 a4, T5 a5)
    {
        nint L = Begin();
        if (L == 0)
            return;
        Values.Push(L, a1);
        Values.Push(L, a2);
        Values.Push(L, a3);
        Values.Push(L, a4);
        Values.Push(L, a5);
        End(L, 5);
    }

    /// <summary>Calls with a value and, as arguments of their own, the elements of an array.</summary>
    /// <returns>False when the function broke off, which is reported.</returns>
    public bool CallSpread<T>(T first, object?[] rest)
    {
        nint L = Begin();
        if (L == 0)
            return true;
        if (Native.lua_checkstack(L, rest.Length + 8) == 0)
        {
            Native.Pop(L, 2);
            Machine.Report($"a script function can't take {rest.Length + 1} arguments");
            return false;
        }

        Values.Push(L, first);
        foreach (object? value in rest)
            Values.PushObject(L, value);
        return Machine.Call(L, rest.Length + 1, 0);
    }

    public TResult Ask<TResult>() => Result<TResult>(Begin(), 0);

    public TResult Ask<T1, TResult>(T1 a1)
    {
        nint L = Begin();
        if (L != 0)
            Values.Push(L, a1);
        return Result<TResult>(L, 1);
    }

    public TResult Ask<T1, T2, TResult>(T1 a1, T2 a2)
    {
        nint L = Begin();
        if (L != 0)
        {
            Values.Push(L, a1);
            Values.Push(L, a2);
        }

        return Result<TResult>(L, 2);
    }

    /// <summary>Calls for a table, to write into it.</summary>
    public TableWriter OpenTable()
    {
        nint L = Begin();
        return L == 0 ? default : new TableWriter(Machine, L);
    }

    /// <summary>A delegate that calls this function.</summary>
    public Delegate ToDelegate(Type type)
    {
        MethodInfo invoke = type.GetMethod("Invoke")!;
        List<Type> types = [.. invoke.GetParameters().Select(parameter => parameter.ParameterType)];
        bool asks = invoke.ReturnType != typeof(void);
        if (asks)
            types.Add(invoke.ReturnType);
        MethodInfo? method = typeof(LuaFunction).GetMethods().FirstOrDefault(candidate =>
            candidate.Name == (asks ? nameof(Ask) : nameof(Call))
            && candidate.GetGenericArguments().Length == types.Count);
        if (method is null || types.Exists(part => part.IsByRef || part.IsByRefLike))
            throw new LuaArgumentException($"a script function can't stand for {ScriptClass.Of(type).Name}");
        return Delegate.CreateDelegate(
            type, this, types.Count == 0 ? method : method.MakeGenericMethod([.. types]));
    }

    /// <returns>The state to push the arguments on, or 0 when the machine is gone.</returns>
    private nint Begin()
    {
        if (!IsAlive)
            return 0;
        // The machine always has room for 20 values here, which is more than any of the calls above needs.
        nint L = Machine.Current;
        Machine.PushHandler(L);
        Push(L);
        return L;
    }

    private void End(nint L, int arguments)
    {
        if (L != 0)
            Machine.Call(L, arguments, 0);
    }

    private TResult Result<TResult>(nint L, int arguments)
    {
        if (L == 0 || !Machine.Call(L, arguments, 1))
            return default!;
        try
        {
            return Values.To<TResult>(L, Native.lua_gettop(L));
        }
        catch (LuaArgumentException e)
        {
            Machine.Report($"a script function gave a wrong result: {e.Message}");
            return default!;
        }
        finally
        {
            Native.Pop(L, 1);
        }
    }
}

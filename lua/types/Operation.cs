using System.Reflection;

namespace Lua;

/// <summary>
/// Something of the client that scripts can call, under one name. Of several forms the one whose parameters fit the
/// arguments best is taken.
/// </summary>
internal sealed class Operation
{
    private static readonly Lock mLock = new();
    private static Operation[] mAll = new Operation[256];
    private static int mCount;

    private readonly string mName;
    private readonly Overload[] mOverloads;

    public Operation(string name, Overload[] overloads)
    {
        mName = name;
        mOverloads = overloads;
        lock (mLock)
        {
            if (mCount == mAll.Length)
                Array.Resize(ref mAll, 2 * mCount);
            Number = mCount++;
            mAll[Number] = this;
        }
    }

    public int Number { get; }

    /// <summary>The number of its arguments, if that is fixed and there is at most one result.</summary>
    public int? Arity => mOverloads is [{ TakesRest: false, HasMoreResults: false } only] ? only.Types.Length : null;

    public static Operation Get(int number) => mAll[number];

    /// <summary>Runs with the arguments on the stack, and leaves the results there.</summary>
    /// <returns>The number of results.</returns>
    public int Run(nint L) => (mOverloads.Length == 1 ? mOverloads[0] : Choose(L)).Run(L);

    /// <summary>An error's text for the script that caused it. Its arguments are still on the stack.</summary>
    public string Describe(Exception error, nint L)
    {
        if (error is TargetInvocationException { InnerException: { } inner })
            error = inner;
        // Wherever the client noticed it: what the script has left out is the reason.
        if (error is NullReferenceException or ArgumentNullException && mOverloads is [var only])
            error = only.FindMissing(L) ?? error;
        if (error is not LuaArgumentException wrong)
            return $"{mName}: {error.GetType().Name}: {error.Message}";
        int place = wrong.Index - (mOverloads[0].IsOnObject ? 1 : 0);
        return wrong.Index == 0 ? $"{mName}: {wrong.Message}"
            : place == 0 ? $"{mName}: {wrong.Message} (call it with ':', not '.')"
            : $"{mName}: argument {place}: {wrong.Message}";
    }

    private Overload Choose(nint L)
    {
        int count = Native.lua_gettop(L);
        Overload? best = null;
        int bestScore = -1;
        foreach (Overload overload in mOverloads)
        {
            int score = overload.Fits(L, count);
            if (score > bestScore)
                (best, bestScore) = (overload, score);
        }

        return best ?? throw new LuaArgumentException($"no form of it takes these arguments; there are: {Forms()}");
    }

    private string Forms() => string.Join("; ", mOverloads.Select(one => one.ToString()));
}

using System.Reflection;

namespace Lua;

/// <summary>
/// A member of a C# class that scripts can use. If it has several overloads, a call uses the one whose parameters fit
/// the arguments best.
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
            Number = mCount;
            mAll[Number] = this;
            mCount++;
        }
    }

    public int Number { get; }

    /// <summary>The number of arguments; null if it can vary or if there can be more than one result.</summary>
    public int? ArgumentCount
    {
        get
        {
            if (mOverloads.Length != 1 || mOverloads[0].HasParamsArray || mOverloads[0].HasOutputs)
                return null;
            return mOverloads[0].Types.Length;
        }
    }

    public static Operation Get(int number) => mAll[number];

    /// <summary>Runs the operation with the arguments on the stack, and pushes the results.</summary>
    /// <returns>The number of results.</returns>
    public int Run(nint L)
    {
        Overload overload = mOverloads.Length == 1 ? mOverloads[0] : ChooseOverload(L);
        return overload.Run(L);
    }

    /// <summary>
    /// Returns the message for an error that occurred in this operation. The arguments of the script must still be on
    /// the stack.
    /// </summary>
    public string DescribeError(Exception error, nint L)
    {
        if (error is TargetInvocationException { InnerException: { } inner })
            error = inner;
        // The exception may come from any code of the client. If the script has left out a required argument, report
        // that instead.
        if (error is NullReferenceException or ArgumentNullException && mOverloads.Length == 1)
            error = mOverloads[0].FindMissingArgument(L) ?? error;

        if (error is not LuaArgumentException argumentError)
            return $"{mName}: {error.GetType().Name}: {error.Message}";
        if (argumentError.Index == 0)
            return $"{mName}: {argumentError.Message}";
        // Scripts don't count the object as an argument.
        int argument = argumentError.Index - (mOverloads[0].NeedsObject ? 1 : 0);
        // If the object itself is wrong, the script has probably written '.' in place of ':', which passes the object.
        if (argument == 0)
            return $"{mName}: {argumentError.Message} (call it with ':', not '.')";
        return $"{mName}: argument {argument}: {argumentError.Message}";
    }

    private Overload ChooseOverload(nint L)
    {
        int count = Native.lua_gettop(L);
        Overload? best = null;
        // An overload that doesn't fit has the score -1, so it is never chosen.
        int bestScore = -1;
        foreach (Overload overload in mOverloads)
        {
            int score = overload.GetScore(L, count);
            if (score > bestScore)
            {
                best = overload;
                bestScore = score;
            }
        }

        return best ?? throw new LuaArgumentException($"no overload takes these arguments; there are: {DescribeOverloads()}");
    }

    private string DescribeOverloads() => string.Join("; ", mOverloads.Select(overload => overload.ToString()));
}

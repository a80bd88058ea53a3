using System.Collections.Concurrent;

namespace Kestrun;

/// <summary>What a piece of a formula is.</summary>
public enum ArithPartType
{
    Number = 0,
    Word = 1,
    Operation = 2,
    Equal = 3,
}

/// <summary>
/// The pieces of every formula seen so far, by the formula's text. Formulas come from configuration tables, so there
/// are only so many of them. Servers in the same process reckon with them too, on threads of their own.
/// </summary>
public static class ArithCache
{
    private static readonly ConcurrentDictionary<string, string[]> mContexts = [];
    private static readonly ConcurrentDictionary<string, ArithPartType[]> mTypes = [];

    public static string[]? GetContexts(string expression) => mContexts.GetValueOrDefault(expression);

    public static ArithPartType[]? GetTypes(string expression) => mTypes.GetValueOrDefault(expression);

    public static void AddContexts(string expression, string[] contexts) => mContexts.TryAdd(expression, contexts);

    public static void AddTypes(string expression, ArithPartType[] types) => mTypes.TryAdd(expression, types);

    public static void Clear()
    {
        mContexts.Clear();
        mTypes.Clear();
    }
}

using System.Collections.Concurrent;

namespace Kestrun;

/// <summary>The type of a part of a formula.</summary>
public enum ArithPartType
{
    Number = 0,
    Word = 1,
    Operation = 2,
    Equal = 3,
}

/// <summary>
/// Stores the parts of each formula that was used, so that a formula is split only once. The key is the formula's text.
/// All formulas come from configuration tables, so their number is limited. Servers in the same process use this cache
/// too, on their own threads.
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

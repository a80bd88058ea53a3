using System.Runtime.CompilerServices;
using System.Text;
using Engine;

namespace Kestrun;

/// <summary>
/// A pool of <see cref="SpObject"/> nodes, so that regular messages allocate no memory. Each thread has a pool of its
/// own, which allows servers in the same process as the client.
/// </summary>
public sealed class SpCache
{
    /// <summary>The kinds of nodes. The pool has a separate list for each kind.</summary>
    public const int SCALAR = 0;
    public const int SEND = 1;
    public const int RECEIVE = 2;

    private const float STAT_PERIOD = 0.1f;

    public static bool USE_POOL = true;
    /// <summary>True to count which code holds nodes, and to log that from time to time.</summary>
    public static bool SHOW_STAT;

    [ThreadStatic]
    private static SpCache? mInstance;

    // Stacks reuse the node that was returned last, which is probably still in the processor's cache.
    private readonly Stack<SpObject> mCacheSendObjs = new();
    private readonly Stack<SpObject> mCacheRecvObjs = new();
    private readonly Stack<SpObject> mCacheSimpleObjs = new();
    /// <summary>The number of nodes in use, by their kind and by the stack trace of the code that has taken them.</summary>
    private readonly Dictionary<int, Dictionary<string, int>> mCacheStatDic = [];
    private readonly StringBuilder mStatBuilder = new();
    /// <summary>The stack traces of the code that has taken the nodes.</summary>
    private readonly ConditionalWeakTable<SpObject, string> mTraces = [];
    private double mStatTime;

    public static SpCache Instance => mInstance ??= new SpCache();

    /// <summary>Returns an empty table.</summary>
    public SpObject GetCacheSpObj(int cacheType)
    {
        Stack<SpObject>? free = cacheType switch
        {
            RECEIVE => mCacheRecvObjs,
            SEND => mCacheSendObjs,
            _ => null,
        };
        if (!USE_POOL || free is null)
            return new SpObject(cacheType);
        if (!free.TryPop(out SpObject? node))
        {
            // The pool is empty. If that happens often, the logged statistics show which code returns no nodes.
            DoStat();
            node = new SpObject(cacheType);
        }

        if (SHOW_STAT)
            CountTakenNode(cacheType, node);
        return node;
    }

    /// <summary>Returns a node with a number, a truth value or a text.</summary>
    public SpObject GetSimpleSpObj(object? value)
    {
        if (!USE_POOL)
            return new SpObject(value);
        if (mCacheSimpleObjs.TryPop(out SpObject? node))
            node.SetValue(value);
        else
        {
            // The pool is empty. If that happens often, the logged statistics show which code returns no nodes.
            DoStat();
            node = new SpObject(value);
        }

        if (SHOW_STAT)
            CountTakenNode(SCALAR, node);
        return node;
    }

    /// <summary>
    /// Returns a tree to the pool. Its owner must do this only once, and must not use any of its nodes afterwards.
    /// </summary>
    public void AddCache(SpObject? node)
    {
        if (node is null || !USE_POOL)
            return;
        node.AsTable()?.Clear(this);
        if (SHOW_STAT)
            UpdateStat(node.GetCacheType(), node.traceStr ?? "", isDel: true);

        if (!node.IsTable())
        {
            node.SetScalar(SpObject.ArgType.Null, number: 0, value: null);
            mCacheSimpleObjs.Push(node);
        }
        else if (node.GetCacheType() == RECEIVE)
            mCacheRecvObjs.Push(node);
        else if (node.GetCacheType() == SEND)
            mCacheSendObjs.Push(node);
        else
            Log.Error($"AddCache :: error type  !!  type = {node.GetCacheType()}");
    }

    public int GetSimpleCount() => mCacheSimpleObjs.Count;
    public int GetSendCount() => mCacheSendObjs.Count;
    public int GetRecvCount() => mCacheRecvObjs.Count;

    /// <summary>Removes the free nodes. Those in use stay valid.</summary>
    public void DoClean()
    {
        mCacheSendObjs.Clear();
        mCacheRecvObjs.Clear();
        mCacheSimpleObjs.Clear();
        mStatBuilder.Clear();
    }

    public void UpdateStat(int type, string trace, bool isDel)
    {
        if (!mCacheStatDic.TryGetValue(type, out Dictionary<string, int>? counts))
        {
            counts = [];
            mCacheStatDic.Add(type, counts);
        }

        bool isCounted = counts.TryGetValue(trace, out int count);
        if (!isDel)
            counts[trace] = count + 1;
        else if (!isCounted)
            Log.Error("error to del !!!! " + trace);
        else if (count > 1)
            counts[trace] = count - 1;
        else
            counts.Remove(trace);
    }

    public void DoStat()
    {
        if (!SHOW_STAT || Time.ExactNow < mStatTime + STAT_PERIOD)
            return;
        mStatTime = Time.ExactNow;
        mStatBuilder.Clear();
        foreach (var (type, counts) in mCacheStatDic)
        {
            mStatBuilder.Append($"dump type = {type} count = {counts.Count}\n");
            foreach (var (trace, count) in counts)
                mStatBuilder.Append($"\tdump count = {count} from = {trace}\n");
            mStatBuilder.Append('\n');
        }

        if (mStatBuilder.Length > 0)
            Log.Info(mStatBuilder.ToString());
    }

    internal static string? GetTrace(SpObject node) =>
        Instance.mTraces.TryGetValue(node, out string? trace) ? trace : null;

    private void CountTakenNode(int type, SpObject node)
    {
        string trace = LogHelper.GetStackTrace();
        mTraces.AddOrUpdate(node, trace);
        UpdateStat(type, trace, isDel: false);
    }
}

using System.Runtime.CompilerServices;
using System.Text;
using Engine;

namespace Kestrun;

/// <summary>
/// Keeps the nodes of value trees for reuse, so that steady traffic allocates none. Each thread has a pool of its own,
/// which lets local servers share the client's process.
/// </summary>
public sealed class SpCache
{
    /// <summary>The lists to which nodes belong.</summary>
    public const int SCALAR = 0;
    public const int SEND = 1;
    public const int RECEIVE = 2;

    private const float STAT_PERIOD = 0.1f;

    public static bool USE_POOL = true;
    /// <summary>Counts what holds nodes, and writes it to the log now and then.</summary>
    public static bool SHOW_STAT;

    [ThreadStatic]
    private static SpCache? mInstance;

    // The node that came back last is the next to go: the processor still knows it.
    private readonly Stack<SpObject> mCacheSendObjs = new();
    private readonly Stack<SpObject> mCacheRecvObjs = new();
    private readonly Stack<SpObject> mCacheSimpleObjs = new();
    private readonly Dictionary<int, Dictionary<string, int>> mCacheStatDic = [];
    private readonly StringBuilder mStatBuilder = new();
    private readonly ConditionalWeakTable<SpObject, string> mTraces = [];
    private double mStatTime;

    public static SpCache Instance => mInstance ??= new SpCache();

    /// <summary>An empty table.</summary>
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
            DoStat();
            node = new SpObject(cacheType);
        }

        if (SHOW_STAT)
            CountTake(cacheType, node);
        return node;
    }

    public SpObject GetSimpleSpObj(object? value)
    {
        if (!USE_POOL)
            return new SpObject(value);
        if (mCacheSimpleObjs.TryPop(out SpObject? node))
            node.SetValue(value);
        else
        {
            DoStat();
            node = new SpObject(value);
        }

        if (SHOW_STAT)
            CountTake(SCALAR, node);
        return node;
    }

    /// <summary>Takes a tree back. Its owner does this once, and uses none of its nodes afterwards.</summary>
    public void AddCache(SpObject? node)
    {
        if (node is null || !USE_POOL)
            return;
        node.AsTable()?.Clear(this);
        if (SHOW_STAT)
            UpdateStat(node.GetCacheType(), node.traceStr ?? "", isDel: true);

        if (!node.IsTable())
        {
            node.SetScalar(SpObject.ArgType.Null, 0, null);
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

    /// <summary>Forgets the free nodes; those in use stay valid.</summary>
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
            mCacheStatDic.Add(type, counts = []);
        if (!counts.TryGetValue(trace, out int count) && isDel)
            Log.Error("error to del !!!! " + trace);
        else if (isDel && count <= 1)
            counts.Remove(trace);
        else
            counts[trace] = count + (isDel ? -1 : 1);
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
            Log.Plain(mStatBuilder.ToString());
    }

    internal static string? TraceOf(SpObject node) =>
        Instance.mTraces.TryGetValue(node, out string? trace) ? trace : null;

    private void CountTake(int type, SpObject node)
    {
        string trace = LogHelper.GetStackTrace();
        mTraces.AddOrUpdate(node, trace);
        UpdateStat(type, trace, isDel: false);
    }
}

namespace Kestrun;

/// <summary>Keeps records and lists for the next use, since data is handed to the scripts in every frame.</summary>
public static class KxKeyValuePool
{
    public static bool USE_POOL = true;

    private static readonly Queue<KxListValue> listPools = [];
    private static readonly Queue<KxKeyValue> valuePools = [];

    /// <summary>How many records had to be made because none was free.</summary>
    public static int ValueCount { get; private set; }
    public static int ListCount { get; private set; }

    public static KxKeyValue GetValue(string key, object? value)
    {
        if (!USE_POOL)
            return new KxKeyValue(key, value);
        if (!valuePools.TryDequeue(out KxKeyValue? record))
        {
            ValueCount++;
            return new KxKeyValue(key, value);
        }

        record.key = key;
        record.value = value;
        return record;
    }

    public static void PutValue(KxKeyValue record)
    {
        if (USE_POOL)
            valuePools.Enqueue(record);
    }

    public static KxListValue GetListValue()
    {
        if (!USE_POOL)
            return new KxListValue();
        if (listPools.TryDequeue(out KxListValue? list))
            return list;
        ListCount++;
        return new KxListValue();
    }

    public static void PutListValue(KxListValue list)
    {
        if (USE_POOL)
            listPools.Enqueue(list);
    }

    public static void Clear()
    {
        ValueCount = ListCount = 0;
        valuePools.Clear();
        listPools.Clear();
    }
}

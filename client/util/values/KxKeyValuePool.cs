namespace Kestrun;

/// <summary>
/// Keeps unused <see cref="KxKeyValue"/> and <see cref="KxListValue"/> objects until they are needed again. The client
/// sends data to the scripts in every frame, so it would otherwise create many objects.
/// </summary>
public static class KxKeyValuePool
{
    public static bool USE_POOL = true;

    private static readonly Queue<KxListValue> listPools = [];
    private static readonly Queue<KxKeyValue> valuePools = [];

    /// <summary>The number of <see cref="KxKeyValue"/> objects that were created because the pool was empty.</summary>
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

using System.Globalization;

namespace Kestrun;

/// <summary>
/// Records for a hand-off to the scripts, by names of their own or by place. It is filled again and again; whoever took
/// one from the pool gives it back with <see cref="Destory"/> and doesn't touch it after that.
/// </summary>
public sealed class KxListValue
{
    public const string ID_DEFINE = "id";
    private const string COUNT = "count";

    /// <summary>The scripts look places up by text: "1", "2" and so on.</summary>
    private static readonly List<string> KEYSTR = ["0"];

    private readonly List<KxKeyValue> mKeyValues = [];
    /// <summary>Records of earlier contents.</summary>
    private readonly Queue<KxKeyValue> mCache = [];
    private int mIndex = 1;

    /// <summary>The records themselves, not a copy.</summary>
    public List<KxKeyValue> GetList() => mKeyValues;

    public void AddValue(string key, object? value)
    {
        KxKeyValue record = GenKeyValue();
        record.key = key;
        record.value = value;
        mKeyValues.Add(record);
    }

    /// <summary>Adds a value under the next place.</summary>
    public void AddValue(object? value)
    {
        while (mIndex >= KEYSTR.Count)
            KEYSTR.Add(KEYSTR.Count.ToString(CultureInfo.InvariantCulture));
        AddValue(KEYSTR[mIndex++], value);
    }

    public void UpdateID(object? value) => AddValue(ID_DEFINE, value);

    /// <summary>
    /// Changes the value of a record; the first one's index is 0. Beyond the last one there is nothing to do.
    /// </summary>
    public void UpdateValue(int index, object? value)
    {
        if (index < mKeyValues.Count)
            mKeyValues[index].value = value;
    }

    /// <inheritdoc cref="KxKeyValue.SetNumber"/>
    public void UpdateNumber(int index, float number)
    {
        if (index < mKeyValues.Count)
            mKeyValues[index].SetNumber(number);
    }

    /// <summary>Starts anew, with the number of values that will follow by place.</summary>
    public void SetCount(int count, int paramCount)
    {
        Clear();
        AddValue(COUNT, count * paramCount);
    }

    public void Clear()
    {
        foreach (KxKeyValue record in mKeyValues)
            mCache.Enqueue(record);
        mKeyValues.Clear();
        mIndex = 1;
    }

    public KxKeyValue GenKeyValue() =>
        mCache.TryDequeue(out KxKeyValue? record) ? record : KxKeyValuePool.GetValue("", null);

    /// <summary>Gives the list and all its records back to the pool.</summary>
    public void Destory()
    {
        Clear();
        while (mCache.TryDequeue(out KxKeyValue? record))
            KxKeyValuePool.PutValue(record);
        KxKeyValuePool.PutListValue(this);
    }
}

using System.Globalization;

namespace Kestrun;

/// <summary>
/// A list of <see cref="KxKeyValue"/> records that the client sends to the scripts. The key of a record is either a
/// name or the record's position in the list. The list can be filled several times. Code that gets a list from the pool
/// must return it with <see cref="Destory"/>, and must not use it after that.
/// </summary>
public sealed class KxListValue
{
    public const string ID_DEFINE = "id";
    private const string COUNT = "count";

    /// <summary>
    /// The positions in a list as texts, such as "1" and "2". They are needed because scripts use texts as keys.
    /// </summary>
    private static readonly List<string> KEYSTR = ["0"];

    private readonly List<KxKeyValue> mKeyValues = [];
    /// <summary>Records that were removed from the list and can be used again.</summary>
    private readonly Queue<KxKeyValue> mCache = [];
    /// <summary>The position of the next record that is added without a name.</summary>
    private int mIndex = 1;

    /// <summary>Returns the list itself, not a copy.</summary>
    public List<KxKeyValue> GetList() => mKeyValues;

    public void AddValue(string key, object? value)
    {
        KxKeyValue record = GenKeyValue();
        record.key = key;
        record.value = value;
        mKeyValues.Add(record);
    }

    /// <summary>Adds a record with this value. Its key is the next position in the list.</summary>
    public void AddValue(object? value)
    {
        while (mIndex >= KEYSTR.Count)
            KEYSTR.Add(KEYSTR.Count.ToString(CultureInfo.InvariantCulture));
        AddValue(KEYSTR[mIndex], value);
        mIndex++;
    }

    public void UpdateID(object? value) => AddValue(ID_DEFINE, value);

    /// <summary>
    /// Changes the value of the record at an index, which begins at 0. Does nothing if there is no such record.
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

    /// <summary>
    /// Clears the list, and adds a record with the key "count". Its value is the number of values that will follow.
    /// </summary>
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

    /// <summary>Returns the list and all of its records to the pool.</summary>
    public void Destory()
    {
        Clear();
        while (mCache.TryDequeue(out KxKeyValue? record))
            KxKeyValuePool.PutValue(record);
        KxKeyValuePool.PutListValue(this);
    }
}

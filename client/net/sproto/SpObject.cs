using System.Globalization;
using System.Runtime.CompilerServices;

namespace Kestrun;

/// <summary>
/// A node of the tree in which requests are built and messages read: a number, a truth value, a text, or a table of
/// named members. Trees come from <see cref="SpCache"/> and go back there as a whole, after which none of their nodes
/// may be used.
/// </summary>
public sealed class SpObject
{
    public enum ArgType
    {
        /// <summary>Unused: an array is a table whose members are named by their places.</summary>
        Array = 0,
        Table = 1,
        Boolean = 2,
        String = 3,
        Int = 4,
        Long = 5,
        Null = 6,
    }

    private readonly byte mCacheType;
    private ArgType mType;
    /// <summary>An integer, or 1 for true.</summary>
    private long mNumber;
    /// <summary>A text, the members of a table, or a value that messages can't carry.</summary>
    private object? mValue;

    /// <summary>An empty table. Only the pool makes nodes.</summary>
    public SpObject(int cacheType)
    {
        mCacheType = (byte)cacheType;
        mType = ArgType.Table;
        mValue = new SpTable();
    }

    public SpObject(object? value)
    {
        mType = ArgType.Null;
        SetValue(value);
    }

    internal SpObject() => mType = ArgType.Null;

    /// <summary>What took the node from the pool, while that is counted.</summary>
    public string? traceStr => SpCache.TraceOf(this);

    public object? Value => mType switch
    {
        ArgType.Int => (int)mNumber,
        ArgType.Long => mNumber,
        ArgType.Boolean => mNumber != 0,
        _ => mValue,
    };

    internal SpValue Content => new(mType, mNumber, mValue);

    /// <summary>A member of a table; none for a missing one, and for a node that is no table.</summary>
    public SpObject? this[string key]
    {
        get => AsTable()?[key];
        set => AsTable()?.FindOrAdd(key).Hold(value);
    }

    /// <summary>A member without which the record makes no sense.</summary>
    public SpObject Need(string key) => this[key] ?? throw new InvalidDataException($"\"{key}\" is missing");

    public int GetCacheType() => mCacheType;

    public bool IsTable() => mType == ArgType.Table;
    [Given] public bool IsBoolean() => mType == ArgType.Boolean;
    public bool IsString() => mType == ArgType.String;
    public bool IsInt() => mType == ArgType.Int;
    public bool IsLong() => mType == ArgType.Long;

    /// <summary>Never narrows: a <see cref="ArgType.Long"/> is an error.</summary>
    public int AsInt() => mType == ArgType.Int ? (int)mNumber : throw Unfit(ArgType.Int);

    public bool AsBoolean() => mType == ArgType.Boolean ? mNumber != 0 : throw Unfit(ArgType.Boolean);

    public long AsLong() => mType is ArgType.Long or ArgType.Int ? mNumber : ToLong();

    public string? AsString() => mType == ArgType.String ? (string?)mValue : null;
    public SpTable? AsTable() => mType == ArgType.Table ? Unsafe.As<SpTable?>(mValue) : null;

    /// <summary>None, and what messages can't carry, leave the kind as it was.</summary>
    public void SetValue(object? value)
    {
        SpValue scalar = SpValue.Of(value);
        SetScalar(scalar.Kind == ArgType.Null ? mType : scalar.Kind, scalar.Number, scalar.Held);
    }

    /// <summary>Stores a member; a node that is no table becomes one, without its value.</summary>
    public void Insert(string key, SpObject? member) => BecomeTable().FindOrAdd(key).Hold(member);

    /// <summary>Stores a value; none is passed over.</summary>
    public void Insert(string key, object? value)
    {
        if (value is SpObject member)
            Insert(key, member);
        else if (value is not null)
            Insert(key, SpValue.Of(value));
    }

    public void Insert(int key, object? value) => Insert(key.ToString(CultureInfo.InvariantCulture), value);

    // The same for the values that messages are full of, without boxing them.

    public void Insert(string key, int value) => Insert(key, new SpValue(ArgType.Int, value));
    public void Insert(string key, long value) => Insert(key, new SpValue(ArgType.Long, value));
    public void Insert(string key, bool value) => Insert(key, new SpValue(ArgType.Boolean, value ? 1 : 0));

    /// <summary>Adds an element to an array; none is passed over.</summary>
    public void Append(SpObject? member)
    {
        SpTable members = BecomeTable();
        if (member is not null)
            members.Append().Hold(member);
    }

    public void Append(object value)
    {
        ArgumentNullException.ThrowIfNull(value);
        if (value is SpObject member)
            Append(member);
        else
            BecomeTable().Append().Hold(SpValue.Of(value));
    }

    public void Append(int value) => BecomeTable().Append().Hold(new SpValue(ArgType.Int, value));
    public void Append(long value) => BecomeTable().Append().Hold(new SpValue(ArgType.Long, value));

    [Given] public void Clean() => SetScalar(ArgType.Null, 0, null);

    /// <summary>Gives the node and all below it back to the pool.</summary>
    public void DestroyObj() => SpCache.Instance.AddCache(this);

    internal void SetScalar(ArgType type, long number, object? value)
    {
        mType = type;
        mNumber = number;
        // Storing a reference costs more than a look; numbers have none.
        if (mValue != value)
            mValue = value;
    }

    private long ToLong() => mType switch
    {
        ArgType.Boolean => mNumber,
        ArgType.String => long.Parse((string)mValue!, CultureInfo.InvariantCulture),
        ArgType.Null => 0,
        _ => throw Unfit(ArgType.Long),
    };

    private void Insert(string key, in SpValue value) => BecomeTable().FindOrAdd(key).Hold(value);

    private SpTable BecomeTable()
    {
        if (mType != ArgType.Table)
            SetScalar(ArgType.Table, 0, new SpTable());
        return Unsafe.As<SpTable>(mValue!);
    }

    private InvalidDataException Unfit(ArgType wanted) => new($"a value of kind {mType} was read as {wanted}");
}

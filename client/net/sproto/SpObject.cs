using System.Globalization;
using System.Runtime.CompilerServices;

namespace Kestrun;

/// <summary>
/// A node of the tree that represents a message: a number, a truth value, a text, or a table of named members. Trees
/// come from <see cref="SpCache"/> and return there as a whole. After that none of their nodes may be used.
/// </summary>
public sealed class SpObject
{
    public enum ArgType
    {
        /// <summary>Not used. An array is a table whose members are named "0", "1" and so on.</summary>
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
    /// <summary>An integer; 0 or 1 for a truth value.</summary>
    private long mNumber;
    /// <summary>A text, the members of a table, or an object that messages can't contain.</summary>
    private object? mValue;

    /// <summary>Creates an empty table. Only <see cref="SpCache"/> should create nodes.</summary>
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

    /// <summary>The stack trace of the code that has taken the node from the pool, while the pool records that.</summary>
    public string? traceStr => SpCache.GetTrace(this);

    public object? Value => mType switch
    {
        ArgType.Int => (int)mNumber,
        ArgType.Long => mNumber,
        ArgType.Boolean => mNumber != 0,
        _ => mValue,
    };

    internal SpValue Content => new(mType, mNumber, mValue);

    /// <summary>A member of a table. Null if it is missing, or if this node isn't a table.</summary>
    public SpObject? this[string key]
    {
        get => AsTable()?[key];
        set => AsTable()?.FindOrAdd(key).SetValue(value);
    }

    /// <summary>Returns a member that the record must have. Throws an exception if it is missing.</summary>
    public SpObject GetRequired(string key) => this[key] ?? throw new InvalidDataException($"\"{key}\" is missing");

    public int GetCacheType() => mCacheType;

    public bool IsTable() => mType == ArgType.Table;
    [Given] public bool IsBoolean() => mType == ArgType.Boolean;
    public bool IsString() => mType == ArgType.String;
    public bool IsInt() => mType == ArgType.Int;
    public bool IsLong() => mType == ArgType.Long;

    /// <summary>
    /// Returns a 32-bit integer. Throws an exception for an <see cref="ArgType.Long"/>, even if its value would fit.
    /// </summary>
    public int AsInt() => mType == ArgType.Int ? (int)mNumber : throw CreateTypeError(ArgType.Int);

    public bool AsBoolean() => mType == ArgType.Boolean ? mNumber != 0 : throw CreateTypeError(ArgType.Boolean);

    public long AsLong() => mType is ArgType.Long or ArgType.Int ? mNumber : ConvertToLong();

    public string? AsString() => mType == ArgType.String ? (string?)mValue : null;
    public SpTable? AsTable() => mType == ArgType.Table ? Unsafe.As<SpTable?>(mValue) : null;

    /// <summary>Changes the value. Null, and objects that messages can't contain, don't change the node's kind.</summary>
    public void SetValue(object? value)
    {
        SpValue scalar = SpValue.FromObject(value);
        ArgType type = scalar.Kind == ArgType.Null ? mType : scalar.Kind;
        SetScalar(type, scalar.Number, scalar.Reference);
    }

    /// <summary>Sets a member. If this node isn't a table, it becomes one and loses its value.</summary>
    public void Insert(string key, SpObject? member) => GetOrCreateTable().FindOrAdd(key).SetValue(member);

    /// <summary>Sets a member. Null is ignored.</summary>
    public void Insert(string key, object? value)
    {
        if (value is SpObject member)
            Insert(key, member);
        else if (value is not null)
            Insert(key, SpValue.FromObject(value));
    }

    public void Insert(int key, object? value) => Insert(key.ToString(CultureInfo.InvariantCulture), value);

    // These overloads avoid boxing for the most frequent types.

    public void Insert(string key, int value) => Insert(key, new SpValue(ArgType.Int, value));
    public void Insert(string key, long value) => Insert(key, new SpValue(ArgType.Long, value));
    public void Insert(string key, bool value) => Insert(key, new SpValue(ArgType.Boolean, value ? 1 : 0));

    /// <summary>Adds an element to an array. Null is ignored.</summary>
    public void Append(SpObject? member)
    {
        SpTable members = GetOrCreateTable();
        if (member is not null)
            members.Append().SetValue(member);
    }

    public void Append(object value)
    {
        ArgumentNullException.ThrowIfNull(value);
        if (value is SpObject member)
            Append(member);
        else
            GetOrCreateTable().Append().SetValue(SpValue.FromObject(value));
    }

    public void Append(int value) => GetOrCreateTable().Append().SetValue(new SpValue(ArgType.Int, value));
    public void Append(long value) => GetOrCreateTable().Append().SetValue(new SpValue(ArgType.Long, value));

    [Given] public void Clean() => SetScalar(ArgType.Null, number: 0, value: null);

    /// <summary>Returns this node and all nodes below it to the pool.</summary>
    public void DestroyObj() => SpCache.Instance.AddCache(this);

    internal void SetScalar(ArgType type, long number, object? value)
    {
        mType = type;
        mNumber = number;
        // Comparing references is faster than storing one. For numbers, both are usually null.
        if (mValue != value)
            mValue = value;
    }

    /// <summary>Converts a value that isn't an integer. <see cref="AsLong"/> returns integers directly.</summary>
    private long ConvertToLong() => mType switch
    {
        ArgType.Boolean => mNumber,
        ArgType.String => long.Parse((string)mValue!, CultureInfo.InvariantCulture),
        ArgType.Null => 0,
        // Tables can't be converted, and integers never get here.
        _ => throw CreateTypeError(ArgType.Long),
    };

    private void Insert(string key, in SpValue value) => GetOrCreateTable().FindOrAdd(key).SetValue(value);

    private SpTable GetOrCreateTable()
    {
        if (mType != ArgType.Table)
            SetScalar(ArgType.Table, number: 0, new SpTable());
        return Unsafe.As<SpTable>(mValue!);
    }

    private InvalidDataException CreateTypeError(ArgType wanted) => new($"a value of kind {mType} was read as {wanted}");
}

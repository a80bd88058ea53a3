using System.Globalization;

namespace Kestrun;

/// <summary>
/// A node of the tree in which requests are built and messages read: a number, a truth value, a text, or a table of
/// named members. Trees come from <see cref="SpCache"/> and go back there as a whole, after which none of their nodes may
/// be used.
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

    private readonly int mCacheType;
    private ArgType mType;
    /// <summary>An integer, or 1 for true.</summary>
    private long mNumber;
    /// <summary>A text, or a value that messages can't carry.</summary>
    private object? mValue;
    private SpTable? mMembers;

    /// <summary>An empty table. Only the pool makes nodes.</summary>
    public SpObject(int cacheType)
    {
        mCacheType = cacheType;
        mType = ArgType.Table;
        mMembers = new SpTable();
    }

    public SpObject(object? value)
    {
        mType = ArgType.Null;
        SetValue(value);
    }

    internal SpObject(ArgType type, long number, object? text) => SetScalar(type, number, text);

    /// <summary>Who took the node from the pool, while that is counted.</summary>
    public string? traceStr { get; internal set; }

    public object? Value => mType switch
    {
        ArgType.Int => (int)mNumber,
        ArgType.Long => mNumber,
        ArgType.Boolean => mNumber != 0,
        ArgType.Table => mMembers,
        _ => mValue,
    };

    internal SpValue Content => new(mType, mNumber, mType == ArgType.Table ? mMembers : mValue);

    /// <summary>A member of a table; none for a missing one, and for a node that is no table.</summary>
    public SpObject? this[string key]
    {
        get => mType == ArgType.Table ? mMembers![key] : null;
        set
        {
            if (mType == ArgType.Table)
                mMembers!.Set(key, value);
        }
    }

    public int GetCacheType() => mCacheType;

    public bool IsTable() => mType == ArgType.Table;
    public bool IsBoolean() => mType == ArgType.Boolean;
    public bool IsString() => mType == ArgType.String;
    public bool IsInt() => mType == ArgType.Int;
    public bool IsLong() => mType == ArgType.Long;

    /// <summary>Never narrows: a <see cref="ArgType.Long"/> is an error.</summary>
    public int AsInt() => mType == ArgType.Int ? (int)mNumber : throw Unfit(ArgType.Int);

    public bool AsBoolean() => mType == ArgType.Boolean ? mNumber != 0 : throw Unfit(ArgType.Boolean);

    public long AsLong() => mType switch
    {
        ArgType.Int or ArgType.Long or ArgType.Boolean => mNumber,
        ArgType.String => long.Parse((string)mValue!, CultureInfo.InvariantCulture),
        ArgType.Null => 0,
        _ => throw Unfit(ArgType.Long),
    };

    public string? AsString() => mType == ArgType.String ? (string?)mValue : null;
    public SpTable? AsTable() => mType == ArgType.Table ? mMembers : null;

    /// <summary>None, and what messages can't carry, leave the kind as it was.</summary>
    public void SetValue(object? value)
    {
        switch (value)
        {
            case long number:
                SetScalar(ArgType.Long, number, null);
                break;
            case int number:
                SetScalar(ArgType.Int, number, null);
                break;
            case bool truth:
                SetScalar(ArgType.Boolean, truth ? 1 : 0, null);
                break;
            case string text:
                SetScalar(ArgType.String, 0, text);
                break;
            default:
                SetScalar(mType, 0, value);
                break;
        }
    }

    /// <summary>Stores a member; a node that is no table becomes one, without its value.</summary>
    public void Insert(string key, SpObject? member) => BecomeTable().Set(key, member);

    /// <summary>A value gets a node of its own; none is passed over.</summary>
    public void Insert(string key, object? value)
    {
        if (value is not null)
            Insert(key, ToNode(value));
    }

    public void Insert(int key, object? value) => Insert(key.ToString(CultureInfo.InvariantCulture), value);

    // The same for the values that messages are full of, without boxing them.

    public void Insert(string key, int value) => Insert(key, Scalar(ArgType.Int, value));
    public void Insert(string key, long value) => Insert(key, Scalar(ArgType.Long, value));
    public void Insert(string key, bool value) => Insert(key, Scalar(ArgType.Boolean, value ? 1 : 0));

    /// <summary>Adds an element to an array; none is passed over.</summary>
    public void Append(SpObject? member)
    {
        SpTable members = BecomeTable();
        if (member is not null)
            members.AddElement().Hold(member);
    }

    public void Append(object value)
    {
        ArgumentNullException.ThrowIfNull(value);
        Append(ToNode(value));
    }

    public void Append(int value) => Append(Scalar(ArgType.Int, value));
    public void Append(long value) => Append(Scalar(ArgType.Long, value));

    public void Clean() => SetScalar(ArgType.Null, 0, null);

    /// <summary>Gives the node and all below it back to the pool.</summary>
    public void DestroyObj() => SpCache.Instance.AddCache(this);

    internal void SetScalar(ArgType type, long number, object? value)
    {
        mType = type;
        mNumber = number;
        mValue = value;
    }

    private static SpObject ToNode(object value) => value as SpObject ?? SpCache.Instance.GetSimpleSpObj(value);
    private static SpObject Scalar(ArgType type, long number) => SpCache.Instance.TakeScalar(type, number, null);

    private SpTable BecomeTable()
    {
        if (mType != ArgType.Table)
        {
            SetScalar(ArgType.Table, 0, null);
            mMembers = new SpTable();
        }

        return mMembers!;
    }

    private InvalidCastException Unfit(ArgType wanted) => new($"a value of kind {mType} was read as {wanted}");
}

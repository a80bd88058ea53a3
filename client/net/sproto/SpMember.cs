using System.Runtime.CompilerServices;

namespace Kestrun;

/// <summary>What a node holds: a number, a text or a table. The default is an unused array.</summary>
internal readonly struct SpValue(SpObject.ArgType kind, long number, object? held = null)
{
    public readonly SpObject.ArgType Kind = kind;
    /// <summary>An integer, or 1 for true.</summary>
    public readonly long Number = number;
    public readonly object? Held = held;

    public static SpValue None => new(SpObject.ArgType.Null, 0);

    public string Text => Unsafe.As<string>(Held!);
    public SpTable Table => Unsafe.As<SpTable>(Held!);

    /// <summary>What messages can't carry is kept all the same.</summary>
    public static SpValue Of(object? value) => value switch
    {
        long number => new SpValue(SpObject.ArgType.Long, number),
        int number => new SpValue(SpObject.ArgType.Int, number),
        bool truth => new SpValue(SpObject.ArgType.Boolean, truth ? 1 : 0),
        string text => new SpValue(SpObject.ArgType.String, 0, text),
        _ => new SpValue(SpObject.ArgType.Null, 0, value),
    };
}

/// <summary>
/// A place in a table. It holds scalars itself, and makes a node of one only when somebody asks for it: most of a
/// message is never looked at, and what is written needs none.
/// </summary>
internal struct SpMember
{
    /// <summary>Stands for a scalar that has got its node, <see cref="mOwn"/>.</summary>
    private const SpObject.ArgType OWN_NODE = SpObject.ArgType.Array;

    public string? Name;
    /// <summary>A node, or the text of a scalar.</summary>
    private object? mHeld;
    /// <summary>The node that this place gives its scalars; it stays when the table is reused.</summary>
    private SpObject? mOwn;
    private long mNumber;
    /// <summary><see cref="SpObject.ArgType.Table"/> means any node that was put here, or none.</summary>
    private SpObject.ArgType mKind;

    public SpObject? Node => mKind == OWN_NODE ? mOwn : FindNode();

    /// <summary>The value, whether or not it has a node.</summary>
    public readonly SpValue Value
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get
        {
            if (mKind > SpObject.ArgType.Table)
                return new SpValue(mKind, mNumber, mHeld);
            SpObject? node = mKind == OWN_NODE ? mOwn : Unsafe.As<SpObject?>(mHeld);
            return node is null ? SpValue.None : node.Content;
        }
    }

    /// <summary>Only for what has no node; the others take the longer way.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public readonly bool TryGetLong(out long number)
    {
        number = mNumber;
        return mKind == SpObject.ArgType.Long;
    }

    /// <summary>A value that the words of a message have room for.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public readonly bool TryGetWord(SpValueKind wanted, out short word)
    {
        word = (short)((mNumber + 1) * 2);
        return mKind == SpObject.ArgType.Int
            ? wanted == SpValueKind.Integer && (ulong)mNumber <= SpCodec.MOST_INLINE
            : wanted == SpValueKind.Boolean && mKind == SpObject.ArgType.Boolean;
    }

    /// <summary>Forgets what an earlier table had here, all but the node that can serve again.</summary>
    public void Clear()
    {
        mKind = SpObject.ArgType.Table;
        mHeld = null;
    }

    public void Hold(SpObject? node)
    {
        LetGo();
        mKind = SpObject.ArgType.Table;
        mHeld = node;
    }

    public void Hold(in SpValue value)
    {
        LetGo();
        mKind = value.Kind;
        mNumber = value.Number;
        mHeld = value.Held;
    }

    // These fill a place that is new, and so holds nothing yet. Where a node of earlier use lies ready, somebody will
    // probably ask for it again.

    public void Start(SpObject.ArgType kind, long number)
    {
        if (mOwn is { } own)
        {
            own.SetScalar(kind, number, null);
            mKind = OWN_NODE;
            return;
        }

        mKind = kind;
        mNumber = number;
    }

    /// <returns>The place holds the text itself.</returns>
    public bool Start(string text)
    {
        if (mOwn is null)
        {
            mKind = SpObject.ArgType.String;
            mHeld = text;
            return true;
        }

        mOwn.SetScalar(SpObject.ArgType.String, 0, text);
        mKind = OWN_NODE;
        return false;
    }

    public void Start(SpObject? node)
    {
        mKind = SpObject.ArgType.Table;
        mHeld = node;
    }

    public void Release(SpCache pool)
    {
        if (mHeld is null)
            return;
        if (mKind == SpObject.ArgType.Table)
            pool.AddCache(Unsafe.As<SpObject>(mHeld));
        mHeld = null;
    }

    private SpObject? FindNode()
    {
        if (mKind == SpObject.ArgType.Table)
            return Unsafe.As<SpObject?>(mHeld);
        (mOwn ??= new SpObject()).SetScalar(mKind, mNumber, mHeld);
        mKind = OWN_NODE;
        return mOwn;
    }

    /// <summary>Whoever took a node out may go on using it, so it is no longer ours.</summary>
    private void LetGo()
    {
        if (mKind == OWN_NODE)
            mOwn = null;
    }
}

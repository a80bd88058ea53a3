using System.Runtime.CompilerServices;

namespace Kestrun;

/// <summary>The value of a node: a number, a text or a table. The default value has the unused kind "Array".</summary>
internal readonly struct SpValue(SpObject.ArgType kind, long number, object? reference = null)
{
    public readonly SpObject.ArgType Kind = kind;
    /// <summary>An integer; 0 or 1 for a truth value.</summary>
    public readonly long Number = number;
    public readonly object? Reference = reference;

    public static SpValue None => new(SpObject.ArgType.Null, number: 0);

    public string Text => Unsafe.As<string>(Reference!);
    public SpTable Table => Unsafe.As<SpTable>(Reference!);

    /// <summary>
    /// Converts an object to a value. An object that messages can't contain is kept, but its kind is "Null".
    /// </summary>
    public static SpValue FromObject(object? value) => value switch
    {
        long number => new SpValue(SpObject.ArgType.Long, number),
        int number => new SpValue(SpObject.ArgType.Int, number),
        bool truth => new SpValue(SpObject.ArgType.Boolean, truth ? 1 : 0),
        string text => new SpValue(SpObject.ArgType.String, number: 0, text),
        _ => new SpValue(SpObject.ArgType.Null, number: 0, value),
    };
}

/// <summary>
/// A member of an <see cref="SpTable"/>. It stores simple values (numbers, truth values and texts) itself. It creates a
/// node for such a value only when other code requests one. This saves time, because most members of a message are
/// never read, and encoding needs no nodes.
/// </summary>
internal struct SpMember
{
    /// <summary>Marks a member whose simple value was moved to its own node, <see cref="mOwnNode"/>.</summary>
    private const SpObject.ArgType OWN_NODE = SpObject.ArgType.Array;

    public string? Name;
    /// <summary>A node that was stored here, or the text of a simple value.</summary>
    private object? mReference;
    /// <summary>The node that this member has created for its simple values. It is kept when the table is reused.</summary>
    private SpObject? mOwnNode;
    private long mNumber;
    /// <summary>
    /// The kind of the value. <see cref="SpObject.ArgType.Table"/> stands for any node that was stored here, and for
    /// null.
    /// </summary>
    private SpObject.ArgType mKind;

    public SpObject? Node => mKind == OWN_NODE ? mOwnNode : GetOrCreateNode();

    /// <summary>The value, whether it has a node or not.</summary>
    public readonly SpValue Value
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get
        {
            // All kinds behind "Table" are simple values.
            if (mKind > SpObject.ArgType.Table)
                return new SpValue(mKind, mNumber, mReference);
            SpObject? node = mKind == OWN_NODE ? mOwnNode : Unsafe.As<SpObject?>(mReference);
            return node is null ? SpValue.None : node.Content;
        }
    }

    /// <summary>
    /// Returns a 64-bit number without a node. Other values must be read with <see cref="Value"/>, which is slower.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public readonly bool TryGetLong(out long number)
    {
        number = mNumber;
        return mKind == SpObject.ArgType.Long;
    }

    /// <summary>
    /// Returns a small value in the form of a message's word, see <see cref="SpCodec"/>. False if the value is too
    /// large or has a node.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public readonly bool TryGetWord(SpValueKind wanted, out short word)
    {
        word = (short)((mNumber + 1) * 2);
        // As an unsigned number, a negative one is larger than the maximum.
        if (mKind == SpObject.ArgType.Int)
            return wanted == SpValueKind.Integer && (ulong)mNumber <= SpCodec.MAX_INLINE_VALUE;
        return wanted == SpValueKind.Boolean && mKind == SpObject.ArgType.Boolean;
    }

    /// <summary>
    /// Removes the value of an earlier table. Keeps the node that this member has created, because it can be used
    /// again.
    /// </summary>
    public void Clear()
    {
        mKind = SpObject.ArgType.Table;
        mReference = null;
    }

    public void SetValue(SpObject? node)
    {
        DetachOwnNode();
        mKind = SpObject.ArgType.Table;
        mReference = node;
    }

    public void SetValue(in SpValue value)
    {
        DetachOwnNode();
        mKind = value.Kind;
        mNumber = value.Number;
        mReference = value.Reference;
    }

    // The following methods set the first value of a new member. Members are reused, so a new member can still have a
    // node. Then the value goes into this node, because other code will probably request the node again.

    /// <summary>Sets a number or a truth value, which is 0 or 1.</summary>
    public void InitValue(SpObject.ArgType kind, long number)
    {
        bool hasNodeFromEarlierUse = mOwnNode is not null;
        if (hasNodeFromEarlierUse)
        {
            mOwnNode!.SetScalar(kind, number, value: null);
            mKind = OWN_NODE;
            return;
        }
        mKind = kind;
        mNumber = number;
    }

    /// <summary>Sets a text.</summary>
    /// <param name="mustRelease">
    /// True if the member itself refers to the text, so that it must be released later. False if its node does.
    /// </param>
    public void InitValue(string text, out bool mustRelease)
    {
        bool hasNodeFromEarlierUse = mOwnNode is not null;
        if (hasNodeFromEarlierUse)
        {
            mOwnNode!.SetScalar(SpObject.ArgType.String, number: 0, text);
            mKind = OWN_NODE;
            mustRelease = false;
            return;
        }
        mKind = SpObject.ArgType.String;
        mReference = text;
        mustRelease = true;
    }

    /// <summary>Sets a node, which contains a record or an array. Null for a record that couldn't be read.</summary>
    public void InitValue(SpObject? node)
    {
        mKind = SpObject.ArgType.Table;
        mReference = node;
    }

    public void Release(SpCache pool)
    {
        if (mReference is null)
            return;
        if (mKind == SpObject.ArgType.Table)
            pool.AddCache(Unsafe.As<SpObject>(mReference));
        mReference = null;
    }

    private SpObject? GetOrCreateNode()
    {
        if (mKind == SpObject.ArgType.Table)
            return Unsafe.As<SpObject?>(mReference);
        mOwnNode ??= new SpObject();
        mOwnNode.SetScalar(mKind, mNumber, mReference);
        mKind = OWN_NODE;
        return mOwnNode;
    }

    /// <summary>
    /// Detaches the node that this member has created, because other code that has requested it may still use it.
    /// </summary>
    private void DetachOwnNode()
    {
        if (mKind == OWN_NODE)
            mOwnNode = null;
    }
}

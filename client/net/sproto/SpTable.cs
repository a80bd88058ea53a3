using System.Collections;
using System.Globalization;
using System.Runtime.CompilerServices;

namespace Kestrun;

/// <summary>
/// The members of a value tree's node, in the order in which they were added. Elements of arrays are members too, named
/// "0", "1" and so on. What the decoder reads becomes a node of its own only when somebody asks for it.
/// </summary>
public sealed class SpTable : IReadOnlyCollection<KeyValuePair<string, SpObject?>>
{
    private const int FIRST_CAPACITY = 8;

    private static readonly string[] mIndexNames =
        [.. Enumerable.Range(0, 1024).Select(i => i.ToString(CultureInfo.InvariantCulture))];

    private Member[] mMembers = [];
    private int mCount;
    /// <summary>The names are those of an array's elements, and aren't stored.</summary>
    private bool mIsArray = true;

    internal SpTable() { }

    public int Count => mCount;

    /// <summary>Null also for a name that isn't there.</summary>
    public SpObject? this[string name] => Find(name) is var i and >= 0 ? NodeAt(i) : null;

    public bool ContainsKey(string name) => Find(name) >= 0;

    public Enumerator GetEnumerator() => new(this);
    IEnumerator<KeyValuePair<string, SpObject?>> IEnumerable<KeyValuePair<string, SpObject?>>.GetEnumerator() =>
        GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    internal ref Member this[int index] => ref mMembers[index];

    /// <summary>Adds a member, or replaces the one of this name in its place.</summary>
    internal void Set(string name, SpObject? node)
    {
        int i = Find(name);
        if (i >= 0)
        {
            mMembers[i].Hold(node);
            return;
        }

        if (mIsArray && IndexOf(name) == mCount)
            AddElement().Hold(node);
        else
            AddNamed(name).Hold(node);
    }

    /// <summary>A further element of an array, which has nothing but those.</summary>
    internal ref Member AddElement()
    {
        if (!mIsArray)
            return ref AddNamed(NameOf(mCount));
        if (mCount == mMembers.Length)
            Grow();
        return ref mMembers[mCount++];
    }

    /// <summary>A member of a name that isn't there yet.</summary>
    internal ref Member AddNamed(string name)
    {
        if (mIsArray)
            StoreNames();
        if (mCount == mMembers.Length)
            Grow();
        ref Member member = ref mMembers[mCount++];
        // Tables are reused for records of the same type, so the name is often there already.
        if (!ReferenceEquals(member.Name, name))
            member.Name = name;
        return ref member;
    }

    /// <summary>The place of a member, or −1.</summary>
    /// <param name="guess">Where it probably is.</param>
    internal int Find(string name, int guess = 0)
    {
        if (mIsArray)
            return IndexOf(name) is var index && index < mCount ? index : -1;

        // Names in schemas and in code are interned: the same text is nearly always the same object.
        if (guess < mCount && ReferenceEquals(mMembers[guess].Name, name))
            return guess;
        for (int i = 0; i < mCount; i++)
        {
            if (ReferenceEquals(mMembers[i].Name, name))
                return i;
        }

        for (int i = 0; i < mCount; i++)
        {
            if (mMembers[i].Name == name)
                return i;
        }

        return -1;
    }

    internal SpObject? NodeAt(int index)
    {
        ref Member member = ref mMembers[index];
        if (member.Kind != SpObject.ArgType.Table)
            member.Hold(SpCache.Instance.TakeScalar(member.Kind, member.Number, member.Held));
        return (SpObject?)member.Held;
    }

    /// <summary>Empties the table; its nodes go back to the pool.</summary>
    internal void Clear(SpCache pool)
    {
        for (int i = 0; i < mCount; i++)
        {
            ref Member member = ref mMembers[i];
            if (member.Held is null)
                continue;
            if (member.Kind == SpObject.ArgType.Table)
                pool.AddCache((SpObject)member.Held);
            member.Held = null;
        }

        mCount = 0;
        mIsArray = true;
    }

    private string NameAt(int index) => mIsArray ? NameOf(index) : mMembers[index].Name!;

    private static string NameOf(int index) =>
        index < mIndexNames.Length ? mIndexNames[index] : index.ToString(CultureInfo.InvariantCulture);

    /// <summary>The number that a name spells in its usual form, or −1.</summary>
    private static int IndexOf(string name) =>
        name.Length is > 0 and < 10 && char.IsAsciiDigit(name[0]) && (name[0] != '0' || name.Length == 1) &&
        int.TryParse(name, NumberStyles.None, CultureInfo.InvariantCulture, out int index) ? index : -1;

    private void StoreNames()
    {
        for (int i = 0; i < mCount; i++)
            mMembers[i].Name = NameOf(i);
        mIsArray = false;
    }

    private void Grow() => Array.Resize(ref mMembers, Math.Max(FIRST_CAPACITY, 2 * mCount));

    /// <summary>A node, or a scalar that is none yet.</summary>
    internal struct Member
    {
        public string? Name;
        /// <summary>The node, or the text of a scalar.</summary>
        public object? Held;
        public long Number;
        /// <summary><see cref="SpObject.ArgType.Table"/> means a node of any kind, or none.</summary>
        public SpObject.ArgType Kind;

        /// <summary>The value, whether or not it has a node.</summary>
        public readonly SpValue Value => Kind != SpObject.ArgType.Table
            ? new SpValue(Kind, Number, Held)
            : Held is null ? default : Unsafe.As<SpObject>(Held).Content;

        public void Hold(SpObject? node)
        {
            Kind = SpObject.ArgType.Table;
            Held = node;
        }

        public void Hold(SpObject.ArgType kind, long number)
        {
            Kind = kind;
            Number = number;
        }

        public void Hold(string text)
        {
            Kind = SpObject.ArgType.String;
            Held = text;
        }
    }

    public struct Enumerator(SpTable table) : IEnumerator<KeyValuePair<string, SpObject?>>
    {
        private int mIndex = -1;

        public readonly KeyValuePair<string, SpObject?> Current => new(table.NameAt(mIndex), table.NodeAt(mIndex));
        readonly object IEnumerator.Current => Current;

        public bool MoveNext() => ++mIndex < table.Count;
        public void Reset() => mIndex = -1;
        public readonly void Dispose() { }
    }
}

/// <summary>What a node holds: a number, a text or a table. The default is none.</summary>
internal readonly struct SpValue(SpObject.ArgType kind, long number, object? held)
{
    public readonly SpObject.ArgType Kind = kind;
    public readonly long Number = number;
    private readonly object? mHeld = held;

    public string Text => Unsafe.As<string>(mHeld!);
    public SpTable Table => Unsafe.As<SpTable>(mHeld!);
}

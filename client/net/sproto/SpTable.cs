using System.Collections;
using System.Globalization;
using System.Runtime.CompilerServices;

namespace Kestrun;

/// <summary>
/// The members of a value tree's node, in the order in which they were added. Elements of arrays are members too, named
/// "0", "1" and so on.
/// </summary>
public sealed class SpTable : IReadOnlyCollection<KeyValuePair<string, SpObject?>>
{
    private const int FIRST_CAPACITY = 8;
    /// <summary>Room for rare, larger tables isn't kept.</summary>
    private const int LARGEST_KEPT = 512;

    private static readonly string[] mIndexNames =
        [.. Enumerable.Range(0, 1024).Select(i => i.ToString(CultureInfo.InvariantCulture))];

    private SpMember[] mMembers = [];
    private int mCount;
    /// <summary>Behind the member that was found last: members are mostly read in turn.</summary>
    private int mNext;
    /// <summary>The names are those of an array's elements, and aren't stored.</summary>
    private bool mIsArray = true;

    internal SpTable() { }

    public int Count => mCount;

    /// <summary>Null also for a name that isn't there.</summary>
    public SpObject? this[string name]
    {
        get
        {
            int index = Find(name);
            return index >= 0 ? mMembers[index].Node : null;
        }
    }

    [Given] public bool ContainsKey(string name) => Find(name) >= 0;

    public Enumerator GetEnumerator() => new(this);
    IEnumerator<KeyValuePair<string, SpObject?>> IEnumerable<KeyValuePair<string, SpObject?>>.GetEnumerator() =>
        GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    internal ref SpMember this[int index] => ref mMembers[index];
    internal ReadOnlySpan<SpMember> Members => mMembers.AsSpan(0, mCount);

    /// <summary>Elements of an array have none, but what stands there may be left of earlier use.</summary>
    internal bool HasNames => !mIsArray;

    /// <summary>Some members have a node or a text, which the table lets go of in the end.</summary>
    internal bool HoldsObjects { get; set; }

    /// <summary>The member of this name, or a new one.</summary>
    internal ref SpMember FindOrAdd(string name)
    {
        HoldsObjects = true;
        int index = Find(name);
        if (index >= 0)
            return ref mMembers[index];
        ref SpMember added = ref mIsArray && IndexOf(name) == mCount ? ref AddElement() : ref AddNamed(name);
        added.Clear();
        return ref added;
    }

    /// <summary>The member named by the count, which is a further element of an array.</summary>
    internal ref SpMember Append() => ref FindOrAdd(NameOf(mCount));

    /// <summary>A further element of an array that has nothing else. To be started, not held.</summary>
    internal ref SpMember AddElement()
    {
        if (mCount == mMembers.Length)
            Reserve(2 * mCount);
        return ref mMembers[mCount++];
    }

    /// <summary>A member of a name that isn't there yet. To be started, not held.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal ref SpMember AddNamed(string name)
    {
        SpMember[] members = mMembers;
        int index = mCount;
        if (mIsArray || index >= members.Length)
            members = PrepareForNamed();
        mCount = index + 1;
        ref SpMember member = ref members[index];
        // Tables are reused for records of the same type, so the name is often there already.
        if (!ReferenceEquals(member.Name, name))
            member.Name = name;
        return ref member;
    }

    internal void Reserve(int capacity)
    {
        if (capacity > mMembers.Length)
            Array.Resize(ref mMembers, capacity);
        else if (mCount == mMembers.Length)
            Array.Resize(ref mMembers, FIRST_CAPACITY);
    }

    /// <summary>The place of a member, or −1.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal int Find(string name)
    {
        int next = mNext;
        if (next < mCount && ReferenceEquals(mMembers[next].Name, name) && !mIsArray)
        {
            mNext = next + 1;
            return next;
        }

        return Search(name);
    }

    /// <summary>Empties the table; its nodes go back to the pool.</summary>
    internal void Clear(SpCache pool)
    {
        for (int i = 0; HoldsObjects && i < mCount; i++)
            mMembers[i].Release(pool);
        HoldsObjects = false;
        if (mMembers.Length > LARGEST_KEPT)
            mMembers = [];
        mCount = 0;
        mNext = 0;
        mIsArray = true;
    }

    private int Search(string name)
    {
        if (mIsArray)
            return IndexOf(name) is var index && index < mCount ? index : -1;

        // Names in schemas and in code are interned: the same text is nearly always the same object.
        ReadOnlySpan<SpMember> members = mMembers.AsSpan(0, mCount);
        for (int i = 0; i < members.Length; i++)
        {
            if (!ReferenceEquals(members[i].Name, name))
                continue;
            mNext = i + 1;
            return i;
        }

        for (int i = 0; i < members.Length; i++)
        {
            if (members[i].Name == name)
                return i;
        }

        return -1;
    }

    private string NameAt(int index) => mIsArray ? NameOf(index) : mMembers[index].Name!;

    private static string NameOf(int index) =>
        index < mIndexNames.Length ? mIndexNames[index] : index.ToString(CultureInfo.InvariantCulture);

    /// <summary>The number that a name spells in its usual form, or −1.</summary>
    private static int IndexOf(string name) =>
        name.Length is > 0 and < 10 && char.IsAsciiDigit(name[0]) && (name[0] != '0' || name.Length == 1) &&
        int.TryParse(name, NumberStyles.None, CultureInfo.InvariantCulture, out int index) ? index : -1;

    private SpMember[] PrepareForNamed()
    {
        for (int i = 0; mIsArray && i < mCount; i++)
            mMembers[i].Name = NameOf(i);
        mIsArray = false;
        if (mCount == mMembers.Length)
            Reserve(2 * mCount);
        return mMembers;
    }

    public struct Enumerator(SpTable table) : IEnumerator<KeyValuePair<string, SpObject?>>
    {
        private int mIndex = -1;

        public readonly KeyValuePair<string, SpObject?> Current => new(table.NameAt(mIndex), table[mIndex].Node);
        readonly object IEnumerator.Current => Current;

        public bool MoveNext() => ++mIndex < table.Count;
        public void Reset() => mIndex = -1;
        public readonly void Dispose() { }
    }
}

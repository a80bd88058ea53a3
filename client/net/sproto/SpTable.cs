using System.Collections;
using System.Globalization;
using System.Runtime.CompilerServices;

namespace Kestrun;

/// <summary>
/// The members of a node, in the order in which they were added. The elements of an array are members, too, with the
/// names "0", "1" and so on.
/// </summary>
public sealed class SpTable : IReadOnlyCollection<KeyValuePair<string, SpObject?>>
{
    private const int INITIAL_CAPACITY = 8;
    /// <summary>
    /// A table that was larger than this gives up its memory when it is emptied, because such tables are rare.
    /// </summary>
    private const int MAX_KEPT_CAPACITY = 512;
    private const int MAX_ELEMENT_NAME_LENGTH = 9;

    private static readonly string[] mIndexNames =
        [.. Enumerable.Range(0, 1024).Select(i => i.ToString(CultureInfo.InvariantCulture))];

    private SpMember[] mMembers = [];
    private int mCount;
    /// <summary>The index after the member that was found last. Members are usually read in their order.</summary>
    private int mNextIndex;
    /// <summary>
    /// True while the members have the names of array elements: "0", "1" and so on. Such names aren't stored.
    /// </summary>
    private bool mIsArray = true;

    internal SpTable() { }

    public int Count => mCount;

    /// <summary>The node of a member; null if there is no such member.</summary>
    public SpObject? this[string name]
    {
        get
        {
            int index = FindIndex(name);
            return index >= 0 ? mMembers[index].Node : null;
        }
    }

    [Given] public bool ContainsKey(string name) => FindIndex(name) >= 0;

    public Enumerator GetEnumerator() => new(this);
    IEnumerator<KeyValuePair<string, SpObject?>> IEnumerable<KeyValuePair<string, SpObject?>>.GetEnumerator() =>
        GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    internal ref SpMember this[int index] => ref mMembers[index];
    internal ReadOnlySpan<SpMember> Members => mMembers.AsSpan(0, mCount);

    /// <summary>
    /// True if the members' names are stored. The table stores no names for an array, but names from its earlier use
    /// may still be there.
    /// </summary>
    internal bool HasStoredNames => !mIsArray;

    /// <summary>True if a member may contain a node or a text, which must be released when the table is emptied.</summary>
    internal bool NeedsRelease { get; set; }

    /// <summary>Returns the member with this name. Adds it if there is none.</summary>
    internal ref SpMember FindOrAdd(string name)
    {
        // The caller may store a node or a text in the member.
        NeedsRelease = true;
        int index = FindIndex(name);
        if (index >= 0)
            return ref mMembers[index];
        bool isNextElement = mIsArray && ParseElementName(name) == mCount;
        ref SpMember added = ref isNextElement ? ref AddElement() : ref AddNamed(name);
        added.Clear();
        return ref added;
    }

    /// <summary>Adds the next element of an array.</summary>
    internal ref SpMember Append() => ref FindOrAdd(GetElementName(mCount));

    /// <summary>
    /// Adds an element to a table that contains nothing but array elements. The new member must be filled with
    /// <see cref="SpMember.InitValue(string, out bool)"/> or its overloads.
    /// </summary>
    internal ref SpMember AddElement()
    {
        if (mCount == mMembers.Length)
            Grow();
        return ref mMembers[mCount++];
    }

    /// <summary>
    /// Adds a member whose name doesn't exist yet. It must be filled with
    /// <see cref="SpMember.InitValue(string, out bool)"/> or its overloads.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal ref SpMember AddNamed(string name)
    {
        SpMember[] members = mMembers;
        int index = mCount;
        if (mIsArray || index >= members.Length)
            members = PrepareForNamedMember();
        mCount = index + 1;
        ref SpMember member = ref members[index];
        // Tables are reused for records of the same type, so the right name is often already there. Comparing it is faster
        // than storing it again.
        if (!ReferenceEquals(member.Name, name))
            member.Name = name;
        return ref member;
    }

    internal void Reserve(int capacity)
    {
        if (capacity > mMembers.Length)
            Array.Resize(ref mMembers, capacity);
    }

    /// <summary>Returns the index of a member, or −1.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal int FindIndex(string name)
    {
        // Members are usually read in their order, so first try the one after the last result. Equal names are nearly
        // always the same object. SearchIndex also finds the others.
        int next = mNextIndex;
        if (next < mCount && ReferenceEquals(mMembers[next].Name, name) && !mIsArray)
        {
            mNextIndex = next + 1;
            return next;
        }

        return SearchIndex(name);
    }

    /// <summary>Empties the table and returns its nodes to the pool.</summary>
    internal void Clear(SpCache pool)
    {
        if (NeedsRelease)
        {
            for (int i = 0; i < mCount; i++)
                mMembers[i].Release(pool);
        }

        NeedsRelease = false;
        if (mMembers.Length > MAX_KEPT_CAPACITY)
            mMembers = [];
        mCount = 0;
        mNextIndex = 0;
        mIsArray = true;
    }

    /// <summary>Makes space for more members in a full table.</summary>
    private void Grow() => Array.Resize(ref mMembers, mCount == 0 ? INITIAL_CAPACITY : 2 * mCount);

    private int SearchIndex(string name)
    {
        if (mIsArray)
        {
            int index = ParseElementName(name);
            return index < mCount ? index : -1;
        }

        // Names in schemas and in code are interned, so equal names are nearly always the same object.
        ReadOnlySpan<SpMember> members = mMembers.AsSpan(0, mCount);
        for (int i = 0; i < members.Length; i++)
        {
            if (!ReferenceEquals(members[i].Name, name))
                continue;
            // FindIndex tries this index first the next time, because members are usually read in their order.
            mNextIndex = i + 1;
            return i;
        }

        // The name may be an equal text in another object. This is rare, so it needs no fast way to the next member.
        for (int i = 0; i < members.Length; i++)
        {
            if (members[i].Name == name)
                return i;
        }

        return -1;
    }

    private string GetNameAt(int index) => mIsArray ? GetElementName(index) : mMembers[index].Name!;

    private static string GetElementName(int index) =>
        index < mIndexNames.Length ? mIndexNames[index] : index.ToString(CultureInfo.InvariantCulture);

    /// <summary>Returns the number that a name consists of, or −1. Numbers with leading zeros don't count.</summary>
    private static int ParseElementName(string name)
    {
        // Most names fail the first test, which is faster than parsing them.
        if (name.Length is 0 or > MAX_ELEMENT_NAME_LENGTH || !char.IsAsciiDigit(name[0]))
            return -1;
        bool hasLeadingZero = name[0] == '0' && name.Length > 1;
        if (hasLeadingZero || !int.TryParse(name, NumberStyles.None, CultureInfo.InvariantCulture, out int index))
            return -1;
        return index;
    }

    /// <summary>
    /// Makes space for another member. If the table was an array until now, this also stores the names of its elements.
    /// </summary>
    private SpMember[] PrepareForNamedMember()
    {
        if (mIsArray)
        {
            for (int i = 0; i < mCount; i++)
                mMembers[i].Name = GetElementName(i);
        }

        mIsArray = false;
        if (mCount == mMembers.Length)
            Grow();
        // The caller needs the new array, because Grow replaces the old one.
        return mMembers;
    }

    public struct Enumerator(SpTable table) : IEnumerator<KeyValuePair<string, SpObject?>>
    {
        private int mIndex = -1;

        public readonly KeyValuePair<string, SpObject?> Current => new(table.GetNameAt(mIndex), table[mIndex].Node);
        readonly object IEnumerator.Current => Current;

        public bool MoveNext() => ++mIndex < table.Count;
        public void Reset() => mIndex = -1;
        public readonly void Dispose() { }
    }
}

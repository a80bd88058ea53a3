using System.Diagnostics.CodeAnalysis;

namespace Kestrun;

/// <summary>A message or record type of a schema.</summary>
public sealed class SpType(string name)
{
    /// <summary>Fields with such small tags, which is nearly all, are found without a search.</summary>
    private const int DIRECT_TAGS = 64;

    private readonly SpField?[] mDirect = new SpField?[DIRECT_TAGS];

    public string Name { get; } = name;

    /// <summary>By their tags, in the order of their declaration, which is also that of encoding.</summary>
    public OrderedDictionary<int, SpField> Fields { get; } = [];

    internal SpField[] InOrder { get; private set; } = [];

    /// <summary>How many words a record can have at most: one for each field and each gap between tags.</summary>
    internal int MostWords { get; private set; }

    public void AddField(SpField field)
    {
        if (!Fields.TryAdd(field.Tag, field))
            throw new FormatException($"type {Name} has two fields with the tag {field.Tag}");
        if ((uint)field.Tag < DIRECT_TAGS)
            mDirect[field.Tag] = field;
        InOrder = [.. Fields.Values];
        MostWords = CountWords();
    }

    public SpField? GetFieldByTag(int tag) =>
        (uint)tag < DIRECT_TAGS ? mDirect[tag] : Fields.GetValueOrDefault(tag);

    /// <summary>Looks up the types of all fields, also after one is missing.</summary>
    /// <returns>Whether all are known.</returns>
    public bool CheckAndUpdate()
    {
        bool isComplete = true;
        foreach (SpField field in Fields.Values)
            isComplete &= field.CheckAndUpdate();
        return isComplete;
    }

    private int CountWords()
    {
        int last = -1;
        int count = 0;
        foreach (int tag in Fields.Keys.Order())
        {
            count += tag > last + 1 ? 2 : 1;
            last = tag;
        }

        return count;
    }
}

/// <summary>A field of an <see cref="SpType"/>.</summary>
public sealed class SpField(
    SpTypeManager manager, string name, short tag, string typeName, bool isTable, string? keyName)
{
    /// <summary>Far more than a game's schemas have.</summary>
    private const int MOST_SHARED_NAMES = 4096;

    private static int mSharedNames;

    /// <summary>The member of a value tree that holds it.</summary>
    public string Name { get; } = Share(name);
    public short Tag { get; } = tag;
    public string TypeName { get; } = typeName;
    public bool IsTable { get; } = isTable;
    /// <summary>The field by which an array is keyed, where the schema names one.</summary>
    public string? KeyName { get; } = keyName;
    /// <summary>Null until it is declared.</summary>
    public SpType? Type { get; private set; }

    internal SpValueKind Kind { get; private set; }
    internal bool IsInteger { get; private set; }

    /// <summary>Looks the type up while it isn't known.</summary>
    [MemberNotNullWhen(true, nameof(Type))]
    public bool CheckAndUpdate() => Type is not null || FindType();

    /// <summary>
    /// Makes the name the same object as in code that reads the field, which finds it faster so. That lasts for ever,
    /// so it has a limit.
    /// </summary>
    private static string Share(string name) => string.IsInterned(name) is { } known ? known
        : Interlocked.Increment(ref mSharedNames) <= MOST_SHARED_NAMES ? string.Intern(name)
        : name;

    private bool FindType()
    {
        if (manager.GetTypeNoCheck(TypeName) is not { } type)
            return false;
        Kind = manager.KindOf(type);
        IsInteger = Kind == SpValueKind.Integer && !IsTable;
        Type = type;
        return true;
    }
}

/// <summary>What a field holds, so that the codec needn't compare types.</summary>
internal enum SpValueKind : byte { Unknown, Integer, Boolean, Text, Record }

/// <summary>A request and its reply; either may be missing.</summary>
public sealed class SpProtocol(string name, int tag)
{
    public string Name { get; } = name;
    public int Tag { get; } = tag;
    public SpType? Request { get; internal set; }
    public SpType? Response { get; internal set; }

    public void AddType(SpType type)
    {
        if (type.Name == Name + ".request")
            Request = type;
        else if (type.Name == Name + ".response")
            Response = type;
    }
}

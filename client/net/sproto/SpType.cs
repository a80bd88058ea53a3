using System.Diagnostics.CodeAnalysis;

namespace Kestrun;

/// <summary>
/// A message or record type of a schema. Each of its fields has a tag, which stands for the field's name in messages.
/// </summary>
public sealed class SpType(string name)
{
    /// <summary>Fields with a tag below this number, which are nearly all, are found without a search.</summary>
    private const int DIRECT_TAG_COUNT = 64;

    private readonly SpField?[] mFieldsByTag = new SpField?[DIRECT_TAG_COUNT];

    public string Name { get; } = name;

    /// <summary>The fields by their tags, in the order of their declaration. They are encoded in this order, too.</summary>
    public OrderedDictionary<int, SpField> Fields { get; } = [];

    internal SpField[] OrderedFields { get; private set; } = [];

    /// <summary>
    /// The maximum number of 16-bit words at the beginning of an encoded record: one for each field, and one for each
    /// gap between their tags.
    /// </summary>
    internal int MaxWords { get; private set; }

    public void AddField(SpField field)
    {
        if (!Fields.TryAdd(field.Tag, field))
            throw new FormatException($"type {Name} has two fields with the tag {field.Tag}");
        if ((uint)field.Tag < DIRECT_TAG_COUNT)
            mFieldsByTag[field.Tag] = field;
        OrderedFields = [.. Fields.Values];
        MaxWords = CountFieldWords();
    }

    public SpField? GetFieldByTag(int tag) =>
        (uint)tag < DIRECT_TAG_COUNT ? mFieldsByTag[tag] : Fields.GetValueOrDefault(tag);

    /// <summary>Looks up the types of all fields, even if some of them are missing.</summary>
    /// <returns>True if all types are known.</returns>
    public bool CheckAndUpdate()
    {
        bool isComplete = true;
        foreach (SpField field in Fields.Values)
            isComplete &= field.CheckAndUpdate();
        return isComplete;
    }

    private int CountFieldWords()
    {
        int previousTag = -1;
        int count = 0;
        foreach (int tag in Fields.Keys.Order())
        {
            // A message has one word for each field. If tags before the field aren't used, another word says how many.
            bool hasGap = tag > previousTag + 1;
            if (hasGap)
                count++;
            count++;
            previousTag = tag;
        }

        return count;
    }
}

/// <summary>A field of an <see cref="SpType"/>.</summary>
public sealed class SpField(
    SpTypeManager manager, string name, short tag, string typeName, bool isTable, string? keyName)
{
    /// <summary>The maximum number of names that are interned. Normal schemas have far fewer.</summary>
    private const int MAX_INTERNED_NAMES = 4096;

    private static int mInternedNames;

    /// <summary>The name of the field, and of the member that contains its value.</summary>
    public string Name { get; } = InternName(name);
    public short Tag { get; } = tag;
    public string TypeName { get; } = typeName;
    public bool IsTable { get; } = isTable;
    /// <summary>The field that identifies the elements of an array, if the schema names one.</summary>
    public string? KeyName { get; } = keyName;
    /// <summary>The type of the field; null until it is declared.</summary>
    public SpType? Type { get; private set; }

    internal SpValueKind Kind { get; private set; }
    internal bool IsInteger { get; private set; }

    /// <summary>Returns whether the field's type is known, and looks it up if necessary.</summary>
    [MemberNotNullWhen(true, nameof(Type))]
    public bool CheckAndUpdate() => Type is not null || FindType();

    /// <summary>
    /// Interns the name, so that the field and the code that reads it use the same string object. This makes the search
    /// faster. Interned names are never released, so their number is limited.
    /// </summary>
    private static string InternName(string name)
    {
        string? interned = string.IsInterned(name);
        if (interned is not null)
            return interned;
        int count = Interlocked.Increment(ref mInternedNames);
        return count <= MAX_INTERNED_NAMES ? string.Intern(name) : name;
    }

    private bool FindType()
    {
        SpType? type = manager.GetTypeNoCheck(TypeName);
        if (type is null)
            return false;
        Kind = manager.GetKind(type);
        IsInteger = Kind == SpValueKind.Integer && !IsTable;
        Type = type;
        return true;
    }
}

/// <summary>The kind of a field's value, so that the codec doesn't have to compare types.</summary>
internal enum SpValueKind : byte { Unknown, Integer, Boolean, Text, Record }

/// <summary>
/// A protocol of a schema, with the types of the request and of its reply. Either type can be missing.
/// </summary>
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

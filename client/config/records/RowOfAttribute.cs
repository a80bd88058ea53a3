namespace Kestrun.Config;

/// <summary>What the packer asks of a column, perhaps only in some of its rows.</summary>
public abstract class ColumnRuleAttribute : Attribute
{
    /// <summary>Where a column means different things: another one of the same row, which says so by the value "Is".</summary>
    public string? Where { get; init; }
    public object Is { get; init; } = true;
}

/// <summary>
/// The column holds keys of another table's rows, one or a list; 0 and less stand for none, but not in a list. The packer refuses
/// a key that the other table hasn't.
/// </summary>
/// <param name="tables">More than one where the row may be in any of them.</param>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Class, AllowMultiple = true)]
public sealed class RowOfAttribute(params string[] tables) : ColumnRuleAttribute
{
    public string[] Tables { get; } = tables;

    /// <summary>On a record class: which inherited column is meant; without one, the records' keys.</summary>
    public string? Column { get; init; }

    /// <summary>Each place of the list has a meaning of its own, so some may stand for none.</summary>
    public bool HasGaps { get; init; }
}

/// <summary>The column repeats the key of its record, for whoever has the record alone.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class OwnKeyAttribute : Attribute;

/// <summary>The column names one of a sheet's pictures.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class SpriteOfAttribute(string sheet) : Attribute
{
    public string Sheet { get; } = sheet;
}

/// <summary>Nobody reads the column in a record that has all of these others.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ReplacedByAttribute(params string[] columns) : Attribute
{
    public string[] Columns { get; } = columns;
}

/// <summary>
/// The column holds a formula over some of these names; without any, over the properties of fighters. The packer refuses one that
/// can't be worked out.
/// </summary>
[AttributeUsage(AttributeTargets.Field, AllowMultiple = true)]
public sealed class FormulaOfAttribute(params string[] names) : ColumnRuleAttribute
{
    public string[] Names { get; } = names;

    /// <summary>Less than 1 has no sense.</summary>
    public bool IsPositive { get; init; }

    /// <summary>The result belongs to the property before the equals sign.</summary>
    public bool IsChange { get; init; }
}

/// <summary>The column holds so many numbers, or lists of so many each. The packer refuses others.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class NumbersAttribute(int count) : Attribute
{
    public int Count { get; } = count;
    public bool OrMore { get; init; }
}

/// <summary>Nobody can do anything with a record that leaves the column out, so the packer refuses it.</summary>
[AttributeUsage(AttributeTargets.Field, AllowMultiple = true)]
public sealed class NeededAttribute : ColumnRuleAttribute;

namespace Kestrun.Config;

/// <summary>
/// Base class of the rules for columns of the configuration tables. The packer checks these rules when it builds the
/// game's files.
/// </summary>
public abstract class ColumnRuleAttribute : Attribute
{
    /// <summary>
    /// The name of another column of the same row. The rule only applies to rows in which that column has the value
    /// <see cref="Is"/>.
    /// </summary>
    public string? Where { get; init; }
    public object Is { get; init; } = true;
}

/// <summary>
/// The column holds the key of a row of another table, or a list of such keys. The packer rejects a key that the other
/// table doesn't have. A number below 1 means no row, but isn't allowed in a list.
/// </summary>
/// <param name="tables">The other table, or several tables if the row can be in any of them.</param>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Class, AllowMultiple = true)]
public sealed class RowOfAttribute(params string[] tables) : ColumnRuleAttribute
{
    public string[] Tables { get; } = tables;

    /// <summary>
    /// If the rule is on a record class: the inherited column that it applies to, or null if it applies to the keys of
    /// the records.
    /// </summary>
    public string? Column { get; init; }

    /// <summary>
    /// True if each position of the list has its own meaning, so that a number below 1 is allowed and means no row.
    /// </summary>
    public bool HasGaps { get; init; }
}

/// <summary>The column repeats the key of its record. Code that has only the record can read the key there.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class OwnKeyAttribute : Attribute;

/// <summary>The column holds the name of an image on a sprite sheet.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class SpriteOfAttribute(string sheet) : Attribute
{
    public string Sheet { get; } = sheet;
}

/// <summary>The column isn't used in a record that has values in all of these other columns.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ReplacedByAttribute(params string[] columns) : Attribute
{
    public string[] Columns { get; } = columns;
}

/// <summary>
/// The column holds a formula. The formula can use the variables in <see cref="Names"/> or, if that is empty, the
/// properties of fighters. The packer rejects a formula that can't be evaluated.
/// </summary>
[AttributeUsage(AttributeTargets.Field, AllowMultiple = true)]
public sealed class FormulaOfAttribute(params string[] names) : ColumnRuleAttribute
{
    public string[] Names { get; } = names;

    /// <summary>True if the formula's result must be at least 1.</summary>
    public bool MustBeAtLeastOne { get; init; }

    /// <summary>
    /// True if the formula begins with the name of the property that gets the result, and an equals sign.
    /// </summary>
    public bool IsAssignment { get; init; }
}

/// <summary>
/// The column holds a list of <paramref name="count"/> numbers, or a list of such lists. The packer rejects other
/// lengths.
/// </summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class NumbersAttribute(int count) : Attribute
{
    public int Count { get; } = count;
    public bool OrMore { get; init; }
}

/// <summary>The column is required. The packer rejects a record that doesn't have it.</summary>
[AttributeUsage(AttributeTargets.Field, AllowMultiple = true)]
public sealed class NeededAttribute : ColumnRuleAttribute;

using System.Collections.Concurrent;
using System.Reflection;
using Kestrun.Config;

namespace Kestrun.Packer;

/// <summary>A column whose values are checked. The attributes of its record class contain the rules.</summary>
/// <param name="Field">The field of the record class; null for the record's key.</param>
/// <param name="RepeatsKey">True if the column must contain the key of its record.</param>
/// <param name="Requirements">The conditions under which the column must have a value; empty if it never must.</param>
/// <param name="IsAsset">True if the column contains the path of an asset.</param>
/// <param name="Sheet">The sprite sheet that contains the sprite named in this column; null if it names none.</param>
/// <param name="Replacements">The columns that replace this one. It isn't read if the record has all of them.</param>
/// <param name="Formulas">The rules for the formula in this column.</param>
/// <param name="Numbers">How many numbers the column must contain; null for any number of them.</param>
/// <param name="HasRows">True if the column contains one or more rows itself.</param>
/// <param name="Rules">The tables whose rows the column refers to.</param>
internal sealed record RecordColumn(
    FieldInfo? Field, bool RepeatsKey, NeededAttribute[] Requirements, bool IsAsset, string? Sheet, string[] Replacements,
    FormulaOfAttribute[] Formulas, NumbersAttribute? Numbers, bool HasRows, RowOfAttribute[] Rules)
{
    private static readonly ConcurrentDictionary<Type, RecordColumn[]> mByClass = new();

    public static RecordColumn[] GetAll(Type recordClass) => mByClass.GetOrAdd(recordClass, CreateAll);

    private static RecordColumn[] CreateAll(Type type)
    {
        // Rules at the class concern an inherited column, which they name, or the key of the records.
        RowOfAttribute[] classRules = [.. type.GetCustomAttributes<RowOfAttribute>()];
        var columns = type.GetFields(BindingFlags.Public | BindingFlags.Instance).Select(field => new RecordColumn(
            field,
            field.IsDefined(typeof(OwnKeyAttribute)),
            [.. field.GetCustomAttributes<NeededAttribute>()],
            IsPath(field),
            field.GetCustomAttribute<SpriteOfAttribute>()?.Sheet,
            field.GetCustomAttribute<ReplacedByAttribute>()?.Columns ?? [],
            [.. field.GetCustomAttributes<FormulaOfAttribute>()],
            field.GetCustomAttribute<NumbersAttribute>(),
            ContainsRecords(field.FieldType),
            [.. field.GetCustomAttributes<RowOfAttribute>(), .. classRules.Where(rule => rule.Column == field.Name)]));
        var key = new RecordColumn(
            Field: null, RepeatsKey: false, Requirements: [], IsAsset: false, Sheet: null, Replacements: [], Formulas: [],
            Numbers: null, HasRows: false, Rules: [.. classRules.Where(rule => rule.Column is null)]);
        return [.. columns.Append(key).Where(column => column.HasChecks)];
    }

    private bool HasChecks => this is not
    {
        RepeatsKey: false, Requirements: [], IsAsset: false, Sheet: null, Replacements: [], Formulas: [], Numbers: null,
        HasRows: false, Rules: [],
    };

    private static bool IsPath(FieldInfo field) => field.FieldType == typeof(string) &&
        (field.Name.EndsWith("path", StringComparison.OrdinalIgnoreCase) || field.Name == "texture");

    private static bool ContainsRecords(Type type)
    {
        if (type.IsArray)
            return ContainsRecords(type.GetElementType()!);
        if (type.IsGenericType)
            return ContainsRecords(type.GenericTypeArguments[^1]);
        return type.IsClass && type.Namespace == typeof(KxConfig).Namespace;
    }
}

using System.Collections.Concurrent;
using System.Reflection;
using Kestrun.Config;

namespace Kestrun.Packer;

/// <summary>A column whose values must fit to other files or records, as its record class declares.</summary>
/// <param name="Field">Null for the key of the record.</param>
/// <param name="Needed">When a record can't leave it out; empty for never.</param>
/// <param name="IsAsset">It holds the path of one.</param>
/// <param name="Sheet">The pictures of which it names one; null for none.</param>
/// <param name="Others">Nobody reads it in a record that has all of these.</param>
/// <param name="Formulas">What a formula in it may hold.</param>
/// <param name="Numbers">How many it holds; null for any number of them.</param>
/// <param name="HasRows">It holds rows of its own, one or many.</param>
/// <param name="Rules">The tables whose rows it names.</param>
internal sealed record RecordColumn(
    FieldInfo? Field, bool IsOwnKey, NeededAttribute[] Needed, bool IsAsset, string? Sheet, string[] Others, FormulaOfAttribute[] Formulas,
    NumbersAttribute? Numbers, bool HasRows, RowOfAttribute[] Rules)
{
    private static readonly ConcurrentDictionary<Type, RecordColumn[]> mByClass = new();

    public static RecordColumn[] Of(Type recordClass) => mByClass.GetOrAdd(recordClass, FindAll);

    private static RecordColumn[] FindAll(Type type)
    {
        RowOfAttribute[] ofClass = [.. type.GetCustomAttributes<RowOfAttribute>()];
        var columns = type.GetFields(BindingFlags.Public | BindingFlags.Instance).Select(field => new RecordColumn(
            field,
            field.IsDefined(typeof(OwnKeyAttribute)),
            [.. field.GetCustomAttributes<NeededAttribute>()],
            IsPath(field),
            field.GetCustomAttribute<SpriteOfAttribute>()?.Sheet,
            field.GetCustomAttribute<ReplacedByAttribute>()?.Columns ?? [],
            [.. field.GetCustomAttributes<FormulaOfAttribute>()],
            field.GetCustomAttribute<NumbersAttribute>(),
            IsRecord(field.FieldType),
            [.. field.GetCustomAttributes<RowOfAttribute>(), .. ofClass.Where(rule => rule.Column == field.Name)]));
        var key = new RecordColumn(
            null, IsOwnKey: false, Needed: [], IsAsset: false, null, [], [], null, HasRows: false,
            [.. ofClass.Where(rule => rule.Column is null)]);
        return [.. columns.Append(key).Where(column => column is not
            {
                IsOwnKey: false, Needed: [], IsAsset: false, Sheet: null, Others: [], Formulas: [], Numbers: null,
                HasRows: false, Rules: [],
            })];
    }

    private static bool IsPath(FieldInfo field) => field.FieldType == typeof(string) &&
        (field.Name.EndsWith("path", StringComparison.OrdinalIgnoreCase) || field.Name == "texture");

    private static bool IsRecord(Type type)
    {
        if (type.IsArray)
            return IsRecord(type.GetElementType()!);
        if (type.IsGenericType)
            return IsRecord(type.GenericTypeArguments[^1]);
        return type.IsClass && type.Namespace == typeof(KxConfig).Namespace;
    }
}

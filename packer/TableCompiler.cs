using System.Globalization;
using System.Reflection;
using System.Text;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;
using Stream;

namespace Kestrun.Packer;

/// <summary>
/// Compiles a JSON table to the binary form that the game reads. The JSON is an object that contains the records by
/// their keys. A record is an object of fields, or a list of such rows if its record class is a list. Errors are
/// reported with file, line and record.
/// </summary>
public sealed class TableCompiler
{
    private readonly string mFile;
    private readonly string mClassName;
    private readonly Type mRowType;
    private readonly bool mIsList;

    private TableCompiler(string file, string className)
    {
        mFile = file;
        mClassName = className;
        Type type = KxConfig.FindClass(className) ?? throw new AssetException(file, "", $"there is no record class {className}");
        // The record class of a list derives from KxListConfig<the class of its rows>.
        Type baseType = type.BaseType!;
        mIsList = baseType.IsGenericType && baseType.GetGenericTypeDefinition() == typeof(KxListConfig<>);
        mRowType = mIsList ? baseType.GetGenericArguments()[0] : type;
    }

    /// <param name="file">The path of the JSON table. Its name without the extension is that of the table.</param>
    /// <exception cref="AssetException">
    /// The table can't be compiled. The exception says what is wrong and where.
    /// </exception>
    public static byte[] Compile(string file)
    {
        string table = Path.GetFileNameWithoutExtension(file);
        string className = ResourceDefine.FindRecordClass(table)
            ?? throw new AssetException(file, "", $"the game has no table '{table}'");
        JObject source = JsonAsset.Parse(file, File.ReadAllBytes(file));
        if (table == ResourceDefine.InitiativeSkillLvlCfg)
            SkillLevels.AddMissingLevels(file, source);
        return new TableCompiler(file, className).CompileRecords(source);
    }

    /// <param name="file">The path for error messages.</param>
    public static byte[] Compile(string file, string className, string json) =>
        new TableCompiler(file, className).CompileRecords(JsonAsset.Parse(file, Encoding.UTF8.GetBytes(json)));

    /// <summary>Returns all records of a compiled table.</summary>
    public static Dictionary<string, KxConfig> Decode(string file, byte[] table) =>
        new StreamCfgData(table, ResourceDefine.FindRecordClass(Path.GetFileNameWithoutExtension(file))!).GetAllConfig();

    private byte[] CompileRecords(JObject source)
    {
        var records = source.Properties().Select(record => (record, Rows: GetRows(record))).ToList();
        FieldInfo[] columns = FindUsedColumns(records.SelectMany(record => record.Rows));

        var writer = new StreamCommonWriter(mIsList);
        foreach (var column in columns)
            writer.AddColumn(column.Name, GetColumnType(column));
        foreach (var (record, rows) in records)
            RunForRecord(record, () => writer.AddRecord(record.Name, [.. rows.Select(row => ReadRow(row, columns))]));

        // Read all records again, because some errors only appear when the game reads the table.
        byte[] bytes = writer.ToArray();
        var table = new StreamCfgData(bytes, mClassName);
        foreach (var (record, _) in records)
            RunForRecord(record, () => table.GetConfig(record.Name));
        return bytes;
    }

    private JObject[] GetRows(JProperty record) => (mIsList, record.Value) switch
    {
        (true, JArray rows) when rows.All(row => row is JObject) => [.. rows.Cast<JObject>()],
        (false, JObject row) => [row],
        _ => throw CreateError(record, mIsList ? "must be a list of rows, in brackets" : "must be an object, in braces"),
    };

    /// <summary>Returns the columns that have a value in at least one row. The others aren't written.</summary>
    /// <exception cref="AssetException">A row has a column that the record class doesn't have.</exception>
    private FieldInfo[] FindUsedColumns(IEnumerable<JObject> rows)
    {
        ILookup<string, JProperty> valuesByColumn = rows.SelectMany(row => row.Properties()).ToLookup(value => value.Name);
        FieldInfo[] columns = [.. mRowType.GetFields().Where(field => valuesByColumn.Contains(field.Name))];
        IGrouping<string, JProperty>? unknownColumn =
            valuesByColumn.FirstOrDefault(values => !columns.Any(column => column.Name == values.Key));
        if (unknownColumn is not null)
            throw CreateError(unknownColumn.First(), $"{unknownColumn.Key}: unknown column" +
                Advice.SuggestClosest(unknownColumn.Key, mRowType.GetFields().Select(field => field.Name)));
        return columns;
    }

    private static StreamType GetColumnType(FieldInfo field)
    {
        var type = field.FieldType;
        if (type == typeof(int) || type.IsEnum)
            return StreamType.Int;
        if (type == typeof(long))
            return StreamType.Long;
        if (type == typeof(float))
            return StreamType.Float;
        if (type == typeof(double))
            return StreamType.Double;
        return type == typeof(bool) ? StreamType.Bool : StreamType.String;
    }

    /// <summary>Returns the row's value for each column. A missing value is the default of the record class.</summary>
    private object?[] ReadRow(JObject row, FieldInfo[] columns)
    {
        object fields = Activator.CreateInstance(mRowType)!;
        foreach (JProperty member in row.Properties())
            SetField(fields, member);
        return [.. columns.Select(column => ToColumnValue(column, column.GetValue(fields), row[column.Name]))];
    }

    private void SetField(object fields, JProperty member)
    {
        FieldInfo field = mRowType.GetField(member.Name)!;
        try
        {
            field.SetValue(fields, member.Value.ToObject(field.FieldType, JsonAsset.PlainSerializer));
        }
        catch (JsonException error)
        {
            (string place, string problem) = JsonAsset.DescribeError(error, member);
            throw new AssetException(mFile, $"{place}, record {GetRecordName(member)}", problem);
        }
    }

    private static object ToColumnValue(FieldInfo field, object? value, JToken? json) => value switch
    {
        null => "",
        Enum choice => Convert.ToInt32(choice, CultureInfo.InvariantCulture),
        int or long or float or double or bool or string => value,
        int[] numbers => $"[{string.Join(',', numbers)}]",
        float[] numbers => $"[{string.Join(',', numbers.Select(n => n.ToString(CultureInfo.InvariantCulture)))}]",
        string[] texts => ToTextList(field, texts),
        Array => json?.ToString(Formatting.None) ?? "",
        _ => throw new InvalidDataException($"{field.Name}: tables don't support values of this type"),
    };

    /// <summary>Formats a list of texts. The game splits such lists at every comma and supports no escapes.</summary>
    private static string ToTextList(FieldInfo field, string?[] texts)
    {
        if (Array.Exists(texts, text => text is null || text.Contains(',')))
            throw new InvalidDataException($"{field.Name}: the texts in this list can't be null or contain a comma");
        return texts.Length == 0 ? "" : $"[\"{string.Join("\",\"", texts)}\"]";
    }

    private void RunForRecord(JProperty record, Action action)
    {
        try
        {
            action();
        }
        catch (Exception error) when (error is InvalidDataException or ArgumentException or OverflowException)
        {
            throw CreateError(record, error.Message);
        }
    }

    private AssetException CreateError(JProperty member, string problem) =>
        new(mFile, $"{JsonAsset.GetPlace(member)}, record {GetRecordName(member)}", problem);

    /// <summary>Returns the key of the record that contains a value.</summary>
    private static string GetRecordName(JProperty member) => member.AncestorsAndSelf().OfType<JProperty>().Last().Name;
}

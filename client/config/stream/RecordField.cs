/*
 * Converts column values to the types of a record class's public fields and stores them by
 * reflection. GetFields builds one RecordField for each field and caches the array for the class.
 * The constructor picks the conversion once, so SetValue only has to run it and assign the result.
 */
using System.Collections.Concurrent;
using System.Globalization;
using System.Reflection;
using Kestrun.Config;

namespace Kestrun;

/// <summary>
/// A public field of a record class. It converts column values to the type of the field. Columns hold only numbers,
/// flags and texts, so a list is stored as text.
/// </summary>
internal sealed class RecordField
{
    /// <summary>
    /// Threads that ask for the same new class at once may each build an array, but GetOrAdd keeps
    /// and returns only one.
    /// </summary>
    private static readonly ConcurrentDictionary<Type, RecordField[]> mFields = new();

    /// <summary>
    /// The conversions to each type of field, except enums. If a value already has the right type, it is returned as it
    /// is, which saves a new object.
    /// </summary>
    private static readonly Dictionary<Type, Func<object, object?>> mConversions = new()
    {
        [typeof(int)] = value => value is int ? value : Convert.ToInt32(value, CultureInfo.InvariantCulture),
        [typeof(long)] = value => value is long ? value : Convert.ToInt64(value, CultureInfo.InvariantCulture),
        [typeof(float)] = value => value is float ? value : Convert.ToSingle(value, CultureInfo.InvariantCulture),
        [typeof(double)] = value => value is double ? value : Convert.ToDouble(value, CultureInfo.InvariantCulture),
        [typeof(bool)] = value => value is bool ? value : Convert.ToBoolean(value, CultureInfo.InvariantCulture),
        [typeof(string)] = value => ToText(value) is { Length: > 0 } text ? text : null,
        [typeof(int[])] = value => StreamCfgTool.GetIntArray(ToText(value)),
        [typeof(float[])] = value => StreamCfgTool.GetFloatArray(ToText(value)),
        [typeof(string[])] = value => StreamCfgTool.GetStringArray(ToText(value)),
        [typeof(float[][])] = FromJson<float[]>,
        [typeof(int[][])] = FromJson<int[]>,
        [typeof(HitBoxStruct[])] = FromJson<HitBoxStruct>,
        [typeof(AudioStruct[])] = FromJson<AudioStruct>,
        [typeof(CheckBoxStruct[])] = FromJson<CheckBoxStruct>,
        [typeof(ShakeStruct[])] = FromJson<ShakeStruct>,
        [typeof(FlickWhiteStruct[])] = FromJson<FlickWhiteStruct>,
        [typeof(BlurStruct[])] = FromJson<BlurStruct>,
        [typeof(BulletStruct[])] = FromJson<BulletStruct>,
        [typeof(WeaponHideStruct[])] = FromJson<WeaponHideStruct>,
        [typeof(OffsetStruct[])] = FromJson<OffsetStruct>,
        [typeof(EffectStruct[])] = FromJson<EffectStruct>,
    };

    private readonly FieldInfo mField;
    private readonly Func<object, object?> mConvert;

    private RecordField(FieldInfo field)
    {
        mField = field;
        // A type without an entry in mConversions is taken for an enum, and nothing checks that
        // here. A field of type short, for example, fails only when SetValue gets a value for it,
        // so a new field type needs an entry first.
        mConvert = mConversions.GetValueOrDefault(field.FieldType) ?? ToEnum;
    }

    public string Name => mField.Name;

    /// <summary>
    /// Includes inherited public fields. Reflection promises no order, so match the elements to
    /// columns by Name, not by position.
    /// </summary>
    public static RecordField[] GetFields(Type record) => mFields.GetOrAdd(record, type =>
        [.. type.GetFields(BindingFlags.Public | BindingFlags.Instance).Select(field => new RecordField(field))]);

    public void SetValue(object record, object value)
    {
        object? converted;
        try
        {
            converted = mConvert(value);
        }
        catch (Exception error)
        {
            // Gives conversion errors one type and adds the field and value: "abc" for an int
            // field throws FormatException, which arrives here and becomes InvalidDataException.
            throw new InvalidDataException($"{Name} can't be read from '{value}': {error.Message}", error);
        }

        mField.SetValue(record, converted);
    }

    /// <summary>
    /// The invariant culture writes 1.5 with a point whatever the device's language is.
    /// </summary>
    private static string ToText(object value) => Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";

    private static object? FromJson<T>(object value) => StreamCfgTool.ParseStruct<T>(ToText(value));

    /// <summary>
    /// The number 2 becomes the enum value 2 even if no member has it, because Enum.ToObject
    /// doesn't check. Anything else is parsed as text, where a member's name must match in case.
    /// </summary>
    private object ToEnum(object value) => value is int number && mField.FieldType.IsEnum
        ? Enum.ToObject(mField.FieldType, number)
        : Enum.Parse(mField.FieldType, ToText(value));
}

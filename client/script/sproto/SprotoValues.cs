/*
 * Converts in both directions, guided by the fields of the schema. ToTree hands each value to
 * ToValue, or to ToArray for an array, and ToValue calls ToTree again for a nested record. Fill
 * goes the other way and recurses through ToTable. Names that the schema lacks are dropped without
 * an error in both directions, but a script value of the wrong kind raises an exception.
 */
using Lua;

namespace Kestrun;

/// <summary>Turns tables of the scripts into the codec's value trees, and back.</summary>
internal static class SprotoValues
{
    public static SpObject ToTree(SpType type, LuaTable table)
    {
        SpObject tree = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        foreach (SpField field in type.Fields.Values)
        {
            object? value = table[field.Name];
            // A field that the script left nil is absent from the tree, and so is one that fails
            // the check.
            if (value is null || !field.CheckAndUpdate())
                continue;
            tree.Insert(field.Name, field.IsTable ? ToArray(field, value) : ToValue(field, value));
        }

        return tree;
    }

    /// <summary>Writes a record's fields into a table. What else is there stays.</summary>
    public static void Fill(LuaTable table, LuaMachine machine, SpType type, SpObject tree)
    {
        foreach ((string name, SpObject? value) in tree.AsTable()!)
        {
            SpField? field = type.Fields.Values.FirstOrDefault(one => one.Name == name);
            if (value is null || field is null)
                continue;
            // Only the schema can tell an array from a record here, because value.IsTable() is
            // true for both.
            if (!field.IsTable)
            {
                // The outer table holds the record once it is set, so this reference can be
                // disposed after each pass.
                using var record = value.IsTable() ? ToTable(machine, field.Type!, value) : null;
                table.Set(name, record ?? value.Value);
                continue;
            }

            using LuaTable array = machine.CreateTable();
            int place = 0;
            foreach (SpObject element in ProtoHelper.ToRecords(value))
            {
                using var part = element.IsTable() ? ToTable(machine, field.Type!, element) : null;
                // The increment comes first, so the elements get the keys 1, 2, 3, as Lua expects.
                array.Set(++place, part ?? element.Value);
            }

            table.Set(name, array);
        }
    }

    private static LuaTable ToTable(LuaMachine machine, SpType type, SpObject tree)
    {
        LuaTable table = machine.CreateTable();
        Fill(table, machine, type, tree);
        return table;
    }

    private static SpObject ToArray(SpField field, object value)
    {
        SpObject array = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        using LuaTable elements = value as LuaTable ?? throw Unfit(field, value);
        // A keyed array is a table by key here; what counts is the elements.
        foreach ((_, object element) in elements.GetPairs<object, object>())
            array.Append(ToValue(field, element));
        return array;
    }

    /// <summary>
    /// For an integer field, 6 / 2 arrives as 3.0 and is stored as the int 3, while 2.5 stays a
    /// double and is refused.
    /// </summary>
    private static SpObject ToValue(SpField field, object value)
    {
        if (value is LuaTable record && field.Kind == SpValueKind.Record)
        {
            using (record)
                return ToTree(field.Type!, record);
        }

        // A division in a script gives a fraction, even where that is whole.
        if (field.Kind == SpValueKind.Integer && value is double number && IsWhole(number))
            value = (long)number;
        // The int case must come first, because the next one accepts every long: 7 is narrowed,
        // 3000000000 stays a long.
        return (field.Kind, value) switch
        {
            (SpValueKind.Integer, long and >= int.MinValue and <= int.MaxValue) =>
                SpCache.Instance.GetSimpleSpObj((int)(long)value),
            (SpValueKind.Integer, long) or
                (SpValueKind.Boolean, bool) or (SpValueKind.Text, string) => SpCache.Instance.GetSimpleSpObj(value),
            _ => throw Unfit(field, value),
        };
    }

    /// <summary>And so small that no digit is missing.</summary>
    private static bool IsWhole(double number) => double.IsInteger(number) && Math.Abs(number) <= 1L << 53;

    private static LuaArgumentException Unfit(SpField field, object value) =>
        new($"the field {field.Name} of type {field.TypeName} can't hold {value}", 2);
}

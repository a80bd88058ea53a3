using Lua;

namespace Kestrun;

/// <summary>Converts Lua tables to the value trees that the message codec uses, and back.</summary>
internal static class SprotoConverter
{
    public static SpObject ToTree(SpType type, LuaTable table)
    {
        SpObject tree = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        foreach (SpField field in type.Fields.Values)
        {
            object? value = table[field.Name];
            if (value is null)
                continue;
            // Leave out fields whose type the schema doesn't contain.
            bool isTypeKnown = field.CheckAndUpdate();
            if (!isTypeKnown)
                continue;
            tree.Insert(field.Name, field.IsTable ? ToArray(field, value) : ToValue(field, value));
        }

        return tree;
    }

    /// <summary>Writes the fields of a record to a table. Other values in the table stay.</summary>
    public static void WriteFields(LuaTable table, LuaMachine machine, SpType type, SpObject tree)
    {
        foreach ((string name, SpObject? value) in tree.AsTable()!)
        {
            SpField? field = type.Fields.Values.FirstOrDefault(candidate => candidate.Name == name);
            if (value is null || field is null)
                continue;
            // In the schema, "IsTable" marks an array. In a message, it marks a record or an array.
            bool isArray = field.IsTable;
            if (!isArray)
            {
                // A record becomes a table of its own. The outer table keeps it, so the reference here can be released.
                bool isRecord = value.IsTable();
                using LuaTable? record = isRecord ? ToTable(machine, field.Type!, value) : null;
                table.Set(name, record ?? value.Value);
                continue;
            }

            using LuaTable array = machine.CreateTable();
            int index = 0;
            foreach (SpObject element in ProtoHelper.ToRecords(value))
            {
                // Lua arrays begin at 1.
                index++;
                using LuaTable? record = element.IsTable() ? ToTable(machine, field.Type!, element) : null;
                array.Set(index, record ?? element.Value);
            }

            table.Set(name, array);
        }
    }

    private static LuaTable ToTable(LuaMachine machine, SpType type, SpObject tree)
    {
        LuaTable table = machine.CreateTable();
        WriteFields(table, machine, type, tree);
        return table;
    }

    private static SpObject ToArray(SpField field, object value)
    {
        SpObject array = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        using LuaTable elements = value as LuaTable ?? throw CreateTypeError(field, value);
        // The keys of the Lua table don't matter, because the message contains only the elements.
        foreach ((_, object element) in elements.GetPairs<object, object>())
            array.Append(ToValue(field, element));
        return array;
    }

    private static SpObject ToValue(SpField field, object value)
    {
        if (value is LuaTable record && field.Kind == SpValueKind.Record)
        {
            using (record)
                return ToTree(field.Type!, record);
        }

        // In a script, the result of a division is a double, even if it has no fraction.
        if (field.Kind == SpValueKind.Integer && value is double number && IsExactInteger(number))
            value = (long)number;
        bool fitsField = field.Kind switch
        {
            SpValueKind.Integer => value is long,
            SpValueKind.Boolean => value is bool,
            SpValueKind.Text => value is string,
            _ => false,
        };
        if (!fitsField)
            throw CreateTypeError(field, value);
        // The codec uses an int for each number that fits into one.
        if (value is long and >= int.MinValue and <= int.MaxValue)
            value = (int)(long)value;
        return SpCache.Instance.GetSimpleSpObj(value);
    }

    /// <summary>True if the number is an integer, and small enough to be exact as a double.</summary>
    private static bool IsExactInteger(double number) => double.IsInteger(number) && Math.Abs(number) <= 1L << 53;

    private static LuaArgumentException CreateTypeError(SpField field, object value) =>
        new($"the field {field.Name} of type {field.TypeName} can't hold {value}", index: 2);
}

/*
 * Rates from 0 to 4 how well a value on Lua's stack fits a C# type, without converting it.
 * GetConversionScore settles nil, nullable types and object itself, then passes the value to the
 * helper for its Lua kind. ToParamsArray also relies on a score of 0, to tell a whole array from a
 * single element.
 */
namespace Lua;

/// <content>Scores how well a script's value fits the type of a parameter. This decides which overload is
/// called.</content>
internal static unsafe partial class Values
{
    private const int EXACT = 4;
    private const int CLOSE = 3;
    private const int FAR = 2;
    private const int LAST_CHOICE = 1;

    /// <returns>0 if the value doesn't fit at all. Otherwise a higher score means a better fit.</returns>
    public static int GetConversionScore(nint L, int index, Type type)
    {
        LuaKind kind = Native.lua_type(L, index);
        if (kind is LuaKind.Nil or LuaKind.None)
        {
            // Nil fits string and int?, but not int.
            bool canBeNull = !type.IsValueType || Nullable.GetUnderlyingType(type) is not null;
            if (canBeNull)
                return FAR;
            // A missing bool counts as false.
            return type == typeof(bool) ? LAST_CHOICE : 0;
        }

        // Nil is settled above, so an int? now scores just as int does.
        type = Nullable.GetUnderlyingType(type) ?? type;
        if (type == typeof(object))
            return LAST_CHOICE;
        return kind switch
        {
            LuaKind.Boolean => type == typeof(bool) ? EXACT : 0,
            LuaKind.Number => GetNumberConversionScore(L, index, type),
            LuaKind.Text => GetTextConversionScore(L, index, type),
            LuaKind.Function => type == typeof(LuaFunction) || type.IsSubclassOf(typeof(Delegate)) ? EXACT : 0,
            LuaKind.Table => GetTableConversionScore(L, index, type),
            LuaKind.Handle => GetHandleConversionScore(L, index, type),
            _ => 0,
        };
    }

    private static int GetTextConversionScore(nint L, int index, Type type)
    {
        if (type == typeof(string))
            return EXACT;
        if (type == typeof(byte[]))
            return FAR;
        // The length counts bytes, so a character that takes up several bytes scores 0.
        return type == typeof(char) && ToBytes(L, index).Length == 1 ? CLOSE : 0;
    }

    private static int GetNumberConversionScore(nint L, int index, Type type)
    {
        if (type == typeof(string))
            return LAST_CHOICE;
        // IsPrimitive is also true for char and bool, which numbers must not match.
        bool isNumberType = (type.IsPrimitive || type.IsEnum) && type != typeof(char) && type != typeof(bool);
        if (!isNumberType)
            return 0;

        // Lua has a type of its own for integers. Other numbers can also have a whole value, such as 2.0.
        bool canBeFraction = type == typeof(double) || type == typeof(float);
        if (Native.lua_isinteger(L, index) == 0)
        {
            if (canBeFraction)
                return EXACT;
            int isWhole;
            // For an int parameter, 2.0 scores 1 and 2.5 scores 0.
            Native.lua_tointegerx(L, index, &isWhole);
            return isWhole != 0 ? LAST_CHOICE : 0;
        }

        if (canBeFraction)
            return FAR;
        long value = Native.lua_tointegerx(L, index, null);
        // The number 5 scores 4 for int, 3 for long and 2 for double, so int wins. 3000000000
        // exceeds int, which scores 0, so long wins.
        if (type == typeof(int))
            return value is >= int.MinValue and <= int.MaxValue ? EXACT : 0;
        return type == typeof(long) ? CLOSE : FAR;
    }

    private static int GetTableConversionScore(nint L, int index, Type type)
    {
        // A class is itself a Lua table, so this check must precede the one for LuaTable.
        if (FindClass(L, index) is not null)
            return type == typeof(Type) ? EXACT : 0;
        if (type == typeof(LuaTable))
            return EXACT;
        // The elements aren't examined, so an unsuitable one only causes an error during the
        // conversion.
        return type.IsArray || GetCollectionType(type) is not null ? CLOSE : 0;
    }

    private static int GetHandleConversionScore(nint L, int index, Type type)
    {
        HandleHead* head = HandleHead.Find(L, index);
        if (head == null)
            return 0;
        ScriptClass known = ScriptClass.Get(head->Class);
        if (known.Type == type)
            return EXACT;
        // This covers base classes and interfaces, which rank below the exact type.
        if (known.Type.IsAssignableTo(type))
            return CLOSE;
        return known.IsPlainValue && ScriptClass.Get(type).CanConvertFrom(known.Type) ? FAR : 0;
    }
}

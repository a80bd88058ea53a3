using System.Collections;
using System.Globalization;
using System.Runtime.CompilerServices;

namespace Lua;

/// <content>Conversions of script values to C# values.</content>
internal static unsafe partial class Values
{
    /// <summary>Converts the value at an index to a type. Throws an exception if the value doesn't fit.</summary>
    public static T ConvertTo<T>(nint L, int index)
    {
        if (typeof(T) == typeof(int))
        {
            int value = (int)ToInteger(L, index, int.MinValue, int.MaxValue);
            return Unsafe.As<int, T>(ref value);
        }

        if (typeof(T) == typeof(long))
        {
            long value = ToInteger(L, index, long.MinValue, long.MaxValue);
            return Unsafe.As<long, T>(ref value);
        }

        if (typeof(T) == typeof(float))
        {
            float value = (float)ToNumber(L, index);
            return Unsafe.As<float, T>(ref value);
        }

        if (typeof(T) == typeof(double))
        {
            double value = ToNumber(L, index);
            return Unsafe.As<double, T>(ref value);
        }

        if (typeof(T) == typeof(bool))
        {
            bool value = ToBool(L, index);
            return Unsafe.As<bool, T>(ref value);
        }

        if (typeof(T).IsEnum && Unsafe.SizeOf<T>() == sizeof(int))
        {
            // The enum can be based on uint, whose values go further than those of int.
            int value = (int)ToInteger(L, index, int.MinValue, uint.MaxValue);
            return Unsafe.As<int, T>(ref value);
        }

        if (!typeof(T).IsValueType)
        {
            if (LuaMachine.FromState(L).Handles.Get(L, index) is T target)
                return target;
        }
        else if (TypeCache<T>.IsPlain)
        {
            HandleHead* head = HandleHead.Find(L, index);
            if (head != null && head->Class == TypeCache<T>.Number)
                return Unsafe.ReadUnaligned<T>(head + 1);
        }

        return (T)ToObject(L, index, typeof(T))!;
    }

    /// <summary>Returns the object for which an operation is called. Throws an exception if it is missing.</summary>
    public static T ToRequired<T>(nint L, int index) => ConvertTo<T>(L, index) ?? throw CreateTypeError(L, index, typeof(T));

    /// <summary>Copies a structure back to the script's value, after an operation has changed it.</summary>
    public static void StoreStructure<T>(nint L, int index, T value)
    {
        HandleHead* head = HandleHead.Find(L, index);
        if (head == null)
            return;
        // A structure that contains references is in the handle table, not in Lua's memory.
        if (head->Slot >= 0)
        {
            LuaMachine.FromState(L).Handles.Replace(L, index, value!);
            return;
        }
        // If the types differ, the structure was only converted from the script's value, so it can't be copied back.
        if (head->Class == TypeCache<T>.Number)
            Unsafe.WriteUnaligned(head + 1, value);
    }

    public static bool HasValue(nint L, int index) => Native.lua_type(L, index) is not (LuaKind.Nil or LuaKind.None);

    /// <summary>Returns all arguments from an index on, for a parameter with "params".</summary>
    public static T[] ToParamsArray<T>(nint L, int index)
    {
        int count = Math.Max(0, Native.lua_gettop(L) - index + 1);
        // Scripts may also pass a single array instead of separate arguments.
        bool canBeArray = count == 1 && Native.lua_type(L, index) is LuaKind.Table or LuaKind.Handle;
        if (canBeArray)
        {
            // The score is 0 if the value can't be a single element.
            bool isElement = GetConversionScore(L, index, typeof(T)) > 0;
            if (!isElement)
                return ConvertTo<T[]>(L, index);
        }
        var arguments = new T[count];
        for (int i = 0; i < count; i++)
            arguments[i] = ConvertTo<T>(L, index + i);
        return arguments;
    }

    private static long ToInteger(nint L, int index, long min, long max)
    {
        // Lua would also convert a text, so check the type first.
        int isWhole = 0;
        long value = Native.lua_type(L, index) == LuaKind.Number ? Native.lua_tointegerx(L, index, &isWhole) : 0;
        if (isWhole == 0)
            throw CreateTypeError(L, index, "a whole number");
        if (value < min || value > max)
            throw new LuaArgumentException($"{value} is too large", index);
        return value;
    }

    private static double ToNumber(nint L, int index)
    {
        if (Native.lua_type(L, index) != LuaKind.Number)
            throw CreateTypeError(L, index, "a number");
        return Native.lua_tonumberx(L, index, null);
    }

    /// <summary>Returns a value as a bool. A missing value or nil is false, as in the conditions of scripts.</summary>
    private static bool ToBool(nint L, int index) => Native.lua_type(L, index) switch
    {
        LuaKind.Boolean => Native.lua_toboolean(L, index) != 0,
        LuaKind.Nil or LuaKind.None => false,
        _ => throw CreateTypeError(L, index, "true or false"),
    };

    private static object? ToObject(nint L, int index, Type type)
    {
        LuaKind kind = Native.lua_type(L, index);
        if (Nullable.GetUnderlyingType(type) is { } underlyingType)
            return kind is LuaKind.Nil or LuaKind.None ? null : ToObject(L, index, underlyingType);
        if (kind is LuaKind.Nil or LuaKind.None)
            return type.IsValueType ? throw CreateTypeError(L, index, type) : null;

        object? value;
        if (type == typeof(string))
            value = ConvertToString(L, index, kind);
        else if (type.IsPrimitive || type.IsEnum)
            value = ToPrimitive(L, index, type);
        else
            value = ConvertByKind(L, index, kind, type);
        return type.IsInstanceOfType(value) ? value : throw CreateTypeError(L, index, type);
    }

    /// <summary>
    /// Converts a value to the C# type that is most similar to it. The requested type only matters if there are several.
    /// </summary>
    private static object? ConvertByKind(nint L, int index, LuaKind kind, Type type) => kind switch
    {
        LuaKind.Boolean => Native.lua_toboolean(L, index) != 0,
        LuaKind.Number when Native.lua_isinteger(L, index) != 0 => Native.lua_tointegerx(L, index, null),
        LuaKind.Number => Native.lua_tonumberx(L, index, null),
        LuaKind.Text when type == typeof(byte[]) => ToBytes(L, index).ToArray(),
        LuaKind.Text => ToText(L, index),
        LuaKind.Function => ToFunction(L, index, type),
        LuaKind.Table => ConvertTable(L, index, type),
        LuaKind.Handle => ConvertHandle(L, index, type),
        _ => null,
    };

    private static string? ConvertToString(nint L, int index, LuaKind kind)
    {
        if (kind == LuaKind.Text)
            return ToText(L, index);
        if (kind != LuaKind.Number)
            return null;
        return Native.lua_isinteger(L, index) != 0
            ? Native.lua_tointegerx(L, index, null).ToString(CultureInfo.InvariantCulture)
            : Native.lua_tonumberx(L, index, null).ToString(CultureInfo.InvariantCulture);
    }

    /// <summary>
    /// Converts a value to a primitive type or an enum. <see cref="ConvertTo"/> has faster code for the most frequent ones.
    /// </summary>
    private static object ToPrimitive(nint L, int index, Type type)
    {
        if (type == typeof(char))
            return ToText(L, index) is { Length: 1 } text ? text[0] : throw CreateTypeError(L, index, "a single character");
        if (type == typeof(bool))
            return ToBool(L, index);
        if (type == typeof(float))
            return (float)ToNumber(L, index);
        if (type == typeof(double))
            return ToNumber(L, index);
        long value = ToInteger(L, index, long.MinValue, long.MaxValue);
        if (type.IsEnum)
            return Enum.ToObject(type, value);
        if (type == typeof(ulong))
            return (ulong)value;
        try
        {
            return Convert.ChangeType(value, type, CultureInfo.InvariantCulture);
        }
        catch (OverflowException)
        {
            throw new LuaArgumentException($"{value} is too large", index);
        }
    }

    private static object ToFunction(nint L, int index, Type type)
    {
        LuaFunction function = LuaMachine.FromState(L).References.GetFunction(L, index);
        return type.IsSubclassOf(typeof(Delegate)) ? function.ToDelegate(type) : function;
    }

    private static object? ConvertHandle(nint L, int index, Type type)
    {
        HandleHead* head = HandleHead.Find(L, index);
        if (head == null)
            return null;
        // Only objects have a slot. The value of a structure follows directly after the head.
        if (head->Slot >= 0)
            return LuaMachine.FromState(L).Handles.Get(L, index);
        object value = ScriptClass.Get(head->Class).Box(head);
        // If the types differ, there may still be a conversion, for example between two kinds of colours.
        return type.IsInstanceOfType(value) ? value : ScriptClass.Get(type).ConvertFrom(value);
    }

    public static LuaArgumentException CreateTypeError(nint L, int index, Type expected) =>
        CreateTypeError(L, index, GetTypeName(expected));

    private static LuaArgumentException CreateTypeError(nint L, int index, string expected) =>
        new($"{expected} expected, got {DescribeValue(L, index)}", index);

    private static string GetTypeName(Type type)
    {
        if (type == typeof(string))
            return "a text";
        if (type.IsSubclassOf(typeof(Delegate)) || type == typeof(LuaFunction))
            return "a function";
        if (type == typeof(LuaTable) || type.IsArray || type.IsAssignableTo(typeof(IList)))
            return "a table";
        return type == typeof(Type) ? "a class" : ScriptClass.Get(type).Name;
    }

    public static string DescribeValue(nint L, int index) => Native.lua_type(L, index) switch
    {
        LuaKind.Nil or LuaKind.None => "nothing",
        LuaKind.Boolean => Native.lua_toboolean(L, index) != 0 ? "true" : "false",
        LuaKind.Number => ConvertToString(L, index, LuaKind.Number)!,
        LuaKind.Text => $"the text \"{ToText(L, index)}\"",
        LuaKind.Handle when HandleHead.Find(L, index) != null => ScriptClass.Get(HandleHead.Find(L, index)->Class).Name,
        LuaKind kind => "a " + kind.ToString().ToLowerInvariant(),
    };
}

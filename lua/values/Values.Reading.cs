using System.Collections;
using System.Globalization;
using System.Runtime.CompilerServices;

namespace Lua;

/// <content>From scripts to the client.</content>
internal static unsafe partial class Values
{
    /// <summary>The value at an index as a type of the client; one that doesn't fit is an error.</summary>
    public static T To<T>(nint L, int index)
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
            bool value = ToTruth(L, index);
            return Unsafe.As<bool, T>(ref value);
        }

        if (typeof(T).IsEnum && Unsafe.SizeOf<T>() == sizeof(int))
        {
            int value = (int)ToInteger(L, index, int.MinValue, uint.MaxValue);
            return Unsafe.As<int, T>(ref value);
        }

        if (!typeof(T).IsValueType)
        {
            if (LuaMachine.Of(L).Handles.Get(L, index) is T target)
                return target;
        }
        else if (ClassOf<T>.IsPlain)
        {
            HandleHead* head = HandleHead.At(L, index);
            if (head != null && head->Class == ClassOf<T>.Number)
                return Unsafe.ReadUnaligned<T>(head + 1);
        }

        return (T)ToObject(L, index, typeof(T))!;
    }

    /// <summary>The object that an operation works on, which must be there.</summary>
    public static T Target<T>(nint L, int index) => To<T>(L, index) ?? throw Unfit(L, index, typeof(T));

    /// <summary>Writes a changed structure back to where the script has it.</summary>
    public static void Store<T>(nint L, int index, T value)
    {
        HandleHead* head = HandleHead.At(L, index);
        if (head == null)
            return;
        if (head->Slot >= 0)
            LuaMachine.Of(L).Handles.Replace(L, index, value!);
        // One of another class was converted, and has no room for this.
        else if (head->Class == ClassOf<T>.Number)
            Unsafe.WriteUnaligned(head + 1, value);
    }

    public static bool IsGiven(nint L, int index) => Native.lua_type(L, index) > LuaKind.Nil;

    /// <summary>All arguments from one on.</summary>
    public static T[] Rest<T>(nint L, int index)
    {
        int count = Math.Max(0, Native.lua_gettop(L) - index + 1);
        // The array itself will do too.
        if (count == 1 && Native.lua_type(L, index) is LuaKind.Table or LuaKind.Handle
            && Fits(L, index, typeof(T)) == 0)
            return To<T[]>(L, index);
        var rest = new T[count];
        for (int i = 0; i < count; i++)
            rest[i] = To<T>(L, index + i);
        return rest;
    }

    private static long ToInteger(nint L, int index, long least, long most)
    {
        int valid = 0;
        long value = Native.lua_type(L, index) == LuaKind.Number ? Native.lua_tointegerx(L, index, &valid) : 0;
        if (valid == 0)
            throw Unfit(L, index, "a whole number");
        if (value < least || value > most)
            throw new LuaArgumentException($"{value} is too large", index);
        return value;
    }

    private static double ToNumber(nint L, int index) => Native.lua_type(L, index) == LuaKind.Number
        ? Native.lua_tonumberx(L, index, null) : throw Unfit(L, index, "a number");

    /// <summary>Nothing is false, as in any condition of a script.</summary>
    private static bool ToTruth(nint L, int index) => Native.lua_type(L, index) switch
    {
        LuaKind.Boolean => Native.lua_toboolean(L, index) != 0,
        LuaKind.Nil or LuaKind.None => false,
        _ => throw Unfit(L, index, "a truth value"),
    };

    private static object? ToObject(nint L, int index, Type type)
    {
        LuaKind kind = Native.lua_type(L, index);
        if (Nullable.GetUnderlyingType(type) is { } inner)
            return kind <= LuaKind.Nil ? null : ToObject(L, index, inner);
        if (kind <= LuaKind.Nil)
            return type.IsValueType ? throw Unfit(L, index, type) : null;

        object? value = type == typeof(string) ? ToTextOrNumber(L, index, kind)
            : type.IsPrimitive || type.IsEnum ? ToPrimitive(L, index, type)
            : kind switch
            {
                LuaKind.Boolean => Native.lua_toboolean(L, index) != 0,
                LuaKind.Number => Native.lua_isinteger(L, index) != 0
                    ? Native.lua_tointegerx(L, index, null) : (object)Native.lua_tonumberx(L, index, null),
                LuaKind.Text => type == typeof(byte[]) ? ToBytes(L, index).ToArray() : ToText(L, index),
                LuaKind.Function => ToFunction(L, index, type),
                LuaKind.Table => FromTable(L, index, type),
                LuaKind.Handle => ToTarget(L, index, type),
                _ => null,
            };
        return type.IsInstanceOfType(value) ? value : throw Unfit(L, index, type);
    }

    private static string? ToTextOrNumber(nint L, int index, LuaKind kind)
    {
        if (kind == LuaKind.Text)
            return ToText(L, index);
        if (kind != LuaKind.Number)
            return null;
        return Native.lua_isinteger(L, index) != 0
            ? Native.lua_tointegerx(L, index, null).ToString(CultureInfo.InvariantCulture)
            : Native.lua_tonumberx(L, index, null).ToString(CultureInfo.InvariantCulture);
    }

    /// <summary>The numbers that are too rare for a way of their own.</summary>
    private static object ToPrimitive(nint L, int index, Type type)
    {
        if (type == typeof(char))
            return ToText(L, index) is { Length: 1 } text ? text[0] : throw Unfit(L, index, "a single character");
        if (type == typeof(bool))
            return ToTruth(L, index);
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
        LuaFunction function = LuaMachine.Of(L).References.GetFunction(L, index);
        return type.IsSubclassOf(typeof(Delegate)) ? function.ToDelegate(type) : function;
    }

    private static object? ToTarget(nint L, int index, Type type)
    {
        HandleHead* head = HandleHead.At(L, index);
        if (head == null)
            return null;
        if (head->Slot >= 0)
            return LuaMachine.Of(L).Handles.Get(L, index);
        object value = ScriptClass.Get(head->Class).Box(head);
        // A colour of one kind for one of another.
        return type.IsInstanceOfType(value) ? value : ScriptClass.Of(type).ConvertFrom(value);
    }

    public static LuaArgumentException Unfit(nint L, int index, Type wanted) => Unfit(L, index, NameOf(wanted));

    private static LuaArgumentException Unfit(nint L, int index, string wanted) =>
        new($"{wanted} expected, got {Describe(L, index)}", index);

    private static string NameOf(Type type) => type == typeof(string) ? "a text"
        : type.IsSubclassOf(typeof(Delegate)) || type == typeof(LuaFunction) ? "a function"
        : type == typeof(LuaTable) || type.IsArray || type.IsAssignableTo(typeof(IList)) ? "a table"
        : type == typeof(Type) ? "a class" : ScriptClass.Of(type).Name;

    public static string Describe(nint L, int index) => Native.lua_type(L, index) switch
    {
        LuaKind.Nil or LuaKind.None => "nothing",
        LuaKind.Boolean => Native.lua_toboolean(L, index) != 0 ? "true" : "false",
        LuaKind.Number => ToTextOrNumber(L, index, LuaKind.Number)!,
        LuaKind.Text => $"the text \"{ToText(L, index)}\"",
        LuaKind.Handle when HandleHead.At(L, index) != null => ScriptClass.Get(HandleHead.At(L, index)->Class).Name,
        LuaKind kind => "a " + kind.ToString().ToLowerInvariant(),
    };
}

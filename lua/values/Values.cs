using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;

namespace Lua;

/// <summary>
/// Passes values between C# and the scripts. This allocates no memory for numbers, bools, plain structures, and objects
/// that already have a handle.
/// </summary>
internal static unsafe partial class Values
{
    /// <summary>The largest size, in bytes, of a text that is converted on the stack of the thread.</summary>
    private const int SHORT_TEXT = 256;

    // These comparisons cost nothing, because the JIT compiler knows the type and keeps only the matching branch.

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void Push<T>(nint L, T value)
    {
        if (typeof(T) == typeof(int))
            Native.lua_pushinteger(L, Unsafe.As<T, int>(ref value));
        else if (typeof(T) == typeof(long))
            Native.lua_pushinteger(L, Unsafe.As<T, long>(ref value));
        else if (typeof(T) == typeof(float))
            Native.lua_pushnumber(L, Unsafe.As<T, float>(ref value));
        else if (typeof(T) == typeof(double))
            Native.lua_pushnumber(L, Unsafe.As<T, double>(ref value));
        else if (typeof(T) == typeof(bool))
            Native.lua_pushboolean(L, Unsafe.As<T, bool>(ref value) ? 1 : 0);
        else if (typeof(T).IsValueType)
            PushValueType(L, value);
        else
            PushObject(L, value);
    }

    /// <summary>Pushes a value whose type is only known at run time.</summary>
    public static void PushObject(nint L, object? value)
    {
        switch (value)
        {
            case null: Native.lua_pushnil(L); break;
            case string text: PushText(L, text); break;
            case int number: Native.lua_pushinteger(L, number); break;
            case long number: Native.lua_pushinteger(L, number); break;
            case float number: Native.lua_pushnumber(L, number); break;
            case double number: Native.lua_pushnumber(L, number); break;
            case bool condition: Native.lua_pushboolean(L, condition ? 1 : 0); break;
            case LuaBytes bytes: PushBytes(L, bytes.Data.Span); break;
            case LuaReference reference: PushReference(L, reference); break;
            case ValueType structure: ScriptClass.Get(structure.GetType()).PushBoxed(L, structure); break;
            default: LuaMachine.FromState(L).Handles.Push(L, value); break;
        }
    }

    [SkipLocalsInit]
    public static void PushText(nint L, string? text)
    {
        if (text is null)
        {
            Native.lua_pushnil(L);
            return;
        }

        // In UTF-8 each character of the text takes at most 3 bytes.
        int maxLength = text.Length * 3;
        byte[]? rented = maxLength <= SHORT_TEXT ? null : System.Buffers.ArrayPool<byte>.Shared.Rent(maxLength);
        Span<byte> bytes = rented ?? stackalloc byte[SHORT_TEXT];
        int length = Encoding.UTF8.GetBytes(text, bytes);
        PushBytes(L, bytes[..length]);
        if (rented is not null)
            System.Buffers.ArrayPool<byte>.Shared.Return(rented);
    }

    public static void PushBytes(nint L, ReadOnlySpan<byte> bytes)
    {
        fixed (byte* start = bytes)
            Native.lua_pushlstring(L, start, (nuint)bytes.Length);
    }

    /// <summary>Pushes a copy of a plain structure. The script owns this copy.</summary>
    public static void PushPlain<T>(nint L, T value) where T : unmanaged
    {
        ScriptClass type = TypeCache<T>.Value;
        byte* memory = Native.lua_newuserdata(L, (nuint)(sizeof(HandleHead) + sizeof(T)));
        *(HandleHead*)memory = new HandleHead(type.Number, slot: -1);
        *(T*)(memory + sizeof(HandleHead)) = value;
        LuaMachine.FromState(L).PushMetatable(L, type);
        Native.lua_setmetatable(L, -2);
    }

    /// <summary>Returns the bytes of the string at an index; an empty result for any other value.</summary>
    public static ReadOnlySpan<byte> ToBytes(nint L, int index)
    {
        if (Native.lua_type(L, index) != LuaKind.Text)
            return [];
        nuint size;
        byte* text = Native.lua_tolstring(L, index, &size);
        return new ReadOnlySpan<byte>(text, (int)size);
    }

    public static string ToText(nint L, int index) => Encoding.UTF8.GetString(ToBytes(L, index));

    /// <summary>Pushes a value type that <see cref="Push"/> doesn't handle itself.</summary>
    private static void PushValueType<T>(nint L, T value)
    {
        if (typeof(T).IsEnum)
            Native.lua_pushinteger(L, EnumToLong(value));
        else if (typeof(T) == typeof(byte))
            Native.lua_pushinteger(L, Unsafe.As<T, byte>(ref value));
        else if (typeof(T) == typeof(sbyte))
            Native.lua_pushinteger(L, Unsafe.As<T, sbyte>(ref value));
        else if (typeof(T) == typeof(short))
            Native.lua_pushinteger(L, Unsafe.As<T, short>(ref value));
        else if (typeof(T) == typeof(ushort))
            Native.lua_pushinteger(L, Unsafe.As<T, ushort>(ref value));
        else if (typeof(T) == typeof(uint))
            Native.lua_pushinteger(L, Unsafe.As<T, uint>(ref value));
        else if (typeof(T) == typeof(ulong))
            Native.lua_pushinteger(L, Unsafe.As<T, long>(ref value));
        else if (typeof(T) == typeof(char))
            PushText(L, Unsafe.As<T, char>(ref value).ToString());
        else if (TypeCache<T>.PushPlain is { } push)
            push(L, value);
        else
            PushObject(L, value);
    }

    private static long EnumToLong<T>(T value) => Unsafe.SizeOf<T>() switch
    {
        1 => Unsafe.As<T, byte>(ref value),
        2 => Unsafe.As<T, short>(ref value),
        8 => Unsafe.As<T, long>(ref value),
        _ => Unsafe.As<T, int>(ref value),
    };

    private static void PushReference(nint L, LuaReference reference)
    {
        if (reference.Machine == LuaMachine.FromState(L))
            reference.Push(L);
        else
            Native.lua_pushnil(L);
    }

    /// <summary>The information about a type, looked up only once.</summary>
    private static class TypeCache<T>
    {
        public static readonly ScriptClass Value = ScriptClass.Get(typeof(T));
        public static readonly int Number = Value.Number;
        public static readonly bool IsPlain = Value.IsPlainValue;

        /// <summary>Pushes a value of this type; null for types that aren't plain structures.</summary>
        public static readonly Action<nint, T>? PushPlain = IsPlain
            ? typeof(Values).GetMethod(nameof(Values.PushPlain))!.MakeGenericMethod(typeof(T))
                .CreateDelegate<Action<nint, T>>()
            : null;
    }
}

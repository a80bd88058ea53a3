using System.Reflection;
using System.Runtime.CompilerServices;

namespace Lua;

/// <summary>What a member is used for; the Lua half of the binding knows the numbers.</summary>
internal enum MemberUse { Get, Set, Call }

internal sealed record ScriptMember(MemberUse Use, Operation Operation);

/// <summary>
/// A type as scripts see it: all that is public on it, made callable when it is first used. Shared by all machines.
/// </summary>
internal sealed unsafe partial class ScriptClass
{
    private static readonly Dictionary<Type, ScriptClass> mClasses = [];
    private static readonly List<ScriptClass> mByNumber = [];
    private static readonly Lock mLock = new();

    private readonly Dictionary<(string Name, bool OfObjects), ScriptMember?> mMembers = [];
    private readonly Lazy<IPlainValue?> mPlain;

    private ScriptClass(Type type, int number)
    {
        Type = type;
        Number = number;
        Name = NameOf(type);
        mPlain = new(() => type.IsValueType && !type.IsPrimitive && !type.IsEnum && !type.ContainsGenericParameters
            && Nullable.GetUnderlyingType(type) is null && !type.IsByRefLike && !HasReferences(type)
            ? (IPlainValue)Activator.CreateInstance(typeof(PlainValue<>).MakeGenericType(type))! : null);
    }

    public Type Type { get; }
    public int Number { get; }

    /// <summary>For messages.</summary>
    public string Name { get; }

    /// <summary>A structure without references, such as a vector: scripts have copies, not handles.</summary>
    public bool IsPlainValue => mPlain.Value is not null;

    public static ScriptClass Of(Type type)
    {
        lock (mLock)
        {
            if (mClasses.TryGetValue(type, out ScriptClass? known))
                return known;
            known = new ScriptClass(type, mByNumber.Count);
            mClasses.Add(type, known);
            mByNumber.Add(known);
            return known;
        }
    }

    /// <summary>Those that scripts know so far.</summary>
    public static Type[] Known()
    {
        lock (mLock)
            return [.. mClasses.Keys];
    }

    public static ScriptClass Get(int number)
    {
        lock (mLock)
            return mByNumber[number];
    }

    public void PushBoxed(nint L, ValueType value)
    {
        if (Type.IsEnum || Type.IsPrimitive)
            PushNumber(L, value);
        else if (mPlain.Value is { } plain)
            plain.Push(L, value);
        else
            LuaMachine.Of(L).Handles.Push(L, value);
    }

    public object Box(HandleHead* head) => mPlain.Value!.Box(head);

    public bool CanConvertFrom(Type other) => FindConversion(other) is not null;

    /// <summary>Through the conversions that the types themselves offer; null when there is none.</summary>
    public object? ConvertFrom(object value) => FindConversion(value.GetType())?.Invoke(null, [value]);

    private MethodInfo? FindConversion(Type from) =>
        FindConversion(Type, from, Type) ?? FindConversion(from, from, Type);

    private static MethodInfo? FindConversion(Type holder, Type from, Type to) =>
        holder.GetMethods(BindingFlags.Public | BindingFlags.Static).FirstOrDefault(method =>
            method.Name == "op_Implicit" && method.ReturnType == to && method.GetParameters()[0].ParameterType == from);

    private static void PushNumber(nint L, ValueType value)
    {
        switch (value)
        {
            case char letter: Values.PushText(L, letter.ToString()); break;
            case ulong number: Native.lua_pushinteger(L, (long)number); break;
            case nint number: Native.lua_pushinteger(L, number); break;
            default: Native.lua_pushinteger(L, Convert.ToInt64(value)); break;
        }
    }

    private static bool HasReferences(Type type) => (bool)typeof(RuntimeHelpers)
        .GetMethod(nameof(RuntimeHelpers.IsReferenceOrContainsReferences))!.MakeGenericMethod(type).Invoke(null, null)!;

    private static string NameOf(Type type)
    {
        if (!type.IsGenericType)
            return type.Name;
        string name = type.Name;
        int end = name.IndexOf('`');
        return $"{(end < 0 ? name : name[..end])}<{string.Join(", ", type.GetGenericArguments().Select(NameOf))}>";
    }

    private interface IPlainValue
    {
        void Push(nint L, object value);
        object Box(HandleHead* head);
    }

    private sealed class PlainValue<T> : IPlainValue where T : unmanaged
    {
        public void Push(nint L, object value) => Values.PushPlain(L, (T)value);
        public object Box(HandleHead* head) => *(T*)(head + 1);
    }
}

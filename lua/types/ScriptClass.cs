using System.Reflection;
using System.Runtime.CompilerServices;

namespace Lua;

/// <summary>How scripts use a member. The numbers are the same in binding.lua.</summary>
internal enum MemberUse { Get, Set, Call }

/// <summary>A member that scripts can use, and the operation that they call for it.</summary>
internal sealed record ScriptMember(MemberUse Use, Operation Operation);

/// <summary>
/// A type with all public members that scripts can use. The members are prepared when they are first used. All machines
/// share these objects.
/// </summary>
internal sealed unsafe partial class ScriptClass
{
    private static readonly Dictionary<Type, ScriptClass> mClasses = [];
    private static readonly List<ScriptClass> mByNumber = [];
    private static readonly Lock mLock = new();

    /// <summary>The members that scripts have looked for; null for those that don't exist.</summary>
    private readonly Dictionary<(string Name, bool OnObjects), ScriptMember?> mMembers = [];
    /// <summary>Null if the type isn't a plain structure.</summary>
    private readonly Lazy<IPlainValue?> mPlain;

    private ScriptClass(Type type, int number)
    {
        Type = type;
        Number = number;
        Name = GetName(type);
        mPlain = new(() => CreatePlainValue(type));
    }

    public Type Type { get; }
    public int Number { get; }

    /// <summary>The name of the type in messages.</summary>
    public string Name { get; }

    /// <summary>
    /// True for a structure without references, such as a vector. Scripts receive copies of such structures instead of
    /// handles.
    /// </summary>
    public bool IsPlainValue => mPlain.Value is not null;

    public static ScriptClass Get(Type type)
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

    /// <summary>Returns all types that scripts have used so far or could use by name.</summary>
    public static Type[] GetKnownTypes()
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
            PushNumberOrLetter(L, value);
        else if (mPlain.Value is { } plain)
            plain.Push(L, value);
        else
            LuaMachine.FromState(L).Handles.Push(L, value);
    }

    /// <summary>Returns a copy of the plain structure that follows after a head in Lua's memory.</summary>
    public object Box(HandleHead* head) => mPlain.Value!.Box(head);

    public bool CanConvertFrom(Type other) => FindConversion(other) is not null;

    /// <summary>
    /// Converts a value to this type with an implicit conversion operator of one of the two types. Returns null if
    /// there is none.
    /// </summary>
    public object? ConvertFrom(object value) => FindConversion(value.GetType())?.Invoke(null, [value]);

    private MethodInfo? FindConversion(Type from) =>
        FindConversion(Type, from, Type) ?? FindConversion(from, from, Type);

    private static MethodInfo? FindConversion(Type holder, Type from, Type to) =>
        holder.GetMethods(BindingFlags.Public | BindingFlags.Static).FirstOrDefault(method =>
            method.Name == "op_Implicit" && method.ReturnType == to && method.GetParameters()[0].ParameterType == from);

    private static void PushNumberOrLetter(nint L, ValueType value)
    {
        switch (value)
        {
            case char letter: Values.PushText(L, letter.ToString()); break;
            case ulong number: Native.lua_pushinteger(L, (long)number); break;
            case nint number: Native.lua_pushinteger(L, number); break;
            default: Native.lua_pushinteger(L, Convert.ToInt64(value)); break;
        }
    }

    private static IPlainValue? CreatePlainValue(Type type)
    {
        bool isStructure = type.IsValueType && !type.IsPrimitive && !type.IsEnum && Nullable.GetUnderlyingType(type) is null;
        if (!isStructure || type.ContainsGenericParameters || type.IsByRefLike || HasReferences(type))
            return null;
        return (IPlainValue)Activator.CreateInstance(typeof(PlainValue<>).MakeGenericType(type))!;
    }

    private static bool HasReferences(Type type) => (bool)typeof(RuntimeHelpers)
        .GetMethod(nameof(RuntimeHelpers.IsReferenceOrContainsReferences))!.MakeGenericMethod(type).Invoke(null, null)!;

    private static string GetName(Type type)
    {
        if (!type.IsGenericType)
            return type.Name;
        // .NET adds the number of type parameters to the name, as in "List`1".
        string name = type.Name.Split('`')[0];
        return $"{name}<{string.Join(", ", type.GetGenericArguments().Select(GetName))}>";
    }

    /// <summary>Copies structures of one type between C# objects and Lua's memory.</summary>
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

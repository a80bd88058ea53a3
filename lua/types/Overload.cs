using System.Linq.Expressions;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Lua;

/// <summary>
/// One overload of an operation: the types of its arguments, and the code that runs it. The code is compiled at the
/// first call.
/// </summary>
internal sealed class Overload
{
    private readonly MethodBase? mMethod;
    private readonly Func<Func<nint, int>> mCompile;
    private readonly int mRequired;
    private Func<nint, int>? mRun;

    public Overload(MethodBase method)
    {
        mMethod = method;
        IsGeneric = method.IsGenericMethodDefinition;
        NeedsObject = !method.IsStatic && !method.IsConstructor;
        ParameterInfo[] parameters = [.. method.GetParameters().Where(OverloadCompiler.IsPassedByScripts)];
        Type[] own = [.. parameters.Select(parameter => OverloadCompiler.GetValueType(parameter))];
        List<Type> first = NeedsObject ? [method.DeclaringType!] : [];
        if (IsGeneric)
            first.Add(typeof(Type));
        Types = [.. first, .. own];
        HasParamsArray = parameters.LastOrDefault()?.IsDefined(typeof(ParamArrayAttribute)) ?? false;
        mRequired = first.Count + parameters.Count(parameter => !parameter.IsOptional) - (HasParamsArray ? 1 : 0);
        HasOutputs = method.GetParameters().Any(parameter => parameter.ParameterType.IsByRef && !parameter.IsIn);
        mCompile = IsGeneric
            ? () => new GenericMethod((MethodInfo)method).Run : () => OverloadCompiler.GetCompiledCall(method);
    }

    /// <summary>Creates the overload for the constructor without arguments, which every structure has.</summary>
    public Overload(Type structure)
    {
        Types = [];
        mCompile = () => OverloadCompiler.Compile(Expression.New(structure));
    }

    private Overload(Type[] types, bool isOnObject, Func<Func<nint, int>> compile)
    {
        Types = types;
        NeedsObject = isOnObject;
        mRequired = types.Length;
        mCompile = compile;
    }

    /// <summary>The types of the arguments. If the operation needs an object, this is the first argument.</summary>
    public Type[] Types { get; }
    /// <summary>True if the last parameter takes any number of arguments.</summary>
    public bool HasParamsArray { get; }
    /// <summary>True if there are "ref" or "out" parameters. Scripts receive their values as further results.</summary>
    public bool HasOutputs { get; }
    /// <summary>True if the operation needs an object as its first argument.</summary>
    public bool NeedsObject { get; }

    /// <summary>
    /// True for a generic method. Scripts pass the class for its type parameter before the other arguments.
    /// </summary>
    public bool IsGeneric { get; }

    public static bool IsCallable(MethodBase method)
    {
        Type[] types = [.. method.GetParameters().Select(parameter => parameter.ParameterType)];
        if (method is MethodInfo info)
            types = [.. types, info.ReturnType];
        bool isOpen = method.ContainsGenericParameters;
        return (!isOpen || method.IsGenericMethodDefinition && method.GetGenericArguments().Length == 1)
            && !Array.Exists(types, type => type.IsByRefLike || type.IsPointer || type.IsFunctionPointer)
            && method is not MethodInfo { ReturnType.IsByRef: true };
    }

    public static bool IsReadable(MemberInfo member) => member switch
    {
        FieldInfo field => !field.FieldType.IsPointer,
        PropertyInfo property => !property.PropertyType.IsByRefLike && !property.PropertyType.IsByRef
            && property.GetIndexParameters().Length == 0,
        _ => true,
    };

    public static bool IsWritable(MemberInfo member) => member switch
    {
        FieldInfo field => !field.IsInitOnly && !field.IsLiteral,
        PropertyInfo property => property.SetMethod is { IsPublic: true } setter
            && property.GetIndexParameters().Length == 0
            && !setter.ReturnParameter.GetRequiredCustomModifiers().Contains(typeof(IsExternalInit)),
        _ => false,
    };

    public static Overload CreateGetter(MemberInfo member)
    {
        bool isStatic = OverloadCompiler.IsStatic(member);
        return new(isStatic ? [] : [member.DeclaringType!], !isStatic, () => OverloadCompiler.GetCompiledGetter(member));
    }

    /// <summary>
    /// Creates the overload that sets a field or property. Its first argument is the object, or the class for a static
    /// member.
    /// </summary>
    public static Overload CreateSetter(MemberInfo member) =>
        new([member.DeclaringType!, typeof(object)], true, () => OverloadCompiler.GetCompiledSetter(member));

    public int Run(nint L) => (mRun ??= mCompile())(L);

    /// <returns>A score that is higher the better the arguments fit; -1 if they don't fit at all.</returns>
    public int GetScore(nint L, int count)
    {
        if (count < mRequired || count > Types.Length && !HasParamsArray)
            return -1;
        int score = 0;
        for (int i = 0; i < count; i++)
        {
            bool isRest = HasParamsArray && i >= Types.Length - 1;
            int fit = Values.GetConversionScore(L, i + 1, isRest ? Types[^1].GetElementType()! : Types[i]);
            if (fit == 0 && isRest && count == Types.Length)
                fit = Values.GetConversionScore(L, i + 1, Types[^1]);
            if (fit == 0)
                return -1;
            score += fit;
        }

        // If the scores are equal, prefer an overload that has as many parameters as there are arguments, and no
        // "params" array.
        return 4 * score + (count == Types.Length ? 1 : 0) + (HasParamsArray ? 0 : 1);
    }

    /// <returns>The error for the first required argument that is missing; null if there is none.</returns>
    public LuaArgumentException? FindMissing(nint L)
    {
        ParameterInfo[] parameters = [.. mMethod?.GetParameters().Where(OverloadCompiler.IsPassedByScripts) ?? []];
        var known = new NullabilityInfoContext();
        for (int i = 0, index = Types.Length - parameters.Length + 1; i < parameters.Length; i++, index++)
            if (!Values.HasValue(L, index) && !parameters[i].IsOptional
                && known.Create(parameters[i]).WriteState == NullabilityState.NotNull)
                return Values.CreateTypeError(L, index, parameters[i].ParameterType);
        return null;
    }

    public override string ToString() =>
        $"({string.Join(", ", Types.Skip(NeedsObject ? 1 : 0).Select(type => ScriptClass.Get(type).Name))})";

    /// <summary>Calls a generic method. It is compiled once for each class that scripts pass as its type.</summary>
    private sealed class GenericMethod(MethodInfo method)
    {
        private readonly Dictionary<Type, Func<nint, int>> mCalls = [];

        public int Run(nint L)
        {
            int index = method.IsStatic ? 1 : 2;
            Type type = Values.ToRequired<Type>(L, index);
            if (!mCalls.TryGetValue(type, out Func<nint, int>? call))
                mCalls.Add(type, call = OverloadCompiler.Compile(method.MakeGenericMethod(type), 1));
            return call(L);
        }
    }
}

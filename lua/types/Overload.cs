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
    /// <summary>The smallest number of arguments.</summary>
    private readonly int mRequired;
    /// <summary>The compiled code; null before the first call.</summary>
    private Func<nint, int>? mRun;

    public Overload(MethodBase method)
    {
        mMethod = method;
        IsGeneric = method.IsGenericMethodDefinition;
        NeedsObject = !method.IsStatic && !method.IsConstructor;
        ParameterInfo[] parameters = [.. method.GetParameters().Where(OverloadCompiler.IsPassedByScripts)];
        Type[] parameterTypes = [.. parameters.Select(parameter => OverloadCompiler.GetValueType(parameter))];
        // Scripts pass these before the method's own arguments.
        List<Type> firstTypes = NeedsObject ? [method.DeclaringType!] : [];
        if (IsGeneric)
            firstTypes.Add(typeof(Type));
        Types = [.. firstTypes, .. parameterTypes];
        HasParamsArray = parameters.LastOrDefault()?.IsDefined(typeof(ParamArrayAttribute)) ?? false;
        HasOutputs = method.GetParameters().Any(parameter => parameter.ParameterType.IsByRef && !parameter.IsIn);

        mRequired = firstTypes.Count + parameters.Count(parameter => !parameter.IsOptional);
        if (HasParamsArray)
            mRequired--;
        if (IsGeneric)
            mCompile = () => new GenericMethod((MethodInfo)method).Run;
        else
            mCompile = () => OverloadCompiler.GetCompiledCall(method);
    }

    /// <summary>Creates the overload for the constructor without arguments, which every structure has.</summary>
    public Overload(Type structure)
    {
        Types = [];
        mCompile = () => OverloadCompiler.Compile(Expression.New(structure));
    }

    private Overload(Type[] types, bool needsObject, Func<Func<nint, int>> compile)
    {
        Types = types;
        NeedsObject = needsObject;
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

    /// <summary>True if scripts can call a method. They can pass only one type to a generic method.</summary>
    public static bool IsCallable(MethodBase method)
    {
        // Scripts pass the type as a single additional argument; see IsGeneric.
        bool hasOneTypeParameter = method.IsGenericMethodDefinition && method.GetGenericArguments().Length == 1;
        if (method.ContainsGenericParameters && !hasOneTypeParameter)
            return false;
        if (method is MethodInfo { ReturnType.IsByRef: true })
            return false;

        List<Type> types = [.. method.GetParameters().Select(parameter => parameter.ParameterType)];
        if (method is MethodInfo info)
            types.Add(info.ReturnType);
        return !types.Exists(type => type.IsByRefLike || type.IsPointer || type.IsFunctionPointer);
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
            // An "init" setter only works while the object is created.
            && !setter.ReturnParameter.GetRequiredCustomModifiers().Contains(typeof(IsExternalInit)),
        _ => false,
    };

    public static Overload CreateGetter(MemberInfo member)
    {
        bool isStatic = OverloadCompiler.IsStatic(member);
        Type[] types = isStatic ? [] : [member.DeclaringType!];
        return new(types, needsObject: !isStatic, () => OverloadCompiler.GetCompiledGetter(member));
    }

    /// <summary>
    /// Creates the overload that sets a field or property. Its first argument is the object, or the class for a static
    /// member.
    /// </summary>
    public static Overload CreateSetter(MemberInfo member) =>
        new([member.DeclaringType!, typeof(object)], needsObject: true, () => OverloadCompiler.GetCompiledSetter(member));

    public int Run(nint L)
    {
        mRun ??= mCompile();
        return mRun(L);
    }

    /// <param name="count">The number of arguments on the stack.</param>
    /// <returns>A score that is higher the better the arguments fit; -1 if they don't fit at all.</returns>
    public int GetScore(nint L, int count)
    {
        bool hasTooMany = count > Types.Length && !HasParamsArray;
        if (count < mRequired || hasTooMany)
            return -1;
        int totalScore = 0;
        for (int i = 0; i < count; i++)
        {
            bool isInParamsArray = HasParamsArray && i >= Types.Length - 1;
            Type type = isInParamsArray ? Types[^1].GetElementType()! : Types[i];
            int score = Values.GetConversionScore(L, i + 1, type);
            // Scripts can also pass the whole array as a single argument.
            if (score == 0 && isInParamsArray && count == Types.Length)
                score = Values.GetConversionScore(L, i + 1, Types[^1]);
            if (score == 0)
                return -1;
            totalScore += score;
        }

        // If the scores are equal, prefer an overload that has as many parameters as there are arguments, and no
        // "params" array. The factor keeps these two points from outweighing a better score.
        return 4 * totalScore + (count == Types.Length ? 1 : 0) + (HasParamsArray ? 0 : 1);
    }

    /// <returns>The error for the first required argument that is missing; null if there is none.</returns>
    public LuaArgumentException? FindMissingArgument(nint L)
    {
        ParameterInfo[] parameters = [.. mMethod?.GetParameters().Where(OverloadCompiler.IsPassedByScripts) ?? []];
        var nullability = new NullabilityInfoContext();
        // The stack index of the method's first own argument. The object and the class of a generic method come before it.
        int firstIndex = Types.Length - parameters.Length + 1;
        for (int i = 0; i < parameters.Length; i++)
        {
            if (Values.HasValue(L, firstIndex + i) || parameters[i].IsOptional)
                continue;
            if (nullability.Create(parameters[i]).WriteState == NullabilityState.NotNull)
                return Values.CreateTypeError(L, firstIndex + i, parameters[i].ParameterType);
        }
        return null;
    }

    /// <summary>Returns the types of the arguments as text, without the object.</summary>
    public override string ToString()
    {
        IEnumerable<Type> types = NeedsObject ? Types.Skip(1) : Types;
        return $"({string.Join(", ", types.Select(type => ScriptClass.Get(type).Name))})";
    }

    /// <summary>Calls a generic method. It is compiled once for each class that scripts pass as its type.</summary>
    private sealed class GenericMethod(MethodInfo method)
    {
        private readonly Dictionary<Type, Func<nint, int>> mCalls = [];

        public int Run(nint L)
        {
            // The class comes after the object, if there is one.
            int index = method.IsStatic ? 1 : 2;
            Type type = Values.ToRequired<Type>(L, index);
            if (!mCalls.TryGetValue(type, out Func<nint, int>? call))
            {
                call = OverloadCompiler.Compile(method.MakeGenericMethod(type), skipped: 1);
                mCalls.Add(type, call);
            }
            return call(L);
        }
    }
}

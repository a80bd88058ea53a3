using System.Linq.Expressions;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Lua;

/// <summary>One form of an operation: what it takes, and compiled code that runs it, made at its first call.</summary>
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
        IsOnObject = !method.IsStatic && !method.IsConstructor;
        ParameterInfo[] parameters = [.. method.GetParameters().Where(OverloadCompiler.IsGiven)];
        Type[] own = [.. parameters.Select(parameter => OverloadCompiler.ValueType(parameter))];
        List<Type> first = IsOnObject ? [method.DeclaringType!] : [];
        if (IsGeneric)
            first.Add(typeof(Type));
        Types = [.. first, .. own];
        TakesRest = parameters.LastOrDefault()?.IsDefined(typeof(ParamArrayAttribute)) ?? false;
        mRequired = first.Count + parameters.Count(parameter => !parameter.IsOptional) - (TakesRest ? 1 : 0);
        HasMoreResults = method.GetParameters().Any(parameter => parameter.ParameterType.IsByRef && !parameter.IsIn);
        mCompile = IsGeneric
            ? () => new GenericCalls((MethodInfo)method).Run : () => OverloadCompiler.CallOf(method);
    }

    /// <summary>The empty value of a structure.</summary>
    public Overload(Type structure)
    {
        Types = [];
        mCompile = () => OverloadCompiler.Compile(Expression.New(structure));
    }

    private Overload(Type[] types, bool isOnObject, Func<Func<nint, int>> compile)
    {
        Types = types;
        IsOnObject = isOnObject;
        mRequired = types.Length;
        mCompile = compile;
    }

    /// <summary>Of the arguments, the object itself being the first where there is one.</summary>
    public Type[] Types { get; }
    public bool TakesRest { get; }
    public bool HasMoreResults { get; }
    public bool IsOnObject { get; }

    /// <summary>Scripts name the class that it works with as the first argument.</summary>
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

    public static Overload Getter(MemberInfo member)
    {
        bool isStatic = OverloadCompiler.IsStatic(member);
        return new(isStatic ? [] : [member.DeclaringType!], !isStatic, () => OverloadCompiler.GetterOf(member));
    }

    /// <summary>Takes the class itself as its first argument where there is no object.</summary>
    public static Overload Setter(MemberInfo member) =>
        new([member.DeclaringType!, typeof(object)], true, () => OverloadCompiler.SetterOf(member));

    public int Run(nint L) => (mRun ??= mCompile())(L);

    /// <returns>How well the arguments fit, or -1.</returns>
    public int Fits(nint L, int count)
    {
        if (count < mRequired || count > Types.Length && !TakesRest)
            return -1;
        int score = 0;
        for (int i = 0; i < count; i++)
        {
            bool isRest = TakesRest && i >= Types.Length - 1;
            int fit = Values.Fits(L, i + 1, isRest ? Types[^1].GetElementType()! : Types[i]);
            if (fit == 0 && isRest && count == Types.Length)
                fit = Values.Fits(L, i + 1, Types[^1]);
            if (fit == 0)
                return -1;
            score += fit;
        }

        // Between equals, the one that leaves nothing open.
        return 4 * score + (count == Types.Length ? 1 : 0) + (TakesRest ? 0 : 1);
    }

    /// <returns>What is wrong with the first argument that has to be there and isn't; null when all are.</returns>
    public LuaArgumentException? FindMissing(nint L)
    {
        ParameterInfo[] parameters = [.. mMethod?.GetParameters().Where(OverloadCompiler.IsGiven) ?? []];
        var known = new NullabilityInfoContext();
        for (int i = 0, place = Types.Length - parameters.Length + 1; i < parameters.Length; i++, place++)
            if (!Values.IsGiven(L, place) && !parameters[i].IsOptional
                && known.Create(parameters[i]).WriteState == NullabilityState.NotNull)
                return Values.Unfit(L, place, parameters[i].ParameterType);
        return null;
    }

    public override string ToString() =>
        $"({string.Join(", ", Types.Skip(IsOnObject ? 1 : 0).Select(type => ScriptClass.Of(type).Name))})";

    /// <summary>A generic method, compiled anew for each class that scripts name.</summary>
    private sealed class GenericCalls(MethodInfo method)
    {
        private readonly Dictionary<Type, Func<nint, int>> mCalls = [];

        public int Run(nint L)
        {
            int place = method.IsStatic ? 1 : 2;
            Type type = Values.Target<Type>(L, place);
            if (!mCalls.TryGetValue(type, out Func<nint, int>? call))
                mCalls.Add(type, call = OverloadCompiler.Compile(method.MakeGenericMethod(type), 1));
            return call(L);
        }
    }
}

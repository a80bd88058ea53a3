using System.Collections.Concurrent;
using System.Linq.Expressions;
using System.Reflection;

namespace Lua;

/// <summary>
/// Writes the code that takes arguments off a script's stack, does something of the client and puts the results there.
/// Compiled, it is as fast as if somebody had written it by hand.
/// </summary>
internal static class OverloadCompiler
{
    private static readonly ParameterExpression mState = Expression.Parameter(typeof(nint), "L");

    /// <summary>What a class inherits is compiled once, for all that inherit it.</summary>
    private static readonly ConcurrentDictionary<(Type, int, MemberUse), Lazy<Func<nint, int>>> mCompiled = [];

    public static Type ValueType(ParameterInfo parameter) =>
        parameter.ParameterType.IsByRef ? parameter.ParameterType.GetElementType()! : parameter.ParameterType;

    /// <summary>Scripts give a value for it. An operation that asks for the machine gets the one that calls.</summary>
    public static bool IsGiven(ParameterInfo parameter) =>
        !parameter.IsOut && parameter.ParameterType != typeof(LuaMachine);

    public static bool IsStatic(MemberInfo member) => member switch
    {
        FieldInfo field => field.IsStatic,
        PropertyInfo property => (property.GetMethod ?? property.SetMethod)!.IsStatic,
        EventInfo happening => happening.AddMethod!.IsStatic,
        _ => false,
    };

    /// <summary>Those of arrays, and generic ones made for a class, share their tokens.</summary>
    public static Func<nint, int> CallOf(MethodBase method) => method.IsGenericMethod || method.DeclaringType!.IsArray
        ? Compile(method, 0) : Once(method, MemberUse.Call, () => Compile(method, 0));

    public static Func<nint, int> GetterOf(MemberInfo member) => Once(member, MemberUse.Get, () => CompileGetter(member));
    public static Func<nint, int> SetterOf(MemberInfo member) => Once(member, MemberUse.Set, () => CompileSetter(member));

    /// <param name="skipped">Arguments before the first parameter that aren't for the method.</param>
    public static Func<nint, int> Compile(MethodBase method, int skipped)
    {
        var variables = new List<ParameterExpression>();
        var steps = new List<Expression>();
        int place = 1;
        ParameterExpression? target = null;
        if (!method.IsStatic && !method.IsConstructor)
        {
            target = Expression.Variable(method.DeclaringType!, "target");
            variables.Add(target);
            steps.Add(Expression.Assign(target, Target(method.DeclaringType!, place++)));
        }

        place += skipped;
        var arguments = new List<Expression>();
        var results = new List<Expression>();
        foreach (ParameterInfo parameter in method.GetParameters())
        {
            ParameterExpression argument = Expression.Variable(ValueType(parameter), parameter.Name);
            variables.Add(argument);
            arguments.Add(argument);
            if (IsGiven(parameter))
                steps.Add(Expression.Assign(argument, Read(parameter, argument.Type, place++)));
            else if (!parameter.IsOut)
                steps.Add(Expression.Assign(
                    argument, Expression.Call(typeof(LuaMachine), nameof(LuaMachine.Of), null, mState)));
            if (parameter.ParameterType.IsByRef && !parameter.IsIn)
                results.Add(argument);
        }

        Expression call = method is ConstructorInfo constructor
            ? Expression.New(constructor, arguments) : Expression.Call(target, (MethodInfo)method, arguments);
        if (call.Type == typeof(void))
            steps.Add(call);
        else
        {
            ParameterExpression result = Expression.Variable(call.Type, "result");
            variables.Add(result);
            steps.Add(Expression.Assign(result, call));
            results.Insert(0, result);
        }

        if (target is { Type.IsValueType: true })
            steps.Add(Store(target));
        steps.AddRange(results.Select(Push));
        steps.Add(Expression.Constant(results.Count));
        return Finish(variables, steps);
    }

    public static Func<nint, int> Compile(Expression value) => Finish([], [Push(value), Expression.Constant(1)]);

    private static Func<nint, int> Once(MemberInfo member, MemberUse use, Func<Func<nint, int>> compile) =>
        mCompiled.GetOrAdd((member.DeclaringType!, member.MetadataToken, use), _ => new(compile)).Value;

    private static Func<nint, int> CompileGetter(MemberInfo member)
    {
        Expression? target = IsStatic(member) ? null : Target(member.DeclaringType!, 1);
        if (member is not EventInfo happening)
            return Compile(Expression.MakeMemberAccess(target, member));
        Expression owner = target is null ? Expression.Constant(null) : Expression.Convert(target, typeof(object));
        return Compile(Expression.New(typeof(ScriptEvent).GetConstructors()[0], owner, Expression.Constant(happening)));
    }

    private static Func<nint, int> CompileSetter(MemberInfo member)
    {
        Type type = member is FieldInfo field ? field.FieldType : ((PropertyInfo)member).PropertyType;
        Expression value = Call(nameof(Values.To), type, Expression.Constant(2));
        if (IsStatic(member))
            return Finish([], [Assign(null), Expression.Constant(0)]);

        ParameterExpression target = Expression.Variable(member.DeclaringType!, "target");
        List<Expression> steps = [Expression.Assign(target, Target(target.Type, 1)), Assign(target)];
        if (target.Type.IsValueType)
            steps.Add(Store(target));
        return Finish([target], [.. steps, Expression.Constant(0)]);

        // A property without a getter can't be assigned as a member.
        Expression Assign(Expression? on) => member is PropertyInfo property
            ? Expression.Call(on, property.SetMethod!, value)
            : Expression.Assign(Expression.MakeMemberAccess(on, member), value);
    }

    private static Func<nint, int> Finish(IEnumerable<ParameterExpression> variables, IEnumerable<Expression> steps) =>
        Expression.Lambda<Func<nint, int>>(Expression.Block(variables, steps), mState).Compile();

    private static Expression Read(ParameterInfo parameter, Type type, int place)
    {
        if (parameter.IsDefined(typeof(ParamArrayAttribute)))
            return Call(nameof(Values.Rest), type.GetElementType()!, Expression.Constant(place));
        Expression given = Call(nameof(Values.To), type, Expression.Constant(place));
        if (!parameter.HasDefaultValue)
            return given;

        Expression usual = parameter.DefaultValue is null ? Expression.Default(type)
            : Expression.Convert(Expression.Constant(parameter.DefaultValue), type);
        MethodInfo isGiven = typeof(Values).GetMethod(nameof(Values.IsGiven))!;
        return Expression.Condition(Expression.Call(isGiven, mState, Expression.Constant(place)), given, usual);
    }

    private static Expression Target(Type type, int place) =>
        Call(nameof(Values.Target), type, Expression.Constant(place));

    private static Expression Store(Expression target) =>
        Call(nameof(Values.Store), target.Type, Expression.Constant(1), target);

    private static Expression Push(Expression value) => Call(nameof(Values.Push), value.Type, value);

    private static Expression Call(string name, Type type, params Expression[] arguments) =>
        Expression.Call(typeof(Values).GetMethod(name)!.MakeGenericMethod(type), [mState, .. arguments]);
}

using System.Collections.Concurrent;
using System.Linq.Expressions;
using System.Reflection;

namespace Lua;

/// <summary>
/// Compiles code that takes arguments from the Lua stack, uses a member of a C# class and pushes the results. This code
/// is as fast as code that is written by hand.
/// </summary>
internal static class OverloadCompiler
{
    private static readonly ParameterExpression mState = Expression.Parameter(typeof(nint), "L");

    /// <summary>
    /// The compiled code of each member. Members that several classes inherit are compiled only once.
    /// </summary>
    private static readonly ConcurrentDictionary<(Type, int, MemberUse), Lazy<Func<nint, int>>> mCompiled = [];

    public static Type GetValueType(ParameterInfo parameter) =>
        parameter.ParameterType.IsByRef ? parameter.ParameterType.GetElementType()! : parameter.ParameterType;

    /// <summary>
    /// True if scripts pass a value for a parameter. They pass none for "out" parameters, nor for a parameter of the
    /// type <see cref="LuaMachine"/>, which receives the machine of the calling script.
    /// </summary>
    public static bool IsPassedByScripts(ParameterInfo parameter) =>
        !parameter.IsOut && parameter.ParameterType != typeof(LuaMachine);

    public static bool IsStatic(MemberInfo member) => member switch
    {
        FieldInfo field => field.IsStatic,
        PropertyInfo property => (property.GetMethod ?? property.SetMethod)!.IsStatic,
        EventInfo happening => happening.AddMethod!.IsStatic,
        _ => false,
    };

    /// <summary>
    /// Returns the compiled call of a method. The compiled code is stored by the method's metadata token. The methods
    /// of arrays, and the versions of a generic method, share a token, so they are compiled again each time.
    /// </summary>
    public static Func<nint, int> GetCompiledCall(MethodBase method) => method.IsGenericMethod || method.DeclaringType!.IsArray
        ? Compile(method, 0) : GetOrCompile(method, MemberUse.Call, () => Compile(method, 0));

    public static Func<nint, int> GetCompiledGetter(MemberInfo member) => GetOrCompile(member, MemberUse.Get, () => CompileGetter(member));
    public static Func<nint, int> GetCompiledSetter(MemberInfo member) => GetOrCompile(member, MemberUse.Set, () => CompileSetter(member));

    /// <param name="skipped">The number of arguments between the object and the method's own arguments, such as the
    /// class for a generic method.</param>
    public static Func<nint, int> Compile(MethodBase method, int skipped)
    {
        var variables = new List<ParameterExpression>();
        var steps = new List<Expression>();
        int index = 1;
        ParameterExpression? target = null;
        if (!method.IsStatic && !method.IsConstructor)
        {
            target = Expression.Variable(method.DeclaringType!, "target");
            variables.Add(target);
            steps.Add(Expression.Assign(target, Target(method.DeclaringType!, index++)));
        }

        index += skipped;
        var arguments = new List<Expression>();
        var results = new List<Expression>();
        foreach (ParameterInfo parameter in method.GetParameters())
        {
            ParameterExpression argument = Expression.Variable(GetValueType(parameter), parameter.Name);
            variables.Add(argument);
            arguments.Add(argument);
            if (IsPassedByScripts(parameter))
                steps.Add(Expression.Assign(argument, Read(parameter, argument.Type, index++)));
            else if (!parameter.IsOut)
                steps.Add(Expression.Assign(
                    argument, Expression.Call(typeof(LuaMachine), nameof(LuaMachine.FromState), null, mState)));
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
        return CompileBlock(variables, steps);
    }

    public static Func<nint, int> Compile(Expression value) => CompileBlock([], [Push(value), Expression.Constant(1)]);

    private static Func<nint, int> GetOrCompile(MemberInfo member, MemberUse use, Func<Func<nint, int>> compile) =>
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
        Expression value = Call(nameof(Values.ConvertTo), type, Expression.Constant(2));
        if (IsStatic(member))
            return CompileBlock([], [Assign(null), Expression.Constant(0)]);

        ParameterExpression target = Expression.Variable(member.DeclaringType!, "target");
        List<Expression> steps = [Expression.Assign(target, Target(target.Type, 1)), Assign(target)];
        if (target.Type.IsValueType)
            steps.Add(Store(target));
        return CompileBlock([target], [.. steps, Expression.Constant(0)]);

        // A property without a getter can't be used in an assignment expression, so call its setter.
        Expression Assign(Expression? on) => member is PropertyInfo property
            ? Expression.Call(on, property.SetMethod!, value)
            : Expression.Assign(Expression.MakeMemberAccess(on, member), value);
    }

    private static Func<nint, int> CompileBlock(IEnumerable<ParameterExpression> variables, IEnumerable<Expression> steps) =>
        Expression.Lambda<Func<nint, int>>(Expression.Block(variables, steps), mState).Compile();

    // The methods below create expressions that call the methods of the class "Values".

    private static Expression Read(ParameterInfo parameter, Type type, int index)
    {
        if (parameter.IsDefined(typeof(ParamArrayAttribute)))
            return Call(nameof(Values.ToParamsArray), type.GetElementType()!, Expression.Constant(index));
        Expression passedValue = Call(nameof(Values.ConvertTo), type, Expression.Constant(index));
        if (!parameter.HasDefaultValue)
            return passedValue;

        Expression defaultValue = parameter.DefaultValue is null ? Expression.Default(type)
            : Expression.Convert(Expression.Constant(parameter.DefaultValue), type);
        MethodInfo hasValue = typeof(Values).GetMethod(nameof(Values.HasValue))!;
        return Expression.Condition(Expression.Call(hasValue, mState, Expression.Constant(index)), passedValue, defaultValue);
    }

    private static Expression Target(Type type, int index) =>
        Call(nameof(Values.ToRequired), type, Expression.Constant(index));

    private static Expression Store(Expression target) =>
        Call(nameof(Values.StoreStructure), target.Type, Expression.Constant(1), target);

    private static Expression Push(Expression value) => Call(nameof(Values.Push), value.Type, value);

    private static Expression Call(string name, Type type, params Expression[] arguments) =>
        Expression.Call(typeof(Values).GetMethod(name)!.MakeGenericMethod(type), [mState, .. arguments]);
}

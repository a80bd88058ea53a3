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
    private static readonly ConcurrentDictionary<(Type Class, int MetadataToken, MemberUse Use), Lazy<Func<nint, int>>>
        mCompiled = [];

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
        EventInfo eventInfo => eventInfo.AddMethod!.IsStatic,
        _ => false,
    };

    /// <summary>
    /// Returns the compiled call of a method. The compiled code is stored by the method's metadata token. The methods
    /// of arrays, and the versions of a generic method, share a token, so they are compiled again each time.
    /// </summary>
    public static Func<nint, int> GetCompiledCall(MethodBase method)
    {
        if (method.IsGenericMethod || method.DeclaringType!.IsArray)
            return Compile(method, skipped: 0);
        return GetOrCompile(method, MemberUse.Call, () => Compile(method, skipped: 0));
    }

    public static Func<nint, int> GetCompiledGetter(MemberInfo member) => GetOrCompile(member, MemberUse.Get, () => CompileGetter(member));
    public static Func<nint, int> GetCompiledSetter(MemberInfo member) => GetOrCompile(member, MemberUse.Set, () => CompileSetter(member));

    /// <summary>Compiles code that calls a method and returns the number of results.</summary>
    /// <param name="skipped">The number of arguments between the object and the method's own arguments, such as the
    /// class for a generic method.</param>
    public static Func<nint, int> Compile(MethodBase method, int skipped)
    {
        var variables = new List<ParameterExpression>();
        var steps = new List<Expression>();
        // The stack index of the next argument.
        int index = 1;

        // Read the object.
        ParameterExpression? target = null;
        if (!method.IsStatic && !method.IsConstructor)
        {
            target = Expression.Variable(method.DeclaringType!, "target");
            variables.Add(target);
            steps.Add(Expression.Assign(target, ReadTarget(method.DeclaringType!, index)));
            index++;
        }
        index += skipped;

        // Read the arguments. Those with "ref" or "out" are also results.
        var arguments = new List<Expression>();
        var results = new List<Expression>();
        foreach (ParameterInfo parameter in method.GetParameters())
        {
            ParameterExpression argument = Expression.Variable(GetValueType(parameter), parameter.Name);
            variables.Add(argument);
            arguments.Add(argument);
            if (IsPassedByScripts(parameter))
            {
                steps.Add(Expression.Assign(argument, ReadArgument(parameter, argument.Type, index)));
                index++;
            }
            else if (!parameter.IsOut)
            {
                // This parameter receives the machine.
                Expression machine = Expression.Call(typeof(LuaMachine), nameof(LuaMachine.FromState), null, mState);
                steps.Add(Expression.Assign(argument, machine));
            }
            if (parameter.ParameterType.IsByRef && !parameter.IsIn)
                results.Add(argument);
        }

        // Call the method.
        Expression call = method is ConstructorInfo constructor
            ? Expression.New(constructor, arguments)
            : Expression.Call(target, (MethodInfo)method, arguments);
        if (call.Type == typeof(void))
        {
            steps.Add(call);
        }
        else
        {
            ParameterExpression result = Expression.Variable(call.Type, "result");
            variables.Add(result);
            steps.Add(Expression.Assign(result, call));
            results.Insert(0, result);
        }

        // The method may have changed its structure.
        if (target is { Type.IsValueType: true })
            steps.Add(StoreTarget(target));
        steps.AddRange(results.Select(PushResult));
        steps.Add(Expression.Constant(results.Count));
        return CompileBlock(variables, steps);
    }

    /// <summary>Compiles code that pushes the value of an expression as the only result.</summary>
    public static Func<nint, int> Compile(Expression value) => CompileBlock([], [PushResult(value), Expression.Constant(1)]);

    private static Func<nint, int> GetOrCompile(MemberInfo member, MemberUse use, Func<Func<nint, int>> compile) =>
        mCompiled.GetOrAdd((member.DeclaringType!, member.MetadataToken, use), _ => new(compile)).Value;

    private static Func<nint, int> CompileGetter(MemberInfo member)
    {
        Expression? target = IsStatic(member) ? null : ReadTarget(member.DeclaringType!, index: 1);
        if (member is not EventInfo eventInfo)
            return Compile(Expression.MakeMemberAccess(target, member));
        // For an event, scripts receive an object with which they can add and remove listeners.
        Expression owner = target is null ? Expression.Constant(null) : Expression.Convert(target, typeof(object));
        return Compile(Expression.New(typeof(ScriptEvent).GetConstructors()[0], owner, Expression.Constant(eventInfo)));
    }

    private static Func<nint, int> CompileSetter(MemberInfo member)
    {
        Type type = member is FieldInfo field ? field.FieldType : ((PropertyInfo)member).PropertyType;
        // The value is the second argument. The first one is the object, or the class for a static member.
        Expression value = CallValuesMethod(nameof(Values.ConvertTo), type, Expression.Constant(2));
        Expression noResults = Expression.Constant(0);
        if (IsStatic(member))
            return CompileBlock([], [Assign(null), noResults]);

        ParameterExpression target = Expression.Variable(member.DeclaringType!, "target");
        List<Expression> steps = [Expression.Assign(target, ReadTarget(target.Type, index: 1)), Assign(target)];
        if (target.Type.IsValueType)
            steps.Add(StoreTarget(target));
        return CompileBlock([target], [.. steps, noResults]);

        // A property without a getter can't be used in an assignment expression, so call its setter.
        Expression Assign(Expression? owner) => member is PropertyInfo property
            ? Expression.Call(owner, property.SetMethod!, value)
            : Expression.Assign(Expression.MakeMemberAccess(owner, member), value);
    }

    private static Func<nint, int> CompileBlock(IEnumerable<ParameterExpression> variables, IEnumerable<Expression> steps) =>
        Expression.Lambda<Func<nint, int>>(Expression.Block(variables, steps), mState).Compile();

    // The methods below create expressions that call the methods of the class "Values".

    private static Expression ReadArgument(ParameterInfo parameter, Type type, int index)
    {
        if (parameter.IsDefined(typeof(ParamArrayAttribute)))
            return CallValuesMethod(nameof(Values.ToParamsArray), type.GetElementType()!, Expression.Constant(index));
        Expression passedValue = CallValuesMethod(nameof(Values.ConvertTo), type, Expression.Constant(index));
        if (!parameter.HasDefaultValue)
            return passedValue;

        Expression defaultValue = parameter.DefaultValue is null
            ? Expression.Default(type)
            : Expression.Convert(Expression.Constant(parameter.DefaultValue), type);
        MethodInfo hasValue = typeof(Values).GetMethod(nameof(Values.HasValue))!;
        return Expression.Condition(Expression.Call(hasValue, mState, Expression.Constant(index)), passedValue, defaultValue);
    }

    private static Expression ReadTarget(Type type, int index) =>
        CallValuesMethod(nameof(Values.ToRequired), type, Expression.Constant(index));

    /// <summary>Writes a changed structure back to the script's value, which is the first argument.</summary>
    private static Expression StoreTarget(Expression target)
    {
        Expression index = Expression.Constant(1);
        return CallValuesMethod(nameof(Values.StoreStructure), target.Type, index, target);
    }

    private static Expression PushResult(Expression value) => CallValuesMethod(nameof(Values.Push), value.Type, value);

    private static Expression CallValuesMethod(string name, Type type, params Expression[] arguments) =>
        Expression.Call(typeof(Values).GetMethod(name)!.MakeGenericMethod(type), [mState, .. arguments]);
}

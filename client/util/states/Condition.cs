namespace Kestrun;

/// <summary>How a parameter is compared. If several flags are set, only the lowest one counts.</summary>
[Flags]
public enum ConditionType
{
    None = 0,
    Less = 1,
    LessEquals = 2,
    Equals = 4,
    Greater = 8,
    GreaterEquals = 16,
    NotEquals = 32,
    Func = 64,
}

/// <summary>
/// Compares a parameter with a constant. A condition doesn't belong to a certain machine, so all machines of the same
/// kind can share it.
/// </summary>
public sealed class Condition(int paramName, object? args, ConditionType conditionType)
{
    /// <summary>The number that identifies the parameter.</summary>
    public int ParamName { get; } = paramName;
    /// <summary>The constant with which the parameter is compared.</summary>
    public object? Args { get; } = args;
    public ConditionType ConditionType { get; } = conditionType;

    public bool Check(StateMachine fsm)
    {
        // Only positive numbers identify a parameter.
        if (ParamName <= 0)
            return false;
        Param? param = fsm.GetParam(ParamName);
        if (param == null)
            return false;

        return param.Type switch
        {
            ParamType.Int => CheckInt(param.intValue, Convert.ToInt32(Args), ConditionType),
            ParamType.Long => CheckLong(param.longValue, Convert.ToInt64(Args), ConditionType),
            ParamType.Boolean => CheckBool(param.boolValue, Convert.ToBoolean(Args), ConditionType),
            ParamType.Func => param.funcValue != null && param.funcValue(),
            _ => throw new StateMachineParamInvalidatedException(
                $"PipelineCondition.Check(StateMachine fsm) paramName : {ParamName}, " +
                $"paramType : {param.Type} unhandler!"),
        };
    }

    public static bool CheckValueAndTarget(double value, double target, ConditionType type)
    {
        // If several flags are set, this keeps only the lowest one.
        int lowestBit = (int)type & -(int)type;
        return (ConditionType)lowestBit switch
        {
            ConditionType.Less => value < target,
            ConditionType.LessEquals => value <= target,
            ConditionType.Equals => value == target,
            ConditionType.Greater => value > target,
            ConditionType.GreaterEquals => value >= target,
            ConditionType.NotEquals => value != target,
            _ => false,
        };
    }

    public static bool CheckInt(int a, int b, ConditionType type) => CheckValueAndTarget(a, b, type);

    /// <summary>
    /// Compares the numbers as doubles. Numbers above 2^53 therefore count as equal if they are very close.
    /// </summary>
    public static bool CheckLong(long a, long b, ConditionType type) => CheckValueAndTarget(a, b, type);

    [Given] public static bool CheckFloat(float a, float b, ConditionType type) => CheckValueAndTarget(a, b, type);

    [Given] public static bool CheckDouble(double a, double b, ConditionType type) => CheckValueAndTarget(a, b, type);

    /// <summary>
    /// Compares two flags. Only Equals and NotEquals are supported. The result is false for any other type of
    /// condition.
    /// </summary>
    public static bool CheckBool(bool a, bool b, ConditionType type) => type switch
    {
        ConditionType.Equals => a == b,
        ConditionType.NotEquals => a != b,
        _ => false,
    };

    [Given] public static bool ContainType(ConditionType type, ConditionType beContainedType) =>
        (type & beContainedType) == beContainedType;
}

namespace Kestrun;

/// <summary>What a state machine's parameter holds.</summary>
public enum ParamType
{
    Int = 0,
    Long = 1,
    Float = 2,
    Double = 3,
    Boolean = 4,
    Func = 5,
}

/// <summary>Answers a condition at the moment of the test.</summary>
public delegate bool FuncParamHandler();

/// <summary>
/// A value that conditions look at. It has a slot for every kind of value; the type says which one a condition reads,
/// whatever was written to the others.
/// </summary>
public abstract class Param(int name, ParamType type)
{
    public int intValue;
    public long longValue;
    public bool boolValue;
    public FuncParamHandler? funcValue;

    public int Name { get; } = name;
    public ParamType Type { get; } = type;

    public void Clear()
    {
        intValue = 0;
        longValue = 0;
        boolValue = false;
        funcValue = null;
    }
}

public sealed class ParamValue(int name, ParamType type = ParamType.Int) : Param(name, type);

public sealed class ParamBoolean(int name) : Param(name, ParamType.Boolean);

public sealed class ParamFunc(int name) : Param(name, ParamType.Func);

/// <summary>Tells of a parameter's value before and after a change.</summary>
public sealed class ParamsChangedEvent(Param lastValue, Param curValue) : EventArgs
{
    [Given] public Param LastValue { get; } = lastValue;
    [Given] public Param CurValue { get; } = curValue;
}

/// <summary>A parameter is defined or tested in a way that its type doesn't allow.</summary>
public sealed class StateMachineParamInvalidatedException(string message) : Exception(message);

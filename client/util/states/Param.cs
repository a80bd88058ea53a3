namespace Kestrun;

/// <summary>The type of the value in a parameter of a state machine.</summary>
public enum ParamType
{
    Int = 0,
    Long = 1,
    Float = 2,
    Double = 3,
    Boolean = 4,
    Func = 5,
}

/// <summary>A function that is called when a condition is checked. It returns true if the condition is met.</summary>
public delegate bool FuncParamHandler();

/// <summary>
/// A parameter of a state machine, which conditions check. It has a field for each type of value, but conditions read
/// only the field for its <see cref="Type"/>.
/// </summary>
public abstract class Param(int name, ParamType type)
{
    public int intValue;
    public long longValue;
    public bool boolValue;
    public FuncParamHandler? funcValue;

    /// <summary>The number that identifies the parameter.</summary>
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

/// <summary>Contains a parameter before and after a change.</summary>
public sealed class ParamsChangedEvent(Param lastValue, Param curValue) : EventArgs
{
    [Given] public Param LastValue { get; } = lastValue;
    [Given] public Param CurValue { get; } = curValue;
}

/// <summary>Thrown if a parameter is defined or checked in a way that doesn't fit its type.</summary>
public sealed class StateMachineParamInvalidatedException(string message) : Exception(message);

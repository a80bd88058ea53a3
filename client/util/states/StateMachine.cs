namespace Kestrun;

public delegate void CurStateChangedEventHandler(StateMachine sender);

/// <summary>
/// Runs one state at a time and moves between them as its parameters allow. The owner calls <see cref="Update"/> once a
/// frame. Transitions are tested only after a parameter was set, not in every frame.
/// </summary>
public sealed class StateMachine
{
    private readonly Dictionary<int, Param> mParams = [];
    private readonly Dictionary<int, BaseState> mStates = [];

    /// <summary>Raised after a new state was entered.</summary>
    public event CurStateChangedEventHandler? CurStateChangedEvent;

    public Blackboard Blackboard { get; } = new();

    /// <summary>The state that the last switch entered.</summary>
    public BaseState? LastState { get; private set; }

    /// <summary>Setting it leaves and enters nothing; <see cref="SetCurState"/> does.</summary>
    public BaseState? CurState { get; set; }

    /// <summary>
    /// Defines a parameter, or finds the one that is there. The same id with another type is an error.
    /// </summary>
    public Param AddParam(int name, ParamType type)
    {
        if (!mParams.TryGetValue(name, out Param? param))
        {
            param = new ParamValue(name, type);
            mParams.Add(name, param);
        }
        if (param.Type != type)
        {
            throw new StateMachineParamInvalidatedException(
                $"StateMachine AddParam name : {name}, is already def, but still add param same name, " +
                $"but type different, src type : {param.Type}, new type : {type}");
        }
        return param;
    }

    public void AddParam(Param? param)
    {
        if (param != null)
            mParams.TryAdd(param.Name, param);
    }

    public void RemoveParam(Param? param)
    {
        if (param != null)
            mParams.Remove(param.Name);
    }

    public Param? GetParam(int name) => mParams.GetValueOrDefault(name);

    public int GetIntParamValue(int name) => GetParam(name)?.intValue ?? -1;

    public long GetLongParamValue(int name) => GetParam(name)?.longValue ?? -1;

    public bool GetBoolParamValue(int name) => GetParam(name)?.boolValue ?? false;

    public void SetParamValue(int name, int value)
    {
        if (GetParam(name) is not { } param)
            return;
        param.intValue = value;
        CurState?.DirtyState();
    }

    public void SetParamValue(int name, long value)
    {
        if (GetParam(name) is not { } param)
            return;
        param.longValue = value;
        CurState?.DirtyState();
    }

    public void SetParamValue(int name, bool value)
    {
        if (GetParam(name) is not { } param)
            return;
        param.boolValue = value;
        CurState?.DirtyState();
    }

    public void SetParamValue(int name, FuncParamHandler? value)
    {
        if (GetParam(name) is not { } param)
            return;
        param.funcValue = value;
        CurState?.DirtyState();
    }

    public void AddState(BaseState state) => mStates.TryAdd(state.Name, state);

    public void RemoveState(BaseState? state)
    {
        if (state != null)
            mStates.Remove(state.Name);
    }

    public BaseState? GetState(int name) => mStates.GetValueOrDefault(name);

    /// <summary>
    /// One step: the current state works, then whichever state is current by now tests its transitions.
    /// </summary>
    public void Update()
    {
        CurState?.Excute(this);
        CurState?.Update(this);
    }

    /// <summary>Leaves the last state and enters another. Switching to the one that is current does nothing.</summary>
    public void SetCurState(int stateName)
    {
        CurState = GetState(stateName);
        if (ReferenceEquals(CurState, LastState))
            return;

        // The new state is current already, so what the old one sets on leaving makes the new one test its transitions.
        LastState?.LeaveState(this);
        // Before anything hears of it: what goes on to another state then leaves this one like any other.
        LastState = CurState;
        if (CurState != null)
        {
            CurState.EnterState(this);
            OnCurStateChangedEvent();
        }
        else
        {
            LogHelper.Error($"StateMachine:SetCurState() can't Find State{stateName}");
        }
    }

    /// <summary>Forgets the current state without leaving it, and empties blackboard and parameters.</summary>
    public void Clear()
    {
        Blackboard.Clear();
        LastState = null;
        CurState = null;
        foreach (Param param in mParams.Values)
            param.Clear();
    }

    public void OnCurStateChangedEvent() => CurStateChangedEvent?.Invoke(this);
}

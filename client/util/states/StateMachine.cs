namespace Kestrun;

public delegate void CurStateChangedEventHandler(StateMachine sender);

/// <summary>
/// Runs one state at a time and changes to another one depending on its parameters. The owner calls
/// <see cref="Update"/> in each frame. Transitions are only checked after a parameter was set, not in every frame. States
/// and parameters are identified by numbers, which are called names here.
/// </summary>
public sealed class StateMachine
{
    private readonly Dictionary<int, Param> mParams = [];
    private readonly Dictionary<int, BaseState> mStates = [];

    /// <summary>Raised after the machine has entered a new state.</summary>
    public event CurStateChangedEventHandler? CurStateChangedEvent;

    public Blackboard Blackboard { get; } = new();

    /// <summary>The state that <see cref="SetCurState"/> has entered last.</summary>
    public BaseState? LastState { get; private set; }

    /// <summary>
    /// The current state. Setting it doesn't call the methods for entering and leaving a state. Use
    /// <see cref="SetCurState"/> for that.
    /// </summary>
    public BaseState? CurState { get; set; }

    /// <summary>
    /// Returns the parameter with this ID, and creates it if necessary. Throws an exception if the parameter already
    /// exists with another type.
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
        Param? param = GetParam(name);
        if (param == null)
            return;
        param.intValue = value;
        CurState?.DirtyState();
    }

    public void SetParamValue(int name, long value)
    {
        Param? param = GetParam(name);
        if (param == null)
            return;
        param.longValue = value;
        CurState?.DirtyState();
    }

    public void SetParamValue(int name, bool value)
    {
        Param? param = GetParam(name);
        if (param == null)
            return;
        param.boolValue = value;
        CurState?.DirtyState();
    }

    public void SetParamValue(int name, FuncParamHandler? value)
    {
        Param? param = GetParam(name);
        if (param == null)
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
    /// Runs the current state, which can change the machine to another state. Then checks the transitions of the state
    /// that is the current one by then.
    /// </summary>
    public void Update()
    {
        CurState?.Excute(this);
        CurState?.Update(this);
    }

    /// <summary>Leaves the current state and enters another one. Does nothing if it is the same state.</summary>
    public void SetCurState(int stateName)
    {
        CurState = GetState(stateName);
        if (ReferenceEquals(CurState, LastState))
            return;

        // CurState must already be the new state here. If LeaveState sets a parameter, the current state checks its
        // transitions in the next update.
        LastState?.LeaveState(this);
        // LastState must be set before EnterState, which may change the state again. That call then leaves the right state.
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

    /// <summary>
    /// Removes the current state without calling its LeaveState, and clears the blackboard and all parameters.
    /// </summary>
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

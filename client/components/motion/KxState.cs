namespace Kestrun.Com;

/// <summary>
/// Runs the state machine of an entity. Subclasses define its states. They do so only once, because the state machine
/// stays when the entity goes to the pool.
/// </summary>
public class KxState() : KxComponent(COM_STATE), IState
{
    private readonly StateMachine mFsm = new();
    private bool mIsBuilt;
    private bool mIsPaused;

    /// <summary>Pauses or continues the state machine. <see cref="SetCurState"/> also works during a pause.</summary>
    public void Pause(bool enable) => mIsPaused = enable;

    /// <summary>Changes the state and raises the event for it. The entity handles this event before the method returns.</summary>
    public void SetCurState(int stateId) => mFsm.SetCurState(stateId);
    public int GetCurState() => mFsm.CurState?.Name ?? -1;
    public void AddData(string name, object? value) => mFsm.Blackboard.AddData(name, value);
    public void RemoveData(string name) => mFsm.Blackboard.RemoveData(name);
    public void SetParamValue(int id, FuncParamHandler? value) => mFsm.SetParamValue(id, value);
    public void SetParamValue(int id, int value) => mFsm.SetParamValue(id, value);
    public void SetParamValue(int id, long value) => mFsm.SetParamValue(id, value);
    public void SetParamValue(int id, bool value) => mFsm.SetParamValue(id, value);
    public bool GetBoolValue(int id) => mFsm.GetBoolParamValue(id);
    public int GetIntValue(int id) => mFsm.GetIntParamValue(id);
    public long GetLongValue(int id) => mFsm.GetLongParamValue(id);

    public void AddState(BaseState state) => mFsm.AddState(state);
    [Given] public void RemoveState(BaseState? state) => mFsm.RemoveState(state);
    public BaseState? GetState(int id) => mFsm.GetState(id);
    public Param AddParam(int id, ParamType type) => mFsm.AddParam(id, type);
    [Given] public void RemoveParam(Param? param) => mFsm.RemoveParam(param);

    /// <summary>
    /// Adds a transition between two states. It is possible if all conditions are met. The source state must already
    /// exist.
    /// </summary>
    [Given] public void TransitionTo(int sourceId, int targetId, List<Condition>? conditions) =>
        SMHelper.TransitionTo(mFsm, sourceId, targetId, conditions);

    public override void Loop()
    {
        if (!mIsPaused)
            mFsm.Update();
    }

    protected override void Init()
    {
        mFsm.CurStateChangedEvent += OnStateChangeEvent;
        // A component that is used again still has its states.
        if (mIsBuilt)
            return;
        InitState();
        InitParam();
        InitTransition();
        mIsBuilt = true;
    }

    protected override void UnInit()
    {
        mFsm.CurStateChangedEvent -= OnStateChangeEvent;
        mFsm.Clear();
    }

    // Subclasses define the state machine in these methods. They are called once, in this order.

    protected virtual void InitState() { }
    protected virtual void InitParam() { }
    protected virtual void InitTransition() { }

    private void OnStateChangeEvent(StateMachine sender) => SendEvent(ComEvent.STATE_CHANGE_EVENT, GetCurState());
}

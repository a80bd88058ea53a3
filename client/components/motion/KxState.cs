namespace Kestrun.Com;

/// <summary>Runs an entity's state machine. Its subclasses say what states there are.</summary>
public class KxState() : KxComponent(COM_STATE), IState
{
    public void Pause(bool enable) => throw new NotImplementedException();
    public void SetCurState(int stateId) => throw new NotImplementedException();
    public int GetCurState() => throw new NotImplementedException();
    public void AddData(string name, object? value) => throw new NotImplementedException();
    public void RemoveData(string name) => throw new NotImplementedException();
    public void SetParamValue(int id, FuncParamHandler? value) => throw new NotImplementedException();
    public void SetParamValue(int id, int value) => throw new NotImplementedException();
    public void SetParamValue(int id, long value) => throw new NotImplementedException();
    public void SetParamValue(int id, bool value) => throw new NotImplementedException();
    public bool GetBoolValue(int id) => throw new NotImplementedException();
    public int GetIntValue(int id) => throw new NotImplementedException();
    public long GetLongValue(int id) => throw new NotImplementedException();

    public void AddState(BaseState state) => throw new NotImplementedException();
    public void RemoveState(BaseState? state) => throw new NotImplementedException();
    public BaseState? GetState(int id) => throw new NotImplementedException();
    public Param AddParam(int id, ParamType type) => throw new NotImplementedException();
    public void RemoveParam(Param? param) => throw new NotImplementedException();
    public void TransitionTo(int sourceId, int targetId, List<Condition>? conditions) =>
        throw new NotImplementedException();

    // They run once, in this order.

    protected virtual void InitState() { }
    protected virtual void InitParam() { }
    protected virtual void InitTransition() { }
}

namespace Kestrun.Com;

/// <summary>The state machine of an entity.</summary>
public interface IState : IComponent
{
    void Pause(bool enable);
    void SetCurState(int stateId);
    /// <returns>-1 if there is no state.</returns>
    int GetCurState();
    void AddData(string name, object? value);
    [Given] void RemoveData(string name);
    void SetParamValue(int id, FuncParamHandler? value);
    void SetParamValue(int id, int value);
    void SetParamValue(int id, long value);
    void SetParamValue(int id, bool value);
    bool GetBoolValue(int id);
    [Given] int GetIntValue(int id);
    [Given] long GetLongValue(int id);
}

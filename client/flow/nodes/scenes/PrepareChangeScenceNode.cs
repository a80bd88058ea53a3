namespace Kestrun.Node;

/// <summary>
/// Prepares a change of scene by itself, and isn't done where there is no such place. No chain has it: scripts may run
/// it by its name.
/// </summary>
public sealed class PrepareChangeScenceNode() : PNode(NodeDefine.PrepareChangeScence)
{
    public override void Excute()
    {
        if (TryLock() && GlobalContext.flowManager.PrepareChangeScene(false))
            Done();
    }
}

namespace Kestrun.Node;

/// <summary>
/// Prepares a scene change. If the scene doesn't exist, this step is never done. No chain contains this step, but
/// scripts may start it by its name.
/// </summary>
public sealed class PrepareChangeScenceNode() : PNode(NodeDefine.PrepareChangeScence)
{
    public override void Excute()
    {
        if (!TryBeginWork())
            return;
        bool sceneExists = GlobalContext.flowManager.PrepareChangeScene(isReconnect: false);
        if (sceneExists)
            Done();
    }
}

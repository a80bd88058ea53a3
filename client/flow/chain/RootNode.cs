namespace Kestrun.Node;

/// <summary>
/// The base class of whole chains, which can be started at any time, even right after they have ended. A chain always
/// runs from the beginning, because it may have been interrupted, or other chains may have run some of its children.
/// </summary>
public abstract class RootNode(string name) : SNode(name)
{
    public override void Enter()
    {
        Reset();
        base.Enter();
    }

    public override void Done()
    {
        base.Done();
        // A finished node doesn't start again, but a whole chain can.
        mIsDone = false;
    }
}

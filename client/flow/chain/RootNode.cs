namespace Kestrun.Node;

/// <summary>
/// A whole chain that can be asked for at any time, also right after it has ended. It always begins anew: other chains may
/// have run some of its children, or it may have been broken off.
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
        mIsDone = false;
    }
}

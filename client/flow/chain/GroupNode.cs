namespace Kestrun.Node;

/// <summary>The base class of nodes that run several children.</summary>
public abstract class GroupNode(string name, NodeType type) : KxNode(name, type)
{
    protected readonly List<string> mCompelteChildList = [];

    public override void Enter() => events.Listen(KxEventType.OnFlowNodeDone, OnFlowNodeDone);

    public override void Update()
    {
        if (!mIsDone)
            Excute();
    }

    public override void Reset()
    {
        // If the chain was interrupted, the list still contains children that must run again.
        mCompelteChildList.Clear();
        base.Reset();
    }

    public override void Done()
    {
        mCompelteChildList.Clear();
        base.Done();
    }

    protected virtual void OnChildDone() { }

    private void OnFlowNodeDone(long nouse, string child)
    {
        if (!mChilds.Contains(child) || mCompelteChildList.Contains(child))
            return;
        mCompelteChildList.Add(child);
        OnChildDone();
    }
}

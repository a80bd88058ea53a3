namespace Kestrun.Node;

/// <summary>Runs several nodes at the same time. The code that starts this node chooses them.</summary>
public sealed class CommonTNode() : TNode(NodeDefine.CommonTNode)
{
    /// <summary>Replaces the children and makes the node ready to run them. Does nothing if the list is null.</summary>
    public void Init(IEnumerable<string>? children)
    {
        // Callers that only look up this node have no list.
        if (children is null)
            return;
        mChilds.Clear();
        mCompelteChildList.Clear();
        mIsDone = false;
        mLocked = false;
        foreach (string child in children)
            AddNode(child);
    }
}

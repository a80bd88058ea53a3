namespace Kestrun.Node;

/// <summary>Runs at the same time what whoever starts it names.</summary>
public sealed class CommonTNode() : TNode(NodeDefine.CommonTNode)
{
    /// <summary>
    /// Replaces the children, and makes the node ready to run them. Without a list it stays as it is.
    /// </summary>
    public void Init(IEnumerable<string>? children)
    {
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

namespace Kestrun.Node;

/// <summary>Runs its children at the same time.</summary>
public class TNode(string name) : GroupNode(name, NodeType.TOGETHER)
{
    public override void Excute()
    {
        if (mChilds.Count == mCompelteChildList.Count)
        {
            Done();
            return;
        }

        // All children were started before, and some of them are still running.
        if (mLocked)
            return;
        mLocked = true;
        // Use a copy, because starting a child may change the list.
        foreach (string child in mChilds.ToArray())
            StartNode(child);
    }
}

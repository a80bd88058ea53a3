namespace Kestrun.Node;

/// <summary>Runs its children one after another.</summary>
public class SNode(string name) : GroupNode(name, NodeType.SEQ)
{
    public override void Excute()
    {
        // A child is running. When it is done, OnChildDone sets mLocked to false, so that the next child can start.
        if (mLocked)
            return;
        mLocked = true;
        if (mCurIndex >= mChilds.Count)
        {
            Done();
            return;
        }

        string child = mChilds[mCurIndex];
        // Increase the index before the child starts: the child may be done, or reset this node, before the call
        // returns.
        mCurIndex++;
        // A child can be a group that gets the names of its own children here. Other children have no entry.
        StartNode(child, mGrandSonDic.GetValueOrDefault(child));
    }

    public override void Done()
    {
        mCurIndex = 0;
        base.Done();
    }

    protected override void OnChildDone() => mLocked = false;
}

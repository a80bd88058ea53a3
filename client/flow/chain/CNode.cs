namespace Kestrun.Node;

/// <summary>
/// A node that checks a condition in every frame until the result is known. Then it starts its first child for a
/// success, or its second for a failure. After a failure the node isn't done: the second child decides how to continue.
/// </summary>
public class CNode(string name) : KxNode(name, NodeType.CHECK)
{
    private const int MAX_CHILDREN = 2;

    protected CheckNodeState mResult = CheckNodeState.INVALID;
    private bool mIsActive;

    public override void AddNode(string? child)
    {
        if (mChilds.Count < MAX_CHILDREN)
            base.AddNode(child);
        else
            LogHelper.Error($"{name} is CheckNode ,so child count is not allow over 2 !!");
    }

    public override void Enter() => mIsActive = true;
    public override void Exit() => mIsActive = false;

    public override void Update()
    {
        // Execute the node once before its first check.
        if (!mLocked)
        {
            Excute();
            mLocked = true;
        }

        if (!mIsActive || mResult is CheckNodeState.SUCCESS or CheckNodeState.FAILED)
            return;

        CheckNodeState result = Check();
        // The check may have ended the whole chain, and with it this node.
        if (mIsActive && result != CheckNodeState.WAITING)
            FinishCheck(result);
    }

    public override void Reset()
    {
        mResult = CheckNodeState.INVALID;
        base.Reset();
    }

    public virtual CheckNodeState Check() => CheckNodeState.SUCCESS;

    /// <summary>Stores the result of the check, and starts the child for it.</summary>
    protected void FinishCheck(CheckNodeState result)
    {
        mResult = result;
        // The first child follows a success, and the second one a failure.
        int index = result == CheckNodeState.SUCCESS ? 0 : 1;
        if (index < mChilds.Count)
            StartNode(mChilds[index]);
        else
            LogHelper.Error($"{name} is CheckNode ,can't child Index = {index}");

        // After a failure this node isn't done, because the second child decides how to continue.
        if (result == CheckNodeState.SUCCESS)
            Done();
    }
}

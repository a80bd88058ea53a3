namespace Kestrun.Node;

/// <summary>
/// Checks something in every frame until the outcome is known, then starts its first child for a success and its second
/// for a failure. After a failure it isn't done: the child decides how to go on.
/// </summary>
public class CNode(string name) : KxNode(name, NodeType.CHECK)
{
    private const int BRANCHES = 2;

    protected CheckNodeState mResult = CheckNodeState.INVALID;
    private bool mIsActive;

    public override void AddNode(string? child)
    {
        if (mChilds.Count < BRANCHES)
            base.AddNode(child);
        else
            LogHelper.Error($"{name} is CheckNode ,so child count is not allow over 2 !!");
    }

    public override void Enter() => mIsActive = true;
    public override void Exit() => mIsActive = false;

    public override void Update()
    {
        if (!mLocked)
        {
            Excute();
            mLocked = true;
        }
        if (!mIsActive || mResult is CheckNodeState.SUCCESS or CheckNodeState.FAILED)
            return;
        CheckNodeState result = Check();
        // What was tried may have failed so badly that the whole chain is gone.
        if (mIsActive && result != CheckNodeState.WAITING)
            End(result);
    }

    public override void Reset()
    {
        mResult = CheckNodeState.INVALID;
        base.Reset();
    }

    public virtual CheckNodeState Check() => CheckNodeState.SUCCESS;

    /// <summary>The outcome is known: its child goes on.</summary>
    protected void End(CheckNodeState result)
    {
        mResult = result;
        int index = result == CheckNodeState.SUCCESS ? 0 : 1;
        if (index < mChilds.Count)
            Start(mChilds[index]);
        else
            LogHelper.Error($"{name} is CheckNode ,can't child Index = {index}");
        if (result == CheckNodeState.SUCCESS)
            Done();
    }
}

using System.Collections;
using Engine;

namespace Kestrun.Node;

/// <summary>
/// The base of all single steps. A step that fails says so in the progress record and never reports done, which holds
/// its chain.
/// </summary>
public abstract class PNode(string name) : KxNode(name, NodeType.PROCESS)
{
    private Routine? mWork;

    public override bool HasFailed => mWork is { HasFailed: true };

    public override void AddNode(string? child) =>
        LogHelper.Error($"{name} is PNode ! can't addNode on it !!");

    public override void Exit()
    {
        // Nothing that was left behind may finish the step when it runs for the next time.
        if (mWork is not null)
            KxCoroutine.Instance.StopRoutine(mWork);
        mWork = null;
    }

    public override void Update()
    {
        if (mIsDone)
            Done();
        else
            Excute();
    }

    /// <summary>True at the first call: the work may begin.</summary>
    protected bool TryLock()
    {
        if (mLocked)
            return false;
        return mLocked = true;
    }

    /// <summary>Does work that takes several frames, and ends with the step.</summary>
    protected void Work(IEnumerator routine) => mWork = KxCoroutine.Execute(routine);
}

using System.Collections;
using Engine;

namespace Kestrun.Node;

/// <summary>
/// The base class of all single steps. A step that fails sets an error in <see cref="GlobalContext.progressInfo"/> and
/// is never done, which stops its chain.
/// </summary>
public abstract class PNode(string name) : KxNode(name, NodeType.PROCESS)
{
    private Routine? mWorkRoutine;

    public override bool HasFailed => mWorkRoutine is { HasFailed: true };

    public override void AddNode(string? child) =>
        LogHelper.Error($"{name} is PNode ! can't addNode on it !!");

    public override void Exit()
    {
        // Stop unfinished work. Otherwise it could complete the step during the next run.
        if (mWorkRoutine is not null)
            KxCoroutine.Instance.StopRoutine(mWorkRoutine);
        mWorkRoutine = null;
    }

    public override void Update()
    {
        if (mIsDone)
            Done();
        else
            Excute();
    }

    /// <summary>Returns true only at the first call after a reset. The step's work must begin then.</summary>
    protected bool TryBeginWork()
    {
        if (mLocked)
            return false;
        mLocked = true;
        return true;
    }

    /// <summary>Runs a coroutine for work that takes several frames. It is stopped when the step ends.</summary>
    protected void RunWork(IEnumerator routine) => mWorkRoutine = KxCoroutine.Execute(routine);
}

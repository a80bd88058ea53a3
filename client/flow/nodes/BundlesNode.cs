using System.Collections;
using Engine;

namespace Kestrun.Node;

/// <summary>The base class of steps that load a batch of bundles and wait until this batch is complete.</summary>
public abstract class BundlesNode(string name) : PNode(name)
{
    private long mUid;
    private Routine? mLoadRoutine;

    public override bool HasFailed => mLoadRoutine is { HasFailed: true };

    public override void Enter() => events.Listen(KxEventType.OnABAllLoadComplete, OnABAllLoadComplete);

    public override void Excute()
    {
        if (!TryBeginWork())
            return;
        mUid = GlobalContext.resMgr.loadABsUId;
        // This coroutine isn't stopped with the step, because other code may wait for the same bundles.
        IEnumerator? loading = GetLoadRoutine(mUid);
        if (loading is not null)
            mLoadRoutine = KxCoroutine.Execute(loading);
    }

    /// <summary>Returns a coroutine that loads the batch, or null if that is impossible.</summary>
    /// <param name="uid">The ID of the batch. The event that reports the end of the loading contains it.</param>
    protected abstract IEnumerator? GetLoadRoutine(long uid);

    protected virtual void OnLoaded() => Done();

    protected static IEnumerator LoadABs(string[] names, long uid) =>
        GlobalContext.resMgr.LoadABs(names, uid, isDependency: false, isSync: true, isLoadDependencyAB: true);

    private void OnABAllLoadComplete(long uid)
    {
        if (uid == mUid)
            OnLoaded();
    }
}

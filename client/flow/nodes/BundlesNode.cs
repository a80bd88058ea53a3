using System.Collections;
using Engine;

namespace Kestrun.Node;

/// <summary>The base of steps that load a batch of bundles and wait for just that one.</summary>
public abstract class BundlesNode(string name) : PNode(name)
{
    private long mUid;
    private Routine? mLoad;

    public override bool HasFailed => mLoad is { HasFailed: true };

    public override void Enter() => events.Listen(KxEventType.OnABAllLoadComplete, OnABAllLoadComplete);

    public override void Excute()
    {
        if (!TryLock())
            return;
        mUid = GlobalContext.resMgr.loadABsUId;
        // The loader goes on by itself when the step ends: others wait for it too.
        if (Load(mUid) is { } load)
            mLoad = KxCoroutine.Execute(load);
    }

    /// <summary>The routine that loads the batch; null when it can't be.</summary>
    protected abstract IEnumerator? Load(long uid);

    protected virtual void OnLoaded() => Done();

    protected static IEnumerator LoadABs(string[] names, long uid) =>
        GlobalContext.resMgr.LoadABs(names, uid, isDependency: false, isSync: true, isLoadDependencyAB: true);

    private void OnABAllLoadComplete(long uid)
    {
        if (uid == mUid)
            OnLoaded();
    }
}

namespace Kestrun.Node;

/// <summary>Reads the assets of the place out of their bundles, and lets go of those that only the last one used.</summary>
public sealed class LoadGameAssetsNode() : PNode(NodeDefine.LoadGameAssets)
{
    public override void Enter() => events.Listen(KxEventType.OnAssetAllLoadComplete, (long _) => Done());

    public override void Excute()
    {
        if (!TryLock())
            return;
        List<string> paths = GlobalContext.resMgr.levelPreloadAssetList ?? [];
        GlobalContext.resMgr.RemoveOldObjects(paths);
        Work(GlobalContext.resMgr.LoadAssets(paths, true));
    }
}

namespace Kestrun.Node;

/// <summary>Loads the scene's assets from their bundles, and releases those that only the last scene used.</summary>
public sealed class LoadGameAssetsNode() : PNode(NodeDefine.LoadGameAssets)
{
    public override void Enter() => events.Listen(KxEventType.OnAssetAllLoadComplete, (long _) => Done());

    public override void Excute()
    {
        if (!TryBeginWork())
            return;
        List<string> paths = GlobalContext.resMgr.levelPreloadAssetList ?? [];
        GlobalContext.resMgr.RemoveOldObjects(paths);
        RunWork(GlobalContext.resMgr.LoadAssets(paths, isSync: true));
    }
}

namespace Kestrun.Node;

/// <summary>Fetches what is still missing of the scene.</summary>
public sealed class DownLoadSceneNode() : PNode(NodeDefine.DownLoadScene)
{
    private long mUid;

    public override void Enter()
    {
        events.Listen(KxEventType.OnDownloadFileComplete, OnDownloadFileComplete);
        events.Listen(KxEventType.OnChangeSceneDownloadError, OnChangeSceneDownloadError);
    }

    public override void Excute()
    {
        if (!TryLock())
            return;
        mUid = GlobalContext.downloadMgr.GetDownloadId(0);
        string scene = GlobalContext.sceneManager.GetSceneData().sceneName ?? "";
        KxCoroutine.Execute(GlobalContext.downloadMgr.DownloadSceneAB(mUid, scene));
    }

    private void OnDownloadFileComplete(long uid)
    {
        if (uid == mUid)
            Done();
    }

    /// <summary>The player is being asked whether to try again.</summary>
    private void OnChangeSceneDownloadError(long nouse) => CommonHelper.SetEventSystemInputEnabled(true);
}

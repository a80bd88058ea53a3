using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>Downloads the files of the scene that are still missing.</summary>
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
        if (!TryBeginWork())
            return;
        mUid = GlobalContext.downloadMgr.GetDownloadId(HttpDownloadMgr.NEW_ID);
        string scene = GlobalContext.sceneManager.GetSceneData().sceneName ?? "";
        KxCoroutine.Execute(GlobalContext.downloadMgr.DownloadSceneAB(mUid, scene));
    }

    private void OnDownloadFileComplete(long uid)
    {
        if (uid == mUid)
            Done();
    }

    /// <summary>
    /// Called when the game asks the player whether to try the download again. The player's input was disabled until
    /// now.
    /// </summary>
    private void OnChangeSceneDownloadError(long nouse) => CommonHelper.SetEventSystemInputEnabled(true);
}

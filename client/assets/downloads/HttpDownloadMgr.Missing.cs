using Engine;

namespace Kestrun.Game;

/// <content>The download of everything that is missing, while the game runs.</content>
public sealed partial class HttpDownloadMgr
{
    private ResourceDownloadTrigger? Trigger => SceneObject.GetComponent<ResourceDownloadTrigger>();

    /// <summary>Begins, or goes on. <see cref="KxEventType.OnAllResourcesDownloaded"/> tells of the end.</summary>
    public void DownloadAllMissingABs()
    {
        if (GlobalContext.verMgr.GetMissingABsCount() == 0)
            return;
        ResourceDownloadTrigger? trigger = Trigger;
        if (trigger != null)
        {
            trigger.ContinueDonwload();
            return;
        }
        trigger = SceneObject.AddComponent<ResourceDownloadTrigger>();
        trigger.downloadDelegate = DownloadMissingABs;
        trigger.onDownloadFinished = OnAllMissingABsDownloadFinished;
        trigger.StartDownload();
    }

    /// <summary>Bytes.</summary>
    public long GetMissingABsDownloadSize(bool isAfter) => GlobalContext.verMgr.GetAfterUpdateSize();

    public void OnAllMissingABsDownloadFinished()
    {
        if (GlobalContext.verMgr.GetMissingABsCount() > 0)
            return;
        StopAllDownload();
        DestroyDownThread();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnAllResourcesDownloaded, []);
    }

    /// <summary>After a batch for which the workers had to rest.</summary>
    private void ResumeMissingABs()
    {
        if (!mTable.IsResting)
            return;
        ResourceDownloadTrigger? trigger = Trigger;
        if (trigger == null)
            DownloadMissingABs(0);
        else if (GlobalContext.verMgr.GetMissingABsCount() > 0)
            trigger.ContinueDonwload();
        else
            OnAllMissingABsDownloadFinished();
    }
}

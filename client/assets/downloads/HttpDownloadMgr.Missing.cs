using Engine;

namespace Kestrun.Game;

/// <content>Downloads all missing files in the background while the player is playing.</content>
public sealed partial class HttpDownloadMgr
{
    private ResourceDownloadTrigger? Trigger => SceneObject.GetComponent<ResourceDownloadTrigger>();

    /// <summary>
    /// Starts or continues the download of all missing files. <see cref="KxEventType.OnAllResourcesDownloaded"/>
    /// reports the end.
    /// </summary>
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

    /// <summary>Returns the total size of the missing background files in bytes.</summary>
    /// <param name="isAfter">Has no effect.</param>
    public long GetMissingABsDownloadSize(bool isAfter) => GlobalContext.verMgr.GetAfterUpdateSize();

    /// <summary>
    /// Ends the workers and reports the end of the download if no file is missing any more. Must be called after each
    /// batch.
    /// </summary>
    public void OnAllMissingABsDownloadFinished()
    {
        if (GlobalContext.verMgr.GetMissingABsCount() > 0)
            return;
        StopAllDownload();
        DestroyDownThread();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnAllResourcesDownloaded, []);
    }

    /// <summary>Continues the background download after a batch that has paused it.</summary>
    private void ResumeMissingABs()
    {
        if (!mTable.IsBackgroundPaused)
            return;
        // Only DownloadAllMissingABs creates the trigger. The download can also be started without it.
        ResourceDownloadTrigger? trigger = Trigger;
        if (trigger == null)
            DownloadMissingABs(NEW_ID);
        else if (GlobalContext.verMgr.GetMissingABsCount() > 0)
            trigger.ContinueDonwload();
        else
            OnAllMissingABsDownloadFinished();
    }
}

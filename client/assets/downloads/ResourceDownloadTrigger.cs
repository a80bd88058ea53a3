namespace Kestrun.Game;

/// <summary>Stands on the download manager's object as long as all missing files are being fetched.</summary>
public sealed class ResourceDownloadTrigger : ScriptBehaviour
{
    private long mCurrentDownId;

    public delegate void DownloadDelegate(long downId);
    public delegate void OnDownloadFinished();

    /// <summary>Starts to fetch what is missing, under a number.</summary>
    public DownloadDelegate? downloadDelegate { get; set; }
    public OnDownloadFinished? onDownloadFinished { get; set; }

    public void StartDownload()
    {
        events.Listen(KxEventType.OnDownloadFileComplete, OnDownloadFileComplete);
        ContinueDonwload();
    }

    public void ContinueDonwload()
    {
        if (downloadDelegate is null)
            return;
        mCurrentDownId = GlobalContext.downloadMgr.GetDownloadId(0);
        downloadDelegate(mCurrentDownId);
    }

    public void OnDownloadFileComplete(long downId)
    {
        if (downId == mCurrentDownId)
            onDownloadFinished?.Invoke();
    }
}

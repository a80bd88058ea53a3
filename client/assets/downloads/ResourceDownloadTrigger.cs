namespace Kestrun.Game;

/// <summary>Stands on the download manager's object as long as all missing files are being fetched.</summary>
public sealed class ResourceDownloadTrigger : ScriptBehaviour
{
    public delegate void DownloadDelegate(long downId);
    public delegate void OnDownloadFinished();

    /// <summary>Starts to fetch what is missing, under a number. While somebody waits for a batch, it doesn't.</summary>
    public DownloadDelegate? downloadDelegate { get; set; }
    /// <summary>Hears of each batch that has ended: whichever it was may have brought the last file.</summary>
    public OnDownloadFinished? onDownloadFinished { get; set; }

    public void StartDownload()
    {
        events.Listen(KxEventType.OnDownloadFileComplete, OnDownloadFileComplete);
        ContinueDonwload();
    }

    public void ContinueDonwload() => downloadDelegate?.Invoke(GlobalContext.downloadMgr.GetDownloadId(0));

    public void OnDownloadFileComplete(long downId) => onDownloadFinished?.Invoke();
}

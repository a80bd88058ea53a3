namespace Kestrun.Game;

/// <summary>
/// A component that exists while all missing files are being downloaded. It belongs to the object of
/// <see cref="HttpDownloadMgr"/>, which sets its two callbacks.
/// </summary>
public sealed class ResourceDownloadTrigger : ScriptBehaviour
{
    public delegate void DownloadDelegate(long downId);
    public delegate void OnDownloadFinished();

    /// <summary>Starts the download of the missing files as a batch with the given ID.</summary>
    public DownloadDelegate? downloadDelegate { get; set; }
    /// <summary>
    /// Called whenever any batch of downloads ends. The handler must check whether files are still missing.
    /// </summary>
    public OnDownloadFinished? onDownloadFinished { get; set; }

    public void StartDownload()
    {
        events.Listen(KxEventType.OnDownloadFileComplete, OnDownloadFileComplete);
        ContinueDonwload();
    }

    public void ContinueDonwload()
    {
        long newId = GlobalContext.downloadMgr.GetDownloadId(HttpDownloadMgr.NEW_ID);
        downloadDelegate?.Invoke(newId);
    }

    public void OnDownloadFileComplete(long downId) => onDownloadFinished?.Invoke();
}

using System.Collections;
using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <summary>The download of one file, which can be paused and continued.</summary>
public sealed class HttpTask(
    long uid, string url, string path, FileInfoStruct fileInfo, int tryCount, HttpTask.HttpTaskCallBack? callback,
    bool askForRetryAfterFailed) : IDisposable
{
    private readonly int mTryCount = Math.Max(1, tryCount);
    /// <summary>The number of the current try; the first one is 1.</summary>
    private int mCurCount;
    /// <summary>The bytes that were received before the last pause.</summary>
    private long mStopLength;
    /// <summary>The timer that ends the pause.</summary>
    private uint mResumeTimer;
    private string? mError;
    private double mStartTime;
    private double mCurTime;

    public delegate IEnumerator HttpTaskCallBack(
        long uid, HttpTask task, FileInfoStruct fileInfo, string? error, string url, string path);

    public WebRequest? Request { get; private set; }
    public string Url => url;
    public string FilePath => path;
    /// <summary>True after <see cref="Cancell"/>: the download doesn't continue.</summary>
    public bool isCancelled { get; private set; }
    /// <summary>True while the download is paused.</summary>
    public bool isAborted { get; private set; }
    public bool Isdone { get; private set; }
    [Given] public bool IsStop => !isCancelled && !Isdone;
    public long Loadlength { get; private set; }
    public long Totallength => fileInfo.size;
    /// <summary>The average speed since the start, pauses included, in bytes a second.</summary>
    public double Speed { get; private set; }
    public double downloadedSecs => mCurTime - mStartTime;
    public double downloadedMilliseconds => downloadedSecs * 1000;

    public void ExecuteLoad()
    {
        if (url == "")
            return;
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        isCancelled = false;
        isAborted = false;
        Isdone = false;
        mCurCount = 1;
        KxCoroutine.Execute(StartLoad(isStart: true));
    }

    /// <summary>A routine that downloads the file, and tries again after an error.</summary>
    /// <param name="isStart">True to start from the beginning; false to continue after a pause.</param>
    public IEnumerator StartLoad(bool isStart)
    {
        if (isStart)
        {
            Loadlength = 0;
            mStopLength = 0;
            mStartTime = Time.RealNow;
            DisposeRequest();
        }
        isAborted = false;
        Isdone = false;
        // After a pause, this requests only the rest of the file.
        WebRequest request = WebRequest.Get(CommonHelper.GetUrlWithTimestamp(url)).SaveTo(path, Loadlength).Send();
        Request = request;
        yield return request;
        // Stop if the download was paused or cancelled, or if UpdateLoad has finished it already. The request was
        // disposed then.
        if (Request != request)
            yield break;
        if (request.Error is null)
        {
            SuccessLoad();
            yield break;
        }
        bool hasTriesLeft = mCurCount < mTryCount;
        mCurCount++;
        if (hasTriesLeft)
            yield return StartLoad(isStart: true);
        else
            OnRequestFailed(request.Error);
    }

    /// <summary>Updates the received length and the speed, and ends the download if it is complete.</summary>
    public void UpdateLoad()
    {
        if (Request is null)
            return;
        Loadlength = mStopLength + Request.BytesReceived;
        mCurTime = Time.RealNow;
        // Length and time both count from the first request, so parts before a pause are included in both.
        Speed = Loadlength * 1000 / Math.Max(1, downloadedMilliseconds);
        if (Request.IsDone && Request.Error is null)
            SuccessLoad();
    }

    public void SuccessLoad()
    {
        if (Request is null || !Request.IsDone)
        {
            LogHelper.Info($"ResourceLoader error: ,{url}");
            return;
        }
        Isdone = true;
        Loadlength = mStopLength + Request.BytesReceived;
        mCurTime = Time.RealNow;
        DisposeRequest();
        FinishLoad();
    }

    public void FinishLoad()
    {
        if (callback is not null)
            KxCoroutine.Execute(callback(uid, this, fileInfo, mError, url, path));
    }

    /// <summary>Pauses the download.</summary>
    /// <param name="time">Milliseconds until it continues; 0 to wait for <see cref="ReStartLoad"/>.</param>
    public void StopLoad(double time)
    {
        // A new pause replaces one that is running.
        GlobalContext.timerManager.RemoveTimer(mResumeTimer);
        if (Request is null || Isdone || isCancelled || isAborted)
            return;
        Loadlength = mStopLength + Request.BytesReceived;
        if (Loadlength >= Totallength)
            return;
        isAborted = true;
        mStopLength = Loadlength;
        DisposeRequest();
        if (time > 0)
            mResumeTimer = GlobalContext.timerManager.AddTimer((uint)time, interval: 0, ReStartLoad);
    }

    /// <summary>Continues a paused download.</summary>
    public void ReStartLoad()
    {
        if (isAborted && !isCancelled && !Isdone)
            KxCoroutine.Execute(StartLoad(isStart: false));
    }

    public void Cancell()
    {
        if (Isdone)
            return;
        isCancelled = true;
        DisposeRequest();
    }

    public void Dispose() => DisposeRequest();

    private void OnRequestFailed(string error)
    {
        mError = error;
        DisposeRequest();
        FinishLoad();
        if (!askForRetryAfterFailed || Isdone || isCancelled)
            return;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnChangeSceneDownloadError, 0L);
        string message = GlobalContext.langManager.GetTextFormat(
            MessageCode.ERROR_RESOURCES_DOWNLOAD_AB, CommonHelper.GetFileName(url, includeExt: true));
        // This only informs the player. The task doesn't start again afterwards.
        KxCoroutine.Execute(CommonHelper.WaitForConfirm(message));
    }

    private void DisposeRequest()
    {
        Request?.Dispose();
        Request = null;
    }
}

using System.Collections;
using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <summary>One file on its way into its place, which can be stopped and goes on from what has come.</summary>
public sealed class HttpTask(
    long uid, string url, string path, FileInfoStruct fileInfo, int tryCount, HttpTask.HttpTaskCallBack? callback,
    bool askForRetryAfterFailed) : IDisposable
{
    private readonly int mTryCount = Math.Max(1, tryCount);
    private int mCurCount;
    private long mStopLength;
    private uint mTimer;
    private string? mError;
    private double mStartTime;
    private double mCurTime;

    public delegate IEnumerator HttpTaskCallBack(
        long uid, HttpTask task, FileInfoStruct fileInfo, string? error, string url, string path);

    public WebRequest? Request { get; private set; }
    public string Url => url;
    public string FilePath => path;
    /// <summary>For good.</summary>
    public bool isCancelled { get; private set; }
    /// <summary>For a while.</summary>
    public bool isAborted { get; private set; }
    public bool Isdone { get; private set; }
    [Given] public bool IsStop => !isCancelled && !Isdone;
    public long Loadlength { get; private set; }
    public long Totallength => fileInfo.size;
    /// <summary>Bytes a second since the start, pauses included.</summary>
    public double Speed { get; private set; }
    public double downloadedSecs => mCurTime - mStartTime;
    public double downloadedMilliseconds => downloadedSecs * 1000;

    public void ExecuteLoad()
    {
        if (url == "")
            return;
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        isCancelled = isAborted = Isdone = false;
        mCurCount = 1;
        KxCoroutine.Execute(StartLoad(true));
    }

    /// <param name="isStart">From the beginning, not from what has come.</param>
    public IEnumerator StartLoad(bool isStart)
    {
        if (isStart)
        {
            Loadlength = mStopLength = 0;
            mStartTime = Time.RealNow;
            Release();
        }
        isAborted = Isdone = false;
        WebRequest request = WebRequest.Get(CommonHelper.GetUrlWithTimestamp(url)).Into(path, Loadlength).Send();
        Request = request;
        yield return request;
        // Whoever stopped it has let go of the request.
        if (Request != request)
            yield break;
        if (request.Error is null)
            SuccessLoad();
        else if (mCurCount++ < mTryCount)
            yield return StartLoad(true);
        else
            Fail(request.Error);
    }

    /// <summary>Measures a running transfer.</summary>
    public void UpdateLoad()
    {
        if (Request is not { } request)
            return;
        Loadlength = mStopLength + request.BytesReceived;
        mCurTime = Time.RealNow;
        Speed = Loadlength * 1000 / Math.Max(1, downloadedMilliseconds);
        if (request is { IsDone: true, Error: null })
            SuccessLoad();
    }

    public void SuccessLoad()
    {
        if (Request is not { IsDone: true })
        {
            LogHelper.Info($"ResourceLoader error: ,{url}");
            return;
        }
        Isdone = true;
        Loadlength = mStopLength + Request.BytesReceived;
        mCurTime = Time.RealNow;
        Release();
        FinishLoad();
    }

    public void FinishLoad()
    {
        if (callback is not null)
            KxCoroutine.Execute(callback(uid, this, fileInfo, mError, url, path));
    }

    /// <param name="time">Milliseconds until it goes on by itself; 0 for not.</param>
    public void StopLoad(double time)
    {
        // A pause goes before one that would have ended by itself.
        GlobalContext.timerManager.RemoveTimer(mTimer);
        if (Request is not { } request || Isdone || isCancelled || isAborted)
            return;
        Loadlength = mStopLength + request.BytesReceived;
        if (Loadlength >= Totallength)
            return;
        isAborted = true;
        mStopLength = Loadlength;
        Release();
        if (time > 0)
            mTimer = GlobalContext.timerManager.AddTimer((uint)time, 0, ReStartLoad);
    }

    public void ReStartLoad()
    {
        if (isAborted && !isCancelled && !Isdone)
            KxCoroutine.Execute(StartLoad(false));
    }

    public void Cancell()
    {
        if (Isdone)
            return;
        isCancelled = true;
        Release();
    }

    public void Dispose() => Release();

    private void Fail(string error)
    {
        mError = error;
        Release();
        FinishLoad();
        if (!askForRetryAfterFailed || Isdone || isCancelled)
            return;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnChangeSceneDownloadError, 0L);
        KxCoroutine.Execute(CommonHelper.WaitForConfirm(GlobalContext.langManager.GetTextFormat(
            MessageCode.ERROR_RESOURCES_DOWNLOAD_AB, CommonHelper.GetFileName(url, true))));
    }

    private void Release()
    {
        Request?.Dispose();
        Request = null;
    }
}

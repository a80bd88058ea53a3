using System.Collections;
using Engine;

namespace Kestrun;

/// <summary>
/// Downloads a small file such as a list or a text, with several tries. The response belongs to the task: read it
/// before <see cref="Dispose"/>.
/// </summary>
/// <param name="tryCount">The number of tries. After them, the player can be asked whether to go on.</param>
/// <param name="askForRetryAfterFailed">True to ask the player, and to try again when they agree.</param>
/// <param name="timeout">Seconds until the server has to answer, and between further data.</param>
public sealed class WWWTask(string? url, int tryCount, bool askForRetryAfterFailed, float timeout = 30) : IDisposable
{
    /// <summary>The highest number of bytes in a response. A server that sends more counts as faulty.</summary>
    private const long MAX_ANSWER_SIZE = 8 << 20;
    /// <summary>The time limit for the whole response in seconds, unless the time-out is longer.</summary>
    private const float MAX_SECONDS = 60;
    /// <summary>
    /// The number of bytes that have to arrive before each time-out. A slower server counts as faulty.
    /// </summary>
    private const int MIN_BYTES_PER_TIMEOUT = 1024;

    private readonly int mTryCount = Math.Max(1, tryCount);
    private WebRequest? mWWW;
    /// <summary>The request that is running.</summary>
    private WebRequest? mCurWWW;
    private bool mIsCancelled;
    private double mStartTime;
    private double mFinishTime;

    /// <summary>
    /// The last request, successful or not. Null before <see cref="Execute"/> has ended, without a URL, and after a
    /// cancellation.
    /// </summary>
    public WebRequest? www => mWWW;
    [Given] public bool isCancelled => mIsCancelled;

    public float progress
    {
        get
        {
            if (mWWW is not null && mWWW.IsDone)
                return 1;
            return mCurWWW is null ? 0 : mCurWWW.Progress;
        }
    }

    [Given]
    public double downloadedSecs
    {
        get
        {
            if (mWWW is not null && mWWW.IsDone)
                return mFinishTime - mStartTime;
            return mCurWWW is null ? 0 : Time.RealNow - mStartTime;
        }
    }

    public IEnumerator Execute()
    {
        Dispose();
        mIsCancelled = false;
        while (!string.IsNullOrEmpty(url))
        {
            yield return DownloadWithRetries(url);
            mFinishTime = Time.RealNow;
            bool hasFailed = !mIsCancelled && mCurWWW?.Error is not null;
            if (!hasFailed || !askForRetryAfterFailed)
                break;
            string question = GlobalContext.langManager.GetTextFormat(
                MessageCode.ERROR_COMMON_DOWNLOAD_RETRY, CommonHelper.GetFileName(url, includeExt: true));
            yield return KxCoroutine.Execute(CommonHelper.WaitForRetry(question));
        }
        mWWW = mCurWWW;
        mCurWWW = null;
    }

    /// <summary>
    /// A routine that sends the request until one try is successful, all tries have failed, or the task is cancelled.
    /// </summary>
    private IEnumerator DownloadWithRetries(string address)
    {
        for (int i = 0; i < mTryCount && !mIsCancelled; i++)
        {
            mCurWWW?.Dispose();
            mStartTime = Time.RealNow;
            float maxSeconds = Math.Max(MAX_SECONDS, timeout);
            mCurWWW = WebRequest.Get(CommonHelper.GetUrlWithTimestamp(address))
                .SetTimeout(timeout)
                .SetLimits(MAX_ANSWER_SIZE, maxSeconds, MIN_BYTES_PER_TIMEOUT)
                .Send();
            yield return mCurWWW;
            // The request is null after a cancellation.
            if (mCurWWW?.Error is null)
                yield break;
        }
    }

    /// <summary>Cancels the request if it is still running.</summary>
    [Given]
    public void Cancell()
    {
        if (mCurWWW is not null && mCurWWW.IsDone)
            return;
        mIsCancelled = true;
        mCurWWW?.Dispose();
        mCurWWW = null;
    }

    public void Dispose()
    {
        mCurWWW?.Dispose();
        mWWW?.Dispose();
        mCurWWW = null;
        mWWW = null;
    }

    /// <summary>Cancels the request of a task that wasn't disposed.</summary>
    ~WWWTask() => Dispose();
}

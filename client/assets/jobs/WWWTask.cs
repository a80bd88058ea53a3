using System.Collections;
using Engine;

namespace Kestrun;

/// <summary>
/// Fetches one address, with several tries in a row, and can ask the player whether to go on trying. The fetched
/// request belongs to the task: read it before disposing of that.
/// </summary>
/// <param name="patience">Seconds that the server has for its answer, and for each further kilobyte of it.</param>
public sealed class WWWTask(string? url, int tryCount, bool askForRetryAfterFailed, float patience = 30) : IDisposable
{
    // What is fetched like this are lists and texts. A server that sends them without end, or hardly at all, has failed.
    private const long LARGEST = 8 << 20;
    private const float LONGEST = 60;
    private const int PART = 1024;

    private readonly int mTryCount = Math.Max(1, tryCount);
    private WebRequest? mWWW;
    private WebRequest? mCurWWW;
    private bool mIsCancelled;
    private double mStartTime;
    private double mFinishTime;

    /// <summary>
    /// The last request, failed or not, once <see cref="Execute"/> has ended; null for no address or a cancelled fetch.
    /// </summary>
    public WebRequest? www => mWWW;
    [Given] public bool isCancelled => mIsCancelled;
    public float progress => mWWW is { IsDone: true } ? 1 : mCurWWW?.Progress ?? 0;

    [Given]
    public double downloadedSecs =>
        mWWW is { IsDone: true } ? mFinishTime - mStartTime
        : mCurWWW is not null ? Time.RealNow - mStartTime
        : 0;

    public IEnumerator Execute()
    {
        Dispose();
        mIsCancelled = false;
        while (!string.IsNullOrEmpty(url))
        {
            for (int i = 0; i < mTryCount && !mIsCancelled; i++)
            {
                mCurWWW?.Dispose();
                mStartTime = Time.RealNow;
                mCurWWW = WebRequest.Get(CommonHelper.GetUrlWithTimestamp(url))
                    .Timeout(patience).AtMost(LARGEST, Math.Max(LONGEST, patience), PART).Send();
                yield return mCurWWW;
                if (mCurWWW?.Error is null)
                    break;
            }
            mFinishTime = Time.RealNow;
            if (mIsCancelled || mCurWWW?.Error is null || !askForRetryAfterFailed)
                break;
            yield return KxCoroutine.Execute(CommonHelper.WaitForRetry(GlobalContext.langManager.GetTextFormat(
                MessageCode.ERROR_COMMON_DOWNLOAD_RETRY, CommonHelper.GetFileName(url, true))));
        }
        mWWW = mCurWWW;
        mCurWWW = null;
    }

    /// <summary>Ends a fetch that is still running.</summary>
    [Given]
    public void Cancell()
    {
        if (mCurWWW is { IsDone: true })
            return;
        mIsCancelled = true;
        mCurWWW?.Dispose();
        mCurWWW = null;
    }

    public void Dispose()
    {
        mCurWWW?.Dispose();
        mWWW?.Dispose();
        mCurWWW = mWWW = null;
    }

    /// <summary>Nobody waits for the answer any more.</summary>
    ~WWWTask() => Dispose();
}

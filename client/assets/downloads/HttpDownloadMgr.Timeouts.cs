using Engine;

namespace Kestrun.Game;

/// <content>Cancels or restarts batches that take too long.</content>
public sealed partial class HttpDownloadMgr
{
    private readonly BatchTimer mABListTimer = new();
    private readonly BatchTimer mSceneTimer = new();
    private readonly BatchTimer mHotUpdateTimer = new();

    /// <summary>Checks the time limits of all batches. Must be called in each frame.</summary>
    private void CheckTimeouts()
    {
        // The time that a list waits for another batch doesn't count.
        bool isOtherBatchRunning = mMainThreadBatch is not null && mMainThreadBatch.Id != mCurrentABListId;
        bool isListLate = mABListTimer.Update(mIsDownloadingABList && !isOtherBatchRunning, mDownloadABListTimeOut);
        if (isListLate)
            ForceFinishDownloadABList();

        bool isSceneLate = mSceneTimer.Update(mIsDownloadingSceneAB, mDownloadSceneTimeOut);
        if (isSceneLate)
            ForceRestartDownloadScene();

        // The time that the player takes to answer a question doesn't count.
        bool isUpdateLate = mHotUpdateTimer.Update(mTable.IsHotUpdate && !mIsAskingPlayer, mCurrentHotUpdateTimeout);
        if (isUpdateLate)
            ForceRestartHotUpdate();
    }

    /// <summary>Measures how long a batch has been running.</summary>
    private sealed class BatchTimer
    {
        private double mSeconds;

        public void Restart() => mSeconds = 0;

        /// <summary>Adds the duration of the last frame, or goes back to 0 if the batch isn't running.</summary>
        /// <returns>True if the batch has run longer than the limit. Then the timer starts again from 0.</returns>
        public bool Update(bool isRunning, float maxSeconds)
        {
            if (isRunning)
                mSeconds += Time.Delta;
            else
                mSeconds = 0;
            if (mSeconds <= maxSeconds)
                return false;
            mSeconds = 0;
            return true;
        }
    }
}

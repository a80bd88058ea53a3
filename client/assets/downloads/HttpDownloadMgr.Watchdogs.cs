using Engine;

namespace Kestrun.Game;

/// <content>Looks after batches that take too long.</content>
public sealed partial class HttpDownloadMgr
{
    private readonly Watchdog mABListClock = new();
    private readonly Watchdog mSceneClock = new();
    private readonly Watchdog mHotUpdateClock = new();

    private void Watch()
    {
        bool isListsTurn = mMainThreadBatch is null || mMainThreadBatch.Id == mABListId;
        if (mABListClock.IsOver(mIsDownloadingABList && isListsTurn, mDownloadABListTimeOut))
            ForceFinishDownloadABList();
        if (mSceneClock.IsOver(mIsDownloadingSceneAB, mDownloadSceneTimeOut))
            ForceRestartDownloadScene();
        // A player who thinks the question over costs no time.
        if (mHotUpdateClock.IsOver(mTable.IsHotUpdate && !mIsAsking, mHotUpdateLimit))
            ForceRestartHotUpdate();
    }

    private sealed class Watchdog
    {
        private double mSeconds;

        public void Restart() => mSeconds = 0;

        /// <summary>Asked once in a frame; counts anew after each time that it is.</summary>
        public bool IsOver(bool isRunning, float limit)
        {
            mSeconds = isRunning ? mSeconds + Time.Delta : 0;
            if (mSeconds <= limit)
                return false;
            mSeconds = 0;
            return true;
        }
    }
}

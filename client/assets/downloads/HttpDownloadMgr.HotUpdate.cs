using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>
/// The hot update: downloads the changed files that the game needs before the player can play. The player is asked
/// before a large update.
/// </content>
public sealed partial class HttpDownloadMgr
{
    /// <summary>The size in megabytes above which the player is asked.</summary>
    private const float DOWNLOAD_SIZE_NEED_ASK = 30;
    /// <summary>
    /// The shortest time limit of a hot update, in seconds. Even for a tiny update, the server needs some time to
    /// answer.
    /// </summary>
    private const float MIN_HOT_UPDATE_TIMEOUT = 60;

    private bool mIsAskingPlayer;
    /// <summary>The hot update starts again when it has been running for this many seconds.</summary>
    private float mCurrentHotUpdateTimeout = MIN_HOT_UPDATE_TIMEOUT;

    public bool isHotUpdate { set => mTable.IsHotUpdate = value; }

    /// <summary>A routine that downloads files as one batch, and ends when all of them are downloaded.</summary>
    /// <param name="silent">True to start without asking the player, however large the files are.</param>
    /// <param name="isHotFix">
    /// True for a hot update. Only then the player may be asked, and the time limit depends on the size of the files.
    /// </param>
    public IEnumerator DownloadFiles(long downloadId, List<FileInfoStruct>? files, bool silent, bool isHotFix)
    {
        if (files is null || files.Count == 0)
            yield break;
        if (isHotFix)
        {
            long size = GetTotalDownloadSize(files);
            float timeout = mHotUpdateTimeOut * CommonHelper.GetMB(size);
            mCurrentHotUpdateTimeout = Math.Max(MIN_HOT_UPDATE_TIMEOUT, timeout);
            if (!silent)
            {
                yield return AskForDownload(
                    size, MessageCode.COMMON_UPDATE_NEWVERSION_PROMPT, MessageCode.COMMON_UPDATE_NOW);
            }
        }
        yield return StartDownloadInMainThread(files, GetDownloadId(downloadId));
    }

    /// <summary>A routine that asks the player before a large download, and ends when the player agrees.</summary>
    public IEnumerator AskForDownload(long downloadSize, int msgCode, int btnMsgCode)
    {
        float megabytes = CommonHelper.GetMB(downloadSize);
        if (megabytes <= DOWNLOAD_SIZE_NEED_ASK)
            yield break;
        LangManager texts = GlobalContext.langManager;
        GlobalContext.progressInfo.SetAutoIncrement(false);
        mIsAskingPlayer = true;
        try
        {
            string question = texts.GetTextFormat(msgCode, MathF.Round(megabytes, 2));
            yield return new AskForDownload().Show(question, texts.GetText(btnMsgCode));
        }
        finally
        {
            mIsAskingPlayer = false;
        }
        GlobalContext.progressInfo.SetAutoIncrement(true);
    }

    /// <summary>
    /// Cancels a hot update that takes too long, and starts again with the files that are still missing.
    /// </summary>
    public void ForceRestartHotUpdate()
    {
        if (!mTable.IsHotUpdate)
            return;
        ClearLastDownloadInfo(isClearDownloadAB: true);
        List<FileInfoStruct> files = GlobalContext.verMgr.GetCoreUpdateList();
        if (files.Count > 0)
            KxCoroutine.Execute(DownloadFiles(files[0].downloadId, files, silent: true, isHotFix: true));
    }
}

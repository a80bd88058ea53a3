using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>The hot update: what must be there before anybody plays. Large ones ask the player first.</content>
public sealed partial class HttpDownloadMgr
{
    /// <summary>Megabytes.</summary>
    private const float DOWNLOAD_SIZE_NEED_ASK = 30;
    /// <summary>Seconds. A server needs some time to answer, however small the update is.</summary>
    private const float SHORTEST_HOT_UPDATE = 60;

    private bool mIsAsking;
    private float mHotUpdateLimit = SHORTEST_HOT_UPDATE;

    public bool isHotUpdate { set => mTable.IsHotUpdate = value; }

    /// <summary>A routine that fetches files as one batch, and ends when all have come whole.</summary>
    /// <param name="silent">Don't ask, however large it is.</param>
    public IEnumerator DownloadFiles(long downloadId, List<FileInfoStruct>? files, bool silent, bool isHotFix)
    {
        if (files is not { Count: > 0 })
            yield break;
        if (isHotFix)
        {
            long size = GetTotalDownloadSize(files);
            mHotUpdateLimit = Math.Max(SHORTEST_HOT_UPDATE, mHotUpdateTimeOut * CommonHelper.GetMB(size));
            if (!silent)
                yield return AskForDownload(
                    size, MessageCode.COMMON_UPDATE_NEWVERSION_PROMPT, MessageCode.COMMON_UPDATE_NOW);
        }
        yield return StartDownloadInMainThread(files, GetDownloadId(downloadId));
    }

    /// <summary>A routine that ends when the player agrees; at once when there is little to fetch.</summary>
    public IEnumerator AskForDownload(long downloadSize, int msgCode, int btnMsgCode)
    {
        float megabytes = CommonHelper.GetMB(downloadSize);
        if (megabytes <= DOWNLOAD_SIZE_NEED_ASK)
            yield break;
        LangManager texts = GlobalContext.langManager;
        GlobalContext.progressInfo.SetAutoIncrement(false);
        mIsAsking = true;
        try
        {
            yield return new AskForDownload().Show(
                texts.GetTextFormat(msgCode, MathF.Round(megabytes, 2)), texts.GetText(btnMsgCode));
        }
        finally
        {
            mIsAsking = false;
        }
        GlobalContext.progressInfo.SetAutoIncrement(true);
    }

    /// <summary>It takes too long: begins again with what is still missing.</summary>
    public void ForceRestartHotUpdate()
    {
        if (!mTable.IsHotUpdate)
            return;
        ClearLastDownloadInfo(true);
        List<FileInfoStruct> files = GlobalContext.verMgr.GetCoreUpdateList();
        if (files.Count > 0)
            KxCoroutine.Execute(DownloadFiles(files[0].downloadId, files, true, true));
    }
}

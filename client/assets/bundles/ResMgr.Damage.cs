using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Finds bundle files that were damaged on the disk, and tells the player. A damaged download is fetched again after a
/// new login. For a damaged file of the package, the game has to be installed again.
/// </content>
public sealed partial class ResMgr
{
    /// <summary>The bundles that were checked since the last login.</summary>
    private readonly HashSet<string> mCheckedABs = [];
    private bool mIsAskingForRepair;
    private int mRunningCheckCount;

    /// <summary>
    /// A routine that waits until all file checks have ended and the player has answered their questions. Call it
    /// before asking the player about other loading errors: a damaged file may be their cause, and may lead to a new
    /// login.
    /// </summary>
    public IEnumerator WaitForFileChecks()
    {
        while (mRunningCheckCount > 0)
            yield return null;
    }

    private void OnBundleUnreadable(Bundle bundle)
    {
        VersionFile.FileInfoStruct? record = GlobalContext.verMgr.GetFileVerInfo(bundle.Name);
        if (record is not null)
            StartFileCheck(record);
    }

    /// <summary>
    /// Starts to check whether a bundle's file is damaged, unless that was done since the last login.
    /// </summary>
    private void StartFileCheck(VersionFile.FileInfoStruct record)
    {
        bool isFirstCheck = mCheckedABs.Add(record.name);
        if (isFirstCheck)
            KxCoroutine.Execute(RunCountedCheck(CheckForDamage(record, record.loadPath)));
    }

    /// <summary>
    /// Replaces a damaged download by the package's copy of the file, if there is one. Must be called when a bundle
    /// can't be opened.
    /// </summary>
    /// <returns>
    /// True if the record has the path of another copy now, so that opening the bundle is worth another try.
    /// </returns>
    private bool TryReplaceDamagedFile(VersionFile.FileInfoStruct record)
    {
        VersionMgr versions = GlobalContext.verMgr;
        string damagedPath = record.loadPath;
        bool isReplaced = versions.TryReplaceDamagedDownload(record);
        if (!isReplaced)
            return false;

        // During an update, an older copy is good enough, because the update will download the right one. After the
        // update, only a new login can do that, so inform the player.
        bool isUpdateOver = versions.currentResVersion != 0;
        if (isUpdateOver && !versions.CanUsePackedFile(record))
        {
            bool isFirstReport = mCheckedABs.Add(record.name);
            if (isFirstReport)
                KxCoroutine.Execute(RunCountedCheck(ReportDamage(record, damagedPath, isDownload: true)));
        }
        return true;
    }

    private IEnumerator RunCountedCheck(IEnumerator check)
    {
        mRunningCheckCount++;
        try
        {
            yield return check;
        }
        finally
        {
            mRunningCheckCount--;
        }
    }

    private IEnumerator CheckForDamage(VersionFile.FileInfoStruct record, string path)
    {
        bool isDownload = path == record.sdFilePath;
        Task<string?> md5 = Task.Run(() => CommonHelper.GetFileMD5(path));
        while (!md5.IsCompleted)
            yield return null;

        bool isNotDownloadedYet = isDownload && md5.Result is null;
        // If the checksum is right, the file isn't damaged, but its content is faulty. The log already has a line about
        // that.
        bool isIntact = GlobalContext.verMgr.CheckMD5(md5.Result, record.md5);
        if (isNotDownloadedYet || isIntact)
            yield break;
        yield return ReportDamage(record, path, isDownload);
    }

    private IEnumerator ReportDamage(VersionFile.FileInfoStruct record, string path, bool isDownload)
    {
        int message = isDownload ? MessageCode.ERROR_RESOURCES_DAMAGED_AB : MessageCode.ERROR_RESOURCES_DAMAGED_PACK;
        string text = GlobalContext.langManager.GetTextFormat(message, record.name);
        LogHelper.Error($"The file {path} is damaged. {text}");
        if (isDownload)
        {
            GlobalContext.verMgr.TryReplaceDamagedDownload(record);
            RemoveCacheAB(record.name);
        }

        if (mIsAskingForRepair)
            yield break;
        mIsAskingForRepair = true;
        try
        {
            if (isDownload)
                yield return CommonHelper.WaitForRetry(text);
            else
                yield return CommonHelper.WaitForConfirm(text);
        }
        finally
        {
            mIsAskingForRepair = false;
        }
        // A new login can only download files again, but not repair the package.
        if (!isDownload)
            yield break;

        // Clear this cache only now, because the running scripts could still load other scripts from it.
        luaCaches.Clear();
        // The damage isn't a fault of the version, so the new login must not count as one of its failures.
        GlobalContext.verMgr.StopCountingFailures();
        GlobalContext.appMgr.Relogin(bReset: true);
    }
}

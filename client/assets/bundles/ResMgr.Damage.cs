using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Files that the disk has damaged. A download is fetched again with the next login, and the package has to be installed
/// again: either way the player hears of it, for something in the game is missing.
/// </content>
public sealed partial class ResMgr
{
    /// <summary>Since the last login.</summary>
    private readonly HashSet<string> mCheckedABs = [];
    private bool mIsAskingForRepair;
    private int mChecks;

    /// <summary>
    /// A routine that ends when it is known whether files are damaged, and the player has heard of it. That question goes before
    /// all others about what can't be loaded: it may lead to another login.
    /// </summary>
    public IEnumerator WaitForChecks()
    {
        while (mChecks > 0)
            yield return null;
    }

    private void OnUnreadable(Bundle bundle)
    {
        if (GlobalContext.verMgr.GetFileVerInfo(bundle.Name) is { } record)
            CheckFile(record);
    }

    /// <summary>Finds out, once, whether a bundle can't be read because its file isn't what it should be.</summary>
    private void CheckFile(VersionFile.FileInfoStruct record)
    {
        if (mCheckedABs.Add(record.name))
            KxCoroutine.Execute(Count(Check(record, record.loadPath)));
    }

    /// <summary>
    /// A bundle can't be opened. Where the package has it too, that one serves: for good if it is the same, otherwise until
    /// the update has brought the right one again.
    /// </summary>
    /// <returns>Whether another try is worth it.</returns>
    private bool HasOtherPlace(VersionFile.FileInfoStruct record)
    {
        VersionMgr versions = GlobalContext.verMgr;
        string path = record.loadPath;
        if (!versions.ForgetDamagedFile(record))
            return false;
        if (versions.currentResVersion != 0 && !versions.IsContentInApp(record) && mCheckedABs.Add(record.name))
            KxCoroutine.Execute(Count(TellOfDamage(record, path, isDownload: true)));
        return true;
    }

    private IEnumerator Count(IEnumerator check)
    {
        mChecks++;
        try
        {
            yield return check;
        }
        finally
        {
            mChecks--;
        }
    }

    private IEnumerator Check(VersionFile.FileInfoStruct record, string path)
    {
        VersionMgr versions = GlobalContext.verMgr;
        bool isDownload = path == record.sdFilePath;
        Task<string?> md5 = Task.Run(() => CommonHelper.GetFileMD5(path));
        while (!md5.IsCompleted)
            yield return null;
        // What hasn't been downloaded yet isn't damaged, and for what is wrong with the content itself the log has a line.
        if (md5.Result is null && isDownload || versions.CheckMD5(md5.Result, record.md5))
            yield break;
        yield return TellOfDamage(record, path, isDownload);
    }

    private IEnumerator TellOfDamage(VersionFile.FileInfoStruct record, string path, bool isDownload)
    {
        string text = GlobalContext.langManager.GetTextFormat(
            isDownload ? MessageCode.ERROR_RESOURCES_DAMAGED_AB : MessageCode.ERROR_RESOURCES_DAMAGED_PACK, record.name);
        LogHelper.Error($"The file {path} is damaged. {text}");
        if (isDownload)
        {
            GlobalContext.verMgr.ForgetDamagedFile(record);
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
        if (!isDownload)
            yield break;
        // Those that run may still want some of them.
        luaCaches.Clear();
        GlobalContext.verMgr.EndTrial();
        GlobalContext.appMgr.Relogin(true);
    }
}

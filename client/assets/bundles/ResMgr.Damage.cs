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

    private void OnUnreadable(Bundle bundle)
    {
        if (GlobalContext.verMgr.GetFileVerInfo(bundle.Name) is { } record)
            CheckFile(record);
    }

    /// <summary>Finds out, once, whether a bundle can't be read because its file isn't what it should be.</summary>
    private void CheckFile(VersionFile.FileInfoStruct record)
    {
        if (mCheckedABs.Add(record.name))
            KxCoroutine.Execute(Check(record, record.loadPath));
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
        string text = GlobalContext.langManager.GetTextFormat(
            isDownload ? MessageCode.ERROR_RESOURCES_DAMAGED_AB : MessageCode.ERROR_RESOURCES_DAMAGED_PACK, record.name);
        LogHelper.Error($"The file {path} is damaged. {text}");
        if (isDownload)
        {
            versions.ForgetDamagedFile(record);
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
        if (isDownload)
            GlobalContext.appMgr.Relogin(true);
    }
}

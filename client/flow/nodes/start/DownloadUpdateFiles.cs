using System.Collections;
using Engine;
using Kestrun.Game;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Node;

/// <summary>
/// The hot update: fetches the files that the server has newer, and loads again what they changed. Phones do so at each
/// start, desktops when asked to.
/// </summary>
public sealed class DownloadUpdateFiles() : PNode(NodeDefine.DownloadUpdateFiles)
{
    private long mDownloadId;
    private bool mIsListKnown;
    private Routine? mWatch;
    private bool isReloadManifest;
    private bool isReloadConfig;

    private static VersionMgr Versions => GlobalContext.verMgr;

    public override void Enter()
    {
        events.Listen(KxEventType.OnUpdateFileComplete, OnUpdateFileComplete);
        events.Listen(KxEventType.OnDownloadFileComplete, OnDownloadFileComplete);
    }

    public override void Excute()
    {
        if (!TryLock())
            return;
        if (!GlobalContext.isMobilePlatform && !GlobalContext.isTestUpdate)
        {
            Finish();
            return;
        }
        if (Versions.GetServerResVersion() != 0 && Versions.GetResVersion() < Versions.GetServerResVersion())
        {
            mWatch = KxCoroutine.Execute(Versions.IsUpdateUsed ? LeaveWrongPlace() : FollowServer());
            Work(Versions.HasOnlyFailedVersion ? OfferAnotherTry() : LoadList());
            return;
        }
        Versions.InitMissResourceFiles();
        OnUpdateFileComplete(0);
    }

    public override void Exit()
    {
        base.Exit();
        KxCoroutine.Instance.StopRoutine(mWatch);
        mWatch = null;
    }

    /// <summary>An update's parameters may have led to where something is missing, and those of the package know another place.</summary>
    private static IEnumerator LeaveWrongPlace()
    {
        while (GlobalContext.progressInfo.error is null)
            yield return null;
        GlobalContext.appMgr.Relogin(false);
    }

    /// <summary>Files of a version that the server has taken back never come.</summary>
    private static IEnumerator FollowServer()
    {
        yield return GetServerMD5Node.WaitForOtherVersion();
        GlobalContext.appMgr.Relogin(false);
    }

    /// <summary>The newest version didn't start here. The next one comes by itself.</summary>
    private static IEnumerator OfferAnotherTry()
    {
        yield return CommonHelper.WaitForRetry(GlobalContext.langManager.GetText(MessageCode.ERROR_START_FAILED_UPDATE));
        Versions.AllowAnotherTry();
        GlobalContext.appMgr.Relogin(false);
    }

    /// <summary>Fetches the server's list of files.</summary>
    private IEnumerator LoadList()
    {
        mIsListKnown = false;
        yield return KxCoroutine.Execute(Versions.LoadUpdateVersionFile(0));
        if (mIsListKnown || Versions.IsUpdateUsed)
            yield break;
        yield return CommonHelper.WaitForRetry(GlobalContext.progressInfo.error ?? "");
        // The server may want another version by now.
        GlobalContext.appMgr.Relogin(false);
    }

    /// <summary>It is known what is missing.</summary>
    private void OnUpdateFileComplete(long nouse)
    {
        mIsListKnown = true;
        List<FileInfoStruct> files = Versions.GetCoreUpdateList();
        // What an earlier start has fetched is as new as what comes now.
        string[] changed = [.. files.Select(file => file.name), .. Versions.GetFetchedBefore()];
        isReloadManifest = changed.Contains(GlobalContext.resMgr.manifestName);
        isReloadConfig = Array.Exists(changed, name => name.Contains("config", StringComparison.Ordinal));
        if (files.Count == 0)
        {
            Finish();
            return;
        }

        GlobalContext.progressInfo.Set(GlobalContext.langManager.GetText(MessageCode.UPDATE_DOWNLOAD_FILES), 0,
            GlobalContext.ProgressType.DownloadRes, nextProgress: 1);
        HttpDownloadMgr downloads = GlobalContext.downloadMgr;
        mDownloadId = downloads.GetDownloadId(0);
        downloads.isHotUpdate = true;
        Work(downloads.DownloadFiles(mDownloadId, files, silent: false, isHotFix: true));
    }

    /// <summary>Others download too, and their end says nothing about the update.</summary>
    private void OnDownloadFileComplete(long downloadId)
    {
        if (downloadId == mDownloadId)
            Finish();
    }

    private void Finish() => Work(UseNewFiles());

    private IEnumerator UseNewFiles()
    {
        ResMgr bundles = GlobalContext.resMgr;
        Versions.BeginTrial();
        yield return bundles.ReopenABs(Versions.GetFetchedBefore());
        if (isReloadManifest && !bundles.LoadABManifest())
            throw new InvalidDataException("The update's list of bundles can't be read.");
        Versions.currentResVersion = Versions.GetServerResVersion();
        if (isReloadConfig)
            yield return LoadClientConfigNode.LoadAll(isFirst: false);
        isReloadManifest = isReloadConfig = false;
        GlobalContext.downloadMgr.InitDownloadParam();
        bundles.InitAssetLoadParam();
        Done();
    }
}

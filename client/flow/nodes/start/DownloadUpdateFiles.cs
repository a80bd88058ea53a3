using System.Collections;
using Engine;
using Kestrun.Game;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Node;

/// <summary>
/// The hot update: downloads the files that are newer on the server, and loads the changed ones again. Phones do this
/// at each start, desktops only on request.
/// </summary>
public sealed class DownloadUpdateFiles() : PNode(NodeDefine.DownloadUpdateFiles)
{
    private long mDownloadId;
    /// <summary>True once the server's list of files was read.</summary>
    private bool mHasFileList;
    /// <summary>The coroutine that starts another login if the update can't be completed.</summary>
    private Routine? mReloginRoutine;
    private bool isReloadManifest;
    private bool isReloadConfig;

    private static VersionMgr Versions => GlobalContext.verMgr;
    private static bool CanUpdate => GlobalContext.isMobilePlatform || GlobalContext.isTestUpdate;

    public override void Enter()
    {
        events.Listen(KxEventType.OnUpdateFileComplete, OnUpdateFileComplete);
        events.Listen(KxEventType.OnDownloadFileComplete, OnDownloadFileComplete);
    }

    public override void Excute()
    {
        if (!TryBeginWork())
            return;
        if (Versions.HasVersionFailed && !Versions.IsPackageChosen)
        {
            if (GlobalContext.isUpdateEnabled)
                mReloginRoutine = KxCoroutine.Execute(ReloginOnOtherVersion());
            RunWork(AskToRetryVersion());
            return;
        }

        bool isOutdated = Versions.GetServerResVersion() != 0 && Versions.GetResVersion() < Versions.GetServerResVersion();
        if (CanUpdate && isOutdated && !Versions.IsPackageChosen)
        {
            // If an installed update is in use, it may be the cause of an error, for example with a wrong address in its
            // parameters. Then another login helps, because it begins with the files of the package. If no update is in
            // use, LoadFileList asks the player after an error. Then another login begins by itself only if the server
            // requires another version.
            mReloginRoutine = KxCoroutine.Execute(Versions.IsUsingUpdate ? ReloginAfterError() : ReloginOnOtherVersion());
            RunWork(LoadFileList());
            return;
        }

        ContinueWithInstalledVersion();
    }

    public override void Exit()
    {
        base.Exit();
        KxCoroutine.Instance.StopRoutine(mReloginRoutine);
        mReloginRoutine = null;
    }

    /// <summary>
    /// Waits for an error and then starts another login. The reason may be a wrong address in the parameters of an
    /// installed update. The next start uses the parameters of the package instead.
    /// </summary>
    private static IEnumerator ReloginAfterError()
    {
        while (GlobalContext.progressInfo.error is null)
            yield return null;
        GlobalContext.appMgr.Relogin(bReset: false);
    }

    /// <summary>
    /// Starts another login when the server requires another version. The server may have withdrawn the version that is
    /// being downloaded, and then the download would never end.
    /// </summary>
    private static IEnumerator ReloginOnOtherVersion()
    {
        yield return GetServerMD5Node.WaitForOtherVersion();
        GlobalContext.appMgr.Relogin(bReset: false);
    }

    /// <summary>
    /// Asks the player whether to try a version again that has failed on this device, or to play with the package's
    /// content. The game installs later versions without asking.
    /// </summary>
    private IEnumerator AskToRetryVersion()
    {
        LangManager texts = GlobalContext.langManager;
        // If the question can't be shown, use the package, because its content is known to work.
        bool isRetryWanted = false;
        yield return CommonHelper.WaitForChoice(
            texts.GetText(MessageCode.ERROR_START_FAILED_UPDATE),
            MessagePanel.defaultTexts.Retry, () => isRetryWanted = true,
            texts.GetText(MessageCode.START_USE_PACKAGE), () => isRetryWanted = false);
        if (isRetryWanted)
        {
            Versions.AllowFailedVersionAgain();
            GlobalContext.appMgr.Relogin(bReset: false);
            yield break;
        }

        Versions.ChoosePackage();
        ContinueWithInstalledVersion();
    }

    /// <summary>Continues with the version on this device. Downloads those of its files that are missing.</summary>
    private void ContinueWithInstalledVersion()
    {
        if (!CanUpdate)
        {
            Finish();
            return;
        }

        Versions.InitMissResourceFiles();
        DownloadMissingFiles();
    }

    /// <summary>Downloads the server's list of files.</summary>
    private IEnumerator LoadFileList()
    {
        mHasFileList = false;
        // Read this first, because the routine changes it.
        bool isUsingUpdate = Versions.IsUsingUpdate;
        yield return KxCoroutine.Execute(Versions.LoadUpdateVersionFile(serverResVer: 0));
        if (mHasFileList)
            yield break;

        // There is no error yet if the routine has ended with an exception.
        string problem = GlobalContext.progressInfo.error
            ?? GlobalContext.langManager.GetText(MessageCode.ERROR_RESOURCES_LOAD_VERSION);
        GlobalContext.progressInfo.SetError(problem);
        // If an installed update is in use, ReloginAfterError handles the failure.
        if (isUsingUpdate)
            yield break;

        yield return CommonHelper.WaitForRetry(problem);
        // Start again, because the server may require another version by now.
        GlobalContext.appMgr.Relogin(bReset: false);
    }

    /// <summary>Called when the server's list of files was read, so that the missing files are known.</summary>
    private void OnUpdateFileComplete(long nouse)
    {
        mHasFileList = true;
        DownloadMissingFiles();
    }

    private void DownloadMissingFiles()
    {
        List<FileInfoStruct> files = Versions.GetCoreUpdateList();
        // Files that an earlier start has downloaded count as changed, too.
        string[] changed = [.. files.Select(file => file.name), .. Versions.GetAlreadyFetchedFiles()];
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
        mDownloadId = downloads.GetDownloadId(HttpDownloadMgr.NEW_ID);
        downloads.isHotUpdate = true;
        RunWork(downloads.DownloadFiles(mDownloadId, files, silent: false, isHotFix: true));
    }

    /// <summary>Called at the end of every download. This step only handles the end of its own.</summary>
    private void OnDownloadFileComplete(long downloadId)
    {
        if (downloadId == mDownloadId)
            Finish();
    }

    private void Finish() => RunWork(ApplyNewFiles());

    private IEnumerator ApplyNewFiles()
    {
        ResMgr bundles = GlobalContext.resMgr;
        Versions.StartCountingFailures();
        yield return bundles.ReopenABs(Versions.GetAlreadyFetchedFiles());
        if (isReloadManifest)
        {
            bool isManifestLoaded = bundles.LoadABManifest();
            if (!isManifestLoaded)
                throw new InvalidDataException("The update's list of bundles can't be read.");
        }

        Versions.currentResVersion = Versions.GetServerResVersion();
        if (isReloadConfig)
            yield return LoadClientConfigNode.LoadAll(isFirst: false);
        isReloadManifest = false;
        isReloadConfig = false;
        GlobalContext.downloadMgr.InitDownloadParam();
        bundles.InitAssetLoadParam();
        Done();
    }
}

using System.Collections;
using Engine;
using Kestrun.Game;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Test;

/// <summary>
/// Downloads all files of the game again during play, to test how this affects the frame rate. Parameters: the maximum
/// number of simultaneous downloads, and 1 to limit the speed.
/// </summary>
public sealed class TestDownloadCase : BaseCase
{
    private readonly ResSpeedDownloader mDownloader = new();
    private readonly string mFolder = App.PersistentPath + "/TestDownload";
    private Routine? mFetch;
    private long mReceived;
    private int mCount, mDamaged;

    public override void Enter(string[] param)
    {
        if (GlobalContext.appMgr.cdnUrl == "")
            throw new InvalidOperationException("there is no content server");
        mDownloader.SetMaxDownloadCount(ParseInt(param, 0));
        mDownloader.SetSpeedLimited(ParseInt(param, 1) == 1);
        mDownloader.SetDownloadContext(mFolder, GlobalContext.appMgr.serverResFilesRootUrl);
        string version = CommonHelper.ReadTxtFile(GlobalContext.verMgr.GetCurVersionFilePath());
        List<FileInfoStruct> files = [.. CommonHelper.GetVersionFile(version)?.resources ?? []];
        // The last callback prevents another round for the files that have failed.
        mFetch = KxCoroutine.Execute(
            mDownloader.DownloadFiles(uid: 0, files, CheckFile, onRetryStartCallback: _ => false, silent: true));
    }

    public override void Update()
    {
        mDownloader.Update();
        mDownloader.GetDownloadedInfo(out long received, out long total, out _);
        if (received == mReceived)
            return;
        mReceived = received;
        LogHelper.Info(FormattableString.Invariant(
            $"{CommonHelper.GetMB(received):f1} of {CommonHelper.GetMB(total):f1} MB"));
    }

    public override bool CanQuit() => mFetch is null || mFetch.IsDone;

    /// <summary>Deletes the downloaded files, because they are only needed for the test.</summary>
    public override void Exit()
    {
        if (mFetch is null)
            return;
        GlobalContext.coroutineEngine.StopRoutine(mFetch);
        mDownloader.CancelDownload();
        LogHelper.Info($"{mCount} files, {mDamaged} of them damaged or missing");
        if (Directory.Exists(mFolder))
            Directory.Delete(mFolder, recursive: true);
    }

    private IEnumerator CheckFile(long uid, FileInfoStruct file, bool successed, string? error, string downloadedPath, string url,
        ResSpeedDownloader.FileDownloadDoneCallback doneCallback, IResDownloader downloader)
    {
        mCount++;
        bool isValid = successed && GlobalContext.verMgr.CheckMD5(CommonHelper.GetFileMD5(downloadedPath), file.md5);
        if (!isValid)
            mDamaged++;
        // This case only counts damaged files, and doesn't download them again.
        doneCallback(file, isDone: true);
        yield break;
    }
}

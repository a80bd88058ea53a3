using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>A file's way from the server into the writable copy, on download threads.</content>
public sealed partial class HttpDownloadMgr
{
    private static string GetTemporaryPath(FileInfoStruct file) =>
        $"{GlobalContext.appMgr.updatePath}/{file.localFilePath}";

    private static string GetAddress(FileInfoStruct file) =>
        $"{GlobalContext.appMgr.serverResFilesRootUrl}/{file.localFilePath}";

    /// <summary>Fetches one file and waits for it. For tools: the game would stand still.</summary>
    /// <returns>0, or −1 when it can't be had.</returns>
    [Given]
    public int DownFile(FileInfoStruct file, int timeOut)
    {
        Exception? error = null;
        using var hasEnded = new ManualResetEventSlim();
        using var client = new SWebClient(timeOut, file, false);
        client.Completed += (_, failure, _) =>
        {
            error = failure;
            hasEnded.Set();
        };
        client.Start(GetAddress(file), GetTemporaryPath(file));
        hasEnded.Wait();
        if (error is null && HasRightContent(client) && TryPutInPlace(file, ref error))
        {
            mTable.AddDone(file);
            return 0;
        }
        LogHelper.Error($"download failed fileName:{file.name} error:{error}");
        GlobalContext.verMgr.DeleteFileRecordInSd(file);
        return -1;
    }

    private SWebClient DownFileAsync(FileInfoStruct file, bool isInChildThread)
    {
        var client = new SWebClient(DOWNLOAD_TIME_OUT, file, isInChildThread);
        client.ProgressChanged += client_DownloadProgressChanged;
        client.Completed += client_DownloadFileCompleted;
        client.Start(GetAddress(file), GetTemporaryPath(file));
        return client;
    }

    private void client_DownloadFileCompleted(SWebClient client, Exception? error, bool isCancelled)
    {
        // Whoever dropped the transfer has cleaned up behind it.
        if (!mTable.Claim(client))
            return;
        FileInfoStruct file = client.fileInfo;
        if (!isCancelled && error is null && HasRightContent(client) && TryPutInPlace(file, ref error))
        {
            mTable.Succeed(client);
            LogHelper.Info("下载完成：==============" + file.name);
            return;
        }
        GlobalContext.verMgr.DeleteFileRecordInSd(file);
        if (mTable.Fail(client, MAX_RETRY_DOWNLOAD_COUNT, Explain(error)))
            LogHelper.Error($"download failed fileName:{file.name};error:{error}");
    }

    private static bool HasRightContent(SWebClient client) =>
        GlobalContext.verMgr.CheckMD5(client.Md5, client.fileInfo.md5);

    private static bool TryPutInPlace(FileInfoStruct file, ref Exception? error)
    {
        try
        {
            // Its bundle may be in use, here or in another game.
            Files.MoveOverOpen(GetTemporaryPath(file), file.sdFilePath);
            GlobalContext.verMgr.UpdateFileRecordInSd(file);
            return true;
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            error = e;
            return false;
        }
    }

    private static int Explain(Exception? error) =>
        IsDiskError(error) ? MessageCode.ERROR_RESOURCES_SAVE_AB
        : App.Reachability == Reachability.None ? MessageCode.ERROR_RESOURCES_DOWNLOAD_AB_NETERROR
        : MessageCode.ERROR_RESOURCES_DOWNLOAD_AB;

    /// <summary>The network's errors are of the same class, but tell of an error below them.</summary>
    private static bool IsDiskError(Exception? error) =>
        error is UnauthorizedAccessException or IOException { InnerException: null } and not HttpIOException;

    private void client_DownloadProgressChanged(SWebClient client, long bytes)
    {
        mTable.Note(client, bytes);
        if (client.isInChildThread)
            GiveWay();
    }

    /// <summary>Holds the transfer back, longer and longer, while the game or its connection needs the room.</summary>
    private void GiveWay()
    {
        int allowance = GlobalContext.protoManager == null ? 0 : GlobalContext.protoManager.downSpeed;
        bool isBusy = GlobalContext.performManager.IsLowFps();
        int times = mTable.CountTooFast(isBusy ? -1 : allowance, mMaxOverSpeedTimes);
        if (times > 0)
            Thread.Sleep(times * mThreadSleepMilSec);
    }
}

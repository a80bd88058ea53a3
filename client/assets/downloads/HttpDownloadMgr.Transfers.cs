using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>
/// Transfers single files from the server into the writable copy, which is the folder for downloads. The events of a
/// transfer arrive on threads of its own.
/// </content>
public sealed partial class HttpDownloadMgr
{
    private static string GetTemporaryPath(FileInfoStruct file) =>
        $"{GlobalContext.appMgr.updatePath}/{file.localFilePath}";

    private static string GetUrl(FileInfoStruct file)
    {
        AppMgr app = GlobalContext.appMgr;
        // After an update has failed several times, the player can choose to play with the files of the package. Files
        // of the server's newest version may have other content, so download those of the package's version then.
        string root = GlobalContext.verMgr.IsPackageChosen ? app.curResFilesRootUrl : app.serverResFilesRootUrl;
        return $"{root}/{file.localFilePath}";
    }

    /// <summary>
    /// Downloads one file and blocks until it is there. Only for tools, because the game would stand still.
    /// </summary>
    /// <returns>0, or −1 if the download has failed.</returns>
    [Given]
    public int DownFile(FileInfoStruct file, int timeOut)
    {
        Exception? error = null;
        using var hasEnded = new ManualResetEventSlim();
        using var client = new SWebClient(timeOut, file, isInChildThread: false);
        client.Completed += (_, failure, _) =>
        {
            error = failure;
            hasEnded.Set();
        };
        client.Start(GetUrl(file), GetTemporaryPath(file));
        hasEnded.Wait();
        if (error is null && HasExpectedChecksum(client))
        {
            error = InstallFile(file);
            if (error is null)
            {
                mTable.AddFinishedFile(file);
                return 0;
            }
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
        client.Start(GetUrl(file), GetTemporaryPath(file));
        return client;
    }

    private void client_DownloadFileCompleted(SWebClient client, Exception? error, bool isCancelled)
    {
        bool isStillWanted = mTable.TryEndTransfer(client);
        if (!isStillWanted)
            return;
        FileInfoStruct file = client.fileInfo;
        if (!isCancelled && error is null && HasExpectedChecksum(client))
        {
            error = InstallFile(file);
            if (error is null)
            {
                mTable.OnTransferSucceeded(client);
                // "Download finished".
                LogHelper.Info("下载完成：==============" + file.name);
                return;
            }
        }
        GlobalContext.verMgr.DeleteFileRecordInSd(file);
        bool mustLog = mTable.OnTransferFailed(client, MAX_RETRY_DOWNLOAD_COUNT, GetErrorMessageCode(error));
        if (mustLog)
            LogHelper.Error($"download failed fileName:{file.name};error:{error}");
    }

    private static bool HasExpectedChecksum(SWebClient client) =>
        GlobalContext.verMgr.CheckMD5(client.Md5, client.fileInfo.md5);

    /// <summary>Moves a downloaded file into the folder for downloads, and records it there.</summary>
    /// <returns>The error, or null if it was successful.</returns>
    private static Exception? InstallFile(FileInfoStruct file)
    {
        try
        {
            // The old file may be open as a bundle, in this game or in another running game of the same player.
            Files.ReplaceOpenFile(GetTemporaryPath(file), file.sdFilePath);
            GlobalContext.verMgr.UpdateFileRecordInSd(file);
            return null;
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            return e;
        }
    }

    /// <summary>Returns the ID of the text that tells the player about an error.</summary>
    private static int GetErrorMessageCode(Exception? error)
    {
        if (IsDiskError(error))
            return MessageCode.ERROR_RESOURCES_SAVE_AB;
        if (App.Reachability == Reachability.None)
            return MessageCode.ERROR_RESOURCES_DOWNLOAD_AB_NETERROR;
        return MessageCode.ERROR_RESOURCES_DOWNLOAD_AB;
    }

    private static bool IsDiskError(Exception? error)
    {
        if (error is UnauthorizedAccessException)
            return true;
        // Network errors are IOExceptions too. But they are HttpIOExceptions, or they have an inner exception.
        return error is IOException and not HttpIOException && error.InnerException is null;
    }

    private void client_DownloadProgressChanged(SWebClient client, long bytes)
    {
        mTable.UpdateReceivedBytes(client, bytes);
        if (client.isInChildThread)
            SlowDownTransfer();
    }

    /// <summary>
    /// Blocks a background transfer for a moment if it is too fast, or if the game's frame rate is low. The pauses
    /// become longer as long as this lasts.
    /// </summary>
    private void SlowDownTransfer()
    {
        // While the ping is low or unknown, the allowed speed is 0. Then every transfer pauses after each part that it
        // receives, so that a fast download doesn't take time from the game's frames.
        int allowedSpeed = GlobalContext.protoManager == null ? 0 : GlobalContext.protoManager.downSpeed;
        if (GlobalContext.performManager.IsLowFps())
        {
            // While the frame rate is low, even a speed of 0 counts as too fast.
            allowedSpeed = -1;
        }
        int overSpeedCount = mTable.UpdateOverSpeedCount(allowedSpeed, mMaxOverSpeedTimes);
        if (overSpeedCount > 0)
            Thread.Sleep(overSpeedCount * mThreadSleepMilSec);
    }
}

using Lua;

namespace Kestrun;

/// <summary>Downloads missing files of the game while the player is playing.</summary>
[Given]
public static class KxLuaResource
{
    private static Game.HttpDownloadMgr Downloads => GlobalContext.downloadMgr;

    /// <summary>Returns the number of files that still have to be downloaded.</summary>
    public static int GetMissingFilesCount() => GlobalContext.verMgr.GetMissingABsCount();

    /// <summary>Returns the total size in bytes of the files that still have to be downloaded.</summary>
    public static long GetMissingABsDownloadSize() => Downloads.GetMissingABsDownloadSize(isAfter: true);

    /// <summary>Starts or resumes the download of all missing files.</summary>
    public static void DownloadMissingFiles() => Downloads.DownloadAllMissingABs();

    /// <summary>True while the missing files are being downloaded.</summary>
    public static bool IsDownloading() => Downloads.IsDownloadingAllMissingABs();

    /// <summary>Pauses the download.</summary>
    public static void StopDownload() => Downloads.StopAllDownload();

    /// <summary>Returns the downloaded bytes, the total bytes, and the bytes per second.</summary>
    public static void GetDownloadedInfo(out long downloaded, out long total, out double speed) =>
        Downloads.GetDownloadedInfo(out downloaded, out total, out speed);

    /// <summary>The same as GetDownloadedInfo.</summary>
    public static void GetAbListDownloadedInfo(out long downloaded, out long total, out double speed) =>
        Downloads.GetDownloadedInfo(out downloaded, out total, out speed);

    /// <summary>Downloads bundles by name.</summary>
    /// <returns>
    /// The ID that the event at the end of the download will have, or 0 if there is nothing to download.
    /// </returns>
    public static long DownLoadAbList(LuaTable names)
    {
        using (names)
        {
            List<string> bundles = names.ToTextList();
            return bundles.Count > 0 ? Downloads.DownLoadAbList(bundles, downloadId: 0) : 0;
        }
    }

    /// <summary>Deletes the downloaded copies of all files except those that the game needs to start.</summary>
    public static void DeleteABsExceptEssential() => GlobalContext.verMgr.DeleteEssByLusTest();
}

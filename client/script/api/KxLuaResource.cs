using Lua;

namespace Kestrun;

/// <summary>Files that are fetched while the player plays, for scripts.</summary>
public static class KxLuaResource
{
    private static Game.HttpDownloadMgr Downloads => GlobalContext.downloadMgr;

    public static int GetMissingFilesCount() => GlobalContext.verMgr.GetMissingABsCount();
    public static long GetMissingABsDownloadSize() => Downloads.GetMissingABsDownloadSize(true);
    public static void DownloadMissingFiles() => Downloads.DownloadAllMissingABs();
    public static bool IsDownloading() => Downloads.IsDownloadingAllMissingABs();
    public static void StopDownload() => Downloads.StopAllDownload();

    /// <summary>Bytes that have come, bytes that are wanted, and bytes a second.</summary>
    public static void GetDownloadedInfo(out long downloaded, out long total, out double speed) =>
        Downloads.GetDownloadedInfo(out downloaded, out total, out speed);

    public static void GetAbListDownloadedInfo(out long downloaded, out long total, out double speed) =>
        Downloads.GetDownloadedInfo(out downloaded, out total, out speed);

    /// <summary>Fetches bundles by name.</summary>
    /// <returns>The number that the event of its end will carry; 0 when there is nothing to fetch.</returns>
    public static long DownLoadAbList(LuaTable names)
    {
        using (names)
            return names.ToValues() is { Count: > 0 } wanted ? Downloads.DownLoadAbList(wanted, 0) : 0;
    }

    /// <summary>Deletes the downloaded copies of all that isn't needed for starting.</summary>
    public static void DeleteABsExceptEssential() => GlobalContext.verMgr.DeleteEssByLusTest();
}

using Lua;

namespace Kestrun;

/// <summary>Files that are fetched while the player plays, for scripts.</summary>
[Given]
public static class KxLuaResource
{
    private static Game.HttpDownloadMgr Downloads => GlobalContext.downloadMgr;

    /// <summary>How many files are still to come.</summary>
    public static int GetMissingFilesCount() => GlobalContext.verMgr.GetMissingABsCount();

    /// <summary>How many bytes that is.</summary>
    public static long GetMissingABsDownloadSize() => Downloads.GetMissingABsDownloadSize(true);

    /// <summary>Fetches them, or goes on with it.</summary>
    public static void DownloadMissingFiles() => Downloads.DownloadAllMissingABs();

    /// <summary>Whether they are being fetched.</summary>
    public static bool IsDownloading() => Downloads.IsDownloadingAllMissingABs();

    /// <summary>Stops that for now.</summary>
    public static void StopDownload() => Downloads.StopAllDownload();

    /// <summary>Bytes that have come, bytes that are wanted, and bytes a second.</summary>
    public static void GetDownloadedInfo(out long downloaded, out long total, out double speed) =>
        Downloads.GetDownloadedInfo(out downloaded, out total, out speed);

    /// <summary>The same.</summary>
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

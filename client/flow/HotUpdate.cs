/*
 * Runs as one coroutine whose steps hand over results through shared managers, not return values.
 * Run has ReadServerVersion fill in the server's versions and cdnUrl, then lets the version
 * manager work out which files are missing. Download fetches those and LoadAgain reloads what
 * depends on them. WaitFor turns the events that end the background work into steps that Run can
 * wait for.
 */
using System.Collections;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Game;

/// <summary>
/// Brings the game up to date before anybody plays: asks the central server for its version, has the missing files
/// fetched, and loads again what they changed. Phones do so at each start, desktops when asked to.
/// </summary>
public sealed class HotUpdate
{
    private const int TRY_COUNT = 2;

    private static VersionMgr Versions => GlobalContext.verMgr;

    public IEnumerator Run()
    {
        if (!GlobalContext.isMobilePlatform && !GlobalContext.isTestUpdate)
            yield break;
        yield return ReadServerVersion();
        // ReadServerVersion returns nothing, so a cdnUrl that is still empty is the sign that it
        // failed.
        if (GlobalContext.appMgr.cdnUrl == "")
        {
            GlobalContext.progressInfo.SetError(
                GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_START_DOWNLOAD_INFO));
            // The error stays on the screen: nobody plays an old version against a new server.
            while (true)
                yield return null;
        }

        // A server version of 0 means that the answer had no resource_version. With local 5 and
        // server 7 the version file is loaded first; with 7 and 7, or server 0, only missing files
        // are looked up.
        if (Versions.GetServerResVersion() != 0 && Versions.GetResVersion() < Versions.GetServerResVersion())
            yield return WaitFor(KxEventType.OnUpdateFileComplete, () => KxCoroutine.Execute(Versions.LoadUpdateVersionFile(0)));
        else
            Versions.InitMissResourceFiles();
        if (Versions.GetCoreUpdateList() is { Count: > 0 } files)
        {
            yield return WaitFor(KxEventType.OnDownloadFileComplete, () => Download(files));
            yield return LoadAgain(files);
        }
        GlobalContext.downloadMgr.InitDownloadParam();
        GlobalContext.resMgr.InitAssetLoadParam();
        Versions.currentResVersion = Versions.GetServerResVersion();
    }

    private static IEnumerator ReadServerVersion()
    {
        KeyValueConfig platform = GlobalContext.logManager.GetPlatFormCfg();
        string url = $"{platform.GetValue("serverKey")}static/md5/{platform.GetValue("channelKey")}.json";
        using var fetch = new WWWTask(url, TRY_COUNT, true);
        yield return KxCoroutine.Execute(fetch.Execute());
        // A failed request, unreadable JSON or an empty cdn ends the routine before anything is
        // stored.
        if (fetch.www is not { Error: null } answer || CommonHelper.ReadJson<JObject>(answer.Text) is not { } info ||
            (string?)info["cdn"] is not { Length: > 0 } cdn)
            yield break;
        Versions.SetServerVersion((ulong?)info["version"] ?? 0, (ulong?)info["resource_version"] ?? 0);
        GlobalContext.appMgr.cdnUrl = cdn;
    }

    private static void Download(List<VersionFile.FileInfoStruct> files)
    {
        string tips = GlobalContext.langManager.GetText(MessageCode.UPDATE_DOWNLOAD_FILES);
        GlobalContext.progressInfo.Set(tips, 0, GlobalContext.ProgressType.DownloadRes, 1);
        HttpDownloadMgr downloads = GlobalContext.downloadMgr;
        downloads.isHotUpdate = true;
        // Only starts the download and returns at once; the caller waits for the event.
        KxCoroutine.Execute(downloads.DownloadFiles(downloads.GetDownloadId(0), files, false, true));
    }

    private static IEnumerator LoadAgain(List<VersionFile.FileInfoStruct> files)
    {
        if (files.Exists(file => file.name == GlobalContext.resMgr.manifestName))
            GlobalContext.resMgr.LoadABManifest();
        // The match is case-sensitive and accepts "config" anywhere in the name.
        if (!files.Exists(file => file.name.Contains("config")))
            yield break;
        yield return GlobalContext.streamcfgManager.DoLoad();
        yield return GlobalContext.streamcfgManager.ReLoad();
        GlobalContext.DoLoad(false);
        GlobalContext.langManager.LoadAllHint();
    }

    private static IEnumerator WaitFor(KxEventType end, Action begin)
    {
        bool hasEnded = false;
        OneDelegate<long> handler = _ => hasEnded = true;
        GlobalContext.eventDispatcher.Register(end, handler);
        try
        {
            // The handler must be registered before this call, because an event raised during it
            // would otherwise be missed and the loop would wait forever.
            begin();
            while (!hasEnded)
                yield return null;
        }
        finally
        {
            if (GlobalContext.eventDispatcher != null)
                GlobalContext.eventDispatcher.UnRegister(end, handler);
        }
    }
}

using Engine;

namespace Kestrun.Game;

/// <content>
/// Where the game's files lie: in the package, in the writable copy that updates fill, and on the server.
/// </content>
public sealed partial class AppMgr
{
    private string mCdnUrl = "";

    public string appAbPath { get; private set; } = "";
    public string sdAbPath { get; private set; } = "";
    /// <summary>Where downloads lie until all is known about them.</summary>
    public string updatePath { get; private set; } = "";
    /// <summary>Loose pictures, by the paths of the assets that they stand in for.</summary>
    public string appSteamPath { get; private set; } = "";
    public string fileUpdatePath { get; private set; } = "";
    public string recordPath { get; private set; } = "";
    public string recordSdPath { get; private set; } = "";
    /// <summary>The package holds some files under other names.</summary>
    public bool bHasMixABCfg { get; private set; }

    /// <summary>
    /// The content server, always with a separator at the end. The parameter "cdn" goes before all else.
    /// </summary>
    public string cdnUrl
    {
        get => mCdnUrl;
        set
        {
            string custom = ConfigHelper.GetParamConfig()?.GetValue(Setting.CDN) ?? "";
            if (custom != "")
                LogHelper.Info($"Use customized cdn: {custom}.");
            string url = custom != "" ? custom : value;
            mCdnUrl = url.EndsWith('/') ? url : url + "/";
        }
    }

    [Given] public string curResFilesRootUrl => GetResFilesRootUrl(GlobalContext.verMgr.GetResVersion());
    /// <summary>Every versioned file lies below this.</summary>
    public string serverResFilesRootUrl => GetResFilesRootUrl(GlobalContext.verMgr.GetUseResVersion());

    private string GetResFilesRootUrl(ulong version) =>
        $"{mCdnUrl}Resources/{version}/{ResourceHelper.GetPlatformFolderName(App.Platform)}";

    private void InitPaths()
    {
        appAbPath = CommonHelper.GetAppABPath(true);
        sdAbPath = CommonHelper.GetExternalABPath(true);
        updatePath = CommonHelper.PathCombine(sdAbPath, "Updated");
        appSteamPath = CommonHelper.PathCombine(CommonHelper.GetAppABPath(false), "Resources");
        fileUpdatePath = CommonHelper.PathCombine(updatePath, "files_updated.txt");
        recordPath = CommonHelper.PathCombine(appAbPath, "record.txt");
        recordSdPath = CommonHelper.PathCombine(sdAbPath, "record.txt");
        bHasMixABCfg = File.Exists(CommonHelper.PathCombine(appAbPath, "abfix.txt"));
        foreach (string folder in (string[])[sdAbPath, updatePath])
        {
            Directory.CreateDirectory(CommonHelper.PathCombine(folder, "Lua"));
            Directory.CreateDirectory(CommonHelper.PathCombine(folder, "Resources"));
        }
        Files.DeleteUnfinished(App.PersistentPath);
    }
}

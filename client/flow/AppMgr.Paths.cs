using Engine;

namespace Kestrun.Game;

/// <content>
/// The paths of the game's files: in the package, in the writable folder that updates fill, and on the server.
/// </content>
public sealed partial class AppMgr
{
    private string mCdnUrl = "";

    /// <summary>The package's folder of bundles for this platform. The game only reads it.</summary>
    public string appAbPath { get; private set; } = "";
    /// <summary>The writable folder for the bundles of updates. Its files replace those of the package.</summary>
    public string sdAbPath { get; private set; } = "";
    /// <summary>The folder in which downloads wait until they are checked and moved to their place.</summary>
    public string updatePath { get; private set; } = "";
    /// <summary>The package's folder of plain image files, which can replace the assets with the same paths.</summary>
    public string appSteamPath { get; private set; } = "";
    /// <summary>The file that lists the downloaded files with their checksums.</summary>
    public string fileUpdatePath { get; private set; } = "";
    /// <summary>The file that lists the files in the package.</summary>
    public string recordPath { get; private set; } = "";
    public string recordSdPath { get; private set; } = "";
    /// <summary>True if the package stores some files under other names, which its "abfix.txt" lists.</summary>
    public bool bHasMixABCfg { get; private set; }

    /// <summary>
    /// The address of the content server, always with a slash at the end. The parameter "cdn" replaces the assigned
    /// address if it is set.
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

    /// <summary>The address of the folder that contains all versioned files of the version on this device.</summary>
    public string curResFilesRootUrl => GetResFilesRootUrl(GlobalContext.verMgr.GetResVersion());
    /// <summary>The address of the folder that contains all versioned files of the version in use.</summary>
    public string serverResFilesRootUrl => GetResFilesRootUrl(GlobalContext.verMgr.GetUseResVersion());

    private string GetResFilesRootUrl(ulong version) =>
        $"{mCdnUrl}Resources/{version}/{ResourceHelper.GetPlatformFolderName(App.Platform)}";

    private void InitPaths()
    {
        appAbPath = CommonHelper.GetAppABPath(considerPlatform: true);
        sdAbPath = CommonHelper.GetExternalABPath(considerPlatform: true);
        updatePath = CommonHelper.PathCombine(sdAbPath, "Updated");
        appSteamPath = CommonHelper.PathCombine(CommonHelper.GetAppABPath(considerPlatform: false), "Resources");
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

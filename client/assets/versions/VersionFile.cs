using Newtonsoft.Json;

namespace Kestrun;

/// <summary>
/// The content of "version.txt": all versioned files of one resource version, and the lists of bundles that are loaded
/// before they are needed.
/// </summary>
public sealed class VersionFile
{
    [Given] public bool isCompressedSize;
    /// <summary>The names of the enciphered files.</summary>
    public string[]? conf;
    /// <summary>The bundles to load first, before the configuration.</summary>
    public string[]? init_preload_list;
    public string[]? login_preload_list;
    public string[]? game_preload_list;
    [Given] public string[]? keep_login_preload_list;
    /// <summary>The bundles that stay open when the level changes.</summary>
    public string[]? keep_game_preload_list;
    /// <summary>The script bundle. Only the first entry is used.</summary>
    public FileInfoStruct[]? lua;
    public FileInfoStruct[]? resources;

    /// <summary>One versioned file: its expected content, and the places where it can be.</summary>
    public sealed class FileInfoStruct
    {
        private const string LUA_FOLDER = "Lua/";
        private const string RESOURCES_FOLDER = "Resources/";

        public string name = "";
        public string md5 = "";
        /// <summary>Flags of <see cref="FileType"/>.</summary>
        public int fileType;
        /// <summary>The place in the order of the background download: 1 comes first, and 0 comes last.</summary>
        public int grade;
        public long size;
        /// <summary>The ID of the batch that downloads the file.</summary>
        public long downloadId;
        /// <summary>True if the file is enciphered.</summary>
        public bool confidential;

        private string? mLocalFilePath;
        private string? mSdFilePath;
        private string? mLocalFullFilePath;

        /// <summary>
        /// The relative path, which is the same in the package, in the folder for downloads, in the update folder and
        /// on the server.
        /// </summary>
        [JsonIgnore]
        public string localFilePath => mLocalFilePath ??= GetLocalFilePath(name);

        /// <summary>The full path in the writable copy, where downloads are.</summary>
        [JsonIgnore]
        public string sdFilePath =>
            mSdFilePath ??= CommonHelper.PathCombine(GlobalContext.appMgr.sdAbPath, localFilePath);

        /// <summary>The full path in the package.</summary>
        [JsonIgnore]
        public string localFullFilePath => mLocalFullFilePath ??= GetPackagePath();

        /// <summary>The path from which the file is opened: one of the two full paths.</summary>
        [JsonIgnore]
        public string loadPath { get; set; } = "";

        [JsonIgnore]
        public bool isCore => (fileType & FileType.CORE) != 0;
        /// <summary>True if the file is essential: the player can't play without it.</summary>
        [JsonIgnore]
        public bool isEss => (fileType & FileType.ESS) != 0;
        [Given]
        [JsonIgnore]
        public bool isScene => (fileType & FileType.SCENE) != 0;

        internal static string GetLocalFilePath(string name)
        {
            bool isScriptBundle = name.Equals(Game.ResMgr.LUA_AB_NAME, StringComparison.OrdinalIgnoreCase);
            return (isScriptBundle ? LUA_FOLDER : RESOURCES_FOLDER) + name;
        }

        /// <summary>True if the file has to be downloaded before the player can play.</summary>
        internal bool IsNeededBeforePlay => isCore || isEss;

        /// <summary>
        /// Sets <see cref="loadPath"/> to the path in the folder for downloads if the file was downloaded or the
        /// package doesn't have it, otherwise to the path in the package.
        /// </summary>
        /// <param name="isNeedCheckMd5">True to ignore a download with another content.</param>
        public void InitLoadPath(bool isNeedCheckMd5)
        {
            // Read both paths in any case. The first read creates them, and later reads can come from download threads.
            string downloadPath = sdFilePath;
            string packagePath = localFullFilePath;
            Game.VersionMgr versions = GlobalContext.verMgr;
            bool isDownloaded = versions.IsFileInSd(this, isNeedCheckMd5);
            loadPath = isDownloaded || !versions.IsFileInApp(name) ? downloadPath : packagePath;
        }

        private string GetPackagePath()
        {
            string path = localFilePath;
            // Some packages give their files other names.
            string? nameInPackage = GlobalContext.verMgr.IsMixAbCfg(name);
            if (nameInPackage is not null)
            {
                string folder = path[..(path.LastIndexOf('/') + 1)];
                path = folder + nameInPackage;
            }
            return CommonHelper.PathCombine(GlobalContext.appMgr.appAbPath, path);
        }
    }
}

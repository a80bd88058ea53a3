using Newtonsoft.Json;

namespace Kestrun;

/// <summary>"version.txt": every versioned file of one resource version, and which bundles load when.</summary>
public sealed class VersionFile
{
    [Given] public bool isCompressedSize;
    /// <summary>The files whose content is enciphered.</summary>
    public string[]? conf;
    /// <summary>Loaded first, before the configuration.</summary>
    public string[]? init_preload_list;
    public string[]? login_preload_list;
    public string[]? game_preload_list;
    [Given] public string[]? keep_login_preload_list;
    /// <summary>Never closed between two levels.</summary>
    public string[]? keep_game_preload_list;
    /// <summary>The script bundle; only the first counts.</summary>
    public FileInfoStruct[]? lua;
    public FileInfoStruct[]? resources;

    /// <summary>
    /// One versioned file: what it should be, and where it lies. Its paths are known since it came into a version
    /// table, so that download threads can read them.
    /// </summary>
    public sealed class FileInfoStruct
    {
        private const string LUA_FOLDER = "Lua/";
        private const string RESOURCES_FOLDER = "Resources/";

        public string name = "";
        public string md5 = "";
        /// <summary>Flags of <see cref="FileType"/>.</summary>
        public int fileType;
        /// <summary>Its turn among the files that may come later: 1 first, 0 last.</summary>
        public int grade;
        public long size;
        /// <summary>The batch that fetches it.</summary>
        public long downloadId;
        public bool confidential;

        private string? mLocalFilePath;
        private string? mSdFilePath;
        private string? mLocalFullFilePath;

        /// <summary>Its path in the package, the writable copy, the update folder and on the server alike.</summary>
        [JsonIgnore]
        public string localFilePath => mLocalFilePath ??= GetLocalFilePath(name);

        /// <summary>In the writable copy.</summary>
        [JsonIgnore]
        public string sdFilePath =>
            mSdFilePath ??= CommonHelper.PathCombine(GlobalContext.appMgr.sdAbPath, localFilePath);

        /// <summary>In the package.</summary>
        [JsonIgnore]
        public string localFullFilePath => mLocalFullFilePath ??= CommonHelper.PathCombine(
            GlobalContext.appMgr.appAbPath,
            GlobalContext.verMgr.IsMixAbCfg(name) is { } substitute
                ? localFilePath[..(localFilePath.LastIndexOf('/') + 1)] + substitute
                : localFilePath);

        /// <summary>Where the bundle loader opens it.</summary>
        [JsonIgnore]
        public string loadPath { get; set; } = "";

        [JsonIgnore]
        public bool isCore => (fileType & FileType.CORE) != 0;
        [JsonIgnore]
        public bool isEss => (fileType & FileType.ESS) != 0;
        [Given]
        [JsonIgnore]
        public bool isScene => (fileType & FileType.SCENE) != 0;

        internal static string GetLocalFilePath(string name) =>
            (name.Equals(Game.ResMgr.LUA_AB_NAME, StringComparison.OrdinalIgnoreCase) ? LUA_FOLDER : RESOURCES_FOLDER)
            + name;

        /// <summary>It must be there before anybody plays.</summary>
        internal bool IsNeededFirst => isCore || isEss;

        /// <summary>From the writable copy if it was downloaded, or if the package doesn't have it.</summary>
        /// <param name="isNeedCheckMd5">A download of another content doesn't count.</param>
        public void InitLoadPath(bool isNeedCheckMd5)
        {
            Game.VersionMgr versions = GlobalContext.verMgr;
            string downloaded = sdFilePath;
            string packed = localFullFilePath;
            loadPath = versions.IsFileInSd(this, isNeedCheckMd5) || !versions.IsFileInApp(name) ? downloaded : packed;
        }
    }
}

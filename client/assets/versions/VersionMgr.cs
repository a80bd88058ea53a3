using System.Text;
using Engine;

namespace Kestrun.Game;

/// <summary>
/// Decides for each versioned file which copy to use, and which files an update has to download. A file can be in the
/// package, in the <em>writable copy</em>, which is the folder for downloads, or only on the server.
/// </summary>
public sealed partial class VersionMgr : KxSingleton<VersionMgr>
{
    public const string VERSION_FILE_NAME = "version.txt";
    private const string COMPRESS_VERSION_FILE_NAME = "version.7z";
    private const string PUBLISH_FILE_NAME = "publish.txt";
    /// <summary>
    /// The preference that holds the version of the writable copy, which is the folder for downloads.
    /// </summary>
    private const string SD_RESVERSION = "sd_version";
    /// <summary>The preference that holds the checksum of the writable copy's version file.</summary>
    private const string SD_RESVERSION_MD5 = "sd_version_md5";
    private const string ABFIX_FILE_NAME = "abfix.txt";
    private const string PACKAGE_MARKER_NAME = "package.txt";

    /// <summary>The files of the current version by name, in the order of the version file.</summary>
    private OrderedDictionary<string, VersionFile.FileInfoStruct>? mCurVersionFile;
    private PublishFile? mAppPublishFile;
    /// <summary>The names of the files in the package.</summary>
    private HashSet<string>? mRecordFileInApp;
    /// <summary>The checksums of the files in the package, by name.</summary>
    private Dictionary<string, string> mPackedChecksums = [];
    /// <summary>The names that files have in the package, where these differ from their usual names.</summary>
    private Dictionary<string, string>? mMixAbCfg;
    private ulong mResVersionInSD;
    /// <summary>The version of the writable copy, even if this start doesn't use it.</summary>
    private ulong mInstalledResVersion;
    /// <summary>True if the folder for downloads was filled for the package that is installed now.</summary>
    private bool mIsWritableCopyCurrent;
    /// <summary>
    /// True if another program has prevented this start from reading the version of the writable copy. This start then
    /// uses the package, and leaves the copy unchanged for the next start.
    /// </summary>
    private bool mIsWritableCopyLocked;
    private ulong mServerAppVersion;
    private ulong mServerResVersion;

    private static AppMgr AppManager => GlobalContext.appMgr;

    /// <summary>The version in use; 0 until the start has finished its update.</summary>
    public ulong currentResVersion { get; set; }

    public void LoadPublishPack()
    {
        PublishFile? file = ParsePublishFiles(CommonHelper.PathCombine(AppManager.appAbPath, PUBLISH_FILE_NAME));
        if (file is not null)
            mAppPublishFile = file;
    }

    public PublishFile? ParsePublishFiles(string publishPath) =>
        CommonHelper.ParseJson<PublishFile>(CommonHelper.ReadTxtFile(publishPath));

    /// <summary>
    /// Reads the version of the writable copy, which is the folder for downloads. The version is 0 if the folder was
    /// filled for another package, because that package can have the same version number but other files and keys.
    /// </summary>
    public void LoadPublishInSD()
    {
        // ReadFileOfWritableCopy sets this to true if another program has locked the file.
        mIsWritableCopyLocked = false;
        // The marker file contains the ID of the package for which the folder was filled.
        byte[]? packageId = ReadFileOfWritableCopy(PackageMarkerPath);
        mIsWritableCopyCurrent = packageId is not null && Encoding.UTF8.GetString(packageId) == GetPackageId();
        // The preferences contain the version of the downloads.
        mResVersionInSD = 0;
        if (mIsWritableCopyCurrent && ulong.TryParse(Prefs.GetText(SD_RESVERSION), out ulong version))
            mResVersionInSD = version;
        // LoadCurVersionFile can change mResVersionInSD, but not this copy.
        mInstalledResVersion = mResVersionInSD;
    }

    public void SetServerVersion(ulong app, ulong res)
    {
        mServerAppVersion = app;
        mServerResVersion = res;
        LogHelper.Info($"appVer:{app} resVer: {res}");
    }

    /// <summary>True if a version file was read that names at least one file.</summary>
    public bool HasFileList => mCurVersionFile is not null && mCurVersionFile.Count > 0;

    /// <summary>The date on which the package was made; empty if unknown.</summary>
    public string publishDate => mAppPublishFile?.date ?? "";

    // Returns the version of the application in the package. This and the following versions are 0 while they are
    // unknown.

    public ulong GetAppVersionInPack() => mAppPublishFile?.appVersion ?? 0;
    public ulong GetCodeVersion() => GetAppVersionInPack();
    public ulong GetResVersionInPack() => mAppPublishFile?.resVersion ?? 0;
    public ulong GetServerAppVersion() => mServerAppVersion;
    public ulong GetServerResVersion() => mServerResVersion;
    /// <summary>Returns the newest version on this device.</summary>
    public ulong GetResVersion() => Math.Max(GetResVersionInPack(), mResVersionInSD);
    /// <summary>Returns the newest version on this device or on the server.</summary>
    public ulong GetUseResVersion() => Math.Max(GetResVersion(), mServerResVersion);
    /// <summary>Always empty, because the writable copy has no publish file.</summary>
    [Given] public string GetPublishDate() => "";

    /// <summary>
    /// Reads the version file on this device, and forgets any unfinished update. The next check for updates finds that
    /// update again.
    /// </summary>
    public void LoadCurVersionFile()
    {
        ResetUpdate();
        // Both the package and the writable copy (the folder for downloads) can have a version file.
        VersionFile? file = null;
        if (GetCurVersionFilePath() == WritableVersionPath)
        {
            file = ReadWritableVersionFile();
            // If the file is damaged, use the package until the next update, which finds the downloads again.
            if (file is null)
                mResVersionInSD = 0;
        }
        bool usesWritableCopy = file is not null;
        if (!usesWritableCopy)
        {
            file = ReadVersionFile(PackedVersionPath);
            // The version in use can't be newer than the package.
            mResVersionInSD = Math.Min(mResVersionInSD, GetResVersionInPack());
        }

        if (file is null)
            LogHelper.Warning("read local version.txt error!!!");
        else
            SetPreloadLists(file);

        // The package's version file says nothing about the downloads, which may be of other versions. So only use those
        // that have the checksum from this file.
        mCurVersionFile = GetDictsByVersionFiles(file, isNeedCheckMd5: !usesWritableCopy);
        VersionFile? packedFile = usesWritableCopy ? ReadVersionFile(PackedVersionPath) : file;
        mPackedChecksums = GetChecksums(packedFile);
    }

    /// <summary>
    /// Returns the path of the version file to use: the one of the writable copy, unless it belongs to another package,
    /// is older than the package, or this start uses only the package.
    /// </summary>
    public string GetCurVersionFilePath()
    {
        bool isCopyUsable = mIsWritableCopyCurrent && mResVersionInSD >= GetResVersionInPack();
        if (isCopyUsable && !mHasStartedWithPackageOnly && File.Exists(WritableVersionPath))
            return WritableVersionPath;
        LogHelper.Info("use pack's version file...");
        return PackedVersionPath;
    }

    /// <summary>Returns the files of a version by name, and sets the path from which each one is opened.</summary>
    public OrderedDictionary<string, VersionFile.FileInfoStruct> GetDictsByVersionFiles(
        VersionFile? versionFile, bool isNeedCheckMd5)
    {
        CheckAppFile();
        var table = new OrderedDictionary<string, VersionFile.FileInfoStruct>();
        if (versionFile is null)
            return table;
        HashSet<string> confidential = [.. versionFile.conf ?? []];
        foreach (VersionFile.FileInfoStruct? file in GetFiles(versionFile))
        {
            // The game writes and deletes files with these names, so they must not lead to any other folder.
            if (file is null || !IsPlainFileName(file.name))
            {
                LogHelper.Error($"The version file names \"{file?.name}\", which can't be a file of the game.");
                continue;
            }
            file.InitLoadPath(isNeedCheckMd5);
            file.confidential = confidential.Contains(file.name);
            table[file.name] = file;
        }
        return table;
    }

    /// <summary>
    /// Changes the writable copy to the package's version if another package was installed, or a newer one. Downloads
    /// stay, and are used where the package requires the same content. Must be called at the start.
    /// </summary>
    public void UpdateResVersionInSd()
    {
        bool isUpToDate = mIsWritableCopyCurrent && mResVersionInSD >= GetResVersionInPack();
        if (isUpToDate || mIsWritableCopyLocked)
            return;
        try
        {
            Files.RetryWhileInUse(() => File.Delete(WritableVersionPath));
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            // Another program may have the file open. This start uses the package anyway, and the next one tries again.
            LogHelper.Warning($"The old version file can't be deleted yet: {e.Message}");
            return;
        }
        mResVersionInSD = GetResVersionInPack();
        SaveResVersion(mResVersionInSD);
        // Write this file last. If the game dies before, the next start does all of this again.
        Files.Replace(PackageMarkerPath, GetPackageId());
        mIsWritableCopyCurrent = true;
    }

    /// <summary>
    /// Reads the lists of the files in the package and in the writable copy, unless that was done before.
    /// </summary>
    public void CheckAppFile()
    {
        // The package and the folder for downloads each have a list of their files.
        if (mRecordFileInApp is null)
        {
            string[] names = CommonHelper.ReadTxtFile(AppManager.recordPath).Split('\n', StringSplitOptions.TrimEntries);
            mRecordFileInApp = [.. names.Where(name => name != "")];
            GenarateFileUpdatedDict();
        }
        // In some packages, the files have other names than usual. This file lists them.
        if (AppManager.bHasMixABCfg && mMixAbCfg is null)
        {
            string text = CommonHelper.ReadTxtFile(CommonHelper.PathCombine(AppManager.appAbPath, ABFIX_FILE_NAME));
            mMixAbCfg = CommonHelper.ParseJson<Dictionary<string, string>>(text) ?? [];
        }
    }

    public string GetFullABName(string abName) => ResMgr.GetFullABName(abName);

    /// <summary>
    /// Returns the record of a file in the newest known version; null if that version doesn't have the file. The name
    /// may lack its extension.
    /// </summary>
    public VersionFile.FileInfoStruct? GetFileVerInfo(string fileName)
    {
        OrderedDictionary<string, VersionFile.FileInfoStruct>? files = mUpdateVersionFile ?? mCurVersionFile;
        return files?.GetValueOrDefault(GetFullABName(fileName));
    }

    public bool IsFileInApp(string fileName)
    {
        CheckAppFile();
        return mRecordFileInApp!.Contains(fileName);
    }

    /// <summary>
    /// True if the package has a file of this name, and the package's version file doesn't give it another checksum. If
    /// the version file has no checksum for the file, the same content is assumed.
    /// </summary>
    public bool CanUsePackedFile(VersionFile.FileInfoStruct file)
    {
        if (!IsFileInApp(file.name))
            return false;
        bool isChecksumKnown = mPackedChecksums.TryGetValue(file.name, out string? md5);
        return !isChecksumKnown || CheckMD5(md5, file.md5);
    }

    /// <summary>True if the package has the file, and the package's version file gives it the same checksum.</summary>
    private bool IsPackedWithSameChecksum(VersionFile.FileInfoStruct file) =>
        IsFileInApp(file.name) && CheckMD5(mPackedChecksums.GetValueOrDefault(file.name), file.md5);

    /// <summary>Returns the name that a file has in the package; null if it is the usual name.</summary>
    public string? IsMixAbCfg(string fileName) => AppManager.bHasMixABCfg ? mMixAbCfg?.GetValueOrDefault(fileName) : null;

    /// <summary>True if two checksums are equal. False if one of them is null or empty.</summary>
    public bool CheckMD5(string? value1, string? value2) => AreChecksumsEqual(value1, value2);

    private static bool AreChecksumsEqual(string? value1, string? value2) =>
        !string.IsNullOrEmpty(value1) && string.Equals(value1, value2, StringComparison.OrdinalIgnoreCase);

    /// <summary>
    /// Deletes files of the package that the game can download while it runs. Only used to test the background
    /// download.
    /// </summary>
    public void DeleteEssByLusTest()
    {
        if (mCurVersionFile is null)
        {
            LogHelper.Info("can not find version file...");
            return;
        }
        foreach (VersionFile.FileInfoStruct file in mCurVersionFile.Values)
        {
            // Keep the essential files and those of the interface, because the game can't start without them.
            if (file.isEss || file.name.Contains("resources_texture_ui") || file.name.Contains("resources_prefab_ui"))
                continue;
            string path = CommonHelper.PathCombine(AppManager.appAbPath, "Resources", file.name);
            if (!File.Exists(path))
                continue;
            File.Delete(path);
            LogHelper.Info("Delete File name is..." + path);
        }
    }

    private static string PackedVersionPath => CommonHelper.PathCombine(AppManager.appAbPath, VERSION_FILE_NAME);
    /// <summary>The file that says for which package the folder for downloads was filled.</summary>
    private static string PackageMarkerPath => CommonHelper.PathCombine(AppManager.sdAbPath, PACKAGE_MARKER_NAME);
    private string WritableVersionPath => CommonHelper.PathCombine(AppManager.sdAbPath, VERSION_FILE_NAME);

    /// <summary>Returns a text that differs for each package, even if two have the same version number.</summary>
    private string GetPackageId() => $"{CommonHelper.GetFileMD5(PackedVersionPath)} {publishDate}";

    /// <summary>Reads a version file.</summary>
    /// <returns>Null if the file can't be read, or has no list of files.</returns>
    private static VersionFile? ReadVersionFile(string path)
    {
        VersionFile? file = CommonHelper.GetVersionFile(CommonHelper.ReadTxtFile(path));
        return file?.resources is null ? null : file;
    }

    private static VersionFile? ParseVersionFile(byte[] bytes)
    {
        // The reader skips a byte order mark, which the JSON parser wouldn't accept.
        using var reader = new StreamReader(new MemoryStream(bytes));
        return CommonHelper.GetVersionFile(reader.ReadToEnd());
    }

    /// <summary>Returns all files of a version. A faulty version file can contain null.</summary>
    private static IEnumerable<VersionFile.FileInfoStruct?> GetFiles(VersionFile versionFile)
    {
        IEnumerable<VersionFile.FileInfoStruct?> scriptBundle = (versionFile.lua ?? []).Take(1);
        return scriptBundle.Concat(versionFile.resources ?? []);
    }

    private static bool IsPlainFileName(string? name) =>
        name is not null && CommonHelper.GetFileName(name, includeExt: true) == name && CommonHelper.IsSafeRelativePath(name);

    private static Dictionary<string, string> GetChecksums(VersionFile? versionFile)
    {
        var checksums = new Dictionary<string, string>();
        if (versionFile is null)
            return checksums;
        foreach (VersionFile.FileInfoStruct? file in GetFiles(versionFile))
        {
            string? name = file?.name;
            if (file is not null && name is not null)
                checksums[name] = file.md5;
        }
        return checksums;
    }

    /// <summary>Reads the version file of the writable copy. Returns null if it is damaged or can't be read.</summary>
    private VersionFile? ReadWritableVersionFile()
    {
        byte[]? bytes = ReadFileOfWritableCopy(WritableVersionPath);
        if (bytes is null)
            return null;
        VersionFile? file = ParseVersionFile(bytes);
        string savedChecksum = Prefs.GetText(SD_RESVERSION_MD5);
        // Older clients didn't save a checksum.
        bool isUnchanged = savedChecksum == "" || CheckMD5(savedChecksum, CommonHelper.GetMD5Code(bytes, bytes.Length));
        if (isUnchanged && file?.resources is not null)
            return file;
        LogHelper.Warning($"{WritableVersionPath} was damaged since it was downloaded.");
        return null;
    }

    /// <summary>Returns the content of a file, or null if it is missing or can't be read.</summary>
    private byte[]? ReadFileOfWritableCopy(string path)
    {
        if (!File.Exists(path))
            return null;
        try
        {
            return Files.RetryWhileInUse(() => File.ReadAllBytes(path));
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            LogHelper.Warning($"{path} can't be read: {e.Message}");
            mIsWritableCopyLocked |= Files.IsLocked(e);
            return null;
        }
    }

    /// <summary>Saves the version of the writable copy, and the checksum of its version file.</summary>
    private void SaveResVersion(ulong version)
    {
        string? checksum = File.Exists(WritableVersionPath) ? CommonHelper.GetFileMD5(WritableVersionPath) : null;
        Prefs.Set(SD_RESVERSION, version.ToString());
        Prefs.Set(SD_RESVERSION_MD5, checksum ?? "");
        // Write the preferences to the disk now, in case the game crashes later.
        Prefs.Save();
    }
}

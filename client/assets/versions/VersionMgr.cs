using Engine;

namespace Kestrun.Game;

/// <summary>
/// Knows for every versioned file which of its copies is the right one: that of the package, that of the writable copy
/// which updates fill, or one that is still on the server. Decides what an update has to fetch.
/// </summary>
public sealed partial class VersionMgr : KxSingleton<VersionMgr>
{
    public const string VERSION_FILE_NAME = "version.txt";
    private const string COMPRESS_VERSION_FILE_NAME = "version.7z";
    private const string PUBLISH_FILE_NAME = "publish.txt";
    private const string SD_RESVERSION = "sd_version";
    /// <summary>The checksum of the writable copy's version file.</summary>
    private const string SD_RESVERSION_MD5 = "sd_version_md5";
    private const string ABFIX_FILE_NAME = "abfix.txt";
    private const string PACKAGE_MARK_NAME = "package.txt";

    /// <summary>Keeps the order of the version file, as all its tables do.</summary>
    private OrderedDictionary<string, VersionFile.FileInfoStruct>? mCurVersionFile;
    private PublishFile? mAppPublishFile;
    private HashSet<string>? mRecordFileInApp;
    /// <summary>The checksums of the package's files.</summary>
    private Dictionary<string, string> mPackedContent = [];
    private Dictionary<string, string>? mMixAbCfg;
    private ulong mResVersionInSD;
    /// <summary>The writable copy was filled for the package that is installed now.</summary>
    private bool mIsOfThisPackage;
    private ulong mServerAppVersion;
    private ulong mServerResVersion;

    private static AppMgr Places => GlobalContext.appMgr;

    /// <summary>In use since the update was complete.</summary>
    public ulong currentResVersion { get; set; }

    public void LoadPublishPack() => mAppPublishFile =
        ParsePublishFiles(CommonHelper.PathCombine(Places.appAbPath, PUBLISH_FILE_NAME)) ?? mAppPublishFile;

    public PublishFile? ParsePublishFiles(string publishPath) =>
        CommonHelper.ReadJson<PublishFile>(CommonHelper.ReadTxtFile(publishPath));

    /// <summary>
    /// Versions count only together with the package that they are an update of: another one can have the same number,
    /// and its own keys.
    /// </summary>
    public void LoadPublishInSD()
    {
        mIsOfThisPackage = File.Exists(PackageMark) && CommonHelper.ReadTxtFile(PackageMark) == DescribePackage();
        mResVersionInSD =
            mIsOfThisPackage && ulong.TryParse(Prefs.GetText(SD_RESVERSION), out ulong version) ? version : 0;
    }

    public void SetServerVersion(ulong app, ulong res)
    {
        mServerAppVersion = app;
        mServerResVersion = res;
        LogHelper.Info($"appVer:{app} resVer: {res}");
    }

    /// <summary>It is known which files the game has.</summary>
    public bool HasFiles => mCurVersionFile is { Count: > 0 };

    /// <summary>When the package was made; empty when it doesn't say.</summary>
    public string publishDate => mAppPublishFile?.date ?? "";

    /// <summary>0 while unknown, like all versions.</summary>
    public ulong GetAppVersionInPack() => mAppPublishFile?.appVersion ?? 0;
    public ulong GetCodeVersion() => GetAppVersionInPack();
    public ulong GetResVersionInPack() => mAppPublishFile?.resVersion ?? 0;
    public ulong GetServerAppVersion() => mServerAppVersion;
    public ulong GetServerResVersion() => mServerResVersion;
    /// <summary>What is on this device.</summary>
    public ulong GetResVersion() => Math.Max(GetResVersionInPack(), mResVersionInSD);
    /// <summary>What the client works with, downloads included.</summary>
    public ulong GetUseResVersion() => Math.Max(GetResVersion(), mServerResVersion);
    /// <summary>The writable copy has no publish record.</summary>
    [Given] public string GetPublishDate() => "";

    /// <summary>
    /// Begins with what is on the disk. An update that the last login has left unfinished is found again by this one.
    /// </summary>
    public void LoadCurVersionFile()
    {
        DropUpdate();
        string path = GetCurVersionFilePath();
        VersionFile? file = ReadVersionFile(path);
        if (path == WritableVersionFile && (file is null || !IsWritableVersionFileWhole()))
        {
            // Only the package is sure until the next update, which finds the downloads again.
            LogHelper.Warning($"{path} was damaged since it was downloaded.");
            mResVersionInSD = 0;
            path = PackedVersionFile;
            file = ReadVersionFile(path);
        }
        // A version whose list has gone isn't here.
        if (path == PackedVersionFile)
            mResVersionInSD = Math.Min(mResVersionInSD, GetResVersionInPack());
        if (file is null)
            LogHelper.Warning("read local version.txt error!!!");
        else
            TakePreloadLists(file);
        // Beside the package's own version file, older downloads may lie: only their content tells.
        mCurVersionFile = GetDictsByVersionFiles(file, path != WritableVersionFile);
        mPackedContent = ReadPackedContent(path == WritableVersionFile ? ReadVersionFile(PackedVersionFile) : file);
    }

    /// <summary>That of the writable copy, unless another package was installed since, or this start does without it.</summary>
    public string GetCurVersionFilePath()
    {
        if (!mIsUpdateAside && mIsOfThisPackage && mResVersionInSD >= GetResVersionInPack() && File.Exists(WritableVersionFile))
            return WritableVersionFile;
        LogHelper.Info("use pack's version file...");
        return PackedVersionFile;
    }

    /// <summary>The files of a version by their name, each knowing where it lies.</summary>
    public OrderedDictionary<string, VersionFile.FileInfoStruct> GetDictsByVersionFiles(
        VersionFile? versionFile, bool isNeedCheckMd5)
    {
        CheckAppFile();
        var table = new OrderedDictionary<string, VersionFile.FileInfoStruct>();
        if (versionFile is null)
            return table;
        HashSet<string> confidential = [.. versionFile.conf ?? []];
        foreach (VersionFile.FileInfoStruct file in
            (versionFile.lua ?? []).Take(1).Concat(versionFile.resources ?? []))
        {
            // Names become paths that are written to and deleted.
            if (file is not { name: { } name } || CommonHelper.GetFileName(name, true) != name ||
                !CommonHelper.IsNameBelow(name))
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
    /// Another package was installed: its version file counts from now on. What was downloaded before stays, and is
    /// used where the package wants the same content.
    /// </summary>
    public void UpdateResVersionInSd()
    {
        if (mIsOfThisPackage && mResVersionInSD >= GetResVersionInPack())
            return;
        Files.Insist(() => File.Delete(WritableVersionFile));
        mResVersionInSD = GetResVersionInPack();
        SaveResVersion(mResVersionInSD);
        // The last step: whoever is killed before does all of it again.
        Files.Replace(PackageMark, DescribePackage());
        mIsOfThisPackage = true;
    }

    /// <summary>Reads, once, what the package holds and what was downloaded.</summary>
    public void CheckAppFile()
    {
        if (mRecordFileInApp is null)
        {
            string[] names = CommonHelper.ReadTxtFile(Places.recordPath).Split('\n', StringSplitOptions.TrimEntries);
            mRecordFileInApp = [.. names.Where(name => name != "")];
            GenarateFileUpdatedDict();
        }
        if (Places.bHasMixABCfg)
            mMixAbCfg ??= CommonHelper.ReadJson<Dictionary<string, string>>(CommonHelper.ReadTxtFile(
                CommonHelper.PathCombine(Places.appAbPath, ABFIX_FILE_NAME))) ?? [];
    }

    public string GetFullABName(string abName) => ResMgr.GetFullABName(abName);

    /// <summary>By the file's name, which may lack its ending; null for one that this version doesn't have.</summary>
    public VersionFile.FileInfoStruct? GetFileVerInfo(string fileName) =>
        (mUpdateVersionFile ?? mCurVersionFile)?.GetValueOrDefault(GetFullABName(fileName));

    public bool IsFileInApp(string fileName)
    {
        CheckAppFile();
        return mRecordFileInApp!.Contains(fileName);
    }

    /// <summary>
    /// The package has a file of this name, and nothing says that it is an older one. The record of downloads can get
    /// lost, and a server can go back to an earlier version.
    /// </summary>
    public bool IsContentInApp(VersionFile.FileInfoStruct file) =>
        IsFileInApp(file.name) &&
        (!mPackedContent.TryGetValue(file.name, out string? md5) || CheckMD5(md5, file.md5));

    /// <summary>The package says itself that it has just this content.</summary>
    private bool IsSurelyInApp(VersionFile.FileInfoStruct file) =>
        IsFileInApp(file.name) && CheckMD5(mPackedContent.GetValueOrDefault(file.name), file.md5);

    /// <summary>The name under which the package holds a file instead; null for most.</summary>
    public string? IsMixAbCfg(string fileName) => Places.bHasMixABCfg ? mMixAbCfg?.GetValueOrDefault(fileName) : null;

    public bool CheckMD5(string? value1, string? value2) =>
        !string.IsNullOrEmpty(value1) && string.Equals(value1, value2, StringComparison.OrdinalIgnoreCase);

    /// <summary>For tests: makes files missing that could be downloaded while playing.</summary>
    public void DeleteEssByLusTest()
    {
        if (mCurVersionFile is null)
        {
            LogHelper.Info("can not find version file...");
            return;
        }
        foreach (VersionFile.FileInfoStruct file in mCurVersionFile.Values)
        {
            if (file.isEss || file.name.Contains("resources_texture_ui") || file.name.Contains("resources_prefab_ui"))
                continue;
            string path = CommonHelper.PathCombine(Places.appAbPath, "Resources", file.name);
            if (!File.Exists(path))
                continue;
            File.Delete(path);
            LogHelper.Info("Delete File name is..." + path);
        }
    }

    private static string PackedVersionFile => CommonHelper.PathCombine(Places.appAbPath, VERSION_FILE_NAME);
    private static string PackageMark => CommonHelper.PathCombine(Places.sdAbPath, PACKAGE_MARK_NAME);
    private string WritableVersionFile => CommonHelper.PathCombine(Places.sdAbPath, VERSION_FILE_NAME);

    private string DescribePackage() => $"{CommonHelper.GetFileMD5(PackedVersionFile)} {publishDate}";

    /// <returns>Null for one that can't be read, or that names no files.</returns>
    private static VersionFile? ReadVersionFile(string path) =>
        CommonHelper.GetVersionFile(CommonHelper.ReadTxtFile(path)) is { resources: not null } file ? file : null;

    private static Dictionary<string, string> ReadPackedContent(VersionFile? packed)
    {
        var content = new Dictionary<string, string>();
        foreach (VersionFile.FileInfoStruct? file in (packed?.lua ?? []).Take(1).Concat(packed?.resources ?? []))
            if (file?.name is { } name)
                content[name] = file.md5;
        return content;
    }

    /// <summary>So is one of an older client, which has noted no checksum.</summary>
    private bool IsWritableVersionFileWhole() =>
        Prefs.GetText(SD_RESVERSION_MD5) is var md5 && (md5 == "" || CheckMD5(md5, CommonHelper.GetFileMD5(WritableVersionFile)));

    /// <summary>At once, for a crash later on must not lose it.</summary>
    private void SaveResVersion(ulong version)
    {
        Prefs.Set(SD_RESVERSION, version.ToString());
        Prefs.Set(SD_RESVERSION_MD5,
            File.Exists(WritableVersionFile) ? CommonHelper.GetFileMD5(WritableVersionFile) ?? "" : "");
        Prefs.Save();
    }
}

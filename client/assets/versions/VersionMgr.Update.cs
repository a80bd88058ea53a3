using System.Collections;
using System.Security.Cryptography;
using Engine;

namespace Kestrun.Game;

/// <content>The hot update: what the server has, what of it is missing here, and when it counts as done.</content>
public sealed partial class VersionMgr
{
    private const int TRY_COUNT = 2;
    /// <summary>Seconds for each try.</summary>
    private const float PATIENCE = 4;

    /// <summary>The server's files; known since this run has read the server's version file.</summary>
    private OrderedDictionary<string, VersionFile.FileInfoStruct>? mUpdateVersionFile;
    /// <summary>The version that they are of.</summary>
    private ulong mUpdateResVersion;
    /// <summary>The version file in the update folder is the one of this table, and waits for its files.</summary>
    private bool mIsUpdateOpen;
    /// <summary>Changed files that are here already: what has one open may have the old one.</summary>
    private readonly List<string> mFetchedBefore = [];
    /// <summary>Counts the starts of this run.</summary>
    private int mStart;

    private static string DownloadedVersionFile => CommonHelper.PathCombine(Places.updatePath, VERSION_FILE_NAME);

    /// <summary>
    /// A routine that fetches the server's version file and finds out what is missing. Ends with
    /// <see cref="KxEventType.OnUpdateFileComplete"/>, or with an error in the progress record.
    /// </summary>
    public IEnumerator LoadUpdateVersionFile(ulong serverResVer)
    {
        int start = mStart;
        ulong resVersion = GetUseResVersion();
        string url = CommonHelper.PathCombine(Places.serverResFilesRootUrl, COMPRESS_VERSION_FILE_NAME);
        LogHelper.Info("Downloading updated version file...\n" + url);
        using var fetch = new WWWTask(url, TRY_COUNT, false, PATIENCE);
        yield return KxCoroutine.Execute(fetch.Execute());
        if (start != mStart)
            yield break;
        if (fetch.www is not { Error: null } answer)
        {
            ShowError(MessageCode.ERROR_RESOURCES_DOWNLOAD_VERSION);
            yield break;
        }
        // Anybody can make an archive: nothing of it comes among the game's files but the version file, once that is
        // known to be the publisher's. Another game of the same player may unpack its update meanwhile.
        string folder = Files.NameBeside(CommonHelper.PathCombine(Places.updatePath, "version"));
        string archive = CommonHelper.PathCombine(folder, COMPRESS_VERSION_FILE_NAME);
        if (!TrySave(archive, answer.Bytes))
        {
            ShowError(MessageCode.ERROR_RESOURCES_SAVE_AB, COMPRESS_VERSION_FILE_NAME);
            yield break;
        }
        var unpack = new DecompressJob(folder, [archive], true);
        yield return KxCoroutine.Execute(unpack.Execute());
        VersionFile? version = start == mStart ? TakeVersionFile(folder, resVersion) : null;
        CommonHelper.DeleteDirectory(folder, 1);
        if (start != mStart)
            yield break;
        if (unpack.Error is not null)
        {
            string text = GlobalContext.langManager.GetTextFormat(
                MessageCode.ERROR_RESOURCES_DECOMPRESS_AB, COMPRESS_VERSION_FILE_NAME);
            LogHelper.Error($"{text}, fileName:{COMPRESS_VERSION_FILE_NAME}");
        }
        if (version is null)
        {
            ShowError(MessageCode.ERROR_RESOURCES_LOAD_VERSION);
            yield break;
        }
        mUpdateVersionFile = GetDictsByVersionFiles(version, true);
        mUpdateResVersion = resVersion;
        mIsUpdateOpen = true;
        TakePreloadLists(version);
        DelUnuseFileOnUpdate();
        GenarateUpdateList();
        CheckIsFinishDownloadAllAB();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnUpdateFileComplete, 0L);
    }

    /// <summary>Deletes downloads that the server's version doesn't have any more.</summary>
    public void DelUnuseFileOnUpdate()
    {
        lock (mLock)
        {
            bool isRecordChanged = false;
            // A start with the package's files knows only by the record what else was downloaded.
            foreach (string name in mCurVersionFile!.Keys.Union(mRecordFileInSd!.Keys).Except(mUpdateVersionFile!.Keys).ToArray())
            {
                // A later version may bring it back: then it must not count as here.
                isRecordChanged |= mRecordFileInSd.Remove(name);
                mAfterUpdateDic.Remove(name);
                Files.TryDelete(GetDownloadPath(name));
                Files.TryDelete(GetDownloadPath(name) + GlobalConstant.RESOURCES_MANIFEST_EXT);
            }
            if (isRecordChanged)
                TryWriteRecord();
        }
    }

    /// <summary>Finds the server's files that are neither here nor in the package.</summary>
    public void GenarateUpdateList()
    {
        CheckAppFile();
        lock (mLock)
        {
            // Another login may find a still newer version, while files of the last one are missing.
            mCoreUpdateDic.Clear();
            mAfterUpdateDic.Clear();
            mFetchedBefore.Clear();
            foreach (VersionFile.FileInfoStruct file in mUpdateVersionFile!.Values)
            {
                if (IsUnchanged(file))
                    continue;
                // An update that was cut off may have fetched it already, and the version may go back to what the package has.
                file.InitLoadPath(true);
                if (IsFileInSd(file, true) || IsSurelyInApp(file))
                {
                    mFetchedBefore.Add(file.name);
                    continue;
                }
                file.loadPath = file.sdFilePath;
                AddMissingResourceFile(file);
            }
            LogHelper.Info($"find mCoreUpdateDic count = {mCoreUpdateDic.Files.Count} size = {mCoreUpdateDic.Size}");
            LogHelper.Info($"find mAfterUpdateDic count = {mAfterUpdateDic.Files.Count} size = {mAfterUpdateDic.Size}");
        }
    }

    /// <summary>The changed files that needn't be fetched any more.</summary>
    public List<string> GetFetchedBefore() => mFetchedBefore;

    /// <summary>There is nothing new on the server. Finds the files of the current version that aren't here.</summary>
    public void InitMissResourceFiles()
    {
        if (mCurVersionFile is null)
            return;
        CheckAppFile();
        LogHelper.Info("GetMissingResourceFiles generate miss files");
        lock (mLock)
        {
            mAfterUpdateDic.Clear();
            foreach (VersionFile.FileInfoStruct file in mCurVersionFile.Values)
            {
                bool isDownloaded = IsFileInSd(file, true);
                bool isPacked = !isDownloaded && IsContentInApp(file);
                file.loadPath = isPacked ? file.localFullFilePath : file.sdFilePath;
                if (!isDownloaded && !isPacked)
                    AddMissingResourceFile(file);
            }
        }
    }

    /// <summary>
    /// Once nothing is missing, the server's version file becomes the one of the writable copy. One that an earlier run
    /// left behind doesn't: nobody knows whether its files came.
    /// </summary>
    public void CheckIsFinishDownloadAllAB()
    {
        lock (mLock)
        {
            if (mCoreUpdateDic.Files.Count > 0 || mAfterUpdateDic.Files.Count > 0)
                return;
        }
        if (!mIsUpdateOpen || !File.Exists(DownloadedVersionFile))
            return;
        DropWithdrawnDownloads();
        try
        {
            Files.Move(DownloadedVersionFile, WritableVersionFile);
        }
        catch (FileNotFoundException)
        {
            // Another game of the same player was faster.
        }
        mIsUpdateOpen = false;
        SaveResVersion(Math.Max(GetResVersion(), mUpdateResVersion));
    }

    /// <summary>
    /// Where the version went back to what the package has, the download in between would go before it at the next start,
    /// which looks at names alone.
    /// </summary>
    private void DropWithdrawnDownloads()
    {
        lock (mLock)
        {
            List<VersionFile.FileInfoStruct> withdrawn = [.. mUpdateVersionFile!.Values.Where(
                file => file.loadPath != file.sdFilePath && mRecordFileInSd!.ContainsKey(file.name))];
            if (withdrawn.Count == 0)
                return;
            withdrawn.ForEach(file => mRecordFileInSd!.Remove(file.name));
            TryWriteRecord();
            withdrawn.ForEach(file => Files.TryDelete(file.sdFilePath));
        }
    }

    /// <summary>Its files are those of the disk, but not yet those that count.</summary>
    private void DropUpdate()
    {
        mStart++;
        currentResVersion = 0;
        mUpdateVersionFile = null;
        mFetchedBefore.Clear();
        lock (mLock)
        {
            mCoreUpdateDic.Clear();
            mAfterUpdateDic.Clear();
        }
        if (mIsUpdateOpen || mIsUpdateAside)
            GlobalContext.resMgr.CloseAll();
        mIsUpdateOpen = false;
    }

    /// <returns>Null, and the update folder as it was, when it can't be used.</returns>
    private VersionFile? TakeVersionFile(string folder, ulong resVersion)
    {
        byte[]? bytes = CommonHelper.ReadBinFile(CommonHelper.PathCombine(folder, VERSION_FILE_NAME));
        if (bytes is null || !IsSigned(folder, bytes, resVersion))
            return null;
        using var text = new StreamReader(new MemoryStream(bytes));
        return CommonHelper.GetVersionFile(text.ReadToEnd()) is { } version && TrySave(DownloadedVersionFile, bytes)
            ? version
            : null;
    }

    /// <summary>A game without the publisher's key takes what its server gives.</summary>
    private static bool IsSigned(string folder, byte[] versionFile, ulong resVersion)
    {
        string key = GlobalContext.logManager.GetPlatFormCfg().GetValue(CipherKeys.UPDATE);
        if (key == "")
            return true;
        byte[]? signature = CommonHelper.ReadBinFile(CommonHelper.PathCombine(folder, UpdateSignature.FILE_NAME));
        try
        {
            if (signature is not null && UpdateSignature.IsRight(key, resVersion, versionFile, signature))
                return true;
            LogHelper.Error($"The update isn't version {resVersion} of the game's publisher: its signature is wrong.");
        }
        catch (CryptographicException e)
        {
            LogHelper.Error($"The update's signature can't be checked: {e.Message}");
        }
        return false;
    }

    private bool IsUnchanged(VersionFile.FileInfoStruct file) =>
        mCurVersionFile?.GetValueOrDefault(file.name) is { } current &&
        CheckMD5(file.md5, current.md5) &&
        (IsFileInSd(current, true) || IsContentInApp(file));

    private static bool TrySave(string path, byte[] bytes)
    {
        try
        {
            Files.Replace(path, bytes);
            return true;
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            LogHelper.Error(e.ToString());
            return false;
        }
    }

    private static void ShowError(int message, params object[] values) =>
        GlobalContext.progressInfo.SetError(GlobalContext.langManager.GetTextFormat(message, values));
}

using System.Collections;
using System.Security.Cryptography;
using Engine;

namespace Kestrun.Game;

/// <content>
/// The hot update: compares the server's version with the files on this device, and finishes the update when nothing is
/// missing any more.
/// </content>
public sealed partial class VersionMgr
{
    private const int TRY_COUNT = 2;
    /// <summary>Seconds in which the server has to answer each request for the version file.</summary>
    private const float ANSWER_TIMEOUT = 4;

    /// <summary>The files of the server's version by name; null until its version file was downloaded.</summary>
    private OrderedDictionary<string, VersionFile.FileInfoStruct>? mUpdateVersionFile;
    /// <summary>The version number that belongs to <see cref="mUpdateVersionFile"/>.</summary>
    private ulong mUpdateResVersion;
    /// <summary>
    /// True from the download of the server's version file until all of its files are on this device. Until then, the
    /// version file waits in the update folder.
    /// </summary>
    private bool mIsUpdatePending;
    /// <summary>
    /// The names of the changed files that are on this device already. Their open bundles may still use the old files.
    /// </summary>
    private readonly List<string> mAlreadyFetchedFiles = [];
    /// <summary>
    /// Increases with each new login. A routine that finds another number than at its start belongs to an earlier
    /// login, and ends.
    /// </summary>
    private int mStartCount;

    private static string DownloadedVersionPath => CommonHelper.PathCombine(AppManager.updatePath, VERSION_FILE_NAME);

    /// <summary>
    /// A routine that downloads the server's version file and finds out which files are missing. At its end it raises
    /// <see cref="KxEventType.OnUpdateFileComplete"/>, or sets the error in <see cref="GlobalContext.progressInfo"/>.
    /// </summary>
    /// <param name="serverResVer">Has no effect. The version is the newest one on this device or on the server.</param>
    public IEnumerator LoadUpdateVersionFile(ulong serverResVer)
    {
        int startCount = mStartCount;
        ulong resVersion = GetUseResVersion();
        string url = CommonHelper.PathCombine(AppManager.serverResFilesRootUrl, COMPRESS_VERSION_FILE_NAME);
        LogHelper.Info("Downloading updated version file...\n" + url);
        using var download = new WWWTask(url, TRY_COUNT, askForRetryAfterFailed: false, ANSWER_TIMEOUT);
        yield return KxCoroutine.Execute(download.Execute());
        if (startCount != mStartCount)
            yield break;
        WebRequest? response = download.www;
        if (response is null || response.Error is not null)
        {
            ShowError(MessageCode.ERROR_RESOURCES_DOWNLOAD_VERSION);
            yield break;
        }
        yield return UnpackAndBeginUpdate(response.Bytes, resVersion, startCount);
    }

    /// <summary>
    /// A routine that unpacks the archive with the server's version file, checks the file and begins the update.
    /// </summary>
    /// <param name="startCount">
    /// The value of <see cref="mStartCount"/> when the download began. If it has changed, the archive isn't used.
    /// </param>
    private IEnumerator UnpackAndBeginUpdate(byte[] archiveBytes, ulong resVersion, int startCount)
    {
        // Unpack the archive in a folder of its own. Anybody could have made the archive, so none of its files may
        // replace a file of the game before the signature was checked. The folder's name is unique, because another
        // game of the same player may be updating, too.
        string folder = Files.GetUnfinishedName(CommonHelper.PathCombine(AppManager.updatePath, "version"));
        string archive = CommonHelper.PathCombine(folder, COMPRESS_VERSION_FILE_NAME);
        bool isArchiveSaved = TrySaveFile(archive, archiveBytes);
        if (!isArchiveSaved)
        {
            ShowError(MessageCode.ERROR_RESOURCES_SAVE_AB, COMPRESS_VERSION_FILE_NAME);
            yield break;
        }

        var unpacking = new DecompressJob(folder, [archive], deleteSrcFile: true);
        yield return KxCoroutine.Execute(unpacking.Execute());

        bool isStillWanted = startCount == mStartCount;
        VersionFile? version = null;
        if (isStillWanted)
            version = ReadAndSaveVersionFile(folder, resVersion);
        CommonHelper.DeleteDirectory(folder, tryCount: 1);
        if (!isStillWanted)
            yield break;

        if (unpacking.Error is not null)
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
        BeginUpdate(version, resVersion);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnUpdateFileComplete, 0L);
    }

    /// <summary>Compares the server's version with the files on this device.</summary>
    private void BeginUpdate(VersionFile version, ulong resVersion)
    {
        mUpdateVersionFile = GetDictsByVersionFiles(version, isNeedCheckMd5: true);
        mUpdateResVersion = resVersion;
        mIsUpdatePending = true;
        SetPreloadLists(version);
        DelUnuseFileOnUpdate();
        GenarateUpdateList();
        CheckIsFinishDownloadAllAB();
    }

    /// <summary>Deletes the downloads that the server's version doesn't have any more.</summary>
    public void DelUnuseFileOnUpdate()
    {
        lock (mLock)
        {
            // If this start uses the package's version file, the other downloads are only listed in the record.
            IEnumerable<string> knownNames = mCurVersionFile!.Keys.Union(mRecordFileInSd!.Keys);
            bool isRecordChanged = false;
            foreach (string name in knownNames.Except(mUpdateVersionFile!.Keys).ToArray())
            {
                // Remove the file from the record, too. Otherwise it would count as downloaded if a later version has
                // it again.
                bool wasRecorded = mRecordFileInSd.Remove(name);
                isRecordChanged |= wasRecorded;
                mAfterUpdateDic.Remove(name);
                Files.TryDelete(GetDownloadPath(name));
                Files.TryDelete(GetDownloadPath(name) + GlobalConstant.RESOURCES_MANIFEST_EXT);
            }
            if (isRecordChanged)
                WriteDownloadRecordOrLogError();
        }
    }

    /// <summary>Finds the files of the server's version that have to be downloaded.</summary>
    public void GenarateUpdateList()
    {
        CheckAppFile();
        lock (mLock)
        {
            // The sets may still contain missing files of an older version.
            mCoreUpdateDic.Clear();
            mAfterUpdateDic.Clear();
            mAlreadyFetchedFiles.Clear();
            foreach (VersionFile.FileInfoStruct file in mUpdateVersionFile!.Values)
            {
                if (IsUnchanged(file))
                    continue;
                // An earlier update that was interrupted may have downloaded the file. Or the server went back to a
                // version whose files are in the package.
                file.InitLoadPath(isNeedCheckMd5: true);
                if (IsFileInSd(file, isNeedCheckMD5: true) || IsPackedWithSameChecksum(file))
                {
                    mAlreadyFetchedFiles.Add(file.name);
                    continue;
                }
                file.loadPath = file.sdFilePath;
                AddMissingResourceFile(file);
            }
            LogHelper.Info($"find mCoreUpdateDic count = {mCoreUpdateDic.Files.Count} size = {mCoreUpdateDic.Size}");
            LogHelper.Info($"find mAfterUpdateDic count = {mAfterUpdateDic.Files.Count} size = {mAfterUpdateDic.Size}");
        }
    }

    /// <summary>
    /// Returns the names of the changed files that don't have to be downloaded, because they are on this device
    /// already.
    /// </summary>
    public List<string> GetAlreadyFetchedFiles() => mAlreadyFetchedFiles;

    /// <summary>
    /// Finds the files of the current version that are still missing. Must be called when the server has no newer
    /// version.
    /// </summary>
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
                bool isDownloaded = IsFileInSd(file, isNeedCheckMD5: true);
                bool isPacked = !isDownloaded && CanUsePackedFile(file);
                file.loadPath = isPacked ? file.localFullFilePath : file.sdFilePath;
                if (!isDownloaded && !isPacked)
                    AddMissingResourceFile(file);
            }
        }
    }

    /// <summary>
    /// Finishes the update if no file is missing any more: moves the server's version file into the folder for
    /// downloads. A version file that an earlier run of the game has left in the update folder isn't moved, because its
    /// files may be missing.
    /// </summary>
    public void CheckIsFinishDownloadAllAB()
    {
        lock (mLock)
        {
            if (mCoreUpdateDic.Files.Count > 0 || mAfterUpdateDic.Files.Count > 0)
                return;
        }
        if (!mIsUpdatePending || !File.Exists(DownloadedVersionPath))
            return;
        DeleteUnusedDownloads();
        try
        {
            Files.Move(DownloadedVersionPath, WritableVersionPath);
        }
        catch (FileNotFoundException)
        {
            // Another game of the same player has just moved the version file.
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            // On Windows another program may have the old version file open. The game can go on, because all files of
            // the update are on this device. The next start finishes the update without downloading them again.
            LogHelper.Warning($"The update can't be finished yet: {e.Message}");
            return;
        }
        mIsUpdatePending = false;
        SaveResVersion(Math.Max(GetResVersion(), mUpdateResVersion));
    }

    /// <summary>
    /// Deletes downloads that the new version doesn't use, because the package has the right content of these files.
    /// Otherwise the next start would prefer the downloads to the package's files, because it only compares names.
    /// </summary>
    private void DeleteUnusedDownloads()
    {
        lock (mLock)
        {
            var unused = new List<VersionFile.FileInfoStruct>();
            foreach (VersionFile.FileInfoStruct file in mUpdateVersionFile!.Values)
            {
                bool usesPackage = file.loadPath != file.sdFilePath;
                if (usesPackage && mRecordFileInSd!.ContainsKey(file.name))
                    unused.Add(file);
            }
            if (unused.Count == 0)
                return;
            // Write the record first, so that it never names a file that doesn't exist.
            foreach (VersionFile.FileInfoStruct file in unused)
                mRecordFileInSd!.Remove(file.name);
            WriteDownloadRecordOrLogError();
            foreach (VersionFile.FileInfoStruct file in unused)
                Files.TryDelete(file.sdFilePath);
        }
    }

    /// <summary>
    /// Forgets the server's version and the missing files. Files that an unfinished update has downloaded stay on the
    /// disk, but bundles that were opened from them are closed.
    /// </summary>
    private void ResetUpdate()
    {
        mStartCount++;
        currentResVersion = 0;
        mUpdateVersionFile = null;
        mAlreadyFetchedFiles.Clear();
        lock (mLock)
        {
            mCoreUpdateDic.Clear();
            mAfterUpdateDic.Clear();
        }
        // The next login may use other files than those from which the open bundles were read.
        if (mIsUpdatePending || mAreOpenBundlesOutdated)
            GlobalContext.resMgr.CloseAllBundles();
        mIsUpdatePending = false;
    }

    /// <summary>Reads a downloaded version file. If it is valid and signed, saves it in the update folder.</summary>
    /// <returns>Null if it isn't valid, or can't be saved.</returns>
    private VersionFile? ReadAndSaveVersionFile(string folder, ulong resVersion)
    {
        byte[]? bytes = CommonHelper.ReadBinFile(CommonHelper.PathCombine(folder, VERSION_FILE_NAME));
        if (bytes is null || !HasValidSignature(folder, bytes, resVersion))
            return null;
        VersionFile? version = ParseVersionFile(bytes);
        if (version is null)
            return null;
        bool isSaved = TrySaveFile(DownloadedVersionPath, bytes);
        return isSaved ? version : null;
    }

    /// <summary>
    /// Checks the publisher's signature, and logs an error if it is wrong. Always true if the game's settings have no
    /// key of the publisher.
    /// </summary>
    private static bool HasValidSignature(string folder, byte[] versionFile, ulong resVersion)
    {
        string publisherKey = GlobalContext.logManager.GetPlatFormCfg().GetValue(CipherKeys.UPDATE);
        // Without this key, the game accepts all updates.
        if (publisherKey == "")
            return true;
        byte[]? signature = CommonHelper.ReadBinFile(CommonHelper.PathCombine(folder, UpdateSignature.FILE_NAME));
        try
        {
            if (signature is not null && UpdateSignature.IsValid(publisherKey, resVersion, versionFile, signature))
                return true;
            LogHelper.Error($"The update isn't version {resVersion} of the game's publisher: its signature is wrong.");
        }
        catch (CryptographicException e)
        {
            LogHelper.Error($"The update's signature can't be checked: {e.Message}");
        }
        return false;
    }

    /// <summary>
    /// True if the current version has the file with the same content, and the file is on this device.
    /// </summary>
    private bool IsUnchanged(VersionFile.FileInfoStruct file)
    {
        VersionFile.FileInfoStruct? current = mCurVersionFile?.GetValueOrDefault(file.name);
        if (current is null || !CheckMD5(file.md5, current.md5))
            return false;
        return IsFileInSd(current, isNeedCheckMD5: true) || CanUsePackedFile(file);
    }

    private static bool TrySaveFile(string path, byte[] bytes)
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

    /// <summary>Shows a text of the current language as the error of the start.</summary>
    private static void ShowError(int message, params object[] values) =>
        GlobalContext.progressInfo.SetError(GlobalContext.langManager.GetTextFormat(message, values));
}

using System.Collections;
using System.Security.Cryptography;
using Engine;

namespace Kestrun.Game;

/// <content>The hot update: what the server has, what of it is missing here, and when it counts as done.</content>
public sealed partial class VersionMgr
{
    private const int TRY_COUNT = 2;

    /// <summary>The server's files; known since this run has read the server's version file.</summary>
    private OrderedDictionary<string, VersionFile.FileInfoStruct>? mUpdateVersionFile;
    /// <summary>The version that they are of.</summary>
    private ulong mUpdateResVersion;
    /// <summary>The version file in the update folder is the one of this table, and waits for its files.</summary>
    private bool mIsUpdateOpen;

    private string DownloadedVersionFile => CommonHelper.PathCombine(Places.updatePath, VERSION_FILE_NAME);

    /// <summary>
    /// A routine that fetches the server's version file and finds out what is missing. Ends with
    /// <see cref="KxEventType.OnUpdateFileComplete"/>, or with an error in the progress record.
    /// </summary>
    public IEnumerator LoadUpdateVersionFile(ulong serverResVer)
    {
        ulong resVersion = GetUseResVersion();
        string url = CommonHelper.PathCombine(Places.serverResFilesRootUrl, COMPRESS_VERSION_FILE_NAME);
        LogHelper.Info("Downloading updated version file...\n" + url);
        using var fetch = new WWWTask(url, TRY_COUNT, false);
        yield return KxCoroutine.Execute(fetch.Execute());
        if (fetch.www is not { Error: null } answer)
        {
            GlobalContext.progressInfo.SetError(
                GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_RESOURCES_DOWNLOAD_VERSION));
            yield break;
        }

        string archive = CommonHelper.PathCombine(Places.updatePath, COMPRESS_VERSION_FILE_NAME);
        // Files of the last version may still come in: they must not carry this one into the writable copy.
        mIsUpdateOpen = false;
        SaveArchive(archive, answer.Bytes);
        File.Delete(DownloadedVersionFile);
        File.Delete(Path.ChangeExtension(DownloadedVersionFile, ".sig"));
        var unpack = new DecompressJob(Places.updatePath, [archive], true);
        yield return KxCoroutine.Execute(unpack.Execute());
        if (unpack.Error is not null)
        {
            string text = GlobalContext.langManager.GetTextFormat(
                MessageCode.ERROR_RESOURCES_DECOMPRESS_AB, COMPRESS_VERSION_FILE_NAME);
            LogHelper.Error($"{text}, fileName:{COMPRESS_VERSION_FILE_NAME}");
        }

        if (!IsSigned(DownloadedVersionFile) ||
            CommonHelper.GetVersionFile(CommonHelper.ReadTxtFile(DownloadedVersionFile)) is not { } version)
        {
            File.Delete(DownloadedVersionFile);
            GlobalContext.progressInfo.SetError(
                GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_RESOURCES_LOAD_VERSION));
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
            foreach (VersionFile.FileInfoStruct file in mCurVersionFile!.Values)
            {
                if (mUpdateVersionFile!.ContainsKey(file.name))
                    continue;
                // A later version may bring it back: then it must not count as here.
                isRecordChanged |= mRecordFileInSd!.Remove(file.name);
                mAfterUpdateDic.Remove(file.name);
                TryDelete(file.sdFilePath);
                TryDelete(file.sdFilePath + GlobalConstant.RESOURCES_MANIFEST_EXT);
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
            foreach (VersionFile.FileInfoStruct file in mUpdateVersionFile!.Values)
            {
                if (IsUnchanged(file))
                    continue;
                file.loadPath = file.sdFilePath;
                // An update that was cut off may have fetched it already.
                if (!CheckMD5(mRecordFileInSd!.GetValueOrDefault(file.name), file.md5))
                    AddMissingResourceFile(file);
            }
            LogHelper.Info($"find mCoreUpdateDic count = {mCoreUpdateDic.Files.Count} size = {mCoreUpdateDic.Size}");
            LogHelper.Info($"find mAfterUpdateDic count = {mAfterUpdateDic.Files.Count} size = {mAfterUpdateDic.Size}");
        }
    }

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
        File.Move(DownloadedVersionFile, WritableVersionFile, overwrite: true);
        mIsUpdateOpen = false;
        SaveResVersion(Math.Max(GetResVersion(), mUpdateResVersion));
    }

    /// <summary>
    /// An update brings scripts, which run. The checksums of all its files stand in the version file, so its signature is
    /// good for all of them. A game without the publisher's key takes what its server gives.
    /// </summary>
    private static bool IsSigned(string versionFile)
    {
        string key = GlobalContext.logManager.GetPlatFormCfg().GetValue(CipherKeys.UPDATE);
        if (key == "" || !File.Exists(versionFile))
            return true;
        string signature = Path.ChangeExtension(versionFile, ".sig");
        using var publisher = ECDsa.Create();
        publisher.ImportSubjectPublicKeyInfo(Convert.FromBase64String(key), out _);
        if (File.Exists(signature) && publisher.VerifyData(
            File.ReadAllBytes(versionFile), File.ReadAllBytes(signature), HashAlgorithmName.SHA256))
            return true;
        LogHelper.Error("The update doesn't come from the game's publisher: its signature is missing or wrong.");
        return false;
    }

    private bool IsUnchanged(VersionFile.FileInfoStruct file) =>
        mCurVersionFile?.GetValueOrDefault(file.name) is { } current &&
        CheckMD5(file.md5, current.md5) &&
        (IsFileInSd(current, true) || IsContentInApp(file));

    private static void SaveArchive(string path, byte[] bytes)
    {
        try
        {
            Files.Replace(path, bytes);
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            GlobalContext.progressInfo.SetError(e.Message);
            LogHelper.Error(e.ToString());
        }
    }

    private static void TryDelete(string path)
    {
        try
        {
            File.Delete(path);
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            // It only takes up room.
        }
    }
}

using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <summary>Downloads lists of versioned files for an owner, which checks and installs each file.</summary>
[Given]
public interface IResDownloader
{
    /// <summary>The last error. <see cref="errorFileName"/> and <see cref="errorUrl"/> say where it happened.</summary>
    string? error { get; }
    bool hasError { get; }
    string? errorFileName { get; }
    string? errorUrl { get; }
    /// <summary>True if the files are downloaded without showing the player the progress or any question.</summary>
    bool Silent { get; }

    void SetMaxDownloadCount(int maxCount);
    void SetDownloadContext(string downloadDirPath, string downloadUrl);
    IEnumerator DownloadFiles(long uid, List<FileInfoStruct> fileInfos,
        ResSpeedDownloader.FileDownloadEndCallback onFileDownloadEndCallback,
        ResSpeedDownloader.RetryStartCallback onRetryStartCallback, bool silent);
    void CancelDownload();
    void SetPreferedFile(string fileName, bool immediate);
    void GetDownloadedInfo(out long downloadedSize, out long totalSize, out double speed);
    /// <summary>Updates the running transfers. Must be called once in each frame.</summary>
    void Update();
    void Pause();
    void Continue();
    bool IsFinish();
    void SetSpeedLimited(bool isLimit);
    void RemoveList(List<FileInfoStruct> fileList);
}

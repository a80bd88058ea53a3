using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <summary>Fetches lists of versioned files for an owner, which looks after each file that has come.</summary>
[Given]
public interface IResDownloader
{
    /// <summary>The last error, with the file and the address that it belongs to.</summary>
    string? error { get; }
    bool hasError { get; }
    string? errorFileName { get; }
    string? errorUrl { get; }
    /// <summary>Neither progress nor questions are shown.</summary>
    bool Silent { get; }

    void SetMaxDownloadCount(int maxCount);
    void SetDownloadContext(string downloadDirPath, string downloadUrl);
    IEnumerator DownloadFiles(long uid, List<FileInfoStruct> fileInfos,
        ResSpeedDownloader.FileDownloadEndCallback onFileDownloadEndCallback,
        ResSpeedDownloader.RetryStartCallback onRetryStartCallback, bool silent);
    void CancelDownload();
    void SetPreferedFile(string fileName, bool immediate);
    void GetDownloadedInfo(out long downloadedSize, out long totalSize, out double speed);
    /// <summary>Once in a frame.</summary>
    void Update();
    void Pause();
    void Continue();
    bool IsFinish();
    void SetSpeedLimited(bool isLimit);
    void RemoveList(List<FileInfoStruct> fileList);
}

using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>Downloads the missing files of a scene before the player enters it.</content>
public sealed partial class HttpDownloadMgr
{
    private long mDownloadSceneId;
    private string mCurDownloadSceneName = "";
    private bool mIsDownloadingSceneAB;

    public bool IsDownloadingSceneAB => mIsDownloadingSceneAB;

    /// <summary>
    /// A routine that downloads the missing files of a scene. <see cref="KxEventType.OnDownloadFileComplete"/> with the
    /// given ID reports the end, even if nothing is missing.
    /// </summary>
    public IEnumerator DownloadSceneAB(long uid, string sceneName)
    {
        List<FileInfoStruct> files = FindMissingSceneFiles(sceneName);
        mIsDownloadingSceneAB = files.Count > 0;
        if (files.Count == 0)
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnDownloadFileComplete, uid);
            yield break;
        }
        mDownloadSceneId = uid;
        mCurDownloadSceneName = sceneName;
        string tips = GlobalContext.langManager.GetText(MessageCode.UPDATE_DOWNLOAD_FILES);
        GlobalContext.progressInfo.Set(tips, progress: 0, GlobalContext.ProgressType.DownloadRes, nextProgress: 1);
        StopAllDownload();
        int session = mSession;
        yield return null;
        // Do nothing if another login has begun meanwhile.
        if (session == mSession)
            yield return DownloadFiles(uid, files, silent: true, isHotFix: false);
    }

    /// <summary>
    /// Cancels a scene's download that takes too long, and starts again with the files that are still missing.
    /// </summary>
    public void ForceRestartDownloadScene()
    {
        if (!mIsDownloadingSceneAB)
            return;
        ClearLastDownloadInfo(isClearDownloadAB: true);
        KxCoroutine.Execute(DownloadSceneAB(mDownloadSceneId, mCurDownloadSceneName));
    }

    private static List<FileInfoStruct> FindMissingSceneFiles(string sceneName)
    {
        List<FileInfoStruct> files = [];
        string? sceneBundle = GlobalContext.resMgr.GetSceneABName(sceneName);
        if (string.IsNullOrEmpty(sceneBundle))
            return files;
        VersionMgr versions = GlobalContext.verMgr;
        List<string> dependencies = GlobalContext.resMgr.GetABDependencies(sceneBundle, allDependencies: true)!;
        foreach (string name in dependencies.Append(sceneBundle))
        {
            FileInfoStruct? file = versions.GetFileVerInfo(name);
            if (file is null || !versions.IsMissingResourceFile(file.name))
                continue;
            if (!versions.IsFileInSd(file, isNeedCheckMD5: true))
                files.Add(file);
        }
        return files;
    }
}

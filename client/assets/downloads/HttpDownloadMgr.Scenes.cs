using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>What a scene needs, before it is entered.</content>
public sealed partial class HttpDownloadMgr
{
    private long mDownloadSceneId;
    private string mCurDownloadSceneName = "";
    private bool mIsDownloadingSceneAB;

    public bool IsDownloadingSceneAB => mIsDownloadingSceneAB;

    /// <summary>
    /// A routine that fetches what is missing of a scene. With the given number,
    /// <see cref="KxEventType.OnDownloadFileComplete"/> tells of the end, also when nothing is missing.
    /// </summary>
    public IEnumerator DownloadSceneAB(long uid, string sceneName)
    {
        VersionMgr versions = GlobalContext.verMgr;
        List<FileInfoStruct> files = [];
        if (GlobalContext.resMgr.GetSceneABName(sceneName) is { Length: > 0 } scene)
            foreach (string name in GlobalContext.resMgr.GetABDependencies(scene, true)!.Append(scene))
                if (versions.GetFileVerInfo(name) is { } file && versions.IsMissingResourceFile(file.name) &&
                    !versions.IsFileInSd(file, true))
                    files.Add(file);

        mIsDownloadingSceneAB = files.Count > 0;
        if (files.Count == 0)
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnDownloadFileComplete, uid);
            yield break;
        }
        mDownloadSceneId = uid;
        mCurDownloadSceneName = sceneName;
        string tips = GlobalContext.langManager.GetText(MessageCode.UPDATE_DOWNLOAD_FILES);
        GlobalContext.progressInfo.Set(tips, 0, GlobalContext.ProgressType.DownloadRes, 1);
        StopAllDownload();
        int session = mSession;
        yield return null;
        if (session == mSession)
            yield return DownloadFiles(uid, files, true, false);
    }

    /// <summary>It takes too long: begins again with what is still missing.</summary>
    public void ForceRestartDownloadScene()
    {
        if (!mIsDownloadingSceneAB)
            return;
        ClearLastDownloadInfo(true);
        KxCoroutine.Execute(DownloadSceneAB(mDownloadSceneId, mCurDownloadSceneName));
    }
}

using System.Collections;
using Engine;
using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>
/// Updates the server list and the login notice. The scripts need these files only later, so the step doesn't wait for
/// the end of the downloads. <see cref="InitLuaNode"/> does that, and asks the player whether to try again after an
/// error.
/// </summary>
public sealed class DownloadServerListNode() : PNode(NodeDefine.DownloadServerList)
{
    private const string FOLDER = "Downloaded";
    private const int TRY_COUNT = 2;
    /// <summary>Seconds that each attempt to download a file may take.</summary>
    private const float ATTEMPT_TIMEOUT = 4;

    /// <summary>The node of the current login. Downloads of an earlier login are ignored.</summary>
    private static DownloadServerListNode? mCurrentNode;

    private int mRunningDownloads;
    private string? mError;

    public override void Excute()
    {
        if (!TryBeginWork())
            return;

        // From now on, OnDownloadEnded ignores the downloads of earlier logins.
        mCurrentNode = this;
        AppMgr app = GlobalContext.appMgr;
        PlatformManager platform = GlobalContext.platformManager;
        app.isGetServerListSuccess = !GlobalConstant.IS_NETWORK;
        app.serverListError = null;
        if (GlobalConstant.IS_NETWORK)
        {
            mRunningDownloads = 2;
            mError = null;
            string folder = CommonHelper.PathCombine(CommonHelper.GetExternalDataPath(), FOLDER);
            string root = platform.serverKey + "static/";
            string file = platform.GetChannelKey() + ".json";
            KxCoroutine.Execute(CheckAndDownloadFile(
                md5: app.serverListServer, CommonHelper.PathCombine(folder, "server.json"), $"{root}server/{file}"));
            KxCoroutine.Execute(CheckAndDownloadFile(
                md5: app.serverNotice, CommonHelper.PathCombine(folder, "notice.json"), $"{root}notice/login/{file}"));
        }

        // The next steps don't need these files, so don't wait for the downloads.
        Done();
    }

    /// <summary>Downloads a file, unless the local one already has the server's checksum.</summary>
    /// <param name="md5">The checksum that the server has sent.</param>
    private IEnumerator CheckAndDownloadFile(string md5, string path, string url)
    {
        // The file doesn't exist before the first login.
        string? localMd5 = File.Exists(path) ? CommonHelper.GetFileMD5(path) : null;
        string? error = null;
        if (!IsSameChecksum(localMd5, md5))
        {
            Log($"Downloading new file {Path.GetFileName(path)}. Local md5:{localMd5}, remote md5:{md5}.");
            // Each of these tries sends the request again if the server doesn't answer.
            for (int i = 0; i < TRY_COUNT; i++)
            {
                using var fetch = new WWWTask(url, TRY_COUNT, askForRetryAfterFailed: false, ATTEMPT_TIMEOUT);
                yield return fetch.Execute();
                error = SaveReply(fetch.www, url, path);
                if (error is not null)
                    continue;

                string? newMd5 = CommonHelper.GetFileMD5(path);
                if (IsSameChecksum(newMd5, md5))
                    break;
                // The downloaded file is kept anyway, because the server may have changed it after it sent the
                // checksum.
                LogHelper.Error($"Checking the MD5 of file:{Path.GetFileName(path)} failed after downloaded! Prev " +
                    $"local:{localMd5} cur local:{newMd5}, remote:{md5}. Retry count:{i}.");
            }
        }

        OnDownloadEnded(error);
    }

    /// <summary>Saves the file that the server has sent.</summary>
    /// <returns>An error message, or null after a success.</returns>
    private static string? SaveReply(WebRequest? reply, string url, string path)
    {
        if (reply is null || reply.Error is not null || IsWebPage(reply.Text))
            return LogAndFormatError(MessageCode.ERROR_START_DOWNLOAD_FILES, Path.GetFileName(url), reply?.Error);
        return SaveFile(path, reply.Bytes);
    }

    /// <summary>Called at the end of each download. The result is known when both have ended.</summary>
    private void OnDownloadEnded(string? error)
    {
        mError ??= error;
        mRunningDownloads--;
        // Another login may have started its own downloads meanwhile.
        bool isOfCurrentLogin = mCurrentNode == this;
        if (mRunningDownloads > 0 || !isOfCurrentLogin)
            return;

        GlobalContext.appMgr.serverListError = mError;
        GlobalContext.appMgr.isGetServerListSuccess = mError is null;
    }

    /// <summary>Saves a downloaded file. The old one stays until the new one is complete.</summary>
    /// <returns>An error message, or null after a success.</returns>
    private static string? SaveFile(string path, byte[] bytes)
    {
        try
        {
            Files.Replace(path, bytes);
            return null;
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            return LogAndFormatError(MessageCode.ERROR_RESOURCES_SAVE_AB, path, e.Message);
        }
    }

    /// <summary>
    /// Returns whether a text is a web page. A proxy may send a web page instead of any file, and a server may send one
    /// instead of a missing file.
    /// </summary>
    private static bool IsWebPage(string text) => text.TrimStart().StartsWith('<');

    private static string LogAndFormatError(int code, string file, string? cause)
    {
        string text = GlobalContext.langManager.GetTextFormat(code, file);
        LogHelper.Error($"{text} {cause}");
        return text;
    }

    private static bool IsSameChecksum(string? a, string? b) => string.Equals(a, b, StringComparison.OrdinalIgnoreCase);
}

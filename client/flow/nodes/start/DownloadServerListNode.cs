using System.Collections;
using Engine;
using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>
/// Brings the server list and the login notice up to date. It doesn't wait for them: the scripts need them only later,
/// see <see cref="InitLuaNode"/>, which also asks the player whether to try again.
/// </summary>
public sealed class DownloadServerListNode() : PNode(NodeDefine.DownloadServerList)
{
    private const string FOLDER = "Downloaded";
    private const int TRY_COUNT = 2;
    /// <summary>Seconds for each try.</summary>
    private const float PATIENCE = 4;

    /// <summary>Of the login that is under way. What an earlier one still waits for doesn't count any more.</summary>
    private static DownloadServerListNode? mLatest;

    private int mRunning;
    private string? mError;

    public override void Excute()
    {
        if (!TryLock())
            return;
        mLatest = this;
        AppMgr app = GlobalContext.appMgr;
        PlatformManager platform = GlobalContext.platformManager;
        app.isGetServerListSuccess = !GlobalConstant.IS_NETWORK;
        app.serverListError = null;
        if (GlobalConstant.IS_NETWORK)
        {
            mRunning = 2;
            mError = null;
            string folder = CommonHelper.PathCombine(CommonHelper.GetExternalDataPath(), FOLDER);
            string root = platform.serverKey + "static/";
            string file = platform.GetChannelKey() + ".json";
            KxCoroutine.Execute(CheckAndDownloadFile(
                app.serverListServer, CommonHelper.PathCombine(folder, "server.json"), $"{root}server/{file}"));
            KxCoroutine.Execute(CheckAndDownloadFile(
                app.serverNotice, CommonHelper.PathCombine(folder, "notice.json"), $"{root}notice/login/{file}"));
        }
        Done();
    }

    private IEnumerator CheckAndDownloadFile(string md5, string path, string url)
    {
        string? localMd5 = CommonHelper.GetFileMD5(path);
        string? error = null;
        if (!IsSame(localMd5, md5))
        {
            Log($"Downloading new file {Path.GetFileName(path)}. Local md5:{localMd5}, remote md5:{md5}.");
            for (int i = 0; i < TRY_COUNT; i++)
            {
                using var fetch = new WWWTask(url, TRY_COUNT, false, PATIENCE);
                yield return fetch.Execute();
                error = fetch.www is { Error: null } answer && !IsPage(answer.Text)
                    ? Save(path, answer.Bytes)
                    : Explain(MessageCode.ERROR_START_DOWNLOAD_FILES, Path.GetFileName(url), fetch.www?.Error);
                if (error is not null)
                    continue;
                string? newMd5 = CommonHelper.GetFileMD5(path);
                if (IsSame(newMd5, md5))
                    break;
                // It counts as fetched all the same: the server may have changed it since it told the checksum.
                LogHelper.Error($"Checking the MD5 of file:{Path.GetFileName(path)} failed after downloaded! Prev " +
                    $"local:{localMd5} cur local:{newMd5}, remote:{md5}. Retry count:{i}.");
            }
        }
        End(error);
    }

    /// <summary>Only when both have come, or given up, it is known how it went.</summary>
    private void End(string? error)
    {
        mError ??= error;
        if (--mRunning > 0 || mLatest != this)
            return;
        GlobalContext.appMgr.serverListError = mError;
        GlobalContext.appMgr.isGetServerListSuccess = mError is null;
    }

    /// <summary>The old file stays until the new one is whole.</summary>
    /// <returns>What went wrong.</returns>
    private static string? Save(string path, byte[] bytes)
    {
        try
        {
            Files.Replace(path, bytes);
            return null;
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            return Explain(MessageCode.ERROR_RESOURCES_SAVE_AB, path, e.Message);
        }
    }

    /// <summary>Proxies give them out in place of anything, and servers in place of what they lack.</summary>
    private static bool IsPage(string text) => text.TrimStart().StartsWith('<');

    private static string Explain(int code, string file, string? cause)
    {
        string text = GlobalContext.langManager.GetTextFormat(code, file);
        LogHelper.Error($"{text} {cause}");
        return text;
    }

    private static bool IsSame(string? a, string? b) => string.Equals(a, b, StringComparison.OrdinalIgnoreCase);
}

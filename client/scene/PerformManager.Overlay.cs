using System.Text;

namespace Kestrun.Game;

/// <content>A text with statistics about the running game, which scripts show on the screen.</content>
public sealed partial class PerformManager
{
    /// <summary>The number of frames between two updates of the text.</summary>
    private const int REFRESH_PERIOD = 10;
    /// <summary>The part of the package's date that the text shows: month, day and time.</summary>
    private static readonly Range mDatePart = 5..16;

    private readonly StringBuilder fpsMsg = new();
    private int fpsRefreshCount;
    private bool mIsShowFps;
    private string? sVersion;

    public void SetShowFpsInfo(bool isShown) => mIsShowFps = isShown;

    private void UpdateOverlay()
    {
        fpsRefreshCount++;
        if (fpsRefreshCount <= REFRESH_PERIOD)
            return;
        fpsRefreshCount = 0;

        fpsMsg.Clear();
        fpsMsg.Append(
            $"fps:{curFps} effect:{effectCount} value:{KxKeyValuePool.ValueCount}/{KxKeyValuePool.ListCount}\n");
        if (Scene is { } scene)
            AppendSceneStatistics(scene);
        if (GlobalContext.resMgr != null)
            fpsMsg.Append($"objs:{GlobalContext.resMgr.objCount} ABs:{GlobalContext.resMgr.abCount}\n");
        fpsMsg.Append(sVersion ??= GetPackDateText());
        // The second argument of this event is always 0.
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFpsUpdate, fpsMsg.ToString(), 0);
    }

    private void AppendSceneStatistics(SceneManager scene)
    {
        if (GlobalContext.protoManager != null)
        {
            // "sp" are messages that wait for reuse, "a" queued events about entities in view, and "p" other queued events.
            SpCache cache = SpCache.Instance;
            fpsMsg.Append($"net:{GlobalContext.protoManager.delay} ");
            fpsMsg.Append($"sp:{cache.GetSimpleCount()}/{cache.GetSendCount()}/{cache.GetRecvCount()} ");
            fpsMsg.Append($"a:{scene.GetAOICacheCount()} p:{scene.GetPushCacheCount()}\n");
        }
        fpsMsg.Append($"entity:{scene.GetInViewPlayerCount()}/{scene.GetInViewCount()}/{scene.GetEntityCount()}/");
        fpsMsg.Append($"{scene.GetEntityCacheCount()}/{scene.GetGOCacheCount()},");
        fpsMsg.Append($"M:{GlobalContext.GetGamePoolCount()},c:{GlobalContext.GetModelRTCount()}\n");
    }

    private static string GetPackDateText()
    {
        string date = GlobalContext.verMgr.publishDate;
        return date.Length < mDatePart.End.Value ? "" : $"pack at {date[mDatePart]}";
    }
}

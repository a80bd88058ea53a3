using System.Text;
using Engine;

namespace Kestrun.Game;

/// <summary>What the loading windows share: they show the progress record, whoever writes it.</summary>
public abstract class BaseLodingWindow
{
    private const float MEGABYTE = 1048576;
    private const float KILOBYTE = 1024;

    /// <summary>The extra text that is shown; −1 for the main one.</summary>
    protected int progressTipsIndex = -1;
    protected GlobalContext.ProgressType mProgressType;

    public virtual void Init()
    {
        GlobalContext.progressInfo.progress = 0;
        GlobalContext.progressInfo.nextProgress = 0;
    }

    public virtual void Uninit() { }
    public virtual void Loop() { }

    /// <summary>What is being done, how much has been downloaded, and what went wrong.</summary>
    public virtual string GetProgressTips(StringBuilder text, bool switchTips, bool showLoadingInfo)
    {
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        text.Clear();
        string[] extra = info.extraTips ?? [];
        if (switchTips && info.error is null && extra.Length > 0)
            progressTipsIndex = progressTipsIndex + 1 < extra.Length ? progressTipsIndex + 1 : -1;
        text.Append(progressTipsIndex >= 0 && progressTipsIndex < extra.Length ? extra[progressTipsIndex] : info.tips);

        if (showLoadingInfo && info.autoIncrement)
        {
            float done = info.downloadedSize / MEGABYTE;
            float whole = info.totalSize / MEGABYTE;
            info.progress = whole > 0 ? done / whole : 0;
            if (whole > 0)
                text.Append($"\n({done:F2}M/{whole:F2}M) {info.downloadedSpeed / KILOBYTE:F2}K/s");
        }
        if (info.error is not null)
            text.Append($"\nError: {info.error}");
        return text.ToString();
    }

    /// <summary>Puts a window's layout before the loading camera.</summary>
    protected static SceneObject? CreateWindow(string path)
    {
        SceneObject? camera = CommonHelper.GetLoadingUICameraGO();
        SceneObject? window = camera == null ? null : ResourceHelper.LoadGoInstance(path);
        if (window == null)
        {
            LogHelper.Error($"The loading window {path} can't be shown.");
            return null;
        }
        window.Transform.SetParent(camera!.Transform, keepWorld: false);
        if (window.Transform.Find("bar") is RectTransform bar)
        {
            bar.SceneObject.SetActive(true);
            CommonHelper.SetSizeFitScreen(bar);
        }
        return window;
    }

    /// <summary>Moves the record's progress a step towards the next one, and gives what to show.</summary>
    protected float StepProgress()
    {
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        if (info.progress >= 1 && mProgressType != info.type)
            info.progress = 0;
        else if (info.type != GlobalContext.ProgressType.DownloadRes)
            info.progress += (info.nextProgress - info.progress) * 0.1f;
        mProgressType = info.type;
        return info.progress;
    }
}

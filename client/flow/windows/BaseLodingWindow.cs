using System.Numerics;
using System.Text;
using Engine;
using Kestrun.Config;
using Kestrun.Node;

namespace Kestrun.Game;

/// <summary>What the loading windows share: they show the progress record, whoever writes it.</summary>
public abstract class BaseLodingWindow
{
    protected const float DEFAULT_TIPS_DURATION = 3;

    private const int ENTER_GAME_PICTURES = 1;
    private const int OTHER_PICTURES = 2;
    /// <summary>The part of the way that the bar moves in a frame.</summary>
    private const float BAR_STEP = 0.1f;
    /// <summary>The part that a download gets of what is left of the bar.</summary>
    private const float DOWNLOAD_SHARE = 0.75f;

    protected readonly StringBuilder stringBuilder = new();
    protected float loadTipsDuration = DEFAULT_TIPS_DURATION;
    protected float curLoadTipsTime;
    protected float curProgress;
    protected GlobalContext.ProgressType mProgressType;

    /// <summary>The extra text that is shown; −1 for the main one.</summary>
    private int progressTipsIndex = -1;
    private List<LoadingMsgConfig>? loadingMsgList;
    private float mDownloadStart;
    private SceneObject? mWindow;

    /// <summary>Those that are as wide as the screen, by their names.</summary>
    protected virtual string[] WideParts => [];

    public virtual void Init()
    {
        GlobalContext.progressInfo.progress = 0;
        GlobalContext.progressInfo.nextProgress = 0;
    }

    /// <summary>Takes the window off the screen.</summary>
    public virtual void Uninit() => EngineObject.Destroy(mWindow);

    public virtual void Loop() { }

    /// <summary>Spreads it over the screen: when it is made, and whenever the screen has another size.</summary>
    public void Fit()
    {
        if (mWindow == null)
            return;
        CommonHelper.SetSizeFitScreen(mWindow.Transform.Find("bar") as RectTransform);
        CommonHelper.SetSameRateScreenBg(Find<RectTransform>(mWindow, "bg"));
        foreach (string child in WideParts)
            CommonHelper.SetAssemblyLengthAdaptScreen(Find<RectTransform>(mWindow, child));
    }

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
            float done = CommonHelper.GetMB(info.downloadedSize);
            float whole = CommonHelper.GetMB(info.totalSize);
            info.progress = whole > 0 ? done / whole : 0;
            if (whole > 0)
                text.Append($"\n({done:F2}M/{whole:F2}M) {CommonHelper.GetKB(info.downloadedSpeed):F2}K/s");
        }
        if (info.error is not null)
            text.Append($"\nError: {info.error}");
        return text.ToString();
    }

    /// <summary>The picture behind the window; null for the one that it has.</summary>
    public virtual Sprite? GetBgSprite()
    {
        bool isEntering = GlobalContext.chainNodeMgr.curChainScheme == ChainScheme.EnterGame;
        int level = GetPlayerInfo().level;
        if (level <= 0 && !isEntering)
            return null;
        int type = isEntering ? ENTER_GAME_PICTURES : OTHER_PICTURES;
        List<LoadingPictureConfig> rows = GetLoadingTexList(Math.Max(level, 1)).FindAll(row => row.type == type);
        int total = rows.Sum(row => row.weight);
        return total > 0 ? LoadBgSprite(rows, RandomHelper.RandomInt(total, 0)) : null;
    }

    /// <summary>Puts a window's layout before a loading camera.</summary>
    protected SceneObject? CreateWindow(string path, SceneObject? camera)
    {
        SceneObject? window = camera == null ? null : ResourceHelper.LoadGoInstance(path);
        if (window == null)
        {
            LogHelper.Error($"The loading window {path} can't be shown.");
            return null;
        }
        window.Transform.SetParent(camera!.Transform, keepWorld: false);
        window.Transform.LocalScale = Vector3.One;
        window.Transform.LocalRotation = Quaternion.Identity;
        Transform? bar = window.Transform.Find("bar");
        if (bar != null)
            bar.SceneObject.SetActive(true);
        mWindow = window;
        return window;
    }

    protected static T? Find<T>(SceneObject window, string child) where T : Component
    {
        Transform? found = CommonHelper.FindChild(window.Transform, child);
        return found == null ? null : found.GetComponent<T>();
    }

    protected static void SetText(Text? view, string text)
    {
        if (view != null)
            view.Value = text;
    }

    /// <summary>How long a tip stays; false while the parameters don't say.</summary>
    protected bool TryLoadTipsDuration()
    {
        if (ConfigHelper.GetParamConfig() is not { } parameters ||
            !float.TryParse(parameters.GetValue("LoadingTipsDuration"), out float seconds))
            return false;
        loadTipsDuration = seconds;
        return true;
    }

    /// <summary>True each time a tip has stood long enough.</summary>
    protected bool IsTimeForTips()
    {
        curLoadTipsTime += Time.Delta;
        if (curLoadTipsTime < loadTipsDuration)
            return false;
        curLoadTipsTime = 0;
        return true;
    }

    /// <summary>
    /// Moves the bar towards the record's next progress. A download gets a part of what is left of it, and fills that with
    /// its bytes. So the bar never runs back.
    /// </summary>
    protected void ShowProgress(Text? percent, Slider? bar)
    {
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        if (info.type != mProgressType)
            mDownloadStart = curProgress;
        mProgressType = info.type;
        if (info.type == GlobalContext.ProgressType.DownloadRes)
        {
            float end = mDownloadStart + (1 - mDownloadStart) * DOWNLOAD_SHARE;
            curProgress = Math.Max(curProgress, float.Lerp(mDownloadStart, end, Math.Min(info.progress, 1)));
        }
        else
        {
            curProgress += Math.Max(info.nextProgress - curProgress, 0) * BAR_STEP;
            info.progress = curProgress;
        }
        SetProgress(curProgress, percent, bar);
    }

    protected static void SetProgress(float progress, Text? percent, Slider? bar)
    {
        SetText(percent, $"{(int)(progress * 100)}%");
        if (bar != null)
            bar.Value = progress;
    }

    /// <summary>Something worth knowing for a player of this level; the empty text when there is nothing.</summary>
    protected string GetTips()
    {
        if (loadingMsgList is null)
        {
            if (!GlobalContext.streamcfgManager.firstLoaded || ConnectHelper.connectParams.prof == 0)
                return "";
            // Nobody tells the level of who plays alone.
            int level = Math.Max(GetPlayerInfo().level, 1);
            loadingMsgList = [.. ConfigHelper.GetConfigs("loadingmsg").Cast<LoadingMsgConfig>().Where(row => IsWithin(row.level, level))];
        }
        if (loadingMsgList.Count == 0)
            return "";
        string tip = LoadingTips.Next(loadingMsgList).msg ?? "";
        return int.TryParse(tip, out int code) ? GlobalContext.langManager.GetText(code) : tip;
    }

    /// <summary>The role with which the player enters; all zero when there is none.</summary>
    private static PlayerBrief GetPlayerInfo()
    {
        int prof = ConnectHelper.connectParams.prof;
        return prof == 0 || GlobalContext.loginManager == null ? default :
            GlobalContext.loginManager.playerList.Find(role => role.prof == prof);
    }

    private static List<LoadingPictureConfig> GetLoadingTexList(int playerLv) =>
        [.. ConfigHelper.GetConfigs("loadingpicture").Cast<LoadingPictureConfig>().Where(
            row => row.weight > 0 && IsWithin(row.level, playerLv))];

    /// <param name="draw">From 0 up to below the sum of the weights.</param>
    private static Sprite? LoadBgSprite(List<LoadingPictureConfig> rows, int draw)
    {
        foreach (LoadingPictureConfig row in rows)
        {
            draw -= row.weight;
            if (draw < 0)
                return ResourceHelper.LoadResource<Sprite>(row.texture ?? "", false);
        }
        return null;
    }

    private static bool IsWithin(int[]? levels, int level) =>
        levels is [var lowest, var highest, ..] && level >= lowest && level <= highest;
}

using System.Numerics;
using System.Text;
using Engine;
using Kestrun.Config;
using Kestrun.Node;

namespace Kestrun.Game;

/// <summary>
/// The base class of the loading windows. They show <see cref="GlobalContext.progressInfo"/>, which the loading code
/// fills.
/// </summary>
public abstract class BaseLodingWindow
{
    protected const float DEFAULT_TIPS_DURATION = 3;

    private const int ENTER_GAME_IMAGE_TYPE = 1;
    private const int OTHER_IMAGE_TYPE = 2;
    /// <summary>The part of the remaining distance that the bar moves in each frame.</summary>
    private const float BAR_STEP = 0.1f;
    /// <summary>The part of the remaining bar that a download fills.</summary>
    private const float DOWNLOAD_SHARE = 0.75f;

    protected readonly StringBuilder stringBuilder = new();
    protected float loadTipsDuration = DEFAULT_TIPS_DURATION;
    protected float curLoadTipsTime;
    protected float curProgress;
    protected GlobalContext.ProgressType mProgressType;

    /// <summary>The index of the extra text that is shown; −1 for the main text.</summary>
    private int progressTipsIndex = -1;
    private List<LoadingMsgConfig>? loadingMsgList;
    private float mDownloadStartProgress;
    private SceneObject? mWindow;

    /// <summary>The names of the window's parts that are as wide as the screen.</summary>
    protected virtual string[] ScreenWideParts => [];

    public virtual void Init()
    {
        GlobalContext.progressInfo.progress = 0;
        GlobalContext.progressInfo.nextProgress = 0;
    }

    /// <summary>Removes the window from the screen.</summary>
    public virtual void Uninit() => EngineObject.Destroy(mWindow);

    public virtual void Loop() { }

    /// <summary>Adapts the window to the size of the screen.</summary>
    public void FitToScreen()
    {
        if (mWindow == null)
            return;
        CommonHelper.SetSizeFitScreen(mWindow.Transform.Find("bar") as RectTransform);
        // The background image keeps its proportions. The other parts only become as wide as the screen.
        CommonHelper.SetSameRateScreenBg(FindComponent<RectTransform>(mWindow, "bg"));
        foreach (string child in ScreenWideParts)
            CommonHelper.SetAssemblyLengthAdaptScreen(FindComponent<RectTransform>(mWindow, child));
    }

    /// <summary>
    /// Returns a text about the current work, the amount of downloaded data, and the error if there is one. Also
    /// updates the progress of a download, which <see cref="UpdateProgress"/> then shows.
    /// </summary>
    /// <param name="text">A buffer, whose old content is removed.</param>
    /// <param name="switchTips">True to change to the next of the extra texts.</param>
    /// <param name="showLoadingInfo">True to include the amount of downloaded data.</param>
    public virtual string GetProgressTips(StringBuilder text, bool switchTips, bool showLoadingInfo)
    {
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        text.Clear();
        string[] extra = info.extraTips ?? [];
        if (switchTips && info.error is null && extra.Length > 0)
        {
            progressTipsIndex++;
            // The main text follows the last extra text.
            if (progressTipsIndex >= extra.Length)
                progressTipsIndex = -1;
        }

        bool isExtraShown = progressTipsIndex >= 0 && progressTipsIndex < extra.Length;
        text.Append(isExtraShown ? extra[progressTipsIndex] : info.tips);

        if (showLoadingInfo && info.autoIncrement)
        {
            // This also updates the progress, which UpdateProgress shows in the bar.
            float done = CommonHelper.GetMB(info.downloadedSize);
            float total = CommonHelper.GetMB(info.totalSize);
            info.progress = total > 0 ? done / total : 0;
            if (total > 0)
                text.Append($"\n({done:F2}M/{total:F2}M) {CommonHelper.GetKB(info.downloadedSpeed):F2}K/s");
        }

        if (info.error is not null)
            text.Append($"\nError: {info.error}");
        return text.ToString();
    }

    /// <summary>Returns another background image, or null to keep the current one.</summary>
    public virtual Sprite? GetBgSprite()
    {
        bool isEntering = GlobalContext.chainNodeMgr.curChainScheme == ChainScheme.EnterGame;
        int level = GetPlayerInfo().level;
        // Before the player has chosen a role, only the windows for entering the game have images of their own.
        if (level <= 0 && !isEntering)
            return null;

        int type = isEntering ? ENTER_GAME_IMAGE_TYPE : OTHER_IMAGE_TYPE;
        List<LoadingPictureConfig> rows = GetLoadingTexList(Math.Max(level, 1)).FindAll(row => row.type == type);
        int total = rows.Sum(row => row.weight);
        return total > 0 ? LoadBgSprite(rows, RandomHelper.RandomInt(max: total, min: 0)) : null;
    }

    /// <summary>Creates a window from its template, in front of a loading camera. Null if one of them is missing.</summary>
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

    protected static T? FindComponent<T>(SceneObject window, string child) where T : Component
    {
        Transform? found = CommonHelper.FindChild(window.Transform, child);
        return found == null ? null : found.GetComponent<T>();
    }

    protected static void SetText(Text? view, string text)
    {
        if (view != null)
            view.Value = text;
    }

    /// <summary>Reads from the parameters how long each tip is shown.</summary>
    /// <returns>False while the parameters don't contain it.</returns>
    protected bool TryLoadTipsDuration()
    {
        KeyValueConfig? parameters = ConfigHelper.GetParamConfig();
        if (parameters is null || !float.TryParse(parameters.GetValue("LoadingTipsDuration"), out float seconds))
            return false;
        loadTipsDuration = seconds;
        return true;
    }

    /// <summary>
    /// Adds the time of the last frame to the time for which the current tip was shown. Returns true when it was shown
    /// long enough.
    /// </summary>
    protected bool UpdateTipTimeAndCheckIfOver()
    {
        curLoadTipsTime += Time.Delta;
        if (curLoadTipsTime < loadTipsDuration)
            return false;
        curLoadTipsTime = 0;
        return true;
    }

    /// <summary>Moves the bar towards the next progress value.</summary>
    protected void UpdateProgress(Text? percent, Slider? bar)
    {
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        if (info.type != mProgressType)
            mDownloadStartProgress = curProgress;
        mProgressType = info.type;

        if (info.type == GlobalContext.ProgressType.DownloadRes)
        {
            // A download fills only a part of the remaining bar, so that the bar never has to move back.
            float end = mDownloadStartProgress + (1 - mDownloadStartProgress) * DOWNLOAD_SHARE;
            curProgress = Math.Max(curProgress, float.Lerp(mDownloadStartProgress, end, Math.Min(info.progress, 1)));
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

    /// <summary>Returns a tip for players of this level, or an empty text if there is none.</summary>
    protected string GetTips()
    {
        if (loadingMsgList is null)
        {
            // The table with the tips must be loaded, and the player must have chosen a role.
            if (!GlobalContext.streamcfgManager.firstLoaded || ConnectHelper.connectParams.prof == 0)
                return "";
            // In offline play the level is unknown.
            int level = Math.Max(GetPlayerInfo().level, 1);
            IEnumerable<LoadingMsgConfig> tips = ConfigHelper.GetConfigs("loadingmsg").Cast<LoadingMsgConfig>();
            loadingMsgList = [.. tips.Where(row => IsLevelWithin(row.level, level))];
        }

        if (loadingMsgList.Count == 0)
            return "";
        string tip = LoadingTips.ChooseNext(loadingMsgList).msg ?? "";
        // A tip is a text, or the code of one in the player's language.
        return int.TryParse(tip, out int code) ? GlobalContext.langManager.GetText(code) : tip;
    }

    /// <summary>Returns the role with which the player enters the game, or an empty record if there is none.</summary>
    private static PlayerBrief GetPlayerInfo()
    {
        int prof = ConnectHelper.connectParams.prof;
        if (prof == 0 || GlobalContext.loginManager == null)
            return default;
        return GlobalContext.loginManager.playerList.Find(role => role.prof == prof);
    }

    /// <summary>Returns the background images for players of this level.</summary>
    private static List<LoadingPictureConfig> GetLoadingTexList(int playerLv)
    {
        IEnumerable<LoadingPictureConfig> rows = ConfigHelper.GetConfigs("loadingpicture").Cast<LoadingPictureConfig>();
        return [.. rows.Where(row => row.weight > 0 && IsLevelWithin(row.level, playerLv))];
    }

    /// <summary>Loads an image that is chosen at random, by the weights of the rows.</summary>
    /// <param name="randomNumber">The random number, from 0 to below the sum of the weights.</param>
    private static Sprite? LoadBgSprite(List<LoadingPictureConfig> rows, int randomNumber)
    {
        foreach (LoadingPictureConfig row in rows)
        {
            randomNumber -= row.weight;
            if (randomNumber < 0)
                return ResourceHelper.LoadResource<Sprite>(row.texture ?? "", bNeedCache: false);
        }
        return null;
    }

    /// <param name="levels">The lowest and the highest level.</param>
    private static bool IsLevelWithin(int[]? levels, int level) =>
        levels is [var lowest, var highest, ..] && level >= lowest && level <= highest;
}

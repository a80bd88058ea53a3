using Engine;

namespace Kestrun.Game;

/// <summary>
/// The window of the first start. It shows what is being loaded or updated, and the progress. While a store reviews the
/// game, its texts don't mention updates, see <see cref="AuditTips"/>.
/// </summary>
public sealed class ResWindow : BaseLodingWindow
{
    private const string PREFAB = "Loading/reswindow.prefab";
    private const string FIRST_IMAGE = "loadingBg.jpg";
    private const string IMAGE_FOLDER = "Resources/Texture/UI/BigImage/Loading";
    /// <summary>Seconds for each background image while a store reviews the game.</summary>
    private const float BG_SWITCH_PERIOD = 5;
    /// <summary>
    /// The part of the remaining distance that the bar moves in a second while a store reviews the game.
    /// </summary>
    private const float AUDIT_BAR_SPEED = 2;

    private readonly AuditTips mAuditTips = new();
    private Image? imgBg;
    private Text? txtTips;
    private Text? txtProgress;
    private Text? txtProVer;
    private Text? txtResVer;
    private Slider? sliderProgress;
    private bool tipsDurationLoaded;
    private double bgSwitchTime;
    private List<string> loadingSpritePath = [];
    private int loadingSpriteIndex;

    protected override string[] ScreenWideParts => ["bar_mask", "sl_progress", "bar_bg"];

    public override void Init()
    {
        base.Init();
        SceneObject? window = CreateWindow(PREFAB, CommonHelper.GetLoadingUICameraGO());
        if (window == null)
            return;

        imgBg = FindComponent<Image>(window, "bg/img_bg");
        txtTips = FindComponent<Text>(window, "txt_tips");
        txtProgress = FindComponent<Text>(window, "txt_progress");
        txtProVer = FindComponent<Text>(window, "ver/txt_ver");
        txtResVer = FindComponent<Text>(window, "resver/txt_sver");
        sliderProgress = FindComponent<Slider>(window, "sl_progress");
        UpdateVersionText();

        SetProgress(0, txtProgress, sliderProgress);
        ShowBar(isShown: false);
        SetBackground(GetBgSprite());
        loadingSpritePath = GetLoadingSpritesPath();
        FitToScreen();
    }

    /// <summary>Returns an image that is a plain file of the package, so that it doesn't need an open bundle.</summary>
    public override Sprite? GetBgSprite() => ReadSprite(CommonHelper.PathCombine(App.PackagePath, FIRST_IMAGE));

    public override void Loop()
    {
        base.Loop();
        if (!tipsDurationLoaded)
            tipsDurationLoaded = TryLoadTipsDuration();
        bool switchTips = UpdateTipTimeAndCheckIfOver();
        // Whether a store reviews the game is known only after the server's answer, when the bar is already visible.
        ShowBar(!GlobalContext.isAuditMode);
        if (GlobalContext.isAuditMode)
        {
            UpdateWindowInAuditMode();
            return;
        }

        bool isDownloading = GlobalContext.progressInfo.type == GlobalContext.ProgressType.DownloadRes;
        SetText(txtTips, GetProgressTips(stringBuilder, switchTips, isDownloading));
        UpdateProgress(txtProgress, sliderProgress);
    }

    /// <summary>Updates the window while a store reviews the game (an audit).</summary>
    private void UpdateWindowInAuditMode()
    {
        // During a review, the texts don't mention updates, and the background images change. The progress is updated
        // although Loop hides the bar.
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        float progress = info.GetProgressByType(info.type);
        if (progress >= 1)
        {
            // This step is complete. For the next one, the bar begins again.
            curProgress = 0;
            info.type = GlobalContext.ProgressType.None;
            SetProgress(1, txtProgress, sliderProgress);
        }
        else
        {
            curProgress += (progress - curProgress) * MathF.Min(AUDIT_BAR_SPEED * Time.Delta, 1);
            SetProgress(curProgress, txtProgress, sliderProgress);
        }

        string? newTips = mAuditTips.GetNextText(Time.ExactNow);
        if (newTips is not null)
            SetText(txtTips, newTips);

        if (Time.ExactNow - bgSwitchTime >= BG_SWITCH_PERIOD)
        {
            bgSwitchTime = Time.ExactNow;
            UpdateBg();
        }

        mProgressType = info.type;
    }

    private void UpdateVersionText()
    {
        SetText(txtProVer, $"{GlobalContext.verMgr.GetCodeVersion()}");
        SetText(txtResVer, $"{GlobalContext.verMgr.GetResVersion()}");
    }

    private void ShowBar(bool isShown)
    {
        if (sliderProgress != null)
            sliderProgress.SceneObject.SetActive(isShown);
        if (txtProgress != null)
            txtProgress.SceneObject.SetActive(isShown);
    }

    /// <summary>Shows the next background image. The first one follows the last.</summary>
    private void UpdateBg()
    {
        if (loadingSpritePath.Count == 0)
            return;
        string file = loadingSpritePath[loadingSpriteIndex % loadingSpritePath.Count];
        loadingSpriteIndex++;
        SetBackground(ReadSprite(file));
    }

    private void SetBackground(Sprite? image)
    {
        if (imgBg != null && image != null)
            imgBg.Sprite = image;
    }

    private static Sprite? ReadSprite(string file) =>
        File.Exists(file) ? CommonHelper.ReadSpriteFile(CommonHelper.GetLocalFileWWWURL(file)) : null;

    private static List<string> GetLoadingSpritesPath()
    {
        List<string> files = CommonHelper.GetAllFileFullPaths(CommonHelper.PathCombine(App.PackagePath, IMAGE_FOLDER));
        return files.FindAll(IsImageFile);
    }

    private static bool IsImageFile(string file) =>
        file.EndsWith(".png", StringComparison.Ordinal) || file.EndsWith(".jpg", StringComparison.Ordinal);
}

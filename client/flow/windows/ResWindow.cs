using Engine;

namespace Kestrun.Game;

/// <summary>
/// The window of the first start: what is being loaded or updated, and how far that is. While a store reviews the game
/// it shows the same without any word of updates, see <see cref="AuditTips"/>.
/// </summary>
public sealed class ResWindow : BaseLodingWindow
{
    private const string PREFAB = "Loading/reswindow.prefab";
    private const string PICTURE = "loadingBg.jpg";
    private const string PICTURE_FOLDER = "Resources/Texture/UI/BigImage/Loading";
    /// <summary>Seconds that a picture stays while a store reviews the game.</summary>
    private const float BG_SWITCH_STEP = 5;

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

    protected override string[] WideParts => ["bar_mask", "sl_progress", "bar_bg"];

    public override void Init()
    {
        base.Init();
        SceneObject? window = CreateWindow(PREFAB, CommonHelper.GetLoadingUICameraGO());
        if (window == null)
            return;
        imgBg = Find<Image>(window, "bg/img_bg");
        txtTips = Find<Text>(window, "txt_tips");
        txtProgress = Find<Text>(window, "txt_progress");
        txtProVer = Find<Text>(window, "ver/txt_ver");
        txtResVer = Find<Text>(window, "resver/txt_sver");
        sliderProgress = Find<Slider>(window, "sl_progress");
        UpdateVersionText();

        SetProgress(0, txtProgress, sliderProgress);
        ShowBar(false);
        SetPicture(GetBgSprite());
        loadingSpritePath = GetLoadingSpritesPath();
        Fit();
    }

    /// <summary>A plain file of the package, so that it doesn't wait for any bundle.</summary>
    public override Sprite? GetBgSprite() => ReadPicture(CommonHelper.PathCombine(App.PackagePath, PICTURE));

    public override void Loop()
    {
        base.Loop();
        tipsDurationLoaded = tipsDurationLoaded || TryLoadTipsDuration();
        bool switchTips = IsTimeForTips();
        // Only the server tells that a store reviews the game, when the bar has been there for a moment.
        ShowBar(!GlobalContext.isAuditMode);
        if (GlobalContext.isAuditMode)
        {
            LoopForAudit();
            return;
        }
        bool isDownloading = GlobalContext.progressInfo.type == GlobalContext.ProgressType.DownloadRes;
        SetText(txtTips, GetProgressTips(stringBuilder, switchTips, isDownloading));
        ShowProgress(txtProgress, sliderProgress);
    }

    private void LoopForAudit()
    {
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        float progress = info.GetProgressByType(info.type);
        if (progress >= 1)
        {
            curProgress = 0;
            info.type = GlobalContext.ProgressType.None;
            SetProgress(1, txtProgress, sliderProgress);
        }
        else
        {
            curProgress += (progress - curProgress) * MathF.Min(2 * Time.Delta, 1);
            SetProgress(curProgress, txtProgress, sliderProgress);
        }
        if (mAuditTips.Next(Time.ExactNow) is { } tips)
            SetText(txtTips, tips);
        if (Time.ExactNow - bgSwitchTime >= BG_SWITCH_STEP)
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

    private void UpdateBg()
    {
        if (loadingSpritePath.Count > 0)
            SetPicture(ReadPicture(loadingSpritePath[loadingSpriteIndex++ % loadingSpritePath.Count]));
    }

    private void SetPicture(Sprite? picture)
    {
        if (imgBg != null && picture != null)
            imgBg.Sprite = picture;
    }

    private static Sprite? ReadPicture(string file) =>
        File.Exists(file) ? CommonHelper.ReadSpriteFile(CommonHelper.GetLocalFileWWWURL(file)) : null;

    private static List<string> GetLoadingSpritesPath() =>
        CommonHelper.GetAllFileFullPaths(CommonHelper.PathCombine(App.PackagePath, PICTURE_FOLDER)).FindAll(
            file => file.EndsWith(".png", StringComparison.Ordinal) || file.EndsWith(".jpg", StringComparison.Ordinal));
}

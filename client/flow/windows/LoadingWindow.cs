/*
 * Builds the window from a template in Init and keeps references to its views, which may be null,
 * so their uses tolerate that. Loop then runs the tip timer, writes the loading text and moves the
 * bar, with the state of the load taken from the shared progressInfo. ShowNextTip, UpdateBg and
 * ResetLoading can also be called from outside while the window stays open.
 */
using Engine;
using Kestrun.Node;

namespace Kestrun.Game;

/// <summary>The window that covers a scene change or another login. It shows an image, a tip and the progress.</summary>
/// <param name="parentCamera">
/// The loading camera in front of which the window is placed; null for the camera of the open scene.
/// </param>
public sealed class LoadingWindow(SceneObject? parentCamera = null) : BaseLodingWindow
{
    private const string PREFAB = "Loading/loading.prefab";
    private const string DEFAULT_IMAGE = "Loading/loadingDefault.jpg";

    private Text? txtTips;
    private Text? txtProgress;
    private Text? txtLoading;
    private Image? imgBg;
    private Slider? slider;

    protected override string[] ScreenWideParts => ["bar_mask", "Slider", "bar_bg"];

    public override void Init()
    {
        base.Init();
        SceneObject? camera = parentCamera != null ? parentCamera : CommonHelper.GetLoadingUICameraGO();
        SceneObject? window = CreateWindow(PREFAB, camera);
        if (window == null)
            return;

        txtTips = FindComponent<Text>(window, "txt_tips");
        txtProgress = FindComponent<Text>(window, "txt_progress");
        txtLoading = FindComponent<Text>(window, "txt_loading");
        imgBg = FindComponent<Image>(window, "bg");
        slider = FindComponent<Slider>(window, "Slider");

        // The texts set here last only until the first Loop, which overwrites txtLoading with the
        // progress text.
        switch (GlobalContext.chainNodeMgr.curChainScheme)
        {
            case ChainScheme.EnterGame:
                SetText(txtLoading, GlobalContext.langManager.GetText(MessageCode.COMMON_ENTER_GAME));
                break;
            case ChainScheme.Relogin or ChainScheme.Reconnect:
                if (txtTips != null)
                    txtTips.SceneObject.SetActive(false);
                break;
            default:
                SetText(txtLoading, GlobalContext.langManager.GetText(MessageCode.COMMON_CHANGE_SCENE));
                break;
        }

        ShowNextTip();
        SetText(txtProgress, "");
        UpdateBg();
        // If the parameters aren't loaded yet, this changes nothing and the default of 3 seconds
        // stays.
        TryLoadTipsDuration();
        FitToScreen();
    }

    public override void Loop()
    {
        base.Loop();
        bool isDownloading = GlobalContext.progressInfo.type == GlobalContext.ProgressType.DownloadRes;
        bool isTipOver = false;
        // During a download, the same tip stays.
        if (!isDownloading)
            isTipOver = UpdateTipTimeAndCheckIfOver();
        if (isTipOver)
            ShowNextTip();

        bool showsDownloadedSize = isDownloading || GlobalContext.downloadMgr.IsDownloadingSceneAB;
        // Must run before UpdateProgress, because for a counted download it also computes
        // info.progress. With 30 of 120 MB done, that is 0.25; a bar that stood at 0.2 when the
        // download began may fill up to 0.8, so it moves to 0.35.
        SetText(txtLoading, GetProgressTips(stringBuilder, switchTips: isTipOver, showLoadingInfo: showsDownloadedSize));
        UpdateProgress(txtProgress, slider);
    }

    /// <summary>Shows another tip, for its full time.</summary>
    public void ShowNextTip()
    {
        curLoadTipsTime = 0;
        SetText(txtTips, GetTips());
    }

    /// <summary>Shows another background image.</summary>
    public void UpdateBg()
    {
        if (imgBg == null)
            return;

        Sprite? image = GetBgSprite();
        // Null comes, for example, when no role is chosen outside EnterGame, or when no row fits
        // the level.
        if (image == null)
        {
            if (txtLoading != null)
                txtLoading.Color = Color.White;
            image = ResourceHelper.LoadResource<Sprite>(DEFAULT_IMAGE);
        }

        if (image == null)
            return;
        imgBg.Sprite = image;
        // Takes over the proportions of the new image, which the fitting below then keeps.
        imgBg.SetNativeSize();
        CommonHelper.SetSameRateScreenBg((RectTransform)imgBg.Transform);
    }

    /// <summary>Empties the bar for the next load.</summary>
    public void ResetLoading()
    {
        // UpdateProgress never moves the bar back, so only this reset empties it. The shared
        // progressInfo stays unchanged: with a leftover nextProgress of 1, the next frame would
        // already move the bar to 0.1.
        curProgress = 0;
        if (slider != null)
            slider.Value = 0;
        SetText(txtProgress, "");
    }
}

using Engine;
using Kestrun.Node;

namespace Kestrun.Game;

/// <summary>The window that covers a change of scene or another login: a picture, a tip, and how far it is.</summary>
/// <param name="home">The loading camera before which it stands; the open scene's if there is none.</param>
public sealed class LoadingWindow(SceneObject? home = null) : BaseLodingWindow
{
    private const string PREFAB = "Loading/loading.prefab";
    private const string DEFAULT_PICTURE = "Loading/loadingDefault.jpg";

    private Text? txtTips;
    private Text? txtProgress;
    private Text? txtLoading;
    private Image? imgBg;
    private Slider? slider;

    protected override string[] WideParts => ["bar_mask", "Slider", "bar_bg"];

    public override void Init()
    {
        base.Init();
        SceneObject? window = CreateWindow(PREFAB, home != null ? home : CommonHelper.GetLoadingUICameraGO());
        if (window == null)
            return;
        txtTips = Find<Text>(window, "txt_tips");
        txtProgress = Find<Text>(window, "txt_progress");
        txtLoading = Find<Text>(window, "txt_loading");
        imgBg = Find<Image>(window, "bg");
        slider = Find<Slider>(window, "Slider");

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
        TryLoadTipsDuration();
        Fit();
    }

    public override void Loop()
    {
        base.Loop();
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        bool switchTips = info.type != GlobalContext.ProgressType.DownloadRes && IsTimeForTips();
        if (switchTips)
            ShowNextTip();
        bool showInfo = GlobalContext.downloadMgr.IsDownloadingSceneAB ||
            info.type == GlobalContext.ProgressType.DownloadRes;
        SetText(txtLoading, GetProgressTips(stringBuilder, switchTips, showInfo));
        ShowProgress(txtProgress, slider);
    }

    /// <summary>Each load has a tip of its own, which stays for its whole time.</summary>
    public void ShowNextTip()
    {
        curLoadTipsTime = 0;
        SetText(txtTips, GetTips());
    }

    /// <summary>Takes another picture.</summary>
    public void UpdateBg()
    {
        if (imgBg == null)
            return;
        Sprite? picture = GetBgSprite();
        if (picture == null)
        {
            if (txtLoading != null)
                txtLoading.Color = Color.White;
            picture = ResourceHelper.LoadResource<Sprite>(DEFAULT_PICTURE);
        }
        if (picture == null)
            return;
        imgBg.Sprite = picture;
        imgBg.SetNativeSize();
        CommonHelper.SetSameRateScreenBg((RectTransform)imgBg.Transform);
    }

    /// <summary>The next load begins with an empty bar.</summary>
    public void ResetLoading()
    {
        curProgress = 0;
        if (slider != null)
            slider.Value = 0;
        SetText(txtProgress, "");
    }
}

using Engine;
using Kestrun.Game;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun;

/// <summary>
/// Stands in the loading scene and is the first of the client's code to run: it starts the context and the start-up
/// chain. When the player comes back here for another login, it only starts the chain.
/// </summary>
public sealed class LoadingScript : ScriptBehaviour
{
    private const string LAUNCH_PICTURE = "LaunchUI/bg_launch.jpg";
    /// <summary>The game's own.</summary>
    private const int FRAME_RATE = 30;
    /// <summary>Here most steps wait for the next frame, not for work: at the game's rate that takes half a second more.</summary>
    private const int LOADING_RATE = 60;

    /// <summary>The player has heard that his preferences are gone.</summary>
    private bool mKnowsOfLoss;
    private Texture? mLaunchPicture;

    /// <summary>This is the first start of the process.</summary>
    public bool bShowRes { get; private set; }
    public BaseLodingWindow? loading { get; private set; }

    protected override void OnCreated()
    {
        if (GlobalContext.currContextType == ContextType.None)
            SetLanuchBG();
    }

    protected override void OnStart()
    {
        GlobalContext.isMobilePlatform = App.Platform is AppPlatform.Android or AppPlatform.IOS;
        LogHelper.Check("LoadingScript.Start");
        if (GlobalContext.currContextType == ContextType.None)
        {
            LogHelper.Check("Loading -> Login");
            if ((SystemLibraries.FindFault() ?? DataFolder.FindFault()) is { } fault)
            {
                StartNotice.Show(fault, again: OnStart);
                return;
            }
            if (!mKnowsOfLoss && Prefs.Aside is { } old)
            {
                mKnowsOfLoss = true;
                StartNotice.Show(
                    "The game can't read its settings any more, nor the heroes of who plays alone.\n" +
                    $"The old file lies here now:\n{old}\n\nWithout it the game begins anew.",
                    again: OnStart, MessagePanel.words.Confirm);
                return;
            }
            InitApp();
        }
        Time.TargetRate = LOADING_RATE;
        SetBgSizeFitScreen();
        Screen.Resized += OnResized;
        bShowRes = GlobalContext.currContextType == ContextType.Start;
        if (bShowRes)
            events.Listen(KxEventType.OnShowLoadingWindow, ShowWindow);
        else
            ShowWindow(0);
        GlobalContext.chainNodeMgr.Run();
        LogHelper.Check("LoadingScript.Start");
    }

    public override void Loop()
    {
        base.Loop();
        loading?.Loop();
    }

    /// <summary>In place of the one that is there after a relogin from here. The argument says nothing.</summary>
    public void ShowWindow(long nouse)
    {
        loading?.Uninit();
        loading = bShowRes ? new ResWindow() : new LoadingWindow();
        loading.Init();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Screen.Resized -= OnResized;
        loading?.Uninit();
        Time.TargetRate = FRAME_RATE;
        // While a store reviews the game, its film is shown at each start.
        Prefs.Set(Setting.IS_FINISHED_LOADING_VIDEO, GlobalContext.isAuditMode ? 0 : 1);
        if (GlobalContext.videoCamera != null)
        {
            GlobalContext.videoCamera.SetActive(false);
            GlobalContext.videoCamera = null;
        }
    }

    private static void InitApp()
    {
        WindowHelper.InitResolution();
        Screen.KeepAwake = true;
        SetBgSizeFitScreen();
        GlobalContext.Init(ContextType.Start);
    }

    private static void SetBgSizeFitScreen()
    {
        if (FindBackground().OrNull() is not { } background)
            return;
        CommonHelper.FitBackground(background);
        CommonHelper.SetSizeFullScreen(background.Find("tips") as RectTransform);
    }

    /// <summary>The picture lies in the package as a plain file, so that it shows before any bundle is open.</summary>
    private void SetLanuchBG()
    {
        string file = Path.Combine(App.PackagePath, LAUNCH_PICTURE);
        if (FindBackground().OrNull() is not { } background || !File.Exists(file))
            return;
        mLaunchPicture = Texture.Decode(File.ReadAllBytes(file));
        if (mLaunchPicture == null)
            return;
        ShowLaunchPicture(background, mLaunchPicture);
        Transform? tips = background.Find("tips");
        if (tips != null)
            tips.SceneObject.SetActive(false);
    }

    private static void ShowLaunchPicture(RectTransform background, Texture picture)
    {
        Image? image = background.GetComponent<Image>();
        if (image != null)
            image.Sprite = new Sprite(picture, CropToScreen(picture));
    }

    private void OnResized()
    {
        SetBgSizeFitScreen();
        if (mLaunchPicture != null && FindBackground().OrNull() is { } background)
            ShowLaunchPicture(background, mLaunchPicture);
        loading?.Fit();
    }

    /// <summary>
    /// The middle of the picture in the proportions of its place, which is as high as the design and as wide as the
    /// screen.
    /// </summary>
    private static Rect CropToScreen(Texture picture)
    {
        WindowHelper.GetDesignSize(out float width, out float height);
        float aspect = MathF.Max(width / height, (float)Screen.Width / Screen.Height);
        float shownHeight = MathF.Min(picture.Height, picture.Width / aspect);
        float shownWidth = shownHeight * aspect;
        return new Rect((picture.Width - shownWidth) / 2, (picture.Height - shownHeight) / 2, shownWidth, shownHeight);
    }

    private static RectTransform? FindBackground()
    {
        SceneObject? camera = CommonHelper.GetLoadingUICameraGO();
        return camera == null ? null : camera.Transform.Find("bg") as RectTransform;
    }
}

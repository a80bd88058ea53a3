using Engine;
using Kestrun.Game;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun;

/// <summary>
/// The script of the loading scene, which runs before all other code of the client. It creates the managers and starts
/// the start-up chain. When the player returns here for another login, it only starts the chain.
/// </summary>
public sealed class LoadingScript : ScriptBehaviour
{
    private const string LAUNCH_IMAGE = "LaunchUI/bg_launch.jpg";
    /// <summary>Frames per second in the game.</summary>
    private const int GAME_FRAME_RATE = 30;
    /// <summary>
    /// Frames per second while loading. Most steps only wait for the next frame, so the start would take half a second
    /// longer with the game's normal frame rate.
    /// </summary>
    private const int LOADING_FRAME_RATE = 60;

    /// <summary>True once the player was told that the old settings can't be read.</summary>
    private bool mHasShownSettingsLoss;
    private Texture? mLaunchImage;

    /// <summary>True at the first start of the process, which has a loading window of its own.</summary>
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
            string? problem = SystemLibraries.FindProblem() ?? DataFolder.FindProblem();
            if (problem is not null)
            {
                StartNotice.Show(problem, retry: OnStart);
                return;
            }

            bool areSettingsRead = Prefs.TryRead();
            if (!areSettingsRead)
            {
                StartNotice.Show(
                    "The game can't read its settings, because another program is using this file:\n" +
                    $"{Prefs.FilePath}\n\nPlease try again in a moment.",
                    retry: OnStart);
                return;
            }

            string? unreadableSettings = mHasShownSettingsLoss ? null : Prefs.DamagedFilePath;
            if (unreadableSettings is not null)
            {
                mHasShownSettingsLoss = true;
                StartNotice.Show(
                    "The game can't read its settings, which also contain your single-player heroes.\n" +
                    $"The damaged file is now here:\n{unreadableSettings}\n\nThe game starts with new settings.",
                    retry: OnStart, MessagePanel.defaultTexts.Confirm);
                return;
            }

            InitApp();
        }

        Time.TargetRate = LOADING_FRAME_RATE;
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

    /// <summary>
    /// Opens the loading window, and replaces the one that may be open after a relogin. The argument isn't used.
    /// </summary>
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
        Time.TargetRate = GAME_FRAME_RATE;
        // While a store reviews the game, the intro video plays at each start.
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
        RectTransform? background = FindBackground();
        if (background == null)
            return;
        CommonHelper.FitBackground(background);
        CommonHelper.SetSizeFullScreen(background.Find("tips") as RectTransform);
    }

    /// <summary>Shows the launch image. It is a plain file of the package, so it doesn't need an open bundle.</summary>
    private void SetLanuchBG()
    {
        string file = Path.Combine(App.PackagePath, LAUNCH_IMAGE);
        RectTransform? background = FindBackground();
        if (background == null || !File.Exists(file))
            return;
        mLaunchImage = Texture.Decode(File.ReadAllBytes(file));
        if (mLaunchImage == null)
            return;

        ShowLaunchImage(background, mLaunchImage);
        Transform? tips = background.Find("tips");
        if (tips != null)
            tips.SceneObject.SetActive(false);
    }

    private static void ShowLaunchImage(RectTransform background, Texture launchImage)
    {
        Image? view = background.GetComponent<Image>();
        if (view != null)
            view.Sprite = new Sprite(launchImage, CropToScreen(launchImage));
    }

    private void OnResized()
    {
        SetBgSizeFitScreen();
        if (mLaunchImage != null)
        {
            RectTransform? background = FindBackground();
            if (background != null)
                ShowLaunchImage(background, mLaunchImage);
        }

        loading?.FitToScreen();
    }

    /// <summary>
    /// Returns the middle part of an image, with the proportions of the background. The background is as wide as the
    /// screen, or as the window design if that is wider.
    /// </summary>
    private static Rect CropToScreen(Texture image)
    {
        WindowHelper.GetDesignSize(out float width, out float height);
        float aspect = MathF.Max(width / height, (float)Screen.Width / Screen.Height);
        float shownHeight = MathF.Min(image.Height, image.Width / aspect);
        float shownWidth = shownHeight * aspect;
        return new Rect((image.Width - shownWidth) / 2, (image.Height - shownHeight) / 2, shownWidth, shownHeight);
    }

    private static RectTransform? FindBackground()
    {
        SceneObject? camera = CommonHelper.GetLoadingUICameraGO();
        return camera == null ? null : camera.Transform.Find("bg") as RectTransform;
    }
}

using Engine;

namespace Kestrun.Game;

/// <summary>
/// Holds the window that covers a scene change. It exists in every scene, and is hidden most of the time.
/// </summary>
public sealed class LoadingCanvas : Behaviour
{
    private const string PREFAB = "Loading/Canvas.prefab";
    private const string NAME = "Canvas";
    private const string CAMERA = "LoadingUICamera";

    private static LoadingCanvas? _instance;
    private LoadingWindow? mLoadingWindow;

    public static LoadingCanvas Instance
    {
        get
        {
            if (_instance == null)
                _instance = Create();
            return _instance;
        }
    }

    /// <summary>
    /// Shows or hides the loading window. Each time it appears, the progress starts again, and it has another tip and
    /// background image.
    /// </summary>
    public void ShowOrHideLoadingWindow(bool isShow)
    {
        GlobalContext.progressInfo.Clear();
        // The window has a camera of its own. Open popups must always belong to the top camera.
        CommonHelper.ChangeCameraAndMovePopups(() => SceneObject.SetActive(isShow));
        if (!isShow)
            return;

        if (mLoadingWindow is null)
            InitLoadingWindow();
        else
            mLoadingWindow.ShowNextTip();
        mLoadingWindow!.UpdateBg();
    }

    protected override void OnCreated() => Screen.Resized += OnResized;
    protected override void OnStart() => InitLoadingWindow();
    protected override void OnFrame() => mLoadingWindow?.Loop();
    protected override void OnDisabled() => mLoadingWindow?.ResetLoading();

    protected override void OnDestroyed()
    {
        Screen.Resized -= OnResized;
        mLoadingWindow?.Uninit();
        mLoadingWindow = null;
    }

    /// <summary>Adapts the window to the new screen size, even while it is hidden.</summary>
    private void OnResized()
    {
        FitBackground(SceneObject);
        mLoadingWindow?.FitToScreen();
    }

    private void InitLoadingWindow()
    {
        if (mLoadingWindow is not null)
            return;
        Transform? camera = Transform.Find(CAMERA);
        mLoadingWindow = new LoadingWindow(camera == null ? null : camera.SceneObject);
        mLoadingWindow.Init();
    }

    private static void FitBackground(SceneObject canvas) =>
        CommonHelper.FitBackground(canvas.Transform.Find($"{CAMERA}/bg") as RectTransform);

    private static LoadingCanvas Create()
    {
        SceneObject canvas = ResourceHelper.LoadGoInstance(PREFAB).OrNull() ?? new SceneObject(NAME);
        canvas.Name = NAME;
        FitBackground(canvas);
        canvas.SetActive(false);
        EngineObject.Persist(canvas);
        return canvas.AddComponent<LoadingCanvas>();
    }
}

namespace Engine;

/// <summary>Calls the hooks of all behaviours. Each kind of hook has its own step in the frame.</summary>
internal static class Behaviours
{
    private static readonly HookList mFixed = new(HookKind.Fixed, static b => b.OnFixedStep());
    private static readonly HookList mFrame = new(HookKind.Frame, static b => b.OnFrame());
    private static readonly HookList mLate = new(HookKind.Late, static b => b.OnLate());
    private static readonly HookList mGui = new(HookKind.Gui, static b => b.OnGui());
    private static readonly HookList mPause = new(HookKind.AppPause, static b => b.OnAppPause(ArePaused));
    private static readonly HookList mQuit = new(HookKind.AppQuit, static b => b.OnAppQuit());
    private static readonly HookList mAfterScene = new(HookKind.AfterScene, RunAfterScene);
    private static readonly HookList[] mLists = [mFixed, mFrame, mLate, mGui, mPause, mQuit, mAfterScene];
    private static readonly List<Behaviour> mNotStarted = [];

    /// <summary>True while the window is minimized. Set just before the pause hooks run.</summary>
    public static bool ArePaused { get; private set; }
    /// <summary>True once the game is quitting. Set just before the quit hooks run.</summary>
    public static bool HaveQuit { get; private set; }

    /// <summary>True if any behaviour has a hook that draws controls or lines.</summary>
    public static bool HaveDrawingHooks => !mGui.IsEmpty || !mAfterScene.IsEmpty;

    /// <summary>
    /// Adds an enabled behaviour to the lists of the hooks that it overrides. If its start hook hasn't run yet,
    /// <see cref="StartNew"/> runs that first and adds the behaviour afterwards.
    /// </summary>
    public static void Add(Behaviour behaviour)
    {
        if (behaviour.OverriddenHooks == HookKind.None || !behaviour.IsAwake)
            return;
        if (behaviour.HasStarted)
            AddToLists(behaviour);
        else
            mNotStarted.Add(behaviour);
    }

    public static void Remove(Behaviour behaviour)
    {
        if (behaviour.JoinedHookLists == HookKind.None)
            return;
        foreach (HookList list in mLists)
            list.RemoveLater(behaviour);
    }

    /// <summary>
    /// Runs the start hooks of all new behaviours, including behaviours that are created by these hooks.
    /// </summary>
    public static void StartNew()
    {
        // The list grows if a behaviour creates others when it starts. They start in the same loop.
        for (int i = 0; i < mNotStarted.Count; i++)
        {
            Behaviour behaviour = mNotStarted[i];
            if (behaviour.HasStarted || !behaviour.IsAwake)
                continue;
            behaviour.HasStarted = true;
            try
            {
                behaviour.OnStart();
            }
            catch (Exception e)
            {
                Log.Exception(e);
            }
            if (behaviour.IsAwake)
                AddToLists(behaviour);
        }
        mNotStarted.Clear();
    }

    public static void RunFixed() => mFixed.Run();
    public static void RunFrame() => mFrame.Run();
    public static void RunLate() => mLate.Run();
    public static void RunGui() => mGui.Run();
    /// <summary>
    /// Runs the <see cref="Behaviour.OnAfterScene"/> hooks for the camera that has just drawn the scene.
    /// </summary>
    public static void RunAfterScene() => mAfterScene.Run();

    /// <summary>Runs the pause hooks if the window was minimized or restored since the last call.</summary>
    public static void RunPauseHooksIfChanged()
    {
        if (ArePaused != Window.IsMinimised)
            RunAppPause(!ArePaused);
    }

    /// <summary>Runs the quit hooks once if the game is quitting.</summary>
    public static void RunQuitHooksIfQuitting()
    {
        if (!App.IsQuitting || HaveQuit)
            return;
        HaveQuit = true;
        mQuit.Run();
    }

    internal static void RunAppPause(bool paused)
    {
        ArePaused = paused;
        mPause.Run();
    }

    public static void Reset()
    {
        foreach (HookList list in mLists)
            list.Clear();
        mNotStarted.Clear();
        ArePaused = HaveQuit = false;
    }

    private static void RunAfterScene(Behaviour behaviour)
    {
        Camera? camera = CameraRenderer.Current;
        if (camera is null)
            return;
        bool drawsLayer = (camera.CullingMask & (1 << behaviour.SceneObject.Layer)) != 0;
        if (drawsLayer)
            behaviour.OnAfterScene(camera);
    }

    private static void AddToLists(Behaviour behaviour)
    {
        foreach (HookList list in mLists)
            list.Add(behaviour);
    }
}

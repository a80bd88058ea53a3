namespace Engine;

/// <summary>Calls the hooks of all behaviours, kind by kind, as the frame asks for them.</summary>
internal static class Behaviours
{
    private static readonly HookList mFixed = new(HookKind.Fixed, static b => b.OnFixed());
    private static readonly HookList mFrame = new(HookKind.Frame, static b => b.OnFrame());
    private static readonly HookList mLate = new(HookKind.Late, static b => b.OnLate());
    private static readonly HookList mGui = new(HookKind.Gui, static b => b.OnGui());
    private static readonly HookList mPause = new(HookKind.AppPause, static b => b.OnAppPause(ArePaused));
    private static readonly HookList mQuit = new(HookKind.AppQuit, static b => b.OnAppQuit());
    private static readonly HookList mAfterScene = new(HookKind.AfterScene, AfterScene);
    private static readonly HookList[] mLists = [mFixed, mFrame, mLate, mGui, mPause, mQuit, mAfterScene];
    private static readonly List<Behaviour> mNew = [];

    /// <summary>They were told that nobody sees the game.</summary>
    public static bool ArePaused { get; private set; }
    /// <summary>They were told that the game ends.</summary>
    public static bool HaveQuit { get; private set; }

    /// <summary>Some add controls or lines to the picture.</summary>
    public static bool DrawByHand => !mGui.IsEmpty || !mAfterScene.IsEmpty;

    /// <summary>It was switched on: it starts with the next frame, or goes on where it had started before.</summary>
    public static void Join(Behaviour behaviour)
    {
        if (behaviour.Hooks == HookKind.None || !behaviour.IsAwake)
            return;
        if (behaviour.HasStarted)
            JoinLists(behaviour);
        else
            mNew.Add(behaviour);
    }

    public static void Leave(Behaviour behaviour)
    {
        if (behaviour.Listed == HookKind.None)
            return;
        foreach (HookList list in mLists)
            list.Leave(behaviour);
    }

    /// <summary>Starts those that are new, and those that their start hooks create.</summary>
    public static void Start()
    {
        for (int i = 0; i < mNew.Count; i++)
        {
            Behaviour behaviour = mNew[i];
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
                JoinLists(behaviour);
        }
        mNew.Clear();
    }

    public static void Fixed() => mFixed.Run();
    public static void Frame() => mFrame.Run();
    public static void Late() => mLate.Run();
    public static void Gui() => mGui.Run();
    /// <summary>For the camera that draws now.</summary>
    public static void AfterScene() => mAfterScene.Run();

    public static void NoticePause()
    {
        if (ArePaused != Window.IsMinimized)
            AppPause(!ArePaused);
    }

    public static void NoticeQuit()
    {
        if (!App.IsQuitting || HaveQuit)
            return;
        HaveQuit = true;
        mQuit.Run();
    }

    internal static void AppPause(bool paused)
    {
        ArePaused = paused;
        mPause.Run();
    }

    public static void Reset()
    {
        foreach (HookList list in mLists)
            list.Clear();
        mNew.Clear();
        ArePaused = HaveQuit = false;
    }

    private static void AfterScene(Behaviour behaviour)
    {
        if (CameraRenderer.Current is { } camera && (camera.CullingMask & 1 << behaviour.SceneObject.Layer) != 0)
            behaviour.OnAfterScene(camera);
    }

    private static void JoinLists(Behaviour behaviour)
    {
        foreach (HookList list in mLists)
            list.Join(behaviour);
    }
}

namespace Engine;

/// <summary>
/// All that happens in a frame, from top to bottom, and all that a host puts back to its start when it ends. Whoever
/// gives the engine another step, or a static that remembers something, writes it in here. Games take part through the
/// hooks of their behaviours. A step that throws is logged, and the frame goes on.
/// </summary>
internal static class FrameOrder
{
    private static readonly Action[] mFrame =
    [
        // what comes from outside
        Window.Poll,
        Screen.NoticeSize,
        Input.Advance,
        SoundDevice.Watch,
        Behaviours.NoticePause,
        Handover.FinishAll,
        Log.Advance,
        EventSystem.ProcessInput,
        NavAgent.MoveAll,

        // the game's own turn
        Behaviours.Start,
        FixedSteps.Run,
        Behaviours.Frame,
        Repeats.Run,
        Routines.Run,

        // what moves by itself
        AnimationPlayer.AdvanceAll,
        Animator.AdvanceAll,
        EffectRenderer.AdvanceAll,
        AudioSource.AdvanceAll,
        Behaviours.Late,

        // the picture
        CanvasStage.Update,
        Picture.Draw,
        Gui.Run,
        Routines.RunFrameEnd,
        Picture.Show,

        // between two frames
        Scenes.Change,
        Doomed.BuryAll,
        Routines.FinishFrame,
        Prefs.Advance,
        Behaviours.NoticeQuit,
    ];

    /// <summary>What is left of a frame while the game stands still because nobody sees it.</summary>
    private static readonly Action[] mUnseenFrame =
    [
        Window.Poll,
        Input.Advance,
        SoundDevice.Watch,
        Behaviours.NoticePause,
        Prefs.Advance,
        Behaviours.NoticeQuit,
    ];

    private static readonly Action[] mEnding =
    [
        // the world
        SceneTree.Reset,
        Behaviours.Reset,
        FixedSteps.Reset,
        Repeats.Reset,
        Routines.Reset,
        Doomed.Reset,
        Scenes.Reset,
        Layers.Reset,
        Time.Reset,

        // what shows it and what it is made of
        Bundle.CloseAll,
        Handover.Reset,
        AudioListener.Reset,
        SoundDevice.Close,
        NavMesh.Reset,
        NavAgent.Reset,
        NavObstacle.Reset,
        ColliderTree.Reset,
        CanvasStage.Reset,
        Gui.Reset,
        EventSystem.Reset,
        Font.Reset,
        Renderers.Reset,
        Picture.Reset,
        Gpu.Close,
        Graphics.Reset,
        Material.Reset,
        Shader.Reset,

        // the platform
        Input.Reset,
        Screen.Reset,
        Prefs.Reset,
        App.Reset,
        Log.Reset,
    ];

    public static void Run(FrameWatch? watch)
    {
        if (watch is null)
            Run(mFrame);
        else
            watch.Run(mFrame);
    }

    public static void RunUnseen() => Run(mUnseenFrame);
    public static void End() => Run(mEnding);

    private static void Run(Action[] steps)
    {
        foreach (Action step in steps)
            Guard.Run(step);
    }
}

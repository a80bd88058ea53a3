namespace Engine;

/// <summary>
/// All steps of a frame in their order, and all steps that reset the engine when a <see cref="Host"/> is disposed. If
/// you add a frame step or a static field with state to the engine, add it here. Games don't add steps, but use the
/// hooks of their behaviours. If a step throws an exception, it is logged and the frame continues.
/// </summary>
internal static class FrameOrder
{
    private static readonly Action[] mFrame =
    [
        // Process what has happened since the last frame: changes of the window, input, and files that were loaded.
        Window.Poll,
        Screen.RaiseResizedIfNeeded,
        Input.ProcessEvents,
        SoundDevice.Update,
        Behaviours.RunPauseHooksIfChanged,
        MainThreadQueue.RunPending,
        Log.RaiseWaitingMessagesOnMainThread,
        EventSystem.ProcessInput,
        NavAgent.UpdateAll,

        // Run the game's own code.
        Behaviours.StartNew,
        FixedSteps.Run,
        Behaviours.RunFrame,
        Repeats.Run,
        Routines.Run,

        // Advance animations, effects and sounds. Then run the late hooks of the game.
        AnimationPlayer.AdvanceAll,
        Animator.AdvanceAll,
        EffectRenderer.AdvanceAll,
        AudioSource.AdvanceAll,
        Behaviours.RunLate,

        // Draw the frame.
        CanvasSystem.Update,
        WindowImage.Draw,
        Gui.Run,
        Routines.RunFrameEnd,
        WindowImage.Present,

        // Do what is only possible between two frames, such as changing the scene.
        Scenes.Change,
        DestructionQueue.RunLastHooks,
        Routines.FinishFrame,
        Prefs.WriteWhenDue,
        Behaviours.RunQuitHooksIfQuitting,
    ];

    /// <summary>
    /// The steps of a frame while the window is minimized and the game doesn't run in the background.
    /// </summary>
    private static readonly Action[] mMinimizedFrame =
    [
        Window.Poll,
        Input.ProcessEvents,
        SoundDevice.Update,
        Behaviours.RunPauseHooksIfChanged,
        Prefs.WriteWhenDue,
        Behaviours.RunQuitHooksIfQuitting,
    ];

    private static readonly Action[] mResets =
    [
        // Reset the scene, the behaviours and the clocks.
        SceneTree.Reset,
        Behaviours.Reset,
        FixedSteps.Reset,
        Repeats.Reset,
        Routines.Reset,
        DestructionQueue.Reset,
        Scenes.Reset,
        Layers.Reset,
        Time.Reset,

        // Reset assets, sound, navigation, interface and graphics.
        Bundle.CloseAll,
        MainThreadQueue.Reset,
        AudioListener.Reset,
        SoundDevice.Close,
        NavMesh.Reset,
        NavAgent.Reset,
        NavObstacle.Reset,
        ColliderTree.Reset,
        CanvasSystem.Reset,
        Gui.Reset,
        EventSystem.Reset,
        Font.Reset,
        Renderers.Reset,
        WindowImage.Reset,
        Gpu.Close,
        Graphics.Reset,
        Material.Reset,
        Shader.Reset,

        // Reset input, screen, preferences and log.
        Input.Reset,
        Screen.Reset,
        Prefs.Reset,
        App.Reset,
        Log.Reset,
    ];

    public static void Run(SlowFrameLogger? slowFrames)
    {
        if (slowFrames is null)
            Run(mFrame);
        else
            slowFrames.Run(mFrame);
    }

    public static void RunMinimizedFrame() => Run(mMinimizedFrame);
    public static void ResetEngine() => Run(mResets);

    private static void Run(Action[] steps)
    {
        foreach (Action step in steps)
            Guard.Run(step);
    }
}

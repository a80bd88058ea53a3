namespace Engine;

/// <summary>The steps of a frame that folders of the engine hang themselves into, in their order.</summary>
internal enum FrameStage
{
    /// <summary>Window and input events.</summary>
    Input,
    /// <summary>Web, file and bundle requests that finished.</summary>
    Requests,
    Agents,
    // here behaviours start, take their fixed steps and their frame, then repeats and routines run
    Animation,
    Effects,
    Audio,
    // here behaviours run late
    Layout,
    Cameras,
    Canvases,
    // here OnGui runs
    Present,
}

/// <summary>
/// Lets each folder of the engine take part in the frame without the frame knowing it. Registered once, in a module
/// initializer, so that the order of registration doesn't matter.
/// </summary>
internal static class Stages
{
    private static readonly List<Action>[] mSteps = [.. Enum.GetValues<FrameStage>().Select(_ => new List<Action>())];
    private static readonly List<Action> mResets = [];

    public static void Add(FrameStage stage, Action step) => mSteps[(int)stage].Add(step);

    /// <summary>Called when a host ends: puts statics back to their start.</summary>
    public static void AddReset(Action reset) => mResets.Add(reset);

    public static void Run(FrameStage stage)
    {
        foreach (Action step in mSteps[(int)stage]) Guard.Run(step);
    }

    public static void Reset()
    {
        foreach (Action reset in mResets) Guard.Run(reset);
    }
}

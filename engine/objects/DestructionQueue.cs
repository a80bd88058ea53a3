namespace Engine;

/// <summary>
/// Objects that were destroyed in this frame and still have to run their last hooks, and objects that will be destroyed
/// after a delay.
/// </summary>
internal static class DestructionQueue
{
    private static readonly List<EngineObject> mTargets = [];
    private static readonly List<(EngineObject Target, double Due)> mScheduled = [];

    public static void Add(EngineObject target) => mTargets.Add(target);

    public static void Schedule(EngineObject target, float delay) => mScheduled.Add((target, Time.ExactNow + delay));

    /// <summary>
    /// Destroys the objects whose delay is over. Then runs the last hooks of all destroyed objects, including objects
    /// that are destroyed by these hooks.
    /// </summary>
    public static void RunLastHooks()
    {
        DestroyDueObjects();
        // The list grows if a hook destroys another object.
        for (int i = 0; i < mTargets.Count; i++)
        {
            try
            {
                mTargets[i].RunLastHooks();
            }
            catch (Exception e)
            {
                Log.Exception(e);
            }
        }
        mTargets.Clear();
    }

    public static void Reset()
    {
        mTargets.Clear();
        mScheduled.Clear();
    }

    private static void DestroyDueObjects()
    {
        // Move the objects that aren't due yet to the start of the list, and remove the rest.
        int keptCount = 0;
        for (int i = 0; i < mScheduled.Count; i++)
        {
            (EngineObject target, double due) = mScheduled[i];
            if (target == null)
                continue;
            if (due <= Time.ExactNow)
            {
                EngineObject.Destroy(target);
                continue;
            }
            mScheduled[keptCount] = mScheduled[i];
            keptCount++;
        }
        mScheduled.RemoveRange(keptCount, mScheduled.Count - keptCount);
    }
}

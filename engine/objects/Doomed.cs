namespace Engine;

/// <summary>What was destroyed in this frame and waits for its last hooks, and what shall be destroyed later.</summary>
internal static class Doomed
{
    private static readonly List<EngineObject> mTargets = [];
    private static readonly List<(EngineObject Target, double Due)> mScheduled = [];

    public static void Add(EngineObject target) => mTargets.Add(target);

    public static void Schedule(EngineObject target, float delay) => mScheduled.Add((target, Time.ExactNow + delay));

    /// <summary>Runs the last hooks; what these destroy goes in the same pass.</summary>
    public static void BuryAll()
    {
        DestroyDue();
        for (int i = 0; i < mTargets.Count; i++)
        {
            try
            {
                mTargets[i].Bury();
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

    private static void DestroyDue()
    {
        int kept = 0;
        for (int i = 0; i < mScheduled.Count; i++)
        {
            (EngineObject target, double due) = mScheduled[i];
            if (target == null)
                continue;
            if (due <= Time.ExactNow)
                EngineObject.Destroy(target);
            else
                mScheduled[kept++] = mScheduled[i];
        }
        mScheduled.RemoveRange(kept, mScheduled.Count - kept);
    }
}

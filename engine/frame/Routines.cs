using System.Collections;

namespace Engine;

/// <summary>Steps all routines, in the order in which they were started.</summary>
internal static class Routines
{
    private static readonly List<Routine> mAll = [];
    private static readonly Queue<Routine> mWoken = [];

    /// <summary>The frame is in its last part, where those go on that wait for its end.</summary>
    public static bool IsFrameEnd { get; private set; }

    public static Routine Start(Behaviour owner, IEnumerator steps)
    {
        var routine = new Routine(owner, steps);
        if (owner.IsDestroyed)
        {
            routine.Stop();
            return routine;
        }
        mAll.Add(routine);
        routine.Advance();
        return routine;
    }

    public static void StopAll(Behaviour owner)
    {
        for (int i = 0; i < mAll.Count; i++)
            if (ReferenceEquals(mAll[i].Owner, owner))
                mAll[i].Stop();
    }

    public static void Run()
    {
        WakeWaiting();
        // Those that start meanwhile have had their step.
        int count = mAll.Count;
        for (int i = 0; i < count; i++)
        {
            Routine routine = mAll[i];
            if (routine.IsDone || !routine.IsReady())
                continue;
            routine.Advance();
            WakeWaiting();
        }
        mAll.RemoveAll(static routine => routine.IsDone);
    }

    public static void RunFrameEnd()
    {
        IsFrameEnd = true;
        Run();
    }

    public static void FinishFrame()
    {
        WakeWaiting();
        IsFrameEnd = false;
    }

    /// <summary>What a routine waited for has ended: it goes on within this frame.</summary>
    public static void Wake(Routine routine) => mWoken.Enqueue(routine);

    public static void Reset()
    {
        mAll.Clear();
        mWoken.Clear();
    }

    private static void WakeWaiting()
    {
        while (mWoken.TryDequeue(out Routine? routine))
            if (!routine.IsDone)
                routine.Advance();
    }
}

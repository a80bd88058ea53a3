using System.Collections;

namespace Engine;

/// <summary>Runs all routines, in the order in which they were started.</summary>
internal static class Routines
{
    private static readonly List<Routine> mAll = [];
    private static readonly Queue<Routine> mToResume = [];

    /// <summary>
    /// True in the last part of the frame. Routines that wait for the end of the frame continue then.
    /// </summary>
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
        ResumePending();
        // Leave out routines that start during the loop. They have already run up to their first wait.
        int count = mAll.Count;
        for (int i = 0; i < count; i++)
        {
            Routine routine = mAll[i];
            if (routine.IsDone || !routine.IsReady())
                continue;
            routine.Advance();
            ResumePending();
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
        ResumePending();
        IsFrameEnd = false;
    }

    /// <summary>Makes a routine continue in this frame, because the routine that it waited for has ended.</summary>
    public static void QueueForResume(Routine routine) => mToResume.Enqueue(routine);

    public static void Reset()
    {
        mAll.Clear();
        mToResume.Clear();
    }

    private static void ResumePending()
    {
        while (mToResume.TryDequeue(out Routine? routine))
            if (!routine.IsDone)
                routine.Advance();
    }
}

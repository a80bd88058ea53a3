using System.Collections;
using Engine;

namespace Kestrun;

/// <summary>
/// Does work on the main thread for others: runs routines over several frames, commands that any thread hands in, and
/// late destructions.
/// </summary>
public sealed class KxCoroutine : KxSingleton<KxCoroutine>
{
    private readonly Queue<IQueueCmd> mQueueCmds = new(10);
    private readonly Queue<IQueueCmd> mQueueOneCmds = new(10);
    private readonly List<EngineObject> mJustDelObjs = new(128);

    /// <summary>A piece of work for the main thread.</summary>
    public interface IQueueCmd
    {
        void Execute();
    }

    /// <summary>Starts a routine; null, and nothing runs, while there is no runner.</summary>
    public static Routine? Execute(IEnumerator routine) => Exists ? Instance.StartRoutine(routine) : null;

    /// <summary>Hands in a command from any thread. It runs after all per-frame updates.</summary>
    /// <param name="bOne">Only one of these runs in each frame.</param>
    [Given]
    public void AddCmd(IQueueCmd cmd, bool bOne)
    {
        Queue<IQueueCmd> queue = bOne ? mQueueOneCmds : mQueueCmds;
        lock (queue)
            queue.Enqueue(cmd);
    }

    /// <summary>Destroys an object soon, asked for from any thread: one in a frame, the newest first.</summary>
    [Given]
    public void SafeDestroy(EngineObject obj)
    {
        lock (mJustDelObjs)
            mJustDelObjs.Add(obj);
    }

    public override void Loop()
    {
        EngineObject? last = null;
        lock (mJustDelObjs)
        {
            if (mJustDelObjs.Count > 0)
            {
                last = mJustDelObjs[^1];
                mJustDelObjs.RemoveAt(mJustDelObjs.Count - 1);
            }
        }
        Destroy(last);
    }

    public override void Uninit()
    {
        Clear(mQueueCmds);
        Clear(mQueueOneCmds);
        StopRoutines();
    }

    protected override void OnLate()
    {
        Take(mQueueOneCmds)?.Execute();
        while (Take(mQueueCmds) is { } cmd)
            cmd.Execute();
    }

    // No lock is held while a command runs, so that it may hand in others.
    private static IQueueCmd? Take(Queue<IQueueCmd> queue)
    {
        lock (queue)
            return queue.TryDequeue(out IQueueCmd? cmd) ? cmd : null;
    }

    private static void Clear(Queue<IQueueCmd> queue)
    {
        lock (queue)
            queue.Clear();
    }
}

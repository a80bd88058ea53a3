using System.Collections;
using System.Diagnostics.CodeAnalysis;
using Engine;

namespace Kestrun;

/// <summary>
/// Runs work on the main thread: routines that take several frames, commands from any thread, and delayed destruction
/// of objects.
/// </summary>
public sealed class KxCoroutine : KxSingleton<KxCoroutine>
{
    private readonly Queue<IQueueCmd> mQueueCmds = new(10);
    private readonly Queue<IQueueCmd> mQueueOneCmds = new(10);
    private readonly List<EngineObject> mObjectsToDestroy = new(128);

    /// <summary>A command that runs on the main thread.</summary>
    public interface IQueueCmd
    {
        void Execute();
    }

    /// <summary>
    /// Starts a routine. If there is no instance of this manager, the routine doesn't run, and the result is null.
    /// </summary>
    public static Routine? Execute(IEnumerator routine) => Exists ? Instance.StartRoutine(routine) : null;

    /// <summary>Adds a command. Can be called on any thread. The command runs after all updates of a frame.</summary>
    /// <param name="bOne">True if the command can wait: only one of these commands runs in each frame.</param>
    [Given]
    public void AddCmd(IQueueCmd cmd, bool bOne)
    {
        Queue<IQueueCmd> queue = bOne ? mQueueOneCmds : mQueueCmds;
        lock (queue)
            queue.Enqueue(cmd);
    }

    /// <summary>
    /// Destroys an object later. Can be called on any thread. One object is destroyed in each frame, the newest first.
    /// </summary>
    [Given]
    public void SafeDestroy(EngineObject obj)
    {
        lock (mObjectsToDestroy)
            mObjectsToDestroy.Add(obj);
    }

    public override void Loop()
    {
        // Destroy only one object in each frame, so that no frame takes long.
        EngineObject? newest = null;
        lock (mObjectsToDestroy)
        {
            if (mObjectsToDestroy.Count > 0)
            {
                newest = mObjectsToDestroy[^1];
                mObjectsToDestroy.RemoveAt(mObjectsToDestroy.Count - 1);
            }
        }
        Destroy(newest);
    }

    public override void Uninit()
    {
        Clear(mQueueCmds);
        Clear(mQueueOneCmds);
        StopRoutines();
    }

    protected override void OnLate()
    {
        // One command that can wait, and then all others.
        if (TryTakeCommand(mQueueOneCmds, out IQueueCmd? waitingCmd))
            waitingCmd.Execute();
        while (TryTakeCommand(mQueueCmds, out IQueueCmd? cmd))
            cmd.Execute();
    }

    /// <summary>
    /// Removes the first command from a queue. Returns false if the queue is empty. The queue isn't locked while the
    /// command runs, so that the command can add other commands.
    /// </summary>
    private static bool TryTakeCommand(Queue<IQueueCmd> queue, [NotNullWhen(true)] out IQueueCmd? cmd)
    {
        lock (queue)
            return queue.TryDequeue(out cmd);
    }

    private static void Clear(Queue<IQueueCmd> queue)
    {
        lock (queue)
            queue.Clear();
    }
}

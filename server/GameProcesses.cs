using System.Diagnostics;

namespace Kestrun.Server;

/// <summary>The running games that use these servers. The servers run until the last of these games has ended.</summary>
public sealed class GameProcesses
{
    private readonly Lock mLock = new();
    private readonly TaskCompletionSource mAllEnded = new(TaskCreationOptions.RunContinuationsAsynchronously);

    public int Count { get; private set; }

    /// <summary>Completes when the last game has ended.</summary>
    public Task AllEnded => mAllEnded.Task;

    /// <summary>
    /// Adds a game, which counts until its process has ended. Returns false if the last game has just ended. The
    /// servers are stopping then, and the new game must start its own.
    /// </summary>
    public bool TryAdd(int processId)
    {
        lock (mLock)
        {
            // The last game has ended, so the servers are stopping.
            if (mAllEnded.Task.IsCompleted)
                return false;
            Count++;
        }

        _ = WaitForEnd(processId);
        return true;
    }

    private async Task WaitForEnd(int processId)
    {
        try
        {
            using Process game = Process.GetProcessById(processId);
            await game.WaitForExitAsync();
        }
        catch (ArgumentException)
        {
            // The process has ended already.
        }

        lock (mLock)
        {
            Count--;
            if (Count == 0)
                mAllEnded.SetResult();
        }
    }
}

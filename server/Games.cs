using System.Diagnostics;

namespace Kestrun.Server;

/// <summary>The games that use these servers, by their processes. The servers stay until the last one is gone.</summary>
public sealed class Games
{
    private readonly Lock mLock = new();
    private readonly TaskCompletionSource mEnd = new(TaskCreationOptions.RunContinuationsAsynchronously);

    public int Count { get; private set; }

    /// <summary>Completed when there was a game and there is none any more.</summary>
    public Task End => mEnd.Task;

    /// <summary>False when the last one has just gone: who comes now needs servers of its own.</summary>
    public bool Join(int process)
    {
        lock (mLock)
        {
            if (mEnd.Task.IsCompleted)
                return false;
            Count++;
        }

        _ = Watch(process);
        return true;
    }

    private async Task Watch(int process)
    {
        try
        {
            using Process game = Process.GetProcessById(process);
            await game.WaitForExitAsync();
        }
        catch (ArgumentException)
        {
            // It has gone already.
        }

        lock (mLock)
        {
            if (--Count == 0)
                mEnd.SetResult();
        }
    }
}

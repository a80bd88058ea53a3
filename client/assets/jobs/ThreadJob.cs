using System.Collections;

namespace Kestrun;

/// <summary>
/// Slow work that is done once, on a thread of its own. The main thread starts it and waits for it frame by frame; when
/// it sees the work finished, it sees the final error and counts too.
/// </summary>
public class ThreadJob
{
    private volatile bool mFinished = true;
    private volatile string? mError;
    private volatile float mProgress;
    private Thread? mThread;

    [Given] public bool Finished => mFinished;

    /// <summary>Why the work ended early; null when all went well.</summary>
    public string? Error { get => mError; protected set => mError = value; }

    /// <summary>0 to 1.</summary>
    public virtual float Progress { get => mProgress; protected set => mProgress = value; }
    public virtual int TotalCount => 0;
    public virtual int ProcessedCount => 0;

    /// <summary>Does nothing the second time.</summary>
    public void Start()
    {
        if (mThread is not null)
            return;
        mFinished = false;
        mProgress = 0;
        mError = null;
        mThread = new Thread(DoJob) { IsBackground = true, Name = GetType().Name };
        mThread.Start();
    }

    /// <summary>A routine that starts the work and ends with it.</summary>
    public IEnumerator Execute()
    {
        Start();
        while (!mFinished)
            yield return null;
    }

    /// <summary>The work itself, on the job's thread.</summary>
    protected virtual void Run() { }

    /// <summary>Overriding jobs drop what they worked on, then call this.</summary>
    protected virtual void OnJobEnd() => mFinished = true;

    private void DoJob()
    {
        try
        {
            Run();
        }
        catch (Exception e)
        {
            mError = e.ToString();
        }
        OnJobEnd();
    }
}

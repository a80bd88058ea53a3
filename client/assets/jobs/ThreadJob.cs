using System.Collections;

namespace Kestrun;

/// <summary>
/// The base of slow jobs that run once, on a thread of their own. The main thread starts a job and waits for it over
/// several frames. When <see cref="Finished"/> is true, the error and the counts don't change any more.
/// </summary>
public class ThreadJob
{
    private volatile bool mFinished = true;
    private volatile string? mError;
    private volatile float mProgress;
    private Thread? mThread;

    [Given] public bool Finished => mFinished;

    /// <summary>The error that has ended the job early; null if there was none.</summary>
    public string? Error { get => mError; protected set => mError = value; }

    /// <summary>From 0 to 1.</summary>
    public virtual float Progress { get => mProgress; protected set => mProgress = value; }
    public virtual int TotalCount => 0;
    public virtual int ProcessedCount => 0;

    /// <summary>Starts the job. A second call does nothing.</summary>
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

    /// <summary>A routine that starts the job and ends when the job has finished.</summary>
    public IEnumerator Execute()
    {
        Start();
        while (!mFinished)
            yield return null;
    }

    /// <summary>Does the work. Called on the job's thread.</summary>
    protected virtual void Run() { }

    /// <summary>
    /// Called at the end of the job, successful or not. Overrides release their data and then call this method.
    /// </summary>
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

namespace Engine;

/// <summary>A method that is called again and again; see <see cref="Behaviour.CallRepeatedly"/>.</summary>
public sealed class Repeat
{
    private readonly float mPeriod;
    private readonly Action mCall;
    /// <summary>The real time of the next call.</summary>
    private double mDue;

    internal Repeat(Behaviour owner, float delay, float period, Action call)
    {
        Owner = owner;
        mDue = Time.RealNow + delay;
        mPeriod = Math.Max(period, 0);
        mCall = call;
    }

    internal Behaviour Owner { get; }
    internal bool IsCancelled { get; private set; }

    public void Cancel() => IsCancelled = true;

    internal void CallIfDue()
    {
        if (IsCancelled || Time.RealNow < mDue)
            return;
        mDue += mPeriod;
        // If a long frame has missed several calls, they are skipped.
        if (mDue <= Time.RealNow)
            mDue = Time.RealNow + mPeriod;
        try
        {
            mCall();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }
}

internal static class Repeats
{
    private static readonly List<Repeat> mAll = [];

    public static Repeat Start(Behaviour owner, float delay, float period, Action call)
    {
        var repeat = new Repeat(owner, delay, period, call);
        if (owner.IsDestroyed)
            repeat.Cancel();
        else
            mAll.Add(repeat);
        return repeat;
    }

    public static void StopAll(Behaviour owner)
    {
        foreach (Repeat repeat in mAll)
            if (ReferenceEquals(repeat.Owner, owner))
                repeat.Cancel();
    }

    public static void Run()
    {
        // Repeats that start during the loop are called in the next frame.
        int count = mAll.Count;
        for (int i = 0; i < count; i++)
            mAll[i].CallIfDue();
        mAll.RemoveAll(static repeat => repeat.IsCancelled);
    }

    public static void Reset() => mAll.Clear();
}

namespace Kestrun.Game;

/// <summary>
/// Creates tweens, updates the running ones in each frame, and puts them back into their pools when they have finished.
/// A change of scene ends all running tweens.
/// </summary>
public sealed class TweenManager : FrameSingleton<TweenManager>
{
    private readonly TweenPools mTweenPools = new();
    /// <summary>The running tweens. A tween that is removed leaves null, until the end of the next update.</summary>
    private readonly List<BaseTween?> mTweenList = [];
    private readonly List<BaseTween> mTweensToPool = [];
    private bool mIsUpdating;

    public override void Uninit()
    {
        base.Uninit();
        mTweenPools.Clear();
    }

    /// <summary>
    /// Returns a tween, which the caller must set up and then execute. Returns null if the type is unknown.
    /// </summary>
    public BaseTween? CreateTween(TweenType type) => mTweenPools.GetOrCreate(type);

    /// <summary>Starts a tween. If it is already running, it starts again from the beginning.</summary>
    public TweenHandle ExecuteTween(BaseTween tween)
    {
        if (tween.IsPooled)
        {
            LogHelper.Error($"A {tween.tweenType} tween was executed after it had gone back to its pool.");
            return default;
        }
        var handle = new TweenHandle(tween);
        tween.Reset();
        if (tween.ListIndex < 0)
        {
            tween.ListIndex = mTweenList.Count;
            mTweenList.Add(tween);
        }
        tween.Execute();
        return handle;
    }

    /// <summary>
    /// Stops a tween and puts it back into its pool, without calling <see cref="BaseTween.OnFinished"/>.
    /// </summary>
    public void CollectTween(BaseTween tween)
    {
        tween.Destroy();
        if (tween.ListIndex >= 0)
        {
            mTweenList[tween.ListIndex] = null;
            tween.ListIndex = -1;
        }
        // During an update, some method of this tween can still be running, so the tween must go back to its pool
        // later.
        if (mIsUpdating)
            mTweensToPool.Add(tween);
        else
            mTweenPools.Return(tween);
    }

    public override void Loop()
    {
        base.Loop();
        mIsUpdating = true;
        for (int i = mTweenList.Count - 1; i >= 0; i--)
        {
            BaseTween? tween = mTweenList[i];
            if (tween != null)
                UpdateTween(tween);
        }
        mIsUpdating = false;

        foreach (BaseTween tween in mTweensToPool)
            mTweenPools.Return(tween);
        mTweensToPool.Clear();
        RemoveGaps();
    }

    /// <summary>
    /// Updates one tween. If the tween finishes now, its <see cref="BaseTween.OnFinished"/> is called in the next
    /// frame.
    /// </summary>
    private void UpdateTween(BaseTween tween)
    {
        bool hadFinished = tween.finished;
        try
        {
            if (hadFinished)
                tween.OnFinished();
            else
                tween.Loop();
        }
        catch (Exception e)
        {
            LogHelper.Exception(e);
        }
        // OnFinished may have put the tween back into its pool already.
        bool isInList = tween.ListIndex >= 0;
        if (hadFinished && isInList)
            CollectTween(tween);
    }

    private void RemoveGaps()
    {
        int count = 0;
        for (int i = 0; i < mTweenList.Count; i++)
        {
            BaseTween? tween = mTweenList[i];
            if (tween == null)
                continue;
            tween.ListIndex = count;
            mTweenList[count] = tween;
            count++;
        }
        mTweenList.RemoveRange(count, mTweenList.Count - count);
    }

    public override void DoChangeBefore() => DoClean();

    /// <summary>Ends all running tweens.</summary>
    public override void DoClean()
    {
        for (int i = mTweenList.Count - 1; i >= 0; i--)
        {
            BaseTween? tween = mTweenList[i];
            if (tween != null)
                CollectTween(tween);
        }
    }
}

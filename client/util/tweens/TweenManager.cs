namespace Kestrun.Game;

/// <summary>
/// Hands out tweens, steps those that run once a frame, and takes them back when they are done. Running tweens don't
/// survive a scene change.
/// </summary>
public sealed class TweenManager : FrameSingleton<TweenManager>
{
    private readonly TweenPools mTweenPools = new();
    private readonly List<BaseTween?> mTweenList = [];
    private readonly List<BaseTween> mCollected = [];
    private bool mIsStepping;

    public override void Uninit()
    {
        base.Uninit();
        mTweenPools.Clear();
    }

    /// <summary>A tween to set up and execute; null for an unknown type.</summary>
    public BaseTween? CreateTween(TweenType type) => mTweenPools.Take(type);

    /// <summary>Starts a tween, or starts it anew when it runs.</summary>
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

    /// <summary>Stops a tween and takes it back, without its finish call.</summary>
    public void CollectTween(BaseTween tween)
    {
        tween.Destroy();
        if (tween.ListIndex >= 0)
        {
            mTweenList[tween.ListIndex] = null;
            tween.ListIndex = -1;
        }
        // During a step, some caller may still be in the middle of this tween.
        if (mIsStepping)
            mCollected.Add(tween);
        else
            mTweenPools.Return(tween);
    }

    public override void Loop()
    {
        base.Loop();
        mIsStepping = true;
        for (int i = mTweenList.Count - 1; i >= 0; i--)
        {
            if (mTweenList[i] is { } tween)
                Step(tween);
        }
        mIsStepping = false;

        foreach (BaseTween tween in mCollected)
            mTweenPools.Return(tween);
        mCollected.Clear();
        CloseGaps();
    }

    /// <summary>A tween that finishes now gets its finish call in the next frame.</summary>
    private void Step(BaseTween tween)
    {
        bool finished = tween.finished;
        try
        {
            if (finished)
                tween.OnFinished();
            else
                tween.Loop();
        }
        catch (Exception e)
        {
            LogHelper.Exception(e);
        }
        if (finished && tween.ListIndex >= 0)
            CollectTween(tween);
    }

    private void CloseGaps()
    {
        int count = 0;
        for (int i = 0; i < mTweenList.Count; i++)
        {
            if (mTweenList[i] is not { } tween)
                continue;
            tween.ListIndex = count;
            mTweenList[count++] = tween;
        }
        mTweenList.RemoveRange(count, mTweenList.Count - count);
    }

    public override void DoChangeBefore() => DoClean();

    /// <summary>Ends all that run.</summary>
    public override void DoClean()
    {
        for (int i = mTweenList.Count - 1; i >= 0; i--)
        {
            if (mTweenList[i] is { } tween)
                CollectTween(tween);
        }
    }
}

namespace Kestrun;

/// <summary>The unused tweens, by type.</summary>
internal sealed class TweenPools
{
    private const int MAX_POOL_COUNT = 200;

    /// <summary>One pool for each type. The index is the number of the type.</summary>
    private readonly Stack<BaseTween>[] mPools = [.. Enum.GetValues<TweenType>().Select(_ => new Stack<BaseTween>())];

    /// <summary>
    /// Returns the unused tween that came back last, or a new one if there is none. Returns null if the type is
    /// unknown.
    /// </summary>
    public BaseTween? GetOrCreate(TweenType type)
    {
        if ((uint)type >= mPools.Length)
            return null;
        if (!mPools[(int)type].TryPop(out BaseTween? tween))
            return Create(type);
        tween.MarkInUse();
        return tween;
    }

    private static BaseTween? Create(TweenType type) => type switch
    {
        TweenType.Parallel => new ParallelTween(),
        TweenType.Sequence => new SequenceTween(),
        TweenType.Material => new MaterialTween(),
        TweenType.Position => new PositionTween(),
        TweenType.Callback => new CallbackTween(),
        TweenType.ParamsCallback => new ParamsCallbackTween(),
        TweenType.Interval => new IntervalTween(),
        TweenType.Jump => new JumpTween(),
        _ => null,
    };

    /// <summary>
    /// Puts a tween and its children back into their pools. If a pool is full, the tween is cleared but not kept.
    /// </summary>
    public void Return(BaseTween tween)
    {
        if (tween.IsPooled)
            return;
        tween.MarkPooled();
        if (tween is ComposeTween parent)
        {
            for (int i = 0; i < parent.childCount; i++)
                Return(parent.GetChild(i)!);
        }
        tween.Clear();
        Stack<BaseTween> pool = mPools[(int)tween.tweenType];
        if (pool.Count < MAX_POOL_COUNT)
            pool.Push(tween);
    }

    public void Clear()
    {
        foreach (Stack<BaseTween> pool in mPools)
            pool.Clear();
    }
}

namespace Kestrun;

/// <summary>
/// A tween that consists of other tweens, its children. It updates its children itself, and they go back to their pools
/// together with it.
/// </summary>
public abstract class ComposeTween(TweenType type) : BaseTween(type)
{
    private protected readonly List<BaseTween> mChild = [];

    public EmptyDelegate? onFinish;

    public int childCount => mChild.Count;

    public BaseTween? GetChild(int index) => index < mChild.Count ? mChild[index] : null;

    public void Append(BaseTween tween) => mChild.Add(tween);

    /// <summary>Adds a pause of this many seconds.</summary>
    public void AppendInterval(float time)
    {
        var tween = (IntervalTween)EffectHelper.CreateTween(TweenType.Interval)!;
        tween.SetParam(time);
        Append(tween);
    }

    /// <summary>Adds a call of a function with these arguments.</summary>
    public void AppendCallback(ParamsDelegate func, params object?[]? args)
    {
        var tween = (ParamsCallbackTween)EffectHelper.CreateTween(TweenType.ParamsCallback)!;
        tween.SetParam(func, args);
        Append(tween);
    }

    /// <summary>Adds a call of a function with a single argument, which can be an array.</summary>
    public void AppendOneParamCallback(ParamsDelegate func, object? arg)
    {
        var tween = (ParamsCallbackTween)EffectHelper.CreateTween(TweenType.ParamsCallback)!;
        tween.SetParam(func, args: null);
        tween.AddCallbackArg(arg);
        Append(tween);
    }

    public override void OnFinished() => onFinish?.Invoke();

    public override void Stop()
    {
        foreach (BaseTween child in mChild)
            child.Stop();
        base.Stop();
    }

    public override void Reset()
    {
        base.Reset();
        for (int i = mChild.Count - 1; i >= 0; i--)
            mChild[i].Reset();
    }

    public override void Clear()
    {
        base.Clear();
        mChild.Clear();
        onFinish = null;
    }
}

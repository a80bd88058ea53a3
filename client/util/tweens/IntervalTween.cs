namespace Kestrun;

/// <summary>Lets time pass.</summary>
public sealed class IntervalTween() : BaseTween(TweenType.Interval)
{
    private float mInterval;

    public void SetParam(float time) => mInterval = time;

    protected override void OnStep() => finished = time > mInterval;

    public override void Clear()
    {
        base.Clear();
        mInterval = 0;
    }
}

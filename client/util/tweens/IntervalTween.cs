namespace Kestrun;

/// <summary>A tween that does nothing except wait. It is used as a pause between other tweens.</summary>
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

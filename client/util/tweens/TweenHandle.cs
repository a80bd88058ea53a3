namespace Kestrun;

/// <summary>
/// An owner's hold on a tween that it started. Once the tween has gone back to its pool, where others get it, the
/// handle does nothing.
/// </summary>
public readonly struct TweenHandle
{
    private readonly BaseTween? mTween;
    private readonly int mSerial;

    internal TweenHandle(BaseTween tween)
    {
        mTween = tween;
        mSerial = tween.Serial;
    }

    /// <summary>The tween, as long as it is still the owner's.</summary>
    public BaseTween? Tween => mTween != null && mTween.Serial == mSerial ? mTween : null;

    public bool IsRunning => Tween is { started: true, finished: false };

    public void Stop() => Tween?.Stop();
}

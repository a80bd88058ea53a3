namespace Kestrun;

/// <summary>
/// A reference to a tween that was started. When the tween has finished, it goes back to its pool, and other code can
/// use it again. From then on the handle has no effect.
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

    /// <summary>The tween, or null if it has gone back to its pool.</summary>
    public BaseTween? Tween => mTween != null && mTween.Serial == mSerial ? mTween : null;

    public bool IsRunning => Tween is { started: true, finished: false };

    public void Stop() => Tween?.Stop();
}

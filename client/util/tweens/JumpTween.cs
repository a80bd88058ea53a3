using System.Numerics;

namespace Kestrun;

public enum JumpTweenType
{
    None = 0,
    Up = 1,
    Down = 2,
}

/// <summary>
/// A tween that moves a point along a jump. It doesn't report the position at the end of the jump, so the owner must
/// set that position when the tween finishes.
/// </summary>
public sealed class JumpTween() : BaseTween(TweenType.Jump)
{
    private const float GRAVITY = -9.8f;

    private Vector3 mFrom;
    private float mTime;
    private Vector3 mSpeedVec;
    /// <summary>Half of the acceleration.</summary>
    private Vector3 mGVec;

    public OneDelegate<Vector3>? onChange;
    public EmptyDelegate? onFinish;

    /// <summary>
    /// Sets the parameters of the jump. A jump up takes the given time. Any other jump is a fall, whose duration
    /// depends on <paramref name="dropGrav"/>.
    /// </summary>
    public void SetParam(Vector3 from, Vector3 to, float time, JumpTweenType t, float dropGrav)
    {
        Vector3 offset = to - from;
        mFrom = from;
        mGVec = Vector3.Zero;
        mSpeedVec = Vector3.Zero;
        mTime = t == JumpTweenType.Up ? time : GetFallTime(offset.Y, dropGrav);
        if (mTime <= 0)
            return;

        // After t seconds, the point has moved by mSpeedVec * t + mGVec * t * t.
        mSpeedVec = offset / mTime;
        if (t == JumpTweenType.Up)
        {
            // The gravity slows the point down, so it must start with more than the average speed to arrive in time.
            mGVec.Y = GRAVITY;
            mSpeedVec.Y -= GRAVITY * mTime;
        }
        else
        {
            // Along x, the point starts at twice the average speed and slows down until it stops at the end. Along z, its speed
            // stays the same.
            mGVec = new(-mSpeedVec.X / mTime, dropGrav * 0.5f, 0);
            mSpeedVec.X *= 2;
            mSpeedVec.Y = 0;
        }
    }

    /// <summary>
    /// Returns the time in seconds after which a fall has changed the height by this offset, or 0 if the gravity pulls
    /// in the other direction. Both numbers are negative for a normal fall.
    /// </summary>
    private static float GetFallTime(float offsetY, float gravity) =>
        offsetY * gravity > 0 ? MathF.Sqrt(2 * offsetY / gravity) : 0;

    protected override void OnStep()
    {
        if (HasPassed(mTime))
        {
            // The owner sets the end position in onFinish.
            finished = true;
            return;
        }
        // mGVec is already half of the acceleration.
        onChange?.Invoke(mFrom + (mSpeedVec + mGVec * time) * time);
    }

    public override void OnFinished() => onFinish?.Invoke();

    public override void Clear()
    {
        base.Clear();
        onChange = null;
        onFinish = null;
    }
}

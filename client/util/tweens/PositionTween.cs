using System.Numerics;

namespace Kestrun;

/// <summary>
/// A tween that moves a point from one position to another, either in a straight line or like a throw. It reports the
/// point at each step.
/// </summary>
public sealed class PositionTween() : BaseTween(TweenType.Position)
{
    private const float ZERO_TOLERANCE = 0.00001f;

    private Vector3 mFrom;
    private Vector3 mTo;
    private float mTime;
    private EaseType mEaseType;
    private bool mIsDropTween;
    private float mGravity;
    private float mStartVel;

    public OneDelegate<Vector3>? onChange;
    public EmptyDelegate? onFinish;

    public void SetParam(Vector3 from, Vector3 to, float time, EaseType easeType)
    {
        mFrom = from;
        mTo = to;
        mTime = time;
        mEaseType = easeType;
        mIsDropTween = false;
    }

    /// <summary>
    /// Changes the movement to a throw. The point rises to this height above the start, and then falls to the end
    /// position. If the end position is higher than that, the point only rises. If the height is negative and the end
    /// position isn't above the start either, the point only falls.
    /// </summary>
    public void SetDropTweenParam(float height)
    {
        if (MathF.Abs(mTime) < ZERO_TOLERANCE || MathF.Abs(height) < ZERO_TOLERANCE)
            return;

        float rise = mTo.Y - mFrom.Y;
        height = MathF.Max(height, rise);
        mIsDropTween = true;
        if (height <= 0)
        {
            // The point only falls.
            mStartVel = 0;
            mGravity = 2 * rise / (mTime * mTime);
            return;
        }
        // The rise to the height takes 2 * height / mStartVel seconds. The fall from there to the end position takes
        // Sqrt(1 - rise / height) times as long. Both together must take mTime seconds.
        mStartVel = 2 * height / mTime * (MathF.Sqrt(1 - rise / height) + 1);
        // With this gravity, the speed is 0 when the point has reached the height.
        mGravity = -mStartVel * mStartVel / (2 * height);
    }

    protected override void OnStep()
    {
        if (HasPassed(mTime))
        {
            finished = true;
            onChange?.Invoke(mTo);
            return;
        }
        Vector3 point = TweenUtil.EaseValue(mEaseType, mFrom, mTo, time / mTime);
        if (mIsDropTween)
            point.Y = mFrom.Y + mStartVel * time + time * (mGravity * 0.5f * time);
        onChange?.Invoke(point);
    }

    public override void OnFinished() => onFinish?.Invoke();

    public override void Clear()
    {
        base.Clear();
        onChange = null;
        onFinish = null;
    }
}

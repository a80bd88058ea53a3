using System.Numerics;

namespace Kestrun;

public enum JumpTweenType
{
    None = 0,
    Up = 1,
    Down = 2,
}

/// <summary>
/// Moves a point along a jump. It reports the last step before the end, never the end itself, which the owner sets when
/// the tween finishes.
/// </summary>
public sealed class JumpTween() : BaseTween(TweenType.Jump)
{
    private const float GRAVITY = -9.8f;

    private Vector3 mFrom;
    private float mTime;
    private Vector3 mSpeedVec;
    private Vector3 mGVec;

    public OneDelegate<Vector3>? onChange;
    public EmptyDelegate? onFinish;

    /// <summary>
    /// A jump up takes the given time. Any other falls with <paramref name="dropGrav"/>, which decides how long it
    /// takes.
    /// </summary>
    public void SetParam(Vector3 from, Vector3 to, float time, JumpTweenType t, float dropGrav)
    {
        Vector3 way = to - from;
        mFrom = from;
        mGVec = Vector3.Zero;
        mSpeedVec = Vector3.Zero;
        mTime = t == JumpTweenType.Up ? time : FallTime(way.Y, dropGrav);
        if (mTime <= 0)
            return;

        mSpeedVec = way / mTime;
        if (t == JumpTweenType.Up)
        {
            mGVec.Y = GRAVITY;
            mSpeedVec.Y -= GRAVITY * mTime;
        }
        else
        {
            // Sideways it starts at twice the mean speed and comes to rest at the end.
            mGVec = new(-mSpeedVec.X / mTime, dropGrav * 0.5f, 0);
            mSpeedVec.X *= 2;
            mSpeedVec.Y = 0;
        }
    }

    /// <summary>The time to fall a height; none where gravity doesn't lead there.</summary>
    private static float FallTime(float height, float gravity) =>
        height * gravity > 0 ? MathF.Sqrt(2 * height / gravity) : 0;

    protected override void OnStep()
    {
        if (IsPast(mTime))
            finished = true;
        else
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

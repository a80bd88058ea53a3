using System.Numerics;

namespace Kestrun;

/// <summary>
/// Moves a point from one place to another, straight or thrown over a height, and reports it on every step.
/// </summary>
public sealed class PositionTween() : BaseTween(TweenType.Position)
{
    private const float NOTHING = 0.00001f;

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
    /// Makes it a throw that rises so high above the start and lands on the end. An end above that height is the top of
    /// the throw; with a height below the start it only falls.
    /// </summary>
    public void SetDropTweenParam(float height)
    {
        if (MathF.Abs(mTime) < NOTHING || MathF.Abs(height) < NOTHING)
            return;

        float rise = mTo.Y - mFrom.Y;
        height = MathF.Max(height, rise);
        mIsDropTween = true;
        if (height <= 0)
        {
            mStartVel = 0;
            mGravity = 2 * rise / (mTime * mTime);
            return;
        }
        mStartVel = 2 * height / mTime * (MathF.Sqrt(1 - rise / height) + 1);
        mGravity = -mStartVel * mStartVel / (2 * height);
    }

    protected override void OnStep()
    {
        if (IsPast(mTime))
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

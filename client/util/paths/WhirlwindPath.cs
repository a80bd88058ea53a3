using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A path on which the object circles around its target. The object first rises, then hovers, and is thrown away in the
/// end. The parameters are four lists: [turning speed, speed towards the circle, radius], [height of the rise, maximum
/// height], [upward speed, downward speed, duration of the hovering], [factor for the speed after each second on the
/// ground].
/// </summary>
public sealed class WhirlwindPath(Transform transform, JToken? data, Vector3 target)
    : TargetPath(PathType.Whirlwind, transform, data, target)
{
    private const float LEAVING_RADIUS = 100;
    private const float LEAVING_SPEED_FACTOR = 2;
    private const float CENTER_TOLERANCE = 0.1f;
    private const float MIN_SPEED_FACTOR = 0.1f;

    private float mAngleSpeed;
    private float mToTargetCircleSpeed;
    private float mRadius;
    /// <summary>The height by which the object rises before it hovers.</summary>
    private float mOneHitHeight;
    private float mMaxHeight;
    private float mUpSpeed;
    private float mDownSpeed;
    private float mStayTime;
    /// <summary>The factor for the speed after each second on the ground.</summary>
    private float mOnGroundAtten;
    /// <summary>
    /// The time in seconds from the start until the object hit the ground, or 0 if it hasn't hit the ground yet.
    /// </summary>
    private float mHitGroundTime;
    private float mGroundY;

    private enum Phase { Rising, Hovering, Leaving }

    protected override void ReadParameters(JArray parameters)
    {
        float Read(int group, int index) => GetFloat((JArray)parameters[group], index);
        mAngleSpeed = Read(0, 0);
        mToTargetCircleSpeed = Read(0, 1);
        mRadius = Read(0, 2);
        mOneHitHeight = Read(1, 0);
        mMaxHeight = Read(1, 1);
        mUpSpeed = Read(2, 0);
        mDownSpeed = Read(2, 1);
        mStayTime = Read(2, 2);
        mOnGroundAtten = Read(3, 0);
    }

    public override void Start()
    {
        base.Start();
        mGroundY = CommonHelper.GetGroundPosition(transform.Position).Y;
        mHitGroundTime = 0;
    }

    public override bool Loop(Vector3 targetPos)
    {
        if (!base.Loop(targetPos))
            return false;

        Vector3 position = transform.Position;
        Vector3 center = targetPos;
        // An object at the centre has no direction in which it could leave. Let it circle around a point beside it.
        if (MathHelper.Vector3EqualNoY(position, center, CENTER_TOLERANCE))
            center.Z += 1;

        Phase phase = GetPhase(intervalTime);
        Vector3 offset = GetRadialOffset(position, center, phase) + GetCircularOffset(position, center);
        offset.Y += GetVerticalOffset(position.Y - mGroundY, phase);

        if (mHitGroundTime != 0)
        {
            float speedFactor = MathF.Pow(mOnGroundAtten, intervalTime - mHitGroundTime);
            if (speedFactor < MIN_SPEED_FACTOR)
            {
                // Unlike other paths, this one also returns true in the step in which it ends.
                Stop();
                return true;
            }
            offset *= speedFactor;
        }

        SetPosOffset(offset);
        // The owner turns towards the centre.
        onForward?.Invoke([center]);
        return true;
    }

    private Phase GetPhase(float t)
    {
        float riseTime = mOneHitHeight / mUpSpeed;
        if (t < riseTime)
            return Phase.Rising;
        return t <= riseTime + mStayTime ? Phase.Hovering : Phase.Leaving;
    }

    /// <summary>Returns the horizontal movement towards the circle around the centre.</summary>
    private Vector3 GetRadialOffset(Vector3 position, Vector3 center, Phase phase)
    {
        bool isLeaving = phase == Phase.Leaving;
        float radius = isLeaving ? LEAVING_RADIUS : mRadius;
        float speed = isLeaving ? mToTargetCircleSpeed * LEAVING_SPEED_FACTOR : mToTargetCircleSpeed;
        Vector3 positionAtCenterHeight = position with { Y = center.Y };
        Vector3 fromCenter = Vectors.NormalizeOrZero(positionAtCenterHeight - center);
        Vector3 toCircle = center + fromCenter * radius - positionAtCenterHeight;
        return Vectors.NormalizeOrZero(toCircle) * MathF.Min(speed * deltaTime, toCircle.Length());
    }

    /// <summary>
    /// Returns the movement around the centre. The angle is smaller if the object is farther away from the centre.
    /// </summary>
    private Vector3 GetCircularOffset(Vector3 position, Vector3 center)
    {
        Vector3 fromCenter = position - center;
        float horizontalDistance = (fromCenter with { Y = 0 }).Length();
        float degrees = mAngleSpeed * deltaTime / horizontalDistance;
        Quaternion turn = Quaternion.CreateFromAxisAngle(Vector3.UnitY, float.DegreesToRadians(degrees));
        return Vector3.Transform(fromCenter, turn) - fromCenter;
    }

    private float GetVerticalOffset(float height, Phase phase) => phase switch
    {
        Phase.Rising => Math.Clamp(mMaxHeight - height, -mUpSpeed * deltaTime, mUpSpeed * deltaTime),
        Phase.Leaving => -mDownSpeed * deltaTime,
        _ => 0,
    };

    protected override void OnHitGround(Vector3 point)
    {
        base.OnHitGround(point);
        // From this time on, the object slows down.
        mHitGroundTime = intervalTime;
        SetLimitToMesh(x: true, y: true, z: true, isYLimitToMeshUp: false);
    }
}

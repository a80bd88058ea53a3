using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Util;

/// <summary>What happens when an object on a path touches the ground, a wall or another body.</summary>
public class PathCollisionTests : Config.ConfigTest
{
    private const float GROUND_EDGE = 20;
    /// <summary>The default radius of a capsule collider.</summary>
    private const float BODY_RADIUS = 0.5f;

    private readonly Transform mBody = new SceneObject("body").Transform;
    private readonly List<Vector3> mGroundHits = [];
    private readonly List<Vector3> mWallHits = [];
    private int mStopCount;

    public PathCollisionTests() => Ground.Create(GROUND_EDGE);

    private BasePath Start(PathType type, JArray parameters, bool isIgnoreFace = false)
    {
        BasePath path = PathFactory.Create(type, mBody, parameters, Vector3.Zero)!;
        path.isIgnoreFace = isIgnoreFace;
        path.onStop = _ => mStopCount++;
        path.onHitGround = args => mGroundHits.Add((Vector3)args[0]!);
        path.onHitWall = args => mWallHits.Add((Vector3)args[0]!);
        path.Start();
        return path;
    }

    private void Run(BasePath path, float seconds)
    {
        const float FRAME_TIME = 0.02f;
        int frames = (int)MathF.Round(seconds / FRAME_TIME);
        for (int i = 0; i < frames; i++)
        {
            Step(1, FRAME_TIME);
            path.Loop(Vector3.Zero);
        }
    }

    [Fact]
    public void A_falling_object_hits_the_ground_once()
    {
        const float FORWARD_SPEED = 5;
        const float UPWARD_SPEED = 5;
        const float GRAVITY = 10;
        const float LANDING_DISTANCE = FORWARD_SPEED * 2 * UPWARD_SPEED / GRAVITY;
        BasePath path = Start(
            PathType.Parabola, PathParameters.ParabolaWithSpeed(new(0, UPWARD_SPEED, FORWARD_SPEED), GRAVITY));

        Run(path, 2);

        // The hit is reported a little later, when the object is clearly below the ground.
        Vector3 hit = Assert.Single(mGroundHits);
        Assert.Equal(0, hit.Y);
        Assert.InRange(hit.Z, LANDING_DISTANCE, LANDING_DISTANCE + 0.4f);
        Assert.Empty(mWallHits);
    }

    [Fact]
    public void The_edge_of_the_navigation_mesh_is_a_wall()
    {
        BasePath path = Start(PathType.Linear, PathParameters.Linear(speedZ: GROUND_EDGE));

        Run(path, 1.2f);

        Assert.Equal(GROUND_EDGE, Assert.Single(mWallHits).Z);
    }

    [Fact]
    public void A_whirlwind_ends_after_the_object_has_hit_the_ground()
    {
        mBody.Position = new(2, 0, 0);
        JArray parameters = PathParameters.Whirlwind(riseHeight: 2, upSpeed: 4, downSpeed: 4, hoverTime: 1);
        BasePath path = Start(PathType.Whirlwind, parameters, isIgnoreFace: true);

        Run(path, 10);

        Assert.Single(mGroundHits);
        Assert.Equal(1, mStopCount);
    }

    [Fact]
    public void A_bouncing_object_bounces_lower_each_time_and_then_slides_until_it_stops()
    {
        const float FORWARD_SPEED = 5;
        const float FORWARD_FACTOR = 0.8f;
        const float DECELERATION = 4;
        AddFile("Config/config.txt", $$"""{ "resistanceAtten": {{DECELERATION}} }""");
        RunToEnd(StreamManager.Instance.DoLoad());
        BasePath path = Start(PathType.Bounce, PathParameters.Bounce(
            new(0, 10, FORWARD_SPEED), gravity: 10, upwardFactor: 0.5f, FORWARD_FACTOR, minUpwardSpeed: 2));

        Run(path, 6);

        // The upward speeds are 10, 5 and 2.5. The next one would be 1.25, which is below the minimum.
        Assert.Equal(3, mGroundHits.Count);
        Assert.Equal(1, mStopCount);
        float slideSpeed = FORWARD_SPEED * MathF.Pow(FORWARD_FACTOR, 3);
        float slideDistance = slideSpeed * slideSpeed / (2 * DECELERATION);
        Assert.Equal(slideDistance, mBody.Position.Z - mGroundHits[2].Z, 0.1f);
    }

    /// <summary>The sphere and the box are on the way too, but only capsules can stop a body.</summary>
    [Theory]
    // The other body is too far away, or beside the way.
    [InlineData(0, 5, 1.5f, false)]
    [InlineData(1.2f, 2, 1.5f, false)]
    // The other body is on the way, or overlaps the moving body from the beginning.
    [InlineData(0, 2, 1.5f, true)]
    [InlineData(0, 0.6f, 0.3f, true)]
    public void A_sliding_body_stops_at_the_edge_of_another_body(float otherX, float otherZ, float distance, bool isHit)
    {
        var moving = mBody.SceneObject.AddComponent<CapsuleCollider>();
        new SceneObject("ball").AddComponent<SphereCollider>().Transform.Position = new(0, 0, 0.8f);
        new SceneObject("box").AddComponent<BoxCollider>();
        new SceneObject("other").AddComponent<CapsuleCollider>().Transform.Position = new(otherX, 0, otherZ);

        // The method only changes this position if the body hits something.
        Vector3 initialPosition = new(7, 7, 7);
        Vector3 position = initialPosition;
        bool result = CommonHelper.IsRaycastOtherCollider(moving, Vector3.UnitZ, distance, ref position, isSlide: true);

        Assert.Equal(isHit, result);
        float expectedZ = isHit ? otherZ - 2 * BODY_RADIUS : initialPosition.Z;
        Assert.Equal(expectedZ, position.Z, 0.0005f);
    }

    [Fact]
    public void A_body_stops_where_it_touches_another_body()
    {
        var moving = mBody.SceneObject.AddComponent<CapsuleCollider>();
        Transform other = new SceneObject("other").AddComponent<CapsuleCollider>().Transform;

        other.Position = new(0, 0, 1.2f);
        Assert.Equal(1.2f - 2 * BODY_RADIUS, GetStopZ(), 1e-3f);

        // If the bodies overlap from the beginning, the moving body stays where it is.
        other.Position = new(0, 0, 0.6f);
        Assert.Equal(0, GetStopZ());

        float GetStopZ()
        {
            Vector3 position = default;
            Assert.True(CommonHelper.IsRaycastOtherCollider(moving, Vector3.UnitZ, 1, ref position));
            return position.Z;
        }
    }
}

using System.Numerics;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;
using Xunit;

namespace Kestrun.Tests.Util;

public class PathTests : WorldTest
{
    private const float GRAVITY = 10;

    private readonly Transform mBody = new SceneObject("body").Transform;
    private int mStopCount;

    private BasePath Start(PathType type, JArray parameters, Vector3 target = default, bool isIgnoreFace = false)
    {
        BasePath path = PathFactory.Create(type, mBody, parameters, target)!;
        path.isIgnoreFace = isIgnoreFace;
        path.onStop = _ => mStopCount++;
        path.Start();
        return path;
    }

    /// <summary>Lets game time pass, and returns the position of the body after each frame.</summary>
    private List<Vector3> Run(BasePath path, float seconds, Vector3 target = default, float frameTime = 0.1f)
    {
        List<Vector3> positions = [];
        int frames = (int)MathF.Round(seconds / frameTime);
        for (int i = 0; i < frames; i++)
        {
            Step(1, frameTime);
            path.Loop(target);
            positions.Add(mBody.Position);
        }
        return positions;
    }

    private void AssertBodyIsAt(Vector3 expected, float tolerance = 0.01f) =>
        Assert.True(Vector3.Distance(expected, mBody.Position) <= tolerance, $"{mBody.Position} instead of {expected}");

    /// <summary>Returns the angle in degrees between the body's direction and the z axis, where it looks at first.</summary>
    private float GetTurnedAngle() => float.RadiansToDegrees(MathF.Acos(Math.Clamp(mBody.Forward.Z, -1, 1)));

    private float GetDistanceFromYAxis() => new Vector2(mBody.Position.X, mBody.Position.Z).Length();

    [Fact]
    public void A_linear_path_ends_after_its_duration()
    {
        BasePath path = Start(
            PathType.Linear, PathParameters.Linear(speedX: 1, speedZ: 2, accelerationZ: 1, duration: 2));

        // The distance along z is 2 * t + t * t / 2.
        Run(path, 1);
        AssertBodyIsAt(new(1, 0, 2.5f));

        Run(path, 2);
        AssertBodyIsAt(new(2, 0, 6), 0.3f);
        Assert.Equal(1, mStopCount);
        Assert.Equal(PathStatus.Destroy, path.status);
        Assert.False(path.Loop(default));
    }

    [Theory]
    [InlineData(false, 2, 0)]
    [InlineData(true, 0, 2)]
    public void A_path_uses_the_axes_of_the_object_or_of_the_world(bool isIgnoreFace, float expectedX, float expectedZ)
    {
        mBody.EulerAngles = new(0, 90, 0);
        BasePath path = Start(PathType.Linear, PathParameters.Linear(speedZ: 2), isIgnoreFace: isIgnoreFace);

        Run(path, 1);

        AssertBodyIsAt(new(expectedX, 0, expectedZ));
    }

    [Fact]
    public void A_path_continues_after_a_pause_from_wherever_the_object_is_then()
    {
        BasePath path = Start(PathType.Linear, PathParameters.Linear(speedZ: 1));
        Run(path, 1);

        path.Pause();
        Run(path, 3);
        path.UnPause();
        mBody.Position += new Vector3(5, 0, 0);
        Run(path, 1);

        AssertBodyIsAt(new(5, 0, 2));
    }

    [Fact]
    public void A_parabola_reports_its_highest_point_once_and_lands_at_the_right_distance()
    {
        const float HEIGHT = 4;
        const float DISTANCE = 10;
        BasePath path = Start(PathType.Parabola, PathParameters.Parabola(new(0, HEIGHT, DISTANCE), GRAVITY));
        List<Vector3> highestPoints = [];
        path.onAtHighest = _ => highestPoints.Add(mBody.Position);

        float flightTime = GetFlightTime(HEIGHT);
        Run(path, flightTime, frameTime: flightTime / 100);

        AssertBodyIsAt(new(0, 0, DISTANCE));
        Assert.Equal(HEIGHT, Assert.Single(highestPoints).Y, 0.01f);
    }

    /// <summary>Returns the time in seconds to rise to this height and fall down again.</summary>
    private static float GetFlightTime(float height) => 2 * MathF.Sqrt(2 * height / GRAVITY);

    [Fact]
    public void A_parabola_can_begin_with_a_given_speed()
    {
        // With this upward speed, the object is back on the ground after one second.
        Vector3 speed = new(1, GRAVITY / 2, 2);

        Run(Start(PathType.Parabola, PathParameters.ParabolaWithSpeed(speed, GRAVITY)), 1);

        AssertBodyIsAt(new(1, 0, 2));
    }

    [Fact]
    public void A_parabola_to_a_target_turns_the_object_to_the_target_and_lands_there()
    {
        const float HEIGHT = 2;
        Vector3 target = new(-3, 0, -4);
        BasePath path = Start(PathType.TargetParabola, PathParameters.TargetParabola(HEIGHT, GRAVITY), target);

        float flightTime = GetFlightTime(HEIGHT);
        List<Vector3> positions = Run(path, flightTime, frameTime: flightTime / 50);

        AssertBodyIsAt(target);
        Assert.Equal(HEIGHT, positions.Max(p => p.Y), 0.01f);
        // The object looks from its start, the origin, to the target, and is still upright.
        Assert.Equal(0, Vector3.Distance(Vector3.Normalize(target), mBody.Forward), 0.001f);
        Assert.Equal(0, Vector3.Distance(Vector3.UnitY, mBody.Up), 0.001f);
    }

    [Fact]
    public void A_curve_swings_to_both_sides()
    {
        const float WIDTH = 3;
        BasePath path = Start(PathType.Curve, PathParameters.Curve(speed: 1, crossingDistance: 2, WIDTH));

        // The object is farthest to the side in the middle between two crossings.
        Run(path, 1);
        Assert.Equal(WIDTH / 2, mBody.Position.X, 0.01f);
        Run(path, 2);
        Assert.Equal(-WIDTH / 2, mBody.Position.X, 0.01f);
        Run(path, 1);
        AssertBodyIsAt(new(0, 0, 4));
    }

    [Fact]
    public void An_arc_with_the_exponent_1_is_a_triangle()
    {
        JArray parameters = PathParameters.PowerParabola(height: 4, duration: 2, exponent: 1, forwardSpeed: 3);
        BasePath path = Start(PathType.PowerParabola, parameters);

        Run(path, 0.5f);
        Assert.Equal(2, mBody.Position.Y, 0.01f);
        Run(path, 0.5f);
        Assert.Equal(4, mBody.Position.Y, 0.01f);
        Run(path, 1);
        AssertBodyIsAt(new(0, 0, 6));
    }

    [Fact]
    public void A_path_to_the_ground_under_the_target_ends_when_it_starts()
    {
        // Without a navigation mesh, the position of the target counts as the ground.
        Vector3 target = new(1, 2, 3);

        Start(PathType.TargetBottom, [], target);

        AssertBodyIsAt(target);
        Assert.Equal(1, mStopCount);
    }

    [Fact]
    public void An_object_that_follows_a_target_turns_as_fast_as_its_path_allows()
    {
        Vector3 behind = new(0, 0, -10);

        // In 0.1 metres, the object could turn by 9 degrees. The interpolation is a little slower at the start of a half turn.
        BasePath slow = Start(PathType.Follow, PathParameters.Follow(speed: 1, degreesPerMetre: 90), behind);
        Run(slow, 0.1f, behind);
        Assert.InRange(GetTurnedAngle(), 5, 9);

        mBody.EulerAngles = Vector3.Zero;
        BasePath fast = Start(PathType.Follow, PathParameters.Follow(speed: 1, degreesPerMetre: 2000), behind);
        Run(fast, 0.1f, behind);
        Assert.Equal(180, GetTurnedAngle(), 0.1f);

        // The object can't turn towards a target that is straight above it.
        Run(fast, 1, new Vector3(0, 100, mBody.Position.Z));
        Assert.False(float.IsNaN(mBody.Position.X));
    }

    [Fact]
    public void Loot_keeps_to_its_maximum_speed_and_stops_close_to_its_target()
    {
        // Loot flies to a point 1 metre above the target's position, here (3, 0, 0).
        Vector3 target = new(3, -1, 0);
        JArray parameters = PathParameters.LootFollow(speed: 100, stopDistance: 0.5f, maxSpeed: 3);
        BasePath path = Start(PathType.LootFollowPath, parameters, target, isIgnoreFace: true);

        Run(path, 0.5f, target);
        AssertBodyIsAt(new(1.5f, 0, 0));

        // The loot moves by 0.3 metres in each frame, and stops when less than half a metre remains.
        Run(path, 1, target);
        AssertBodyIsAt(new(2.7f, 0, 0), 0.2f);
        Assert.Equal(1, mStopCount);
    }

    [Theory]
    [InlineData(0.1f)]
    [InlineData(0)]
    public void Fast_loot_doesnt_fly_beyond_its_target(float stopDistance)
    {
        Vector3 target = new(-8.6f, -20.4f, 19.9f);
        mBody.Position = new(16, 18.3f, 8.8f);
        JArray parameters = PathParameters.LootFollow(speed: 100, stopDistance, maxSpeed: 0);

        Run(Start(PathType.LootFollowPath, parameters, target, isIgnoreFace: true), 1, target);

        // Loot flies to a point 1 metre above the target's position.
        AssertBodyIsAt(target + Vector3.UnitY);
        Assert.Equal(1, mStopCount);
    }

    [Fact]
    public void A_whirlwind_rises_hovers_and_throws_the_object_away()
    {
        mBody.Position = new(2, 0, 0);
        JArray parameters = PathParameters.Whirlwind(riseHeight: 2, upSpeed: 4, downSpeed: 1, hoverTime: 1);
        BasePath path = Start(PathType.Whirlwind, parameters, isIgnoreFace: true);
        List<Vector3> reportedCenters = [];
        path.onForward = args => reportedCenters.Add((Vector3)args[0]!);

        // Rise for 0.5 seconds.
        Run(path, 0.5f);
        float height = mBody.Position.Y;
        Assert.Equal(2, height, 0.5f);

        // Hover until 1.5 seconds have passed.
        Run(path, 0.9f);
        Assert.Equal(height, mBody.Position.Y, 0.01f);
        Assert.Equal(2, GetDistanceFromYAxis(), 0.2f);

        // For the rest of the time, fall by 1 metre and move away by 2 metres in each second.
        Run(path, 2);
        Assert.InRange(mBody.Position.Y, height - 2.1f, height - 1.7f);
        Assert.InRange(GetDistanceFromYAxis(), 5, 7);

        // 3.4 seconds have passed, with 10 frames in each.
        Assert.Equal(34, reportedCenters.Count);
    }

    [Theory]
    // No gravity, no height, and a negative height.
    [InlineData(PathType.Parabola, "[[0, 4, 10], 0]")]
    [InlineData(PathType.Parabola, "[[0, 0, 10], 10]")]
    [InlineData(PathType.Parabola, "[[0, -4, 10], 10]")]
    [InlineData(PathType.TargetParabola, "[-2, 10]")]
    // No distance between the crossings.
    [InlineData(PathType.Curve, "[1, 0, 0, 3]")]
    // No duration, and a negative height.
    [InlineData(PathType.PowerParabola, "[4, 0, 2, 3]")]
    [InlineData(PathType.PowerParabola, "[-4, 2, 2, 3]")]
    public void A_path_with_impossible_parameters_reports_them_and_ends_without_moving_the_object(
        PathType type, string json)
    {
        Vector3 initialPosition = new(1, 2, 3);
        mBody.Position = initialPosition;
        JArray parameters = JArray.Parse(json);
        BasePath path = Start(type, parameters, target: new(5, 0, 5));

        Run(path, 1);

        AssertBodyIsAt(initialPosition, tolerance: 0);
        Assert.Equal(1, mStopCount);
        Assert.Equal(PathStatus.Destroy, path.status);
        Assert.Contains(
            $"\"body\" can't follow a path of kind {type} with the parameters {parameters.ToString(Formatting.None)}",
            Assert.Single(Errors));
    }

    [Fact]
    public void Steps_are_still_even_when_the_game_has_run_for_days()
    {
        const float FRAME_TIME = 0.02f;
        const float SPEED = 1;
        Step(1, 3 * 24 * 60 * 60);

        List<Vector3> positions =
            Run(Start(PathType.Linear, PathParameters.Linear(speedZ: SPEED)), 1, frameTime: FRAME_TIME);

        for (int i = 1; i < positions.Count; i++)
            Assert.Equal(SPEED * FRAME_TIME, positions[i].Z - positions[i - 1].Z, 4);
    }

    [Fact]
    public void A_patrol_visits_its_waypoints_in_a_circle_and_stays_at_each()
    {
        List<PatrolPathNode> nodes =
        [
            new() { pos = [0, 0, 0], stayTime = 1 },
            new() { pos = [1, 0, 0], stayTime = 1 },
            new() { pos = [1, 0, 1], stayTime = 1 },
        ];
        const float METRES_PER_FRAME = 0.3f;
        BasePath path = PathFactory.Create(PathType.Patrol, mBody, null, nodes, METRES_PER_FRAME)!;
        path.isIgnoreFace = true;
        path.Start();

        // The object needs 4 frames, or 0.4 seconds, for the metre between two waypoints.
        Run(path, 0.4f);
        AssertBodyIsAt(new(1, 0, 0), tolerance: 0);

        // It stays at the second waypoint for a second, and then walks to the third one.
        Run(path, 1);
        AssertBodyIsAt(new(1, 0, 0), tolerance: 0);
        Run(path, 0.6f);
        AssertBodyIsAt(new(1, 0, 1), tolerance: 0);

        // After another stay, it returns to the first waypoint.
        Run(path, 2);
        AssertBodyIsAt(new(0, 0, 0), tolerance: 0);
    }

    [Fact]
    public void The_factory_requires_a_speed_for_a_patrol_and_has_no_path_for_an_object_that_stays()
    {
        List<PatrolPathNode> nodes = [];

        Assert.Throws<ArgumentException>(() => PathFactory.Create(PathType.Patrol, mBody, null, nodes));
        Assert.Null(PathFactory.Create(PathType.Stay, mBody, null));
    }
}

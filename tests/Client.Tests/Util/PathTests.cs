using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;
using Xunit;

namespace Kestrun.Tests.Util;

public class PathTests : WorldTest
{
    private readonly Transform mBody = new SceneObject("body").Transform;
    private int mStops;

    private BasePath Start(PathType type, string parameters, Vector3 target = default, bool isIgnoreFace = false)
    {
        BasePath path = PathFactory.Create(type, mBody, JArray.Parse(parameters), target)!;
        path.isIgnoreFace = isIgnoreFace;
        path.onStop = _ => mStops++;
        path.Start();
        return path;
    }

    /// <summary>Steps the path over game time, and says where the body got to after each step.</summary>
    private List<Vector3> Run(BasePath path, float seconds, Vector3 target = default, float step = 0.1f)
    {
        List<Vector3> places = [];
        for (int i = 0; i < (int)MathF.Round(seconds / step); i++)
        {
            Step(1, step);
            path.Loop(target);
            places.Add(mBody.Position);
        }
        return places;
    }

    private void AssertAt(Vector3 expected, float tolerance = 0.01f) =>
        Assert.True(Vector3.Distance(expected, mBody.Position) <= tolerance, $"{mBody.Position} instead of {expected}");

    private float AngleToStart() => float.RadiansToDegrees(MathF.Acos(Math.Clamp(mBody.Forward.Z, -1, 1)));

    [Fact]
    public void A_straight_run_ends_after_its_duration()
    {
        BasePath path = Start(PathType.Linear, "[1, 2, 0, 1, 2]");
        Run(path, 1);
        AssertAt(new(1, 0, 2.5f));
        Run(path, 2);
        AssertAt(new(2, 0, 6), 0.3f);
        Assert.Equal((1, PathStatus.Destroy), (mStops, path.status));
        Assert.False(path.Loop(default));
    }

    [Theory]
    [InlineData(false, 2, 0)]
    [InlineData(true, 0, 2)]
    public void A_path_follows_the_objects_own_axes_or_the_worlds(bool isIgnoreFace, float x, float z)
    {
        mBody.EulerAngles = new(0, 90, 0);
        Run(Start(PathType.Linear, "[0, 2, 0, 0, 0]", default, isIgnoreFace), 1);
        AssertAt(new(x, 0, z));
    }

    [Fact]
    public void Pauses_and_shoves_stay()
    {
        BasePath path = Start(PathType.Linear, "[0, 1, 0, 0, 0]");
        Run(path, 1);
        path.Pause();
        Run(path, 3);
        path.UnPause();
        mBody.Position += new Vector3(5, 0, 0);
        Run(path, 1);
        AssertAt(new(5, 0, 2));
    }

    [Fact]
    public void A_parabola_passes_its_top_once_and_comes_down_where_it_should()
    {
        BasePath path = Start(PathType.Parabola, "[[0, 4, 10], 10]");
        List<Vector3> tops = [];
        path.onAtHighest = _ => tops.Add(mBody.Position);
        float flight = 2 * MathF.Sqrt(0.8f);
        Run(path, flight, step: flight / 100);
        AssertAt(new(0, 0, 10));
        Assert.Equal(4, Assert.Single(tops).Y, 0.01f);
    }

    [Fact]
    public void A_parabola_may_begin_with_a_speed()
    {
        Run(Start(PathType.Parabola, "[[1, 5, 2], 10, true]"), 1);
        AssertAt(new(1, 0, 2));
    }

    [Fact]
    public void A_parabola_to_a_target_turns_to_it_and_lands_there()
    {
        Vector3 target = new(-3, 0, -4);
        BasePath path = Start(PathType.TargetParabola, "[2, 10]", target);
        float flight = 2 * MathF.Sqrt(0.4f);
        List<Vector3> places = Run(path, flight, step: flight / 50);
        AssertAt(target);
        Assert.Equal(2, places.Max(p => p.Y), 0.01f);
        Assert.Equal(Vector3.UnitY, mBody.Up, (a, b) => Vector3.Distance(a, b) < 0.001f);
    }

    [Fact]
    public void A_curve_swings_to_both_sides()
    {
        List<Vector3> places = Run(Start(PathType.Curve, "[1, 0, 2, 3]"), 4);
        AssertAt(new(0, 0, 4));
        Assert.Equal(1.5f, places[9].X, 0.01f);
        Assert.Equal(-1.5f, places[29].X, 0.01f);
    }

    [Fact]
    public void An_arc_with_the_exponent_1_is_a_tent()
    {
        List<Vector3> places = Run(Start(PathType.PowerParabola, "[4, 2, 1, 3]"), 2);
        AssertAt(new(0, 0, 6));
        Assert.Equal(2, places[4].Y, 0.01f);
        Assert.Equal(4, places[9].Y, 0.01f);
    }

    [Fact]
    public void A_snap_to_the_ground_ends_as_it_starts()
    {
        Start(PathType.TargetBottom, "[]", new(1, 2, 3));
        AssertAt(new(1, 2, 3));
        Assert.Equal(1, mStops);
    }

    [Fact]
    public void A_follower_turns_as_fast_as_it_may()
    {
        Vector3 behind = new(0, 0, -10);
        BasePath slow = Start(PathType.Follow, "[1, 0, 90]", behind);
        Run(slow, 0.1f, behind);
        Assert.InRange(AngleToStart(), 1, 20);

        mBody.EulerAngles = Vector3.Zero;
        BasePath fast = Start(PathType.Follow, "[1, 0, 2000]", behind);
        Run(fast, 0.1f, behind);
        Assert.Equal(180, AngleToStart(), 0.1f);
        Run(fast, 1, new Vector3(0, 100, mBody.Position.Z));
        Assert.False(float.IsNaN(mBody.Position.X));
    }

    [Fact]
    public void Loot_keeps_to_its_speed_limit_and_ends_close_to_its_target()
    {
        Vector3 target = new(3, -1, 0);
        BasePath path = Start(PathType.LootFollowPath, "[100, 0, 0, 0.5, 3]", target, true);
        Run(path, 0.5f, target);
        AssertAt(new(1.5f, 0, 0));
        Run(path, 1, target);
        AssertAt(new(2.7f, 0, 0), 0.2f);
        Assert.Equal(1, mStops);
    }

    /// <summary>Or it would hover there for ever, a hair's breadth away.</summary>
    [Theory]
    [InlineData("[100, 0, 0, 0.1, 0]")]
    [InlineData("[100, 0, 0, 0, 0]")]
    public void Fast_loot_doesnt_fly_past_its_target(string parameters)
    {
        Vector3 target = new(-8.6f, -20.4f, 19.9f);
        mBody.Position = new(16, 18.3f, 8.8f);
        Run(Start(PathType.LootFollowPath, parameters, target, true), 1, target);
        AssertAt(new(-8.6f, -19.4f, 19.9f));
        Assert.Equal(1, mStops);
    }

    [Fact]
    public void A_whirlwind_rises_hovers_and_flings_away()
    {
        mBody.Position = new(2, 0, 0);
        BasePath path = Start(PathType.Whirlwind, "[[360, 1, 2], [2, 5], [4, 1, 1], [0.5]]", default, true);
        List<Vector3> centers = [];
        path.onForward = args => centers.Add((Vector3)args[0]!);
        Run(path, 0.5f);
        Assert.Equal(2, mBody.Position.Y, 0.5f);
        float height = mBody.Position.Y;
        Run(path, 0.9f);
        Assert.Equal(height, mBody.Position.Y, 0.01f);
        Assert.Equal(2, new Vector2(mBody.Position.X, mBody.Position.Z).Length(), 0.2f);
        Run(path, 2);
        Assert.InRange(mBody.Position.Y, height - 2.1f, height - 1.7f);
        Assert.InRange(new Vector2(mBody.Position.X, mBody.Position.Z).Length(), 5, 7);
        Assert.Equal(34, centers.Count);
    }

    [Theory]
    [InlineData(PathType.Parabola, "[[0, 4, 10], 0]")]
    [InlineData(PathType.Parabola, "[[0, 0, 10], 10]")]
    [InlineData(PathType.Parabola, "[[0, -4, 10], 10]")]
    [InlineData(PathType.TargetParabola, "[-2, 10]")]
    [InlineData(PathType.Curve, "[1, 0, 0, 3]")]
    [InlineData(PathType.PowerParabola, "[4, 0, 2, 3]")]
    [InlineData(PathType.PowerParabola, "[-4, 2, 2, 3]")]
    public void A_path_that_leads_nowhere_ends_where_it_begins(PathType type, string parameters)
    {
        mBody.Position = new(1, 2, 3);
        BasePath path = Start(type, parameters, new(5, 0, 5));
        Run(path, 1);
        AssertAt(new(1, 2, 3), 0);
        Assert.Equal((1, PathStatus.Destroy), (mStops, path.status));
        string row = JArray.Parse(parameters).ToString(Newtonsoft.Json.Formatting.None);
        Assert.Contains($"\"body\" can't follow a path of kind {type} with the parameters {row}", Assert.Single(Errors));
    }

    [Fact]
    public void Steps_are_as_even_after_days_as_at_first()
    {
        Step(1, 3 * 24 * 60 * 60);
        List<Vector3> places = Run(Start(PathType.Linear, "[0, 1, 0, 0, 0]"), 1, step: 0.02f);
        for (int i = 1; i < places.Count; i++)
            Assert.Equal(0.02f, places[i].Z - places[i - 1].Z, 4);
    }

    [Fact]
    public void A_patrol_walks_round_and_stays_at_each_place()
    {
        List<PatrolPathNode> nodes =
        [
            new() { pos = [0, 0, 0], stayTime = 1 },
            new() { pos = [1, 0, 0], stayTime = 1 },
            new() { pos = [1, 0, 1], stayTime = 1 },
        ];
        BasePath path = PathFactory.Create(PathType.Patrol, mBody, null, nodes, 0.3f)!;
        path.isIgnoreFace = true;
        path.Start();
        Run(path, 0.4f);
        AssertAt(new(1, 0, 0), 0);
        Run(path, 1);
        AssertAt(new(1, 0, 0), 0);
        Run(path, 0.6f);
        AssertAt(new(1, 0, 1), 0);
        Run(path, 2);
        AssertAt(new(0, 0, 0), 0);
        Assert.Throws<ArgumentException>(() => PathFactory.Create(PathType.Patrol, mBody, null, nodes));
        Assert.Null(PathFactory.Create(PathType.Stay, mBody, null));
    }
}

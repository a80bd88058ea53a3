/*
 * Checks where moving bodies meet the ground, walls and each other. Each path test passes
 * parameters to Start, which builds a path for mBody and hooks callbacks that fill mGround, mWalls
 * and mStops; Run then advances it in small fixed steps before the test looks at what was
 * collected. The capsule tests need no path and call CommonHelper.IsRaycastOtherCollider directly.
 * xUnit creates a new instance for each test, so the ground is laid anew and the records start
 * empty.
 */
using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Util;

public class ContactTests : Config.ConfigTest
{
    private readonly Transform mBody = new SceneObject("body").Transform;
    private readonly List<Vector3> mGround = [];
    private readonly List<Vector3> mWalls = [];
    private int mStops;

    public ContactTests() => Ground.Lay(20);

    private BasePath Start(PathType type, string parameters, Vector3 target = default, bool isIgnoreFace = false)
    {
        BasePath path = PathFactory.Create(type, mBody, JArray.Parse(parameters), target)!;
        path.isIgnoreFace = isIgnoreFace;
        // The callbacks are set before Start, so a contact or stop that is reported right at the
        // start is counted too.
        path.onStop = _ => mStops++;
        path.onHitGround = args => mGround.Add((Vector3)args[0]!);
        path.onHitWall = args => mWalls.Add((Vector3)args[0]!);
        path.Start();
        return path;
    }

    private void Run(BasePath path, float seconds, float step = 0.02f)
    {
        // Rounding keeps the last step when the float division ends just below a whole number: 1.2
        // / 0.02 must give 60 steps, not 59.
        for (int i = 0; i < (int)MathF.Round(seconds / step); i++)
        {
            // Only Step gets the length of the step, and it comes before the path's Loop in each
            // round.
            Step(1, step);
            path.Loop(default);
        }
    }

    [Fact]
    public void A_fall_touches_the_ground_once()
    {
        BasePath path = Start(PathType.Parabola, "[[0, 5, 5], 10, true]");
        Run(path, 2);
        Vector3 contact = Assert.Single(mGround);
        Assert.Equal(0, contact.Y);
        Assert.InRange(contact.Z, 5, 5.4f);
        Assert.Empty(mWalls);
    }

    [Fact]
    public void The_edge_of_the_mesh_is_a_wall()
    {
        BasePath path = Start(PathType.Linear, "[0, 20, 0, 0, 0]");
        Run(path, 1.2f);
        Assert.Equal(20, Assert.Single(mWalls).Z);
    }

    [Fact]
    public void A_whirlwind_dies_down_on_the_ground()
    {
        mBody.Position = new(2, 0, 0);
        BasePath path = Start(PathType.Whirlwind, "[[360, 1, 2], [2, 5], [4, 4, 1], [0.5]]", default, true);
        Run(path, 10);
        Assert.Single(mGround);
        Assert.Equal(1, mStops);
    }

    [Fact]
    public void A_ball_bounces_lower_and_lower_and_slides_to_rest()
    {
        // The file must be added before DoLoad, and loading must have ended before the path
        // starts, so that the ball slides with this resistance.
        AddFile("Config/config.txt", """{ "resistanceAtten": 4 }""");
        RunToEnd(StreamManager.Instance.DoLoad());
        BasePath path = Start(PathType.Bounce, "[[0, 10, 5], 10, 0.5, 0.8, 2]");
        Run(path, 6);
        // The distance below depends on this count: a forward speed of 5, multiplied by 0.8 at
        // each of three contacts, is 2.56. Losing 4 per second takes 0.64 seconds, and 2.56 * 0.64
        // / 2 is about 0.82.
        Assert.Equal(3, mGround.Count);
        Assert.Equal(1, mStops);
        // It slides for 0.64 seconds from a speed of 2.56.
        Assert.Equal(0.82f, mBody.Position.Z - mGround[2].Z, 0.1f);
    }

    /// <summary>
    /// Capsules of height 2 and radius 0.5; the one that moves has a sphere and a box in its way, too.
    /// </summary>
    [Theory]
    // Far enough away, beside the way, in the way, and overlapping from the start.
    [InlineData(0, 5, 1.5f, null)]
    [InlineData(1.2f, 2, 1.5f, null)]
    [InlineData(0, 2, 1.5f, 1f)]
    [InlineData(0, 0.6f, 0.3f, -0.4f)]
    public void A_body_slides_out_of_another_one(float x, float z, float distance, float? expected)
    {
        var moving = mBody.SceneObject.AddComponent<CapsuleCollider>();
        new SceneObject("ball").AddComponent<SphereCollider>().Transform.Position = new(0, 0, 0.8f);
        new SceneObject("box").AddComponent<BoxCollider>();
        new SceneObject("other").AddComponent<CapsuleCollider>().Transform.Position = new(x, 0, z);
        // A place that no result would have shows that the argument is left alone when nothing is
        // found.
        Vector3 place = new(7, 7, 7);
        // Two radii make 1, so a capsule at z = 2 is touched at 1, and one at 0.6 pushes the body
        // back to -0.4. At x = 1.2 the body passes by. The sphere and the box must not count as
        // hits.
        bool found = CommonHelper.IsRaycastOtherCollider(moving, Vector3.UnitZ, distance, ref place, true);
        Assert.Equal((expected is not null, expected ?? 7), (found, MathF.Round(place.Z, 3)));
    }

    [Fact]
    public void A_body_stops_at_its_radius_before_another_one()
    {
        var moving = mBody.SceneObject.AddComponent<CapsuleCollider>();
        Transform other = new SceneObject("other").AddComponent<CapsuleCollider>().Transform;
        other.Position = new(0, 0, 1.2f);
        Assert.Equal(0.2f, Stop(), 1e-3f);
        // Where they overlap there is no contact to keep away from.
        other.Position = new(0, 0, 0.6f);
        // Without the last argument, true in the test above, an overlap is still found but doesn't
        // push the body back to -0.4.
        Assert.Equal(0, Stop());

        float Stop()
        {
            Vector3 place = default;
            Assert.True(CommonHelper.IsRaycastOtherCollider(moving, Vector3.UnitZ, 1, ref place));
            return place.Z;
        }
    }
}

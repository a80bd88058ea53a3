using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Components;

/// <summary>Entities that follow paths. They start at the origin and move along z.</summary>
public sealed class TrackTests : StageTest
{
    private const int MOSSRAM = 21;
    private const int OLD_CAIRN = 23;
    /// <summary>The duration of a frame in seconds. With <see cref="SPEED"/>, an entity moves one metre in a frame.</summary>
    private const float FRAME = 0.125f;
    private const float SPEED = 8;

    /// <summary>A jump with the initial speed (0, 4, 2) and a gravity of 8. It lands after a second, 2 metres ahead.</summary>
    private const string JUMP = "[[4, false], [[0, 4, 2], 8, true]]";
    /// <summary>A throw to the target, or straight up if there is none.</summary>
    private const string THROW_TO_TARGET = "[[5, false], [2, 8]]";
    private const string STAY = "[[0, false], []]";

    private readonly ComponentOwner mRam;
    /// <summary>The callbacks that were called: the name of the path, and where the entity was.</summary>
    private readonly List<string> mEnds = [];

    public TrackTests()
    {
        OpenBundles("resources_prefab_role*");
        Ground.Create(20);
        mRam = ComponentOwner.CreateOwner(Scene, 1);
        mRam.SetModel(MOSSRAM, default);
    }

    private KxTrack Track => mRam.Track;
    private Vector3 Position => mRam.Model.position;

    /// <summary>Creates a straight path of this length.</summary>
    private static string CreateLine(int metres) =>
        string.Create(CultureInfo.InvariantCulture, $"[[1, false], [0, {SPEED}, 0, 0, {metres / SPEED}]]");

    /// <summary>Returns a callback that records the end of a path.</summary>
    private ParamsDelegate RecordEnd(string path) => _ => mEnds.Add($"{path} at {MathF.Round(Position.Z)}");

    [Fact]
    public void Several_paths_follow_one_another_and_report_one_end()
    {
        // This is valid JSON, but not a path.
        const string NO_PATH = "5";
        Track.GoPath([CreateLine(2), NO_PATH, JUMP, CreateLine(3)], RecordEnd("all"));

        // On a line, the entity moves by one metre in each frame.
        Step(2, FRAME);
        Assert.Equal(2, Position.Z, 3);

        // The jump ends in the first frame in which the entity is below the ground. The last path starts there.
        Step(10, FRAME);
        Assert.InRange(Position.Y, -1, -0.2f);
        Assert.Empty(mEnds);

        // 2 metres on the first line, 2 in the jump, and 3 on the last line.
        Step(10, FRAME);
        Assert.Equal(["all at 7"], mEnds);
    }

    [Fact]
    public void The_ground_that_ends_one_path_does_not_end_the_next_one_too()
    {
        // With the initial speed (0, 4, 0), the entity goes straight up. The path ends when it is on the ground again.
        const string HOP_ON_THE_SPOT = "[[7, false], [[0, 4, 0], 8, 0.5, 0.5, 3]]";
        Track.GoPath([HOP_ON_THE_SPOT, JUMP], RecordEnd("all"));

        Step(30, FRAME);

        // The entity has completed the jump, which is 2 metres long.
        Assert.Equal(["all at 2"], mEnds);
    }

    [Fact]
    public void A_new_path_first_reports_the_end_of_the_old_one_and_then_replaces_it()
    {
        Track.GoPath([CreateLine(9), CreateLine(9)], args =>
        {
            RecordEnd("first")(args);
            // This path is replaced before it starts.
            Track.GoPath(CreateLine(9), RecordEnd("never"));
        });
        // The entity moves by one metre in each frame.
        Step(3, FRAME);

        Track.GoPath(CreateLine(1), RecordEnd("second"));
        Assert.Equal(["first at 3"], mEnds);

        Step(5, FRAME);
        Assert.Equal(["first at 3", "second at 4"], mEnds);
    }

    [Theory]
    [InlineData("", true)]
    [InlineData("[]", true)]
    [InlineData(STAY, false)]
    public void A_missing_path_ends_at_once_but_staying_has_no_end(string path, bool hasEnd)
    {
        Track.GoPath(path, RecordEnd("path"));

        Step(3);

        Assert.Equal(hasEnd ? 1 : 0, mEnds.Count);
    }

    /// <summary>A removed entity is kept, and the next entity uses its components.</summary>
    [Fact]
    public void The_next_owner_does_not_get_the_target_of_the_last_one()
    {
        // The first owner has a target along x.
        Track.SetTargetPos(new(9, 0, 0));
        Track.GoPath(CreateLine(1), RecordEnd("first"));
        Step(3, FRAME);
        Assert.Single(mEnds);

        mRam.DestroyComponents();
        mRam.CreateComponents();
        mRam.SetModel(MOSSRAM, default);
        Track.GoPath(THROW_TO_TARGET, onEnd: null);
        Step(3, FRAME);

        // Without a target, the throw leads straight up.
        Assert.Equal(0, Position.X);
    }

    /// <summary>The paths wait for the model. Other components must receive the model in spite of the error.</summary>
    [Theory]
    [InlineData("[1]")]
    [InlineData("[[]]")]
    // Type 8 is a patrol, which needs waypoints.
    [InlineData("[[8, false], []]")]
    public void An_invalid_path_is_skipped(string path)
    {
        ExpectErrors("can't follow the path");
        ComponentOwner ram = ComponentOwner.CreateOwner(Scene, 2);
        ram.Track.GoPath([path, CreateLine(1)], _ => mEnds.Add("end"));

        ram.SetModel(MOSSRAM, default);
        Step(4, FRAME);

        Assert.Equal(1, MathF.Round(ram.Model.position.Z));
        Assert.True(ram.Animation.animation != null);
        Assert.Equal(["end"], mEnds);
    }

    [Fact]
    public void A_path_waits_for_a_model_and_ends_with_it()
    {
        // Without a model, the entity doesn't move.
        ComponentOwner ram = ComponentOwner.CreateOwner(Scene, 2);
        ram.Track.GoPath([CreateLine(9), CreateLine(1)], _ => mEnds.Add("end of both paths"));
        Step(3, FRAME);
        ram.SetModel(MOSSRAM, default);
        SceneObject firstModel = ram.Model.modelObject!;
        Assert.Equal(0, ram.Model.position.Z);

        // On the first path, it moves by one metre in each frame.
        Step(3, FRAME);
        Assert.Equal(3, ram.Model.position.Z, 3);

        // A new model ends the first path and starts the second one, which is one metre long.
        ram.SetModel(OLD_CAIRN, ram.Model.position);
        Step(4, FRAME);
        Assert.Equal(3 + 1, ram.Model.position.Z, 3);
        Assert.Equal(["end of both paths"], mEnds);

        // The end of the owner isn't reported, and the path doesn't move its old model any more.
        ram.Track.GoPath(CreateLine(9), RecordEnd("never"));
        ram.DestroyComponents();
        Vector3 position = firstModel.Transform.Position;
        Step(3, FRAME);
        Assert.Equal(position, firstModel.Transform.Position);
        Assert.Single(mEnds);
    }
}

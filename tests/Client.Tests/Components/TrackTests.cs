using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Components;

public sealed class TrackTests : StageTest
{
    private const int RAM = 21;
    private const float STEP = 0.125f;

    /// <summary>So many metres ahead, one a step.</summary>
    private static string Ahead(int way) => $"[[1, false], [0, 8, 0, 0, {way * STEP}]]";
    private const string JUMP = "[[4, false], [[0, 4, 2], 8, true]]";
    /// <summary>To where the target is, if there is one.</summary>
    private const string TOSS = "[[5, false], [2, 8]]";
    private const string STAY = "[[0, false], []]";

    private readonly ComponentOwner mRam;
    private readonly List<string> mEnds = [];

    public TrackTests()
    {
        OpenBundles("resources_prefab_role*");
        Ground.Create(20);
        mRam = ComponentOwner.CreateOwner(Scene, 1);
        mRam.SetModel(RAM, default);
    }

    private KxTrack Track => mRam.Track;
    private Vector3 Place => mRam.Model.position;
    private ParamsDelegate Note(string end) => _ => mEnds.Add($"{end} at {MathF.Round(Place.Z)}");

    [Fact]
    public void A_list_runs_path_after_path_and_ends_once()
    {
        Track.GoPath([Ahead(2), "5", JUMP, Ahead(3)], Note("all"));
        Step(2, STEP);
        Assert.Equal(2, Place.Z, 3);
        // What was thrown lies where it touches the ground; the next path begins there.
        Step(10, STEP);
        Assert.InRange(Place.Y, -1, -0.2f);
        Assert.Empty(mEnds);
        Step(10, STEP);
        Assert.Equal(["all at 7"], mEnds);
    }

    [Fact]
    public void The_ground_that_ends_one_path_does_not_end_the_next_one_too()
    {
        const string BOUNCE = "[[7, false], [[0, 4, 0], 8, 0.5, 0.5, 3]]";
        Track.GoPath([BOUNCE, JUMP], Note("all"));
        Step(30, STEP);
        Assert.Equal(["all at 2"], mEnds);
    }

    [Fact]
    public void Another_path_begins_when_those_who_wait_for_the_last_one_know_that_it_is_over()
    {
        Track.GoPath([Ahead(9), Ahead(9)], args =>
        {
            Note("first")(args);
            Track.GoPath(Ahead(9), Note("never"));
        });
        Step(3, STEP);
        Track.GoPath(Ahead(1), Note("second"));
        Assert.Equal(["first at 3"], mEnds);
        Step(5, STEP);
        Assert.Equal(["first at 3", "second at 4"], mEnds);
    }

    [Theory]
    [InlineData("", true)]
    [InlineData("[]", true)]
    [InlineData(STAY, false)]
    public void What_is_no_path_is_over_at_once_and_who_is_to_stay_has_no_end(string path, bool isOver)
    {
        Track.GoPath(path, Note("it"));
        Step(3);
        Assert.Equal(isOver ? 1 : 0, mEnds.Count);
    }

    /// <summary>Loot that flies to somebody ends where he is, and its track serves other loot.</summary>
    [Fact]
    public void The_target_of_a_path_that_is_over_is_nobody_elses()
    {
        Track.SetTargetPos(new(9, 0, 0));
        Track.GoPath(Ahead(1), Note("first"));
        Step(3, STEP);
        mRam.DestroyComponents();
        mRam.CreateComponents();
        mRam.SetModel(RAM, default);
        Track.GoPath(TOSS, null);
        Step(3, STEP);
        Assert.Equal((1, 0), (mEnds.Count, Place.X));
    }

    /// <summary>Whoever waits for the model gets it all the same, and whoever waits for the end hears of it.</summary>
    [Theory]
    [InlineData("[1]")]
    [InlineData("[[]]")]
    [InlineData("[[8, false], []]")]
    public void A_useless_path_harms_nobody_who_comes_later(string path)
    {
        ExpectErrors("can't follow the path");
        ComponentOwner late = ComponentOwner.CreateOwner(Scene, 2);
        late.Track.GoPath([path, Ahead(1)], _ => mEnds.Add("late"));
        late.SetModel(RAM, default);
        Step(4, STEP);
        Assert.Equal((1f, true), (MathF.Round(late.Model.position.Z), late.Animation.animation != null));
        Assert.Equal(["late"], mEnds);
    }

    [Fact]
    public void A_path_waits_for_a_model_and_ends_with_it()
    {
        ComponentOwner late = ComponentOwner.CreateOwner(Scene, 2);
        late.Track.GoPath([Ahead(9), Ahead(1)], _ => mEnds.Add("late"));
        Step(3, STEP);
        late.SetModel(RAM, default);
        SceneObject first = late.Model.modelObject!;
        Step(3, STEP);
        late.SetModel(23, late.Model.position);
        Step(4, STEP);
        Assert.Equal(4, late.Model.position.Z, 3);
        Assert.Equal(["late"], mEnds);

        // Who goes isn't waited for, and his model is nobody's.
        late.Track.GoPath(Ahead(9), Note("never"));
        late.DestroyComponents();
        Vector3 rest = first.Transform.Position;
        Step(3, STEP);
        Assert.Equal(rest, first.Transform.Position);
        Assert.Single(mEnds);
    }
}

using Xunit;

namespace Engine.Tests.Animation;

public sealed class AnimationPlayerTests : WorldTest
{
    private const float FRAME = 0.1f;

    private readonly SceneObject mModel = new("model");
    private readonly AnimationPlayer mPlayer;

    public AnimationPlayerTests()
    {
        AddNode("hip");
        AddNode("hip/arm");
        mPlayer = mModel.AddComponent<AnimationPlayer>();
    }

    /// <summary>What scripts and tables know a finished motion by.</summary>
    [Theory]
    [InlineData(WrapMode.Once, false, 0, 1)]
    [InlineData(WrapMode.ClampForever, true, 1.5f, 1)]
    [InlineData(WrapMode.Loop, true, 1.5f, 0.5f)]
    public void A_clip_ends_as_its_wrap_mode_says(WrapMode wrap, bool plays, float time, float place)
    {
        Add("walk", wrap, ("hip", 0, 1));
        mPlayer.PlayClip("walk");
        Step(15, FRAME);
        AnimationState state = mPlayer["walk"]!;
        Assert.Equal((plays, time), (state.Enabled, MathF.Round(state.NormalizedTime, 4)));
        Assert.Equal(place, X("hip"), 3);
        if (!plays)
            Assert.Equal(0f, state.NormalizedTime);
    }

    [Fact]
    public void A_higher_layer_wins_only_where_its_clip_moves_something()
    {
        Add("ride", WrapMode.Loop, ("hip", 1, 1), ("hip/arm", 1, 1));
        Add("wave", WrapMode.Loop, ("hip/arm", 5, 5));
        mPlayer["wave"]!.Layer = 2;
        mPlayer.PlayClip("ride");
        mPlayer.PlayClip("wave");
        Step();
        Assert.Equal((1, 5), (X("hip"), X("hip/arm")));
        Assert.True(mPlayer["ride"]!.Enabled);
    }

    [Fact]
    public void Mixing_limits_a_clip_to_a_node_and_what_is_below_it()
    {
        AddNode("mount");
        Add("all", WrapMode.Loop, ("hip", 1, 1), ("hip/arm", 1, 1), ("mount", 1, 1));
        mPlayer["all"]!.AddMixing(mModel.Transform.Find("hip")!);
        mPlayer.PlayClip("all");
        Step();
        Assert.Equal((1, 1, 0), (X("hip"), X("hip/arm"), X("mount")));
        mPlayer["all"]!.ClearMixing();
        Step();
        Assert.Equal(1, X("mount"));
    }

    [Fact]
    public void A_cross_fade_goes_evenly_from_one_clip_to_the_other()
    {
        Add("stand", WrapMode.Loop, ("hip", 0, 0), ("hip/arm", 2, 2));
        Add("run", WrapMode.Loop, ("hip", 1, 1));
        mPlayer.PlayClip("stand");
        Step();
        mPlayer.CrossFade("run", 0.4f);
        Step(2, FRAME);
        Assert.Equal(0.5f, X("hip"), 3);
        Step(3, FRAME);
        Assert.Equal(1, X("hip"), 3);
        Assert.False(mPlayer["stand"]!.Enabled);
        // What the new clip doesn't move keeps its place.
        Assert.Equal(2, X("hip/arm"), 3);
    }

    /// <summary>A clip that ran once is gone when the next one fades in, and the body must not leap all the same.</summary>
    [Fact]
    public void A_cross_fade_begins_at_the_pose_that_a_finished_clip_left()
    {
        Add("strike", WrapMode.Once, ("hip", 0, 4));
        Add("stand", WrapMode.Loop, ("hip", 0, 0));
        mPlayer.CrossFade("strike");
        Step();
        // Nothing was posed before, so there is nothing to fade from.
        Assert.Equal(4 / 30f, X("hip"), 3);
        Step(12, FRAME);
        mPlayer.CrossFade("stand", 0.4f);
        Step(1, FRAME);
        Assert.Equal(3, X("hip"), 3);
    }

    /// <summary>Models wait in a pool, and come back as somebody else.</summary>
    [Fact]
    public void Who_was_switched_off_does_not_fade_from_the_pose_he_had_then()
    {
        Add("die", WrapMode.ClampForever, ("hip", 4, 4));
        Add("stand", WrapMode.Loop, ("hip", 0, 0));
        mPlayer.PlayClip("die");
        Step();
        mModel.SetActive(false);
        mPlayer.StopClips();
        mModel.SetActive(true);
        mPlayer.CrossFade("stand");
        Step();
        Assert.Equal(0, X("hip"));
    }

    [Fact]
    public void Nodes_that_come_later_are_moved_too()
    {
        Add("fly", WrapMode.Loop, ("wing", 3, 3));
        mPlayer.PlayClip("fly");
        Step();
        AddNode("wing");
        Step();
        Assert.Equal(3, X("wing"));
    }

    [Fact]
    public void Out_of_sight_only_the_posing_stops()
    {
        var eye = new SceneObject("camera", typeof(Camera));
        mPlayer.SampleNow();
        // It has looked for renderers already.
        mModel.AddComponent<MeshRenderer>().Mesh = Graphics.Shapes.Make("box", Graphics.Shapes.Box(default, Vector3.One, Color.White));
        mModel.Transform.Position = new(0, 0, 5);
        mPlayer.Culling = AnimationCulling.WhenVisible;
        Add("walk", WrapMode.ClampForever, ("hip", 0, 1));
        mPlayer.PlayClip("walk");
        Step(3, FRAME);
        Assert.Equal(0.3f, X("hip"), 3);
        eye.Transform.EulerAngles = new(0, 180, 0);
        Step(4, FRAME);
        Assert.Equal((0.7f, 0.4f), (MathF.Round(mPlayer["walk"]!.Time, 3), MathF.Round(X("hip"), 3)));
        eye.Transform.EulerAngles = default;
        Step(2, FRAME);
        Assert.Equal(0.9f, X("hip"), 3);
    }

    [Fact]
    public void A_copy_has_the_same_clips_and_plays_for_itself()
    {
        Add("walk", WrapMode.Loop, ("hip", 0, 1));
        mPlayer["walk"]!.Layer = 2;
        mPlayer.PlayClip("walk");
        SceneObject copy = SceneObject.Copy(mModel);
        AnimationPlayer player = copy.GetComponent<AnimationPlayer>()!;
        Assert.Equal((2, false), (player["walk"]!.Layer, player.IsPlaying));
        player.PlayClip("walk");
        mPlayer.StopClips();
        Step(1, FRAME);
        Assert.Equal((0, 0.1f), (X("hip"), copy.Transform.Find("hip")!.LocalPosition.X));
    }

    [Fact]
    public void A_crowd_is_posed_without_allocating()
    {
        Template dancer = new Content().Read<Template>("Prefab/Role/Dancer/dancer.glb");
        for (int i = 0; i < 5; i++)
        {
            AnimationPlayer player = dancer.Instantiate().GetComponent<AnimationPlayer>()!;
            player.PlayClip("stand");
            player.CrossFade("run", 1000);
        }
        Allocations.AssertNone(() => Host.Step());
    }

    private void AddNode(string path)
    {
        int slash = path.LastIndexOf('/');
        var node = new SceneObject(path[(slash + 1)..]);
        node.Transform.SetParent(slash < 0 ? mModel.Transform : mModel.Transform.Find(path[..slash]), keepWorld: false);
    }

    private float X(string path) => mModel.Transform.Find(path)!.LocalPosition.X;

    /// <summary>A clip of one second in which nodes go along x.</summary>
    private void Add(string name, WrapMode wrap, params (string Path, float From, float To)[] moves) =>
        mPlayer.AddClip(new AnimationClip(name, wrap,
            [.. moves.Select(m => new Curve(m.Path, CurveKind.Position, [0, 1], [new(m.From, 0, 0, 0), new(m.To, 0, 0, 0)]))]), name);
}

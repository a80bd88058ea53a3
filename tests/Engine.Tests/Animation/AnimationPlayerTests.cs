using Xunit;

namespace Engine.Tests.Animation;

/// <summary>
/// The model has the nodes "hip" and "hip/arm". The clips take one second and move nodes along the x axis.
/// </summary>
public sealed class AnimationPlayerTests : WorldTest
{
    private const float TENTH_SECOND = 0.1f;

    private readonly SceneObject mModel = new("model");
    private readonly AnimationPlayer mPlayer;

    public AnimationPlayerTests()
    {
        AddNode("hip");
        AddNode("hip/arm");
        mPlayer = mModel.AddComponent<AnimationPlayer>();
    }

    /// <summary>Scripts and tables rely on these values to find out whether a clip has finished.</summary>
    [Theory]
    [InlineData(WrapMode.Once, false, 0, 1)]
    [InlineData(WrapMode.ClampForever, true, 1.5f, 1)]
    [InlineData(WrapMode.Loop, true, 1.5f, 0.5f)]
    public void The_wrap_mode_determines_what_happens_at_the_end_of_a_clip(
        WrapMode wrap, bool isPlaying, float normalizedTime, float position)
    {
        AddOneSecondClip("walk", wrap, ("hip", 0, 1));
        mPlayer.PlayClip("walk");

        // This is half a second more than the clip takes.
        Step(15, TENTH_SECOND);

        AnimationState state = mPlayer["walk"]!;
        Assert.Equal(isPlaying, state.Enabled);
        Assert.Equal(position, GetX("hip"), 3);
        // The time of a clip that has ended must be exactly 0.
        if (isPlaying)
            Assert.Equal(normalizedTime, state.NormalizedTime, 4);
        else
            Assert.Equal(0f, state.NormalizedTime);
    }

    [Fact]
    public void A_higher_layer_overrides_only_the_nodes_that_its_clip_moves()
    {
        AddOneSecondClip("ride", WrapMode.Loop, ("hip", 1, 1), ("hip/arm", 1, 1));
        AddOneSecondClip("wave", WrapMode.Loop, ("hip/arm", 5, 5));
        mPlayer["wave"]!.Layer = 2;

        mPlayer.PlayClip("ride");
        mPlayer.PlayClip("wave");
        Step();

        Assert.Equal(1, GetX("hip"));
        Assert.Equal(5, GetX("hip/arm"));
        Assert.True(mPlayer["ride"]!.Enabled);
    }

    [Fact]
    public void AddMixing_limits_a_clip_to_a_node_and_its_descendants()
    {
        AddNode("mount");
        AddOneSecondClip("all", WrapMode.Loop, ("hip", 1, 1), ("hip/arm", 1, 1), ("mount", 1, 1));
        AnimationState state = mPlayer["all"]!;
        state.AddMixing(mModel.Transform.Find("hip")!);

        mPlayer.PlayClip("all");
        Step();
        Assert.Equal(1, GetX("hip"));
        Assert.Equal(1, GetX("hip/arm"));
        Assert.Equal(0, GetX("mount"));

        state.ClearMixing();
        Step();
        Assert.Equal(1, GetX("mount"));
    }

    [Fact]
    public void A_cross_fade_moves_evenly_from_one_clip_to_the_other()
    {
        AddOneSecondClip("stand", WrapMode.Loop, ("hip", 0, 0), ("hip/arm", 2, 2));
        AddOneSecondClip("run", WrapMode.Loop, ("hip", 1, 1));
        mPlayer.PlayClip("stand");
        Step();

        mPlayer.CrossFade("run", seconds: 0.4f);
        Step(2, TENTH_SECOND);
        Assert.Equal(0.5f, GetX("hip"), 3);
        Step(3, TENTH_SECOND);
        Assert.Equal(1, GetX("hip"), 3);
        Assert.False(mPlayer["stand"]!.Enabled);
        // The new clip doesn't move the arm, so the arm stays where it was.
        Assert.Equal(2, GetX("hip/arm"), 3);
    }

    /// <summary>The finished clip isn't playing any more, but the model must not jump to the new pose.</summary>
    [Fact]
    public void A_cross_fade_starts_from_the_final_pose_of_a_finished_clip()
    {
        AddOneSecondClip("attack", WrapMode.Once, ("hip", 0, 4));
        AddOneSecondClip("stand", WrapMode.Loop, ("hip", 0, 0));

        // There was no pose before the first clip, so it has its full weight at once.
        mPlayer.CrossFade("attack");
        Step(1, seconds: 1 / 30f);
        Assert.Equal(4 / 30f, GetX("hip"), 3);

        // After the end of the clip, the hip is at 4. One of four frames of the fade brings it to 3.
        Step(12, TENTH_SECOND);
        mPlayer.CrossFade("stand", 4 * TENTH_SECOND);
        Step(1, TENTH_SECOND);
        Assert.Equal(3, GetX("hip"), 3);
    }

    /// <summary>Models are reused for other entities, which must not begin with the pose of the previous one.</summary>
    [Fact]
    public void A_cross_fade_after_a_reactivation_ignores_the_old_pose()
    {
        AddOneSecondClip("die", WrapMode.ClampForever, ("hip", 4, 4));
        AddOneSecondClip("stand", WrapMode.Loop, ("hip", 0, 0));
        mPlayer.PlayClip("die");
        Step();

        mModel.SetActive(false);
        mPlayer.StopClips();
        mModel.SetActive(true);
        mPlayer.CrossFade("stand");
        Step();

        Assert.Equal(0, GetX("hip"));
    }

    [Fact]
    public void A_clip_also_moves_nodes_that_are_added_later()
    {
        AddOneSecondClip("fly", WrapMode.Loop, ("wing", 3, 3));
        mPlayer.PlayClip("fly");
        Step();

        AddNode("wing");
        Step();

        Assert.Equal(3, GetX("wing"));
    }

    [Fact]
    public void With_culling_an_invisible_model_keeps_its_pose_while_the_time_advances()
    {
        Transform camera = new SceneObject("camera", typeof(Camera)).Transform;
        // The player searches for renderers now, and must search again after one is added.
        mPlayer.SampleNow();
        Mesh box = Graphics.Shapes.CreateMesh("box", Graphics.Shapes.CreateBox(default, Vector3.One, Color.White));
        mModel.AddComponent<MeshRenderer>().Mesh = box;
        mModel.Transform.Position = new(0, 0, 5);
        mPlayer.Culling = AnimationCulling.WhenVisible;
        AddOneSecondClip("walk", WrapMode.ClampForever, ("hip", 0, 1));
        mPlayer.PlayClip("walk");

        Step(3, TENTH_SECOND);
        Assert.Equal(0.3f, GetX("hip"), 3);

        // The player notices one frame later that no camera sees the model any more.
        camera.EulerAngles = new(0, 180, 0);
        Step(4, TENTH_SECOND);
        Assert.Equal(0.7f, mPlayer["walk"]!.Time, 3);
        Assert.Equal(0.4f, GetX("hip"), 3);

        camera.EulerAngles = default;
        Step(2, TENTH_SECOND);
        Assert.Equal(0.9f, GetX("hip"), 3);
    }

    [Fact]
    public void A_copied_player_has_the_same_clips_but_its_own_playback()
    {
        AddOneSecondClip("walk", WrapMode.Loop, ("hip", 0, 1));
        mPlayer["walk"]!.Layer = 2;
        mPlayer.PlayClip("walk");

        SceneObject copy = SceneObject.Copy(mModel);
        AnimationPlayer copiedPlayer = copy.GetComponent<AnimationPlayer>()!;
        Assert.Equal(2, copiedPlayer["walk"]!.Layer);
        Assert.False(copiedPlayer.IsPlaying);

        copiedPlayer.PlayClip("walk");
        mPlayer.StopClips();
        Step(1, TENTH_SECOND);
        Assert.Equal(0, GetX("hip"));
        Assert.Equal(0.1f, copy.Transform.Find("hip")!.LocalPosition.X);
    }

    [Fact]
    public void Blending_clips_allocates_nothing()
    {
        const float LONGER_THAN_THE_TEST = 1000;
        Template dancer = new Content().Read<Template>("Prefab/Role/Dancer/dancer.glb");
        AnimationPlayer player = dancer.Instantiate().GetComponent<AnimationPlayer>()!;
        player.PlayClip("stand");
        player.CrossFade("run", LONGER_THAN_THE_TEST);

        Allocations.AssertNone(() => Host.Step());
    }

    private void AddNode(string path)
    {
        int slash = path.LastIndexOf('/');
        var node = new SceneObject(path[(slash + 1)..]);
        Transform? parent = slash < 0 ? mModel.Transform : mModel.Transform.Find(path[..slash]);
        node.Transform.SetParent(parent, keepWorld: false);
    }

    private float GetX(string path) => mModel.Transform.Find(path)!.LocalPosition.X;

    /// <summary>Adds a clip of one second that moves nodes evenly along the x axis.</summary>
    private void AddOneSecondClip(string name, WrapMode wrap, params (string Path, float From, float To)[] movements)
    {
        var curves = new List<Curve>();
        foreach ((string path, float from, float to) in movements)
            curves.Add(new Curve(path, CurveKind.Position, [0, 1], [new(from, 0, 0, 0), new(to, 0, 0, 0)]));
        mPlayer.AddClip(new AnimationClip(name, wrap, curves), name);
    }
}

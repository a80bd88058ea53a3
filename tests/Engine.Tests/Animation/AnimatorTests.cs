using Xunit;

namespace Engine.Tests.Animation;

public sealed class AnimatorTests : WorldTest
{
    private const float TENTH_SECOND = 0.1f;

    private readonly SceneObject mLamp = new("lamp");
    private readonly Animator mAnimator;

    public AnimatorTests()
    {
        mAnimator = mLamp.AddComponent<Animator>();
        mAnimator.Clips =
        [
            CreateClip("appear", WrapMode.Once, start: 0),
            CreateClip("glow", WrapMode.Loop, start: 10),
            CreateClip("disappear", WrapMode.Once, start: 20),
        ];
    }

    [Fact]
    public void Clips_play_in_their_order_until_one_of_them_loops()
    {
        Step(5, TENTH_SECOND);
        AssertPosition("appear", seconds: 0.5f);

        // Each clip takes one second, so the first one has ended 0.3 seconds ago.
        Step(8, TENTH_SECOND);
        AssertPosition("glow", seconds: 0.3f);

        // This clip loops.
        Step(20, TENTH_SECOND);
        AssertPosition("glow", seconds: 0.3f);
    }

    [Fact]
    public void Play_switches_to_another_clip_and_the_last_clip_keeps_its_final_pose()
    {
        Assert.False(mAnimator.Play("missing"));

        Assert.True(mAnimator.Play("disappear", normalizedTime: 0.5f));
        Step(1, TENTH_SECOND);
        AssertPosition("disappear", seconds: 0.6f);

        // Each clip takes one second.
        Step(20, TENTH_SECOND);
        AssertPosition("disappear", seconds: 1);
    }

    [Fact]
    public void An_animator_without_speed_or_that_is_disabled_stands_still()
    {
        Step(3, TENTH_SECOND);
        mAnimator.Speed = 0;
        Step(3, TENTH_SECOND);
        mAnimator.Speed = 1;
        mAnimator.Enabled = false;
        Step(3, TENTH_SECOND);
        AssertPosition("appear", seconds: 0.3f);

        // Each clip takes one second.
        mAnimator.Enabled = true;
        Step(10, TENTH_SECOND);
        AssertPosition("glow", seconds: 0.3f);
    }

    [Fact]
    public void Copied_and_reactivated_animators_start_with_the_first_clip()
    {
        // The first clip takes one second, so the second one is playing now.
        Step(13, TENTH_SECOND);
        Assert.Equal("glow", mAnimator.Clip!.Name);

        SceneObject copy = SceneObject.Copy(mLamp);
        Assert.Equal("appear", copy.GetComponent<Animator>()!.Clip!.Name);

        mLamp.SetActive(false);
        mLamp.SetActive(true);
        Assert.Equal("appear", mAnimator.Clip!.Name);
    }

    /// <summary>Checks which clip plays, and how many seconds of it have passed.</summary>
    private void AssertPosition(string clip, float seconds)
    {
        Assert.Equal(clip, mAnimator.Clip!.Name);
        // In each clip, the lamp begins at another position and moves by 1 in a second.
        int start = 10 * Array.IndexOf(mAnimator.Clips, mAnimator.Clip);
        Assert.Equal(start + seconds, mLamp.Transform.LocalPosition.X, 0.001f);
    }

    /// <summary>Returns a clip of one second, in which the lamp moves by 1 along the x axis.</summary>
    private static AnimationClip CreateClip(string name, WrapMode wrap, float start) =>
        new(name, wrap, [new Curve("", CurveKind.Position, [0, 1], [new(start, 0, 0, 0), new(start + 1, 0, 0, 0)])]);
}

using Xunit;

namespace Engine.Tests.Animation;

public sealed class AnimatorTests : WorldTest
{
    private const float FRAME = 0.1f;

    private readonly SceneObject mLamp = new("lamp");
    private readonly Animator mAnimator;

    public AnimatorTests()
    {
        mAnimator = mLamp.AddComponent<Animator>();
        // Each clip takes one second. The x position of the lamp shows which clip plays, and how far it is.
        mAnimator.Clips =
        [
            CreateClip("appear", WrapMode.Once, from: 0, to: 1),
            CreateClip("glow", WrapMode.Loop, from: 10, to: 11),
            CreateClip("disappear", WrapMode.Once, from: 20, to: 21),
        ];
    }

    [Fact]
    public void Clips_play_in_their_order_until_one_of_them_loops()
    {
        Step(5, FRAME);
        AssertState("appear", 0.5f);
        Step(8, FRAME);
        AssertState("glow", 10.3f);
        Step(20, FRAME);
        AssertState("glow", 10.3f);
    }

    [Fact]
    public void Play_switches_to_another_clip_and_the_last_clip_keeps_its_final_pose()
    {
        Assert.False(mAnimator.Play("missing"));
        Assert.True(mAnimator.Play("disappear", normalizedTime: 0.5f));
        Step(1, FRAME);
        AssertState("disappear", 20.6f);
        Step(20, FRAME);
        AssertState("disappear", 21);
    }

    [Fact]
    public void An_animator_without_speed_or_that_is_disabled_stands_still()
    {
        Step(3, FRAME);
        mAnimator.Speed = 0;
        Step(3, FRAME);
        mAnimator.Speed = 1;
        mAnimator.Enabled = false;
        Step(3, FRAME);
        AssertState("appear", 0.3f);

        mAnimator.Enabled = true;
        Step(10, FRAME);
        AssertState("glow", 10.3f);
    }

    [Fact]
    public void Copied_and_reactivated_animators_start_with_the_first_clip()
    {
        Step(13, FRAME);
        AssertState("glow", 10.3f);

        SceneObject copy = SceneObject.Copy(mLamp);
        Assert.Equal("appear", copy.GetComponent<Animator>()!.Clip!.Name);

        mLamp.SetActive(false);
        mLamp.SetActive(true);
        Assert.Equal("appear", mAnimator.Clip!.Name);
    }

    private void AssertState(string clip, float x)
    {
        Assert.Equal(clip, mAnimator.Clip!.Name);
        Assert.Equal(x, mLamp.Transform.LocalPosition.X, 0.001f);
    }

    private static AnimationClip CreateClip(string name, WrapMode wrap, float from, float to) =>
        new(name, wrap, [new Curve("", CurveKind.Position, [0, 1], [new(from, 0, 0, 0), new(to, 0, 0, 0)])]);
}

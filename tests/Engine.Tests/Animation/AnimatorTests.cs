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
        mAnimator.Clips = [Clip("appear", WrapMode.Once, 0, 1), Clip("glow", WrapMode.Loop, 10, 11), Clip("go", WrapMode.Once, 20, 21)];
    }

    [Fact]
    public void States_follow_one_another_until_one_loops_and_the_last_holds_its_end()
    {
        Step(5, FRAME);
        Assert.Equal(("appear", 0.5f), Now());
        Step(8, FRAME);
        Assert.Equal(("glow", 10.3f), Now());
        Step(20, FRAME);
        Assert.Equal(("glow", 10.3f), Now());

        Assert.False(mAnimator.Play("dance"));
        Assert.True(mAnimator.Play("go", 0.5f));
        Step(1, FRAME);
        Assert.Equal(("go", 20.6f), Now());
        Step(20, FRAME);
        Assert.Equal(("go", 21), Now());
    }

    [Fact]
    public void Speed_and_switches_hold_it_and_a_new_life_begins_anew()
    {
        Step(3, FRAME);
        mAnimator.Speed = 0;
        Step(3, FRAME);
        mAnimator.Speed = 1;
        mAnimator.Enabled = false;
        Step(3, FRAME);
        Assert.Equal(("appear", 0.3f), Now());
        mAnimator.Enabled = true;
        Step(10, FRAME);
        Assert.Equal("glow", mAnimator.Clip!.Name);

        SceneObject copy = SceneObject.Copy(mLamp);
        Assert.Equal("appear", copy.GetComponent<Animator>()!.Clip!.Name);
        mLamp.SetActive(false);
        mLamp.SetActive(true);
        Assert.Equal("appear", mAnimator.Clip!.Name);
    }

    private (string, float) Now() => (mAnimator.Clip!.Name, MathF.Round(mLamp.Transform.LocalPosition.X, 3));

    private static AnimationClip Clip(string name, WrapMode wrap, float from, float to) =>
        new(name, wrap, [new Curve("", CurveKind.Position, [0, 1], [new(from, 0, 0, 0), new(to, 0, 0, 0)])]);
}

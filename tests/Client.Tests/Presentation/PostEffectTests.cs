using Engine;
using Kestrun.Effect;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

public sealed class PostEffectTests : StageTest
{
    private readonly Camera mCamera = new SceneObject("eye").AddComponent<Camera>();
    private readonly KxPostEffect mEffect;

    public PostEffectTests()
    {
        Open("resources_shader*");
        mCamera.Target = new RenderTexture(32, 32);
        mEffect = mCamera.SceneObject.AddComponent<KxPostEffect>();
    }

    /// <summary>The texture is somebody else's, who may show it still.</summary>
    [Fact]
    public void A_camera_that_turns_from_a_texture_to_the_screen_leaves_the_texture_alone()
    {
        RenderTexture portrait = mCamera.Target!;
        Target target = mCamera.SceneObject.AddComponent<Target>();
        Step();
        Assert.Equal(portrait, target.Drawn);
        mEffect.Enabled = false;
        Step();
        Assert.Equal(portrait, mCamera.Target);

        mCamera.Target = null;
        mEffect.Enabled = true;
        Step();
        Assert.NotNull(target.Drawn);
        Assert.NotEqual(portrait, target.Drawn);
        Assert.Null(mCamera.Target);
    }

    /// <summary>A window that grows needs a larger one.</summary>
    [Fact]
    public void A_camera_that_is_given_another_texture_draws_into_that()
    {
        Target target = mCamera.SceneObject.AddComponent<Target>();
        foreach (RenderTexture? given in (RenderTexture?[])[mCamera.Target, new(64, 64), null, new(16, 16)])
        {
            mCamera.Target = given;
            Step(2);
            Assert.Equal(given, mCamera.Target);
            Assert.Equal(given == null ? mCamera.PixelWidth : given.Width, target.Drawn!.Width);
        }
    }

    /// <summary>In the frame in which the menu opens, the valley behind it would be seen in squares.</summary>
    [Fact]
    public void A_picture_is_drawn_with_fewer_pixels_only_once_it_is_blurred()
    {
        mCamera.SceneObject.AddComponent<RapidBlurEffect>();
        mCamera.Render();
        Assert.Equal(1, mCamera.ResolutionDivisor);
        Step();
        Assert.Equal(4, mCamera.ResolutionDivisor);
    }

    /// <summary>What the camera draws into.</summary>
    private sealed class Target : Behaviour
    {
        public RenderTexture? Drawn { get; private set; }

        protected override void OnBeforeRender(Camera camera) => Drawn = camera.Target;
    }
}

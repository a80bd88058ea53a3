using Engine;
using Kestrun.Effect;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

public sealed class PostEffectTests : StageTest
{
    private readonly Camera mCamera = new SceneObject("camera").AddComponent<Camera>();
    private readonly KxPostEffect mEffect;

    public PostEffectTests()
    {
        OpenBundles("resources_shader*");
        mCamera.Target = new RenderTexture(32, 32);
        mEffect = mCamera.SceneObject.AddComponent<KxPostEffect>();
    }

    /// <summary>The texture belongs to other code, which may still show it.</summary>
    [Fact]
    public void A_camera_that_changes_from_a_texture_to_the_screen_no_longer_draws_into_the_texture()
    {
        RenderTexture texture = mCamera.Target!;
        TargetRecorder recorder = mCamera.SceneObject.AddComponent<TargetRecorder>();
        Step();
        Assert.Equal(texture, recorder.LastTarget);

        mEffect.Enabled = false;
        Step();
        Assert.Equal(texture, mCamera.Target);

        // Now the camera draws to the screen. For each frame, the effect gives it a temporary texture, and removes this
        // texture from the camera afterwards.
        mCamera.Target = null;
        mEffect.Enabled = true;
        Step();
        Assert.NotNull(recorder.LastTarget);
        Assert.NotEqual(texture, recorder.LastTarget);
        Assert.Null(mCamera.Target);
    }

    /// <summary>For example, a camera gets a larger texture when the window grows.</summary>
    [Fact]
    public void A_camera_that_gets_another_texture_draws_into_the_new_one()
    {
        TargetRecorder recorder = mCamera.SceneObject.AddComponent<TargetRecorder>();

        foreach (RenderTexture? texture in (RenderTexture?[])[mCamera.Target, new(64, 64), null, new(16, 16)])
        {
            mCamera.Target = texture;
            Step(2);

            Assert.Equal(texture, mCamera.Target);
            // Without a texture, the camera draws into one of the effect's own, which has the size of the screen.
            int expectedWidth = texture == null ? mCamera.PixelWidth : texture.Width;
            Assert.Equal(expectedWidth, recorder.LastTarget!.Width);
        }
    }

    /// <summary>Otherwise the player would see large pixels in the frame in which a menu opens.</summary>
    [Fact]
    public void The_world_is_drawn_with_fewer_pixels_only_when_the_blur_is_ready()
    {
        mCamera.SceneObject.AddComponent<RapidBlurEffect>();

        mCamera.Render();
        Assert.Equal(1, mCamera.ResolutionDivisor);

        // The effect halves the width and height of the image twice.
        Step();
        Assert.Equal(4, mCamera.ResolutionDivisor);
    }

    /// <summary>Stores the texture into which the camera has drawn the last frame.</summary>
    private sealed class TargetRecorder : Behaviour
    {
        public RenderTexture? LastTarget { get; private set; }

        protected override void OnBeforeRender(Camera camera) => LastTarget = camera.Target;
    }
}

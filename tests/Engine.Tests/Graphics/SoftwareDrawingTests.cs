using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>The drawing tests with the settings for software rendering, and tests of what only happens there.</summary>
public sealed class SoftwareDrawingTests : DrawingTests
{
    protected override bool HasGraphicsCard => false;

    /// <summary>A blurred image has four strips. Each frame draws one of them, as long as the camera doesn't move.</summary>
    [WindowFact]
    public void A_blurred_image_is_drawn_strip_by_strip_until_the_camera_moves()
    {
        Material material = AddSquare(CreateMaterial(mRed)).SharedMaterial!;
        mCamera.SceneObject.AddComponent<CopyEffect>();
        mCamera.ResolutionDivisor = 2;
        AssertColors(left: mRed, right: mRed);

        // The second and third strip contain the left and the right half of the square.
        material.Color = mGreen;
        AssertColors(left: mGreen, right: mRed);
        AssertColors(left: mGreen, right: mGreen);

        material.Color = mBlue;
        mCamera.Transform.Position += new Vector3(0.01f, 0, 0);
        AssertColors(left: mBlue, right: mBlue);

        // After a frame without blur, the next blurred image is drawn as a whole.
        mCamera.ResolutionDivisor = 1;
        DrawCenter();
        material.Color = mRed;
        mCamera.ResolutionDivisor = 2;
        AssertColors(left: mRed, right: mRed);

        void AssertColors(Color32 left, Color32 right)
        {
            mCamera.Render();
            Color32[] pixels = mImage.ReadPixels();
            // Each strip is 8 pixels wide, so these pixels are in the second and in the third one.
            Assert.Equal(left, pixels[CENTER * IMAGE_SIZE + 11]);
            Assert.Equal(right, pixels[CENTER * IMAGE_SIZE + 20]);
        }
    }

    [WindowFact]
    public void A_camera_keeps_its_strip_image_if_the_blur_is_disabled_during_the_frame()
    {
        AddSquare(CreateMaterial(mRed));
        var effect = mCamera.SceneObject.AddComponent<CopyEffect>();
        mCamera.SceneObject.AddComponent<EffectDisabler>().Effect = effect;
        mCamera.ResolutionDivisor = 2;

        mCamera.Render();

        RenderTexture kept = mCamera.StripImage!.Texture;
        RenderTexture fromPool = RenderTexture.GetTemporary(kept.Width, kept.Height, 24, highRange: false, isSmooth: false);
        Assert.NotSame(kept, fromPool);
    }

    private sealed class EffectDisabler : Behaviour
    {
        public Behaviour? Effect;

        protected internal override void OnAfterRender(Camera camera) => Effect!.Enabled = false;
    }
}

/*
 * Draws with HasCard set to false and checks what is specific to that case, next to the tests
 * inherited from DrawingTests. The first test changes the material's colour and reads one pixel on
 * each side after each frame, which shows how many frames the change needs. The second checks that
 * the strip image isn't given back while the camera still holds it.
 */
using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>The same where a processor does the graphics card's work, and what is drawn only there.</summary>
public sealed class ProcessorDrawingTests : DrawingTests
{
    protected override bool HasCard => false;

    [WindowFact]
    public void What_is_blurred_is_drawn_strip_by_strip_until_the_camera_moves()
    {
        Material material = AddSheet(Plain(mRed)).SharedMaterial!;
        mCamera.SceneObject.AddComponent<Copy>();
        mCamera.ResolutionDivisor = 2;
        Assert.Equal((mRed, mRed), Sides());
        material.Color = mGreen;
        // One frame refreshes only the strip with the left pixel, so the right one stays red until
        // the next frame.
        Assert.Equal((mGreen, mRed), Sides());
        Assert.Equal((mGreen, mGreen), Sides());

        material.Color = mBlue;
        mCamera.Transform.Position += new Vector3(0.01f, 0, 0);
        Assert.Equal((mBlue, mBlue), Sides());
        mCamera.ResolutionDivisor = 1;
        Draw();
        material.Color = mRed;
        mCamera.ResolutionDivisor = 2;
        // Strips kept from before the frame without blur would still be blue here.
        Assert.Equal((mRed, mRed), Sides());

        (Color32 Left, Color32 Right) Sides()
        {
            mCamera.Render();
            Color32[] pixels = mPicture.ReadPixels();
            return (pixels[16 * 32 + 11], pixels[16 * 32 + 20]);
        }
    }

    [WindowFact]
    public void What_is_blurred_stays_with_its_camera_when_the_blur_ends_within_the_frame()
    {
        AddSheet(Plain(mRed));
        mCamera.SceneObject.AddComponent<Ender>().Other = mCamera.SceneObject.AddComponent<Copy>();
        mCamera.ResolutionDivisor = 2;
        mCamera.Render();
        RenderTexture kept = mCamera.StripImage!.Texture;
        // The pool could hand out the kept texture for this size if it had been returned.
        Assert.NotSame(kept, RenderTexture.GetTemporary(kept.Width, kept.Height, 24, highRange: false, isSmooth: false));
    }

    private sealed class Ender : Behaviour
    {
        public Behaviour? Other;

        protected internal override void OnAfterRender(Camera camera) => Other!.Enabled = false;
    }
}

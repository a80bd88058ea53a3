using System.Globalization;
using Engine;

namespace Kestrun.Effect;

/// <content>
/// The resolution of the world's image. On a screen with a high pixel density, the world is drawn with fewer pixels.
/// </content>
public sealed partial class ScreenEffect
{
    public const float HIGH_DPI = 360;
    public const float MID_DPI = 300;
    public const float LOW_DPI = 240;
    public const float MIN_RESOLUTION_RATIO = 0.6f;

    /// <summary>The assumed pixel density of a screen that doesn't report one.</summary>
    private const float DEFAULT_DPI = 300;

    private RenderTexture mRenderTexture = null!;

    /// <summary>
    /// Returns the texture into which the world is drawn while the cover shows it on the screen. Another texture
    /// replaces it when the quality or the size of the window changes.
    /// </summary>
    public RenderTexture GetRenderTexture() => mRenderTexture;

    public static float GetDeviceDPI() => Screen.Density > 0 ? Screen.Density : DEFAULT_DPI;

    public static void GetRenderTextureSize(int quality, out int width, out int height)
    {
        float density = quality switch { 0 => LOW_DPI, 1 => MID_DPI, _ => HIGH_DPI };
        float ratio = Math.Clamp(density / GetDeviceDPI(), MIN_RESOLUTION_RATIO, 1);
        (width, height) = Graphics.LimitSceneSize((int)(ratio * Screen.Width), (int)(ratio * Screen.Height));
    }

    public void CreateRenderTexture(int quality)
    {
        GetRenderTextureSize(quality, out int width, out int height);
        if (mRenderTexture == null || (mRenderTexture.Width, mRenderTexture.Height) != (width, height))
        {
            mRenderTexture.OrNull()?.Release();
            mRenderTexture = new RenderTexture(width, height) { Name = "ScreenEffect RT" };
            // The new texture is empty, so a frozen image must be drawn into it once.
            if (mHideMainCamera)
                FreezeNextFrame();
        }
        // Without a target, the camera draws to the screen, and must continue to do so.
        Camera? camera = MainCamera;
        if (camera != null && camera.Target != null)
            camera.Target = mRenderTexture;
        if (mCoverRenderer != null)
            mCoverRenderer.Material!.MainTexture = mRenderTexture;
        Log.Info(string.Create(CultureInfo.InvariantCulture,
            $"Resolution Ratio = {(float)width / Screen.Width:F2}({width} / {Screen.Width})"));
    }

    private void OnQualityyChange(long quality) => CreateRenderTexture((int)quality);
    private void OnResized() => CreateRenderTexture(GlobalContext.performManager.GetQuality());
}

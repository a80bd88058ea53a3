using System.Globalization;
using Engine;

namespace Kestrun.Effect;

/// <content>How finely the world is drawn: a dense screen needn't show it with all its pixels.</content>
public sealed partial class ScreenEffect
{
    public const float HIGH_DPI = 360;
    public const float MID_DPI = 300;
    public const float LOW_DPI = 240;
    public const float MIN_RESOLUTION_RATIO = 0.6f;

    /// <summary>Of a screen that doesn't say how dense it is.</summary>
    private const float USUAL_DPI = 300;

    private RenderTexture mRenderTexture = null!;

    /// <summary>
    /// What the world is drawn into while there is a cover. A change of quality makes a new one, and so does the window's.
    /// </summary>
    public RenderTexture GetRenderTexture() => mRenderTexture;

    public static float GetDeviceDPI() => Screen.Density > 0 ? Screen.Density : USUAL_DPI;

    public static void GetRenderTextureSize(int quality, out int width, out int height)
    {
        float density = quality switch { 0 => LOW_DPI, 1 => MID_DPI, _ => HIGH_DPI };
        float ratio = Math.Clamp(density / GetDeviceDPI(), MIN_RESOLUTION_RATIO, 1);
        (width, height) = Graphics.Bearable((int)(ratio * Screen.Width), (int)(ratio * Screen.Height));
    }

    public void CreateRenderTexture(int quality)
    {
        GetRenderTextureSize(quality, out int width, out int height);
        if (mRenderTexture == null || (mRenderTexture.Width, mRenderTexture.Height) != (width, height))
        {
            mRenderTexture.OrNull()?.Release();
            mRenderTexture = new RenderTexture(width, height) { Name = "ScreenEffect RT" };
            if (mHideMainCamera)
                HoldNext();
        }
        Camera? camera = MainCamera;
        if (camera != null && camera.Target != null)
            camera.Target = mRenderTexture;
        if (mCoverRenderer != null)
            mCoverRenderer.Material!.MainTexture = mRenderTexture;
        Log.Plain(string.Create(CultureInfo.InvariantCulture,
            $"Resolution Ratio = {(float)width / Screen.Width:F2}({width} / {Screen.Width})"));
    }

    private void OnQualityyChange(long quality) => CreateRenderTexture((int)quality);
    private void OnResized() => CreateRenderTexture(GlobalContext.performManager.GetQuality());
}

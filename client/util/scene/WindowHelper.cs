using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// Fits the design area, 1136 by 640 units, to the real screen: a wider or taller one adds borders around it.
/// </summary>
public static class WindowHelper
{
    public const float DesignWidth = 1136;
    public const float DesignHeight = 640;

    private const float DESIGN_ASPECT = 1.775f;

    /// <summary>How far beyond the screen's edge something still counts as seen.</summary>
    private const float MARGIN = 200;

    /// <summary>From the middle to where nothing counts as seen any more, in design units.</summary>
    private static Vector2 mReach;

    /// <summary>Units added on the left and on the right.</summary>
    public static float BorderWidth { get; private set; }

    /// <summary>Units added at the top and at the bottom.</summary>
    public static float BorderHeight { get; private set; }
    /// <summary>These four are pixels from the middle, with a margin.</summary>
    [Given] public static float Left => -Right;
    public static float Right { get; private set; }
    [Given] public static float Bottom => -Top;
    public static float Top { get; private set; }
    public static int ViewportWidth { get; private set; }
    public static int ViewportHeight { get; private set; }

    /// <summary>From now on it follows the window.</summary>
    public static void InitResolution()
    {
        Screen.Resized -= InitSceen;
        Screen.Resized += InitSceen;
        InitSceen();
        LogHelper.Info($"InitResolution width = {Screen.Width} ,height = {Screen.Height}");
    }

    public static void InitSceen()
    {
        float aspect = (float)Screen.Width / Screen.Height;
        bool isWide = aspect > DESIGN_ASPECT;
        BorderWidth = isWide ? (aspect - DESIGN_ASPECT) * DesignHeight * 0.5f : 0;
        BorderHeight = isWide ? 0 : (1 / aspect - DesignHeight / DesignWidth) * DesignWidth * 0.5f;
        Right = Screen.Width * 0.5f + MARGIN;
        Top = Screen.Height * 0.5f + MARGIN;
        GetFullScreenSize(out float width, out float height);
        mReach = Vector2.Max(new(Right, Top), new Vector2(width, height) * 0.5f + new Vector2(MARGIN));
        ViewportWidth = (int)MathF.Floor(width);
        ViewportHeight = (int)MathF.Floor(height);
    }

    public static void GetFullScreenSize(out float width, out float height)
    {
        width = BorderWidth * 2 + DesignWidth;
        height = BorderHeight * 2 + DesignHeight;
    }

    /// <summary>The full screen grown to the proportions of something else, so that this covers it.</summary>
    [Given]
    public static void GetAspectFullScreenSize(float srcWidth, float srcHeight, out float width, out float height)
    {
        GetFullScreenSize(out width, out height);
        float srcAspect = srcWidth / srcHeight;
        float fullAspect = width / height;
        if (srcAspect > fullAspect)
            width += (srcAspect - fullAspect) * DesignHeight;
        else
            height += (1 / srcAspect - 1 / fullAspect) * DesignWidth;
    }

    public static void GetDesignSize(out float width, out float height)
    {
        width = DesignWidth;
        height = DesignHeight;
    }

    /// <summary>
    /// Where a place of the world is on the screen, in design units from its middle. Without a main camera, the middle.
    /// </summary>
    public static Vector2 WorldToUIPos(Vector3 posW)
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
            return Vector2.Zero;
        Vector3 point = camera.WorldToScreen(posW);
        // The world may be drawn into a texture, at a lower resolution than the screen's.
        RenderTexture? target = camera.Target;
        (int width, int height) = target == null ? (Screen.Width, Screen.Height) : (target.Width, target.Height);
        return new Vector2(ViewportWidth * (point.X / width - 0.5f), ViewportHeight * (point.Y / height - 0.5f));
    }

    public static void WorldToUIPos(Vector3 posW, out Vector2 posUI) => posUI = WorldToUIPos(posW);

    /// <summary>
    /// Generous: large windows have more pixels than design units, and as many of these count. Small ones have fewer.
    /// </summary>
    public static bool IsInScreen(Vector3 posW)
    {
        Vector2 pos = Vector2.Abs(WorldToUIPos(posW));
        return pos.X < mReach.X && pos.Y < mReach.Y;
    }

    /// <summary>The scripts show it as a passing message.</summary>
    [Given]
    public static void ShowHint(string text)
    {
        LogHelper.Info(text);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowMsg, [text]);
    }

    /// <summary>The scripts show the text of the code.</summary>
    public static void ShowError(int id) => GlobalContext.eventDispatcher.Execute(KxEventType.OnErrorCode, id);
}

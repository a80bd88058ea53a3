using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// Fits the design area to the real screen. The design area is the area of 1136 × 640 units for which the game's
/// windows are made. If the screen has other proportions, borders are added to the area.
/// </summary>
public static class WindowHelper
{
    public const float DesignWidth = 1136;
    public const float DesignHeight = 640;

    private const float DESIGN_ASPECT = 1.775f;

    /// <summary>
    /// The width of the area around the screen in which objects still count as visible, in pixels or design units.
    /// </summary>
    private const float VISIBLE_MARGIN = 200;

    /// <summary>
    /// The distance from the middle of the screen at which an object is no longer visible, in design units.
    /// </summary>
    private static Vector2 mVisibleDistance;

    /// <summary>The width in design units that is added on the left and on the right.</summary>
    public static float BorderWidth { get; private set; }

    /// <summary>The height in design units that is added at the top and at the bottom.</summary>
    public static float BorderHeight { get; private set; }

    // The next four properties are the edges of the area in which objects count as visible, in pixels from the middle
    // of the screen.
    [Given] public static float Left => -Right;
    public static float Right { get; private set; }
    [Given] public static float Bottom => -Top;
    public static float Top { get; private set; }

    // The size of the screen in design units, rounded down.
    public static int ViewportWidth { get; private set; }
    public static int ViewportHeight { get; private set; }

    /// <summary>
    /// Calculates the size of the screen in design units, and repeats this whenever the size of the window changes.
    /// </summary>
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
        // A wide screen has borders on the left and right of the design area. A high screen has them above and below.
        bool isWide = aspect > DESIGN_ASPECT;
        BorderWidth = isWide ? (aspect - DESIGN_ASPECT) * DesignHeight * 0.5f : 0;
        BorderHeight = isWide ? 0 : (1 / aspect - DesignHeight / DesignWidth) * DesignWidth * 0.5f;
        // Objects still count as visible a little beyond the edges. These distances are measured from the middle.
        Right = Screen.Width * 0.5f + VISIBLE_MARGIN;
        Top = Screen.Height * 0.5f + VISIBLE_MARGIN;
        GetFullScreenSize(out float width, out float height);
        // IsInScreen compares positions in design units with this distance. The screen can be larger in pixels or in
        // design units. Take the larger size, so that no visible object is left out.
        mVisibleDistance = Vector2.Max(new(Right, Top), new Vector2(width, height) * 0.5f + new Vector2(VISIBLE_MARGIN));
        ViewportWidth = (int)MathF.Floor(width);
        ViewportHeight = (int)MathF.Floor(height);
    }

    public static void GetFullScreenSize(out float width, out float height)
    {
        width = BorderWidth * 2 + DesignWidth;
        height = BorderHeight * 2 + DesignHeight;
    }

    /// <summary>
    /// Returns a size that covers the full screen and has the given proportions. They are exact only if the screen has
    /// no border on the side that stays as it is.
    /// </summary>
    [Given]
    public static void GetAspectFullScreenSize(float srcWidth, float srcHeight, out float width, out float height)
    {
        GetFullScreenSize(out width, out height);
        float srcAspect = srcWidth / srcHeight;
        float fullAspect = width / height;
        // Enlarge the side that would be too short for the proportions of the source. The other side normally has the
        // length of the design area, so the difference between the proportions is multiplied by that length.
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
    /// Returns the position on the screen of a point in the world, in design units from the middle. Returns the middle
    /// if there is no main camera.
    /// </summary>
    public static Vector2 WorldToUIPos(Vector3 posW)
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
            return Vector2.Zero;
        Vector3 point = camera.WorldToScreen(posW);
        // The world can be drawn to a texture that has a lower resolution than the screen.
        RenderTexture? target = camera.Target;
        (int width, int height) = target == null ? (Screen.Width, Screen.Height) : (target.Width, target.Height);
        return new Vector2(ViewportWidth * (point.X / width - 0.5f), ViewportHeight * (point.Y / height - 0.5f));
    }

    public static void WorldToUIPos(Vector3 posW, out Vector2 posUI) => posUI = WorldToUIPos(posW);

    /// <summary>
    /// True if a point in the world is on the screen or close to it. The screen's size is taken in pixels or in design
    /// units, whichever is larger, so points a little outside can count too.
    /// </summary>
    public static bool IsInScreen(Vector3 posW)
    {
        Vector2 pos = Vector2.Abs(WorldToUIPos(posW));
        return pos.X < mVisibleDistance.X && pos.Y < mVisibleDistance.Y;
    }

    /// <summary>Shows a short message to the player. The scripts display it.</summary>
    [Given]
    public static void ShowHint(string text)
    {
        LogHelper.Info(text);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowMsg, [text]);
    }

    /// <summary>Shows the text of a message code to the player. The scripts display it.</summary>
    public static void ShowError(int id) => GlobalContext.eventDispatcher.Execute(KxEventType.OnErrorCode, id);
}

namespace Engine;

/// <summary>
/// Draws the content of the window. If only the interface is visible and nothing in it has changed, nothing is drawn
/// and the last image stays. So a game that waits for its player causes hardly any load. If a camera shows anything,
/// every frame is drawn. Nothing is drawn while the window is minimized.
/// </summary>
internal static class WindowImage
{
    /// <summary>
    /// The time in seconds after which the window is drawn again even if nothing has changed. It may have lost its
    /// content while another window covered it.
    /// </summary>
    private const double REDRAW_INTERVAL = 1;

    /// <summary>Stands for the hash of an image that can change at any time.</summary>
    private const int ALWAYS_CHANGING = 0;

    /// <summary>
    /// A hash of everything that determines the image in the window, or <see cref="ALWAYS_CHANGING"/>.
    /// </summary>
    private static int mLookHash;
    /// <summary>The value of <see cref="Gpu.DrawCalls"/> after the last image was drawn.</summary>
    private static int mDrawCalls;
    /// <summary>The real time at which the last image was drawn.</summary>
    private static double mDrawnAt;

    /// <summary>
    /// With a value of N, only every Nth frame is drawn. Tests that play the whole game use this to save time.
    /// </summary>
    public static int DrawInterval { get; set; } = 1;

    /// <summary>True if this frame isn't drawn, so that the window keeps the last image.</summary>
    public static bool IsUnchanged { get; private set; }

    /// <summary>
    /// Draws what the cameras show, in the order of their depth, and then the canvases on the screen. Draws nothing if
    /// the last image can stay.
    /// </summary>
    public static void Draw()
    {
        if (Behaviours.ArePaused || Time.Frame % DrawInterval != 0)
        {
            IsUnchanged = true;
            return;
        }
        int lookHash = GetLookHash();
        bool looksTheSame = lookHash != ALWAYS_CHANGING && lookHash == mLookHash;
        bool isFresh = Time.RealNow - mDrawnAt < REDRAW_INTERVAL;
        // If there were more draw calls since the last image, other code has drawn something, perhaps into the window.
        IsUnchanged = looksTheSame && isFresh && Gpu.DrawCalls == mDrawCalls;
        mLookHash = lookHash;
        if (!IsUnchanged)
            DrawNow();
    }

    public static void Present()
    {
        if (!IsUnchanged)
            Window.Present();
    }

    /// <summary>Draws the frame if it was skipped, so that the window's pixels can be read.</summary>
    public static void DrawIfSkipped()
    {
        if (!IsUnchanged)
            return;
        IsUnchanged = false;
        DrawNow();
    }

    public static void Reset()
    {
        mLookHash = ALWAYS_CHANGING;
        IsUnchanged = false;
        DrawInterval = 1;
    }

    private static void DrawNow()
    {
        Guard.Run(CameraRenderer.DrawAll);
        Guard.Run(CanvasSystem.Paint);
        mDrawnAt = Time.RealNow;
        mDrawCalls = Gpu.DrawCalls;
    }

    /// <summary>
    /// Returns a hash of everything that decides how the image looks, or <see cref="ALWAYS_CHANGING"/>.
    /// </summary>
    private static int GetLookHash()
    {
        if (!Gpu.IsReady || Behaviours.HaveDrawingHooks)
            return ALWAYS_CHANGING;
        var hash = new HashCode();
        hash.Add(Input.HasFocus);
        bool areCamerasAdded = CameraRenderer.TryAddToFrameHash(ref hash);
        if (!areCamerasAdded)
            return ALWAYS_CHANGING;
        bool areCanvasesAdded = CanvasSystem.TryAddToFrameHash(ref hash);
        if (!areCanvasesAdded)
            return ALWAYS_CHANGING;
        return hash.ToHashCode() | 1; // Never 0, which stands for ALWAYS_CHANGING.
    }
}

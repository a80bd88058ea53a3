namespace Engine;

/// <summary>
/// What the window shows. Where only interface is to be seen and none of it has changed, the last picture stays and
/// nothing is drawn, so that a game that waits for its player leaves the machine alone. As soon as a camera has anything
/// in view, every frame is drawn; while the window lies in the task bar, none.
/// </summary>
internal static class Picture
{
    /// <summary>
    /// Seconds after which the same picture is shown again all the same: a window that lay under another one may have
    /// lost its own.
    /// </summary>
    private const double LONGEST_REST = 1;

    /// <summary>Of the picture in the window; 0 for one that moves by itself.</summary>
    private static int mLook;
    private static int mDrawCalls;
    private static double mDrawnAt;

    /// <summary>One frame of so many is drawn. Whoever tries out a whole game looks at few of them.</summary>
    public static int Every { get; set; } = 1;

    /// <summary>This frame shows the last one's picture.</summary>
    public static bool IsKept { get; private set; }

    /// <summary>Cameras by their depth, then the canvases that lie on the screen.</summary>
    public static void Draw()
    {
        if (Behaviours.ArePaused || Time.Frame % Every != 0)
        {
            IsKept = true;
            return;
        }
        int look = LookNow();
        bool isFresh = Time.RealNow - mDrawnAt < LONGEST_REST;
        // More calls than the picture took: somebody has drawn by hand, perhaps into it.
        IsKept = look != 0 && look == mLook && isFresh && Gpu.DrawCalls == mDrawCalls;
        mLook = look;
        if (!IsKept)
            DrawAnew();
    }

    public static void Show()
    {
        if (!IsKept)
            Window.Present();
    }

    /// <summary>For those who read the window: of a picture that was kept there is nothing to read.</summary>
    public static void Complete()
    {
        if (!IsKept)
            return;
        IsKept = false;
        DrawAnew();
    }

    public static void Reset()
    {
        mLook = 0;
        IsKept = false;
        Every = 1;
    }

    private static void DrawAnew()
    {
        Guard.Run(CameraRenderer.DrawAll);
        Guard.Run(CanvasStage.Paint);
        mDrawnAt = Time.RealNow;
        mDrawCalls = Gpu.DrawCalls;
    }

    private static int LookNow()
    {
        var look = new HashCode();
        look.Add(Input.HasFocus);
        bool isStill = Gpu.IsReady && !Behaviours.DrawByHand
            && CameraRenderer.IsStill(ref look) && CanvasStage.IsStill(ref look);
        return isStill ? look.ToHashCode() | 1 : 0;
    }
}

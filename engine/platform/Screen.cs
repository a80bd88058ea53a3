using Raylib_cs;

namespace Engine;

/// <summary>The window's inside, in pixels. The player changes it between two frames.</summary>
public static class Screen
{
    private static (int Width, int Height) mNoticed;

    public static int Width { get; private set; }
    public static int Height { get; private set; }

    /// <summary>It has another size than in the last frame. Whatever was computed from that asks again.</summary>
    public static event Action? Resized;

    /// <summary>
    /// The window covers all of its monitor. The player may have said so to the system as well, and counts as heard before
    /// the window has followed.
    /// </summary>
    public static bool FullScreen { get => Window.IsFullScreen; set => Window.IsFullScreen = value; }

    /// <summary>It lies in the task bar, and has no place on the monitor.</summary>
    public static bool IsMinimised => Window.IsMinimized;

    /// <summary>It is as large as its monitor lets it be, with its title bar.</summary>
    public static bool IsMaximised { get => Window.IsMaximised; set => Window.IsMaximised = value; }

    /// <summary>
    /// Asks for another place of the window. One that no monitor has any more is left to the system, and so is a size that
    /// is larger than the monitor.
    /// </summary>
    public static WindowPlace Place { get => Window.Place; set => Window.Place = value; }

    /// <summary>
    /// Where the player has the system show everything larger, the window becomes so much larger, too, as far as its monitor has room.
    /// </summary>
    public static void Enlarge() => Window.Enlarge();

    /// <summary>Pixels in an inch of the monitor; 0 when it doesn't say.</summary>
    public static float Density => Window.Density;

    /// <summary>For phones; a desktop's player decides that.</summary>
    public static bool KeepAwake { get; set; }

    /// <summary>Shows a frame only when the screen begins a new picture, so that none is torn.</summary>
    public static bool VerticalSync
    {
        get;
        set
        {
            field = value;
            Window.SetVerticalSync(value);
        }
    }

    /// <summary>Who looks elsewhere sees in the system's task bar that there is something for him, until he is back.</summary>
    public static void CallPlayer()
    {
        if (Window.IsOpen)
            TaskBar.Mark();
    }

    /// <summary>Asks for a window of another size; the system may have the last word.</summary>
    public static void Resize(int width, int height)
    {
        if (Window.IsOpen)
            Window.Resize(width, height);
        else
            TakeSize(width, height);
    }

    /// <summary>Nobody draws at the moment. A window that lies in the task bar may have no size.</summary>
    internal static void TakeSize(int width, int height)
    {
        if (width > 0 && height > 0)
            (Width, Height) = (width, height);
    }

    /// <summary>Tells of a new size, once for all that happened to the window since the last frame.</summary>
    internal static void NoticeSize()
    {
        if ((Width, Height) == mNoticed)
            return;
        mNoticed = (Width, Height);
        foreach (Action listener in Delegate.EnumerateInvocationList(Resized))
            Guard.Run(listener);
    }

    internal static void Begin(int width, int height) => (Width, Height) = mNoticed = (width, height);

    internal static void Reset()
    {
        VerticalSync = false;
        Resized = null;
        Begin(0, 0);
    }

    /// <summary>Writes the finished frame as a .png; false without a window.</summary>
    /// <remarks>A frame is finished when a routine's <see cref="Wait.FrameEnd"/> is over.</remarks>
    public static unsafe bool Capture(string file)
    {
        if (!Window.IsOpen)
            return false;

        if (Path.GetDirectoryName(file) is { Length: > 0 } folder)
            Directory.CreateDirectory(folder);
        var picture = new Raylib_cs.Image
        {
            Data = ReadRows(),
            Width = Width,
            Height = Height,
            Mipmaps = 1,
            Format = PixelFormat.UncompressedR8G8B8A8,
        };
        bool written = Raylib.ExportImage(picture, file);
        Raylib.MemFree(picture.Data);
        return written;
    }

    /// <summary>The finished frame's pixels, row 0 the lowest; none without a window.</summary>
    public static unsafe Color32[] ReadPixels()
    {
        if (!Window.IsOpen)
            return [];

        var rows = (Color32*)ReadRows();
        var pixels = new Color32[Width * Height];
        for (int y = 0; y < Height; y++)
            new ReadOnlySpan<Color32>(rows + (Height - 1 - y) * Width, Width).CopyTo(pixels.AsSpan(y * Width));
        Raylib.MemFree(rows);
        return pixels;
    }

    /// <summary>The window's own pixels, the highest row first, whatever is being drawn to at the moment.</summary>
    private static unsafe void* ReadRows()
    {
        Picture.Complete();
        Rlgl.DrawRenderBatchActive();
        GpuFences.EndPart();
        uint target = Rlgl.GetActiveFramebuffer();
        Rlgl.DisableFramebuffer();
        void* rows = Rlgl.ReadScreenPixels(Width, Height);
        Rlgl.EnableFramebuffer(target);
        Gpu.Forget();
        return rows;
    }
}

using Raylib_cs;

namespace Engine;

/// <summary>The inner area of the window, in pixels. Its size only changes between two frames.</summary>
public static class Screen
{
    private static (int Width, int Height) mLastSize;

    public static int Width { get; private set; }
    public static int Height { get; private set; }

    /// <summary>Raised when the size has changed since the last frame.</summary>
    public static event Action? Resized;

    /// <summary>
    /// True if the window covers its whole monitor. The player can also change this through the system. After it was
    /// set, this property has the new value at once, even if the window hasn't changed yet.
    /// </summary>
    public static bool FullScreen { get => Window.IsFullScreen; set => Window.IsFullScreen = value; }

    /// <summary>True if the window is minimised. It has no position on a monitor then.</summary>
    public static bool IsMinimised => Window.IsMinimised;

    /// <summary>True if the window is maximised. It still has its title bar then.</summary>
    public static bool IsMaximised { get => Window.IsMaximised; set => Window.IsMaximised = value; }

    /// <summary>
    /// The position and size of the window's inner area. If the window wouldn't be completely on one monitor, a new
    /// position is ignored. If the new size is larger than every monitor, nothing changes.
    /// </summary>
    public static WindowPlace Place { get => Window.Place; set => Window.Place = value; }

    /// <summary>Enlarges the window by the system's display scale, as far as the monitor has room.</summary>
    public static void EnlargeByDisplayScale() => Window.EnlargeByDisplayScale();

    /// <summary>The pixels per inch of the monitor; 0 if it is unknown.</summary>
    public static float Density => Window.Density;

    /// <summary>True to keep the screen from turning off on phones. It has no effect on desktops.</summary>
    public static bool KeepAwake { get; set; }

    /// <summary>True to show a new frame only when the monitor begins a new image. This avoids tearing.</summary>
    public static bool VerticalSync
    {
        get;
        set
        {
            field = value;
            Window.SetVerticalSync(value);
        }
    }

    /// <summary>
    /// If the player is using another program, marks the game in the system's task bar until they return.
    /// </summary>
    public static void CallPlayer()
    {
        if (Window.IsOpen)
            TaskBar.Mark();
    }

    /// <summary>Asks for another size of the window. The system may choose a different one.</summary>
    public static void Resize(int width, int height)
    {
        if (Window.IsOpen)
            Window.Resize(width, height);
        else
            StoreSize(width, height);
    }

    /// <summary>
    /// Sets the size, between two frames. A size of 0 is ignored, because minimised windows may report it.
    /// </summary>
    internal static void StoreSize(int width, int height)
    {
        if (width <= 0 || height <= 0)
            return;
        Width = width;
        Height = height;
    }

    /// <summary>
    /// Raises <see cref="Resized"/> if the size has changed since the last frame, once for all changes.
    /// </summary>
    internal static void RaiseResizedIfNeeded()
    {
        if ((Width, Height) == mLastSize)
            return;
        mLastSize = (Width, Height);
        foreach (Action listener in Delegate.EnumerateInvocationList(Resized))
            Guard.Run(listener);
    }

    /// <summary>Sets the first size of a new window, without an event.</summary>
    internal static void Initialize(int width, int height)
    {
        Width = width;
        Height = height;
        mLastSize = (width, height);
    }

    internal static void Reset()
    {
        VerticalSync = false;
        Resized = null;
        Initialize(0, 0);
    }

    /// <summary>Writes the finished frame to a .png file. Returns false if that fails or there is no window.</summary>
    /// <remarks>
    /// Call this in a routine after it has waited for <see cref="Wait.FrameEnd"/>. The frame isn't finished earlier.
    /// </remarks>
    public static unsafe bool Capture(string file)
    {
        if (!Window.IsOpen)
            return false;

        if (Path.GetDirectoryName(file) is { Length: > 0 } folder)
            Directory.CreateDirectory(folder);
        var image = new Raylib_cs.Image
        {
            Data = ReadRows(),
            Width = Width,
            Height = Height,
            Mipmaps = 1,
            Format = PixelFormat.UncompressedR8G8B8A8,
        };
        bool isWritten = Raylib.ExportImage(image, file);
        Raylib.MemFree(image.Data);
        return isWritten;
    }

    /// <summary>
    /// Returns the pixels of the finished frame, with the lowest row first. The result is empty if there is no window.
    /// </summary>
    public static unsafe Color32[] ReadPixels()
    {
        if (!Window.IsOpen)
            return [];

        var rows = (Color32*)ReadRows();
        var pixels = new Color32[Width * Height];
        for (int y = 0; y < Height; y++)
        {
            var row = new ReadOnlySpan<Color32>(rows + (Height - 1 - y) * Width, Width);
            row.CopyTo(pixels.AsSpan(y * Width));
        }
        Raylib.MemFree(rows);
        return pixels;
    }

    /// <summary>
    /// Reads the pixels of the window, with the highest row first. It doesn't matter whether the game is drawing into a
    /// texture at the moment.
    /// </summary>
    private static unsafe void* ReadRows()
    {
        WindowImage.DrawIfSkipped();
        Rlgl.DrawRenderBatchActive();
        GpuFences.EndPart();
        uint target = Rlgl.GetActiveFramebuffer();
        Rlgl.DisableFramebuffer();
        void* rows = Rlgl.ReadScreenPixels(Width, Height);
        Rlgl.EnableFramebuffer(target);
        Gpu.ForgetState();
        return rows;
    }
}

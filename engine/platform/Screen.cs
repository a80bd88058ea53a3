using Raylib_cs;

namespace Engine;

/// <summary>The window's inside, in pixels; fixed from the start on.</summary>
public static class Screen
{
    public static int Width => Host.Current?.Options.Width ?? 0;
    public static int Height => Host.Current?.Options.Height ?? 0;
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

    internal static void Reset() => VerticalSync = false;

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
        uint target = Rlgl.GetActiveFramebuffer();
        Rlgl.DisableFramebuffer();
        void* rows = Rlgl.ReadScreenPixels(Width, Height);
        Rlgl.EnableFramebuffer(target);
        Gpu.Forget();
        return rows;
    }
}

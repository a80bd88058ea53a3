namespace Engine;

/// <summary>
/// The position and size of the window's inner area, in pixels. The position is measured from the upper left corner of
/// all monitors together.
/// </summary>
public readonly record struct WindowPlace(int Left, int Top, int Width, int Height)
{
    /// <summary>
    /// The height, in pixels at normal scale, that stays free above and below a centred window, for its title bar and
    /// the task bar.
    /// </summary>
    private const int BARS_HEIGHT = 96;

    /// <summary>
    /// If this is the place of a monitor, returns the place for a window in its centre. The window is enlarged by the
    /// system's display scale, but leaves enough space for its title bar and the task bar.
    /// </summary>
    internal WindowPlace GetCentredPlace(int width, int height, float scale)
    {
        float maxScale = Math.Min(Width / (float)width, (Height - BARS_HEIGHT * scale) / height);
        float usedScale = Math.Min(scale, maxScale);
        width = (int)(width * usedScale);
        height = (int)(height * usedScale);
        return new(Left + (Width - width) / 2, Top + (Height - height) / 2, width, height);
    }

    internal bool Contains(WindowPlace other) => Left <= other.Left && Top <= other.Top &&
        other.Left + other.Width <= Left + Width && other.Top + other.Height <= Top + Height;
}

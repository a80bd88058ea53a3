namespace Engine;

/// <summary>Where the window's inside lies on the player's monitors, in pixels from the upper left corner of them all.</summary>
public readonly record struct WindowPlace(int Left, int Top, int Width, int Height)
{
    /// <summary>Title bar and task bar in their usual size, each as high as both need, for the window stands in the middle.</summary>
    private const int BARS = 96;

    /// <summary>
    /// The middle of this monitor, for a window of such a size where the system shows everything so much larger. What doesn't fit
    /// between the bars becomes smaller.
    /// </summary>
    internal WindowPlace Centre(int width, int height, float scale)
    {
        float times = Math.Min(scale, Math.Min(Width / (float)width, (Height - BARS * scale) / height));
        (width, height) = ((int)(width * times), (int)(height * times));
        return new(Left + (Width - width) / 2, Top + (Height - height) / 2, width, height);
    }

    internal bool Holds(WindowPlace other) => Left <= other.Left && Top <= other.Top &&
        other.Left + other.Width <= Left + Width && other.Top + other.Height <= Top + Height;
}

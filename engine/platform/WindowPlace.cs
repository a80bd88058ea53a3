namespace Engine;

/// <summary>Where the window's inside lies on the player's monitors, in pixels from the upper left corner of them all.</summary>
public readonly record struct WindowPlace(int Left, int Top, int Width, int Height)
{
    internal bool Holds(WindowPlace other) => Left <= other.Left && Top <= other.Top &&
        other.Left + other.Width <= Left + Width && other.Top + other.Height <= Top + Height;
}

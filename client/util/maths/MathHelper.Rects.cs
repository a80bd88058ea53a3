using Engine;

namespace Kestrun;

/// <content>
/// Methods that change rectangles for debug views. In these views y grows downwards, so the top of a rectangle is the
/// edge with the smaller y.
/// </content>
public static partial class MathHelper
{
    public static Rect Offset(Rect rect, float x, float y) => rect with { X = rect.X + x, Y = rect.Y + y };
    [Given] public static Rect OffsetX(Rect rect, float size) => Offset(rect, size, 0);
    [Given] public static Rect OffsetY(Rect rect, float size) => Offset(rect, 0, size);

    /// <summary>Returns a rectangle that is larger by this size on every side.</summary>
    public static Rect OffsetPath(Rect rect, float size) => OffsetPathY(OffsetPathX(rect, size), size);
    public static Rect OffsetPathX(Rect rect, float size) =>
        rect with { X = rect.X - size, Width = rect.Width + 2 * size };
    public static Rect OffsetPathY(Rect rect, float size) =>
        rect with { Y = rect.Y - size, Height = rect.Height + 2 * size };

    // The next four methods return a rectangle with one edge moved.
    [Given]
    public static Rect OffsetTop(Rect rect, float size) => rect with { Y = rect.Y + size, Height = rect.Height - size };
    [Given] public static Rect OffsetBottom(Rect rect, float size) => rect with { Height = rect.Height + size };
    [Given]
    public static Rect OffsetLeft(Rect rect, float size) => rect with { X = rect.X + size, Width = rect.Width - size };
    [Given] public static Rect OffsetRight(Rect rect, float size) => rect with { Width = rect.Width + size };

    // The next four methods return the strip of a rectangle along one edge.
    public static Rect Top(Rect rect, float size) => rect with { Height = size };
    public static Rect Bottom(Rect rect, float size) => rect with { Y = rect.YMax - size, Height = size };
    public static Rect Left(Rect rect, float size) => rect with { Width = size };
    public static Rect Right(Rect rect, float size) => rect with { X = rect.XMax - size, Width = size };

    // The next two methods return a rectangle of another width or height with the same centre.
    public static Rect Width(Rect rect, float width) => rect with { X = rect.Center.X - width / 2, Width = width };
    public static Rect Height(Rect rect, float height) => rect with { Y = rect.Center.Y - height / 2, Height = height };

    /// <summary>
    /// Returns a part of a rectangle. The part is given in fractions of the rectangle's size, from 0 to 1.
    /// </summary>
    public static Rect Position(Rect rect, Rect position) => new(
        rect.X + position.X * rect.Width, rect.Y + position.Y * rect.Height,
        rect.Width * position.Width, rect.Height * position.Height);
}

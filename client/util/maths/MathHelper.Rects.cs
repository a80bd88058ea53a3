using Engine;

namespace Kestrun;

/// <content>
/// Rectangles of the debug views, in which y grows downwards: the top is the edge with the smaller y.
/// </content>
public static partial class MathHelper
{
    public static Rect Offset(Rect rect, float x, float y) => rect with { X = rect.X + x, Y = rect.Y + y };
    [Given] public static Rect OffsetX(Rect rect, float size) => Offset(rect, size, 0);
    [Given] public static Rect OffsetY(Rect rect, float size) => Offset(rect, 0, size);

    /// <summary>Grown by the size on every side.</summary>
    public static Rect OffsetPath(Rect rect, float size) => OffsetPathY(OffsetPathX(rect, size), size);
    public static Rect OffsetPathX(Rect rect, float size) =>
        rect with { X = rect.X - size, Width = rect.Width + 2 * size };
    public static Rect OffsetPathY(Rect rect, float size) =>
        rect with { Y = rect.Y - size, Height = rect.Height + 2 * size };

    /// <summary>With one edge moved.</summary>
    [Given]
    public static Rect OffsetTop(Rect rect, float size) => rect with { Y = rect.Y + size, Height = rect.Height - size };
    [Given] public static Rect OffsetBottom(Rect rect, float size) => rect with { Height = rect.Height + size };
    [Given]
    public static Rect OffsetLeft(Rect rect, float size) => rect with { X = rect.X + size, Width = rect.Width - size };
    [Given] public static Rect OffsetRight(Rect rect, float size) => rect with { Width = rect.Width + size };

    /// <summary>The strip along one edge.</summary>
    public static Rect Top(Rect rect, float size) => rect with { Height = size };
    public static Rect Bottom(Rect rect, float size) => rect with { Y = rect.YMax - size, Height = size };
    public static Rect Left(Rect rect, float size) => rect with { Width = size };
    public static Rect Right(Rect rect, float size) => rect with { X = rect.XMax - size, Width = size };

    /// <summary>Of another width around the same centre.</summary>
    public static Rect Width(Rect rect, float width) => rect with { X = rect.Center.X - width / 2, Width = width };
    public static Rect Height(Rect rect, float height) => rect with { Y = rect.Center.Y - height / 2, Height = height };

    /// <summary>The part of a rectangle that is given in its own units, from 0 to 1.</summary>
    public static Rect Position(Rect rect, Rect position) => new(
        rect.X + position.X * rect.Width, rect.Y + position.Y * rect.Height,
        rect.Width * position.Width, rect.Height * position.Height);
}

namespace Engine;

/// <summary>
/// The way between the world and the pixels in which a canvas is drawn. On the screen they are the same; any other
/// canvas is drawn flat, as sharp as on the screen, and then put into the world as a whole.
/// </summary>
internal readonly struct CanvasSpace
{
    private readonly CanvasMode mMode;

    public CanvasSpace(Canvas root)
    {
        mMode = root.Mode;
        ToPixels = ToWorld = Matrix4x4.Identity;
        if (mMode == CanvasMode.Screen)
            return;

        var rect = (RectTransform)root.Transform;
        float scale = root.ScaleFactor;
        Vector3 corner = new Vector3(rect.Rect.XMin, rect.Rect.YMin, 0) * scale;
        ToPixels = rect.WorldToLocal * Matrix4x4.CreateScale(scale) * Matrix4x4.CreateTranslation(-corner);
        ToWorld = Matrix4x4.CreateTranslation(corner) * Matrix4x4.CreateScale(1 / scale) * rect.LocalToWorld;
        Camera = mMode == CanvasMode.World ? root.ViewCamera : null;
    }

    public Matrix4x4 ToPixels { get; }
    public Matrix4x4 ToWorld { get; }
    /// <summary>Through which masks cut: a canvas in the world isn't parallel to its target.</summary>
    private Camera? Camera { get; }

    /// <summary>Masks are given in the same pixels as elements.</summary>
    public bool CutsInPixels => mMode != CanvasMode.World;

    /// <summary>An element's way to the pixels; false when it is where it was.</summary>
    public bool Place(Transform element, ref Matrix4x4 place)
    {
        if (mMode == CanvasMode.Screen)
        {
            place = element.LocalToWorld;
            return true;
        }
        // A canvas that moves with its camera carries everything along; only rounding changes.
        Matrix4x4 now = element.LocalToWorld * ToPixels;
        Matrix4x4 change = now - place;
        if (change.Translation.LengthSquared() < 1e-3f
            && Math.Abs(change.M11) + Math.Abs(change.M12) + Math.Abs(change.M21) + Math.Abs(change.M22) < 1e-4f)
            return false;
        place = now;
        return true;
    }

    /// <summary>Around a rectangle, in pixels of the target.</summary>
    public (Vector2 Min, Vector2 Max) Around(RectTransform rect)
    {
        Span<Vector3> corners = stackalloc Vector3[4];
        rect.GetWorldCorners(corners);
        Vector3 min = new(float.PositiveInfinity), max = new(float.NegativeInfinity);
        foreach (Vector3 corner in corners)
        {
            Vector3 point = Camera == null ? Vector3.Transform(corner, ToPixels) : Camera.WorldToScreen(corner);
            min = Vector3.Min(min, point);
            max = Vector3.Max(max, point);
        }
        return (new Vector2(min.X, min.Y), new Vector2(max.X, max.Y));
    }
}

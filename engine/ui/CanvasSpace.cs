namespace Engine;

/// <summary>
/// Converts between world positions and the pixel coordinates of a canvas. In the mode Screen both are the same. In the
/// other modes, elements are placed in pixels on a flat canvas, and the whole canvas is then placed in the world.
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
    /// <summary>
    /// The camera that shows the canvas in the mode World; null in the other modes. Masks then use the pixels of the
    /// camera's image, because the camera can look at the canvas from any angle.
    /// </summary>
    private Camera? Camera { get; }

    /// <summary>
    /// True if the areas of masks are measured in pixels of the canvas, like the elements. In the mode World, they are
    /// measured in pixels of the camera's image.
    /// </summary>
    public bool AreMasksInCanvasPixels => mMode != CanvasMode.World;

    /// <summary>
    /// Calculates the matrix that converts an element's points to pixels of the canvas. Returns false if the matrix has
    /// changed only by rounding errors.
    /// </summary>
    public bool UpdateMatrix(Transform element, ref Matrix4x4 matrix)
    {
        // In the mode Screen, world positions are pixels already.
        if (mMode == CanvasMode.Screen)
        {
            matrix = element.LocalToWorld;
            return true;
        }
        // If a canvas moves together with its camera, the elements stay where they are on the canvas. Their matrices
        // then change only by rounding errors.
        Matrix4x4 newMatrix = element.LocalToWorld * ToPixels;
        Matrix4x4 change = newMatrix - matrix;
        bool isRoundingError = change.Translation.LengthSquared() < 1e-3f
            && Math.Abs(change.M11) + Math.Abs(change.M12) + Math.Abs(change.M21) + Math.Abs(change.M22) < 1e-4f;
        if (isRoundingError)
            return false;
        matrix = newMatrix;
        return true;
    }

    /// <summary>Returns the area that contains a rectangle, in pixels of the render target.</summary>
    public (Vector2 Min, Vector2 Max) GetBounds(RectTransform rect)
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

namespace Engine;

/// <summary>
/// The transform of interface elements: a rectangle held by anchors in its parent's. Adding one to an object replaces
/// the plain transform, which keeps its place, parent and children.
/// </summary>
public sealed class RectTransform : Transform
{
    public Vector2 AnchorMin { get; set; } = new(0.5f, 0.5f);
    public Vector2 AnchorMax { get; set; } = new(0.5f, 0.5f);
    public Vector2 Pivot { get; set; } = new(0.5f, 0.5f);
    /// <summary>From the anchors' reference point to the pivot.</summary>
    public Vector2 AnchoredPosition { get; set; }
    /// <summary>How much larger than the distance between the anchors.</summary>
    public Vector2 SizeDelta { get; set; } = new(100, 100);
    public Vector2 OffsetMin { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Vector2 OffsetMax { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    /// <summary>In its own space, with the pivot as origin.</summary>
    public Rect Rect => throw new NotImplementedException();
    /// <summary>Lower left, upper left, upper right, lower right, in world space.</summary>
    public void GetWorldCorners(Span<Vector3> corners) => throw new NotImplementedException();
    public void SetSize(Vector2 size) => throw new NotImplementedException();

    /// <summary>From a screen point to a point in the rectangle's space; the camera is null for screen canvases.</summary>
    public bool FromScreen(Vector2 screen, Camera? camera, out Vector2 local) => throw new NotImplementedException();
    public bool ContainsScreen(Vector2 screen, Camera? camera) => throw new NotImplementedException();
}

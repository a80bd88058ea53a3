namespace Engine;

/// <summary>
/// A rectangle on a plane at a right angle to the light, in metres. It is the area that a part of a shadow map covers,
/// or the area of an object that casts a shadow.
/// </summary>
internal readonly record struct ShadowArea(Vector2 Min, Vector2 Max)
{
    public static readonly ShadowArea Empty = new(new(float.MaxValue), new(float.MinValue));

    public Vector2 Size => Max - Min;
    public bool IsEmpty => Min.X >= Max.X || Min.Y >= Max.Y;

    /// <param name="box">The box in the light's space.</param>
    public static ShadowArea From(in Bounds box) => new(new(box.Min.X, box.Min.Y), new(box.Max.X, box.Max.Y));

    /// <summary>Returns the area around everything that a camera sees up to a distance.</summary>
    public static ShadowArea From(in CameraBlock camera, float distance, in Matrix4x4 toLight)
    {
        Matrix4x4.Invert(camera.View, out Matrix4x4 fromView);
        Matrix4x4 m = camera.Projection, fromViewToLight = fromView * toLight;
        ShadowArea area = Empty;
        for (int corner = 0; corner < 8; corner++)
        {
            // The corners of the image are at -1 and 1 on both axes. Four of the points are at the camera, and four at
            // the given distance. Undo the projection to get their positions in the camera's space; see
            // Camera.ViewportToWorld.
            float x = (corner & 1) * 2 - 1, y = (corner & 2) - 1, z = corner < 4 ? 0 : -distance;
            float w = z * m.M34 + m.M44;
            var viewPosition = new Vector3((x * w - z * m.M31 - m.M41) / m.M11, (y * w - z * m.M32 - m.M42) / m.M22, z);
            Vector3 lightPosition = Vector3.Transform(viewPosition, fromViewToLight);
            var point = new Vector2(lightPosition.X, lightPosition.Y);
            area = area.Union(new ShadowArea(point, point));
        }
        return area;
    }

    public bool Overlaps(in ShadowArea other) =>
        Min.X < other.Max.X && other.Min.X < Max.X && Min.Y < other.Max.Y && other.Min.Y < Max.Y;
    public bool Contains(in ShadowArea other) => Union(other) == this;
    public ShadowArea Union(in ShadowArea other) => new(Vector2.Min(Min, other.Min), Vector2.Max(Max, other.Max));
    public ShadowArea Intersect(in ShadowArea other) => new(Vector2.Max(Min, other.Min), Vector2.Min(Max, other.Max));
    public ShadowArea Enlarge(Vector2 by) => new(Min - by, Max + by);

    /// <summary>
    /// Returns a slightly larger area. Its size only changes in large steps and its position by whole pixels, so that
    /// shadows don't flicker while objects move.
    /// </summary>
    /// <param name="pixels">The width and height of this part of the shadow map, in pixels.</param>
    public ShadowArea RoundSizeAndPosition(int pixels, Vector2 minSize)
    {
        Vector2 size = Vector2.Max(Size, minSize);
        size = new(RoundUpSize(size.X), RoundUpSize(size.Y));
        Vector2 pixelSize = size / pixels;
        Vector2 cornerInPixels = (Min + Max - size) / 2 / pixelSize;
        Vector2 corner = new Vector2(MathF.Floor(cornerInPixels.X), MathF.Floor(cornerInPixels.Y)) * pixelSize;
        return new(corner, corner + size);
    }

    /// <summary>Returns the next larger size. Each size is larger than the one before by the square root of 2.</summary>
    private static float RoundUpSize(float size) => MathF.Pow(2, MathF.Ceiling(MathF.Log2(size) * 2) / 2);
}

/// <summary>
/// An object that casts a shadow: the area of the shadow, the depth at which it begins, and a number that changes
/// whenever the shadow may have changed.
/// </summary>
internal readonly record struct ShadowCaster(Renderer Renderer, ShadowArea Area, float Depth, long Version);

namespace Engine;

/// <summary>A rectangle across the light, in metres: what a part of a shadow map covers, or what throws a shadow.</summary>
internal readonly record struct ShadowWindow(Vector2 Min, Vector2 Max)
{
    public static readonly ShadowWindow Nothing = new(new(float.MaxValue), new(float.MinValue));

    public Vector2 Size => Max - Min;
    public bool IsEmpty => Min.X >= Max.X || Min.Y >= Max.Y;

    /// <param name="box">As the light sees it.</param>
    public static ShadowWindow Of(in Bounds box) => new(new(box.Min.X, box.Min.Y), new(box.Max.X, box.Max.Y));

    /// <summary>Around all that a camera sees up to a distance.</summary>
    public static ShadowWindow Of(in CameraBlock camera, float distance, in Matrix4x4 toLight)
    {
        Matrix4x4.Invert(camera.View, out Matrix4x4 fromView);
        Matrix4x4 m = camera.Projection, fromViewToLight = fromView * toLight;
        ShadowWindow window = Nothing;
        for (int corner = 0; corner < 8; corner++)
        {
            float x = (corner & 1) * 2 - 1, y = (corner & 2) - 1, z = corner < 4 ? 0 : -distance;
            float w = z * m.M34 + m.M44;
            var seen = new Vector3((x * w - z * m.M31 - m.M41) / m.M11, (y * w - z * m.M32 - m.M42) / m.M22, z);
            Vector3 place = Vector3.Transform(seen, fromViewToLight);
            var point = new Vector2(place.X, place.Y);
            window = window.Around(new ShadowWindow(point, point));
        }
        return window;
    }

    public bool Overlaps(in ShadowWindow o) =>
        Min.X < o.Max.X && o.Min.X < Max.X && Min.Y < o.Max.Y && o.Min.Y < Max.Y;
    public bool Contains(in ShadowWindow o) => Around(o) == this;
    public ShadowWindow Around(in ShadowWindow o) => new(Vector2.Min(Min, o.Min), Vector2.Max(Max, o.Max));
    public ShadowWindow Within(in ShadowWindow o) => new(Vector2.Max(Min, o.Min), Vector2.Min(Max, o.Max));
    public ShadowWindow Grown(Vector2 by) => new(Min - by, Max + by);

    /// <summary>
    /// A window around this one that changes its size in few large steps and its place by whole pixels, so that shadows
    /// neither crawl nor flicker while those that throw them move.
    /// </summary>
    public ShadowWindow Steady(int pixels, Vector2 smallest)
    {
        Vector2 size = Vector2.Max(Size, smallest);
        size = new(StepAbove(size.X), StepAbove(size.Y));
        Vector2 pixel = size / pixels, corner = (Min + Max - size) / 2 / pixel;
        corner = new Vector2(MathF.Floor(corner.X), MathF.Floor(corner.Y)) * pixel;
        return new(corner, corner + size);
    }

    private static float StepAbove(float size) => MathF.Pow(2, MathF.Ceiling(MathF.Log2(size) * 2) / 2);
}

/// <summary>
/// One that throws a shadow, and where it falls: in a window, from a depth on. The stamp changes whenever the shadow may have
/// changed.
/// </summary>
internal readonly record struct ShadowCaster(Renderer Renderer, ShadowWindow Place, float Depth, long Stamp);

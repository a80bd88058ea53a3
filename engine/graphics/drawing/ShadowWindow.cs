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
        Matrix4x4.Invert(camera.ViewProjection, out Matrix4x4 toWorld);
        ShadowWindow window = Nothing;
        for (int corner = 0; corner < 4; corner++)
        {
            // Two points on an edge of the view say where the edge goes. The far end of a tilted view says nothing.
            float x = corner % 2 * 2 - 1, y = corner / 2 * 2 - 1;
            Vector3 start = Unproject(new(x, y, -1, 1), toWorld), next = Unproject(new(x, y, 0, 1), toWorld);
            float from = -Vector3.Transform(start, camera.View).Z, to = -Vector3.Transform(next, camera.View).Z;
            Vector3 end = start + (next - start) * (Math.Max(distance - from, 0) / Math.Max(to - from, 1e-5f));
            window = window.Around(Across(start, toLight)).Around(Across(end, toLight));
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
    /// neither crawl nor flicker while those who throw them move.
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

    private ShadowWindow Around(Vector2 point) => Around(new ShadowWindow(point, point));

    private static Vector2 Across(Vector3 point, in Matrix4x4 toLight) =>
        Vector3.Transform(point, toLight) is var p ? new(p.X, p.Y) : default;

    private static Vector3 Unproject(Vector4 point, in Matrix4x4 toWorld)
    {
        Vector4 p = Vector4.Transform(point, toWorld);
        return new Vector3(p.X, p.Y, p.Z) / p.W;
    }
}

/// <summary>One who throws a shadow, and where it falls. The stamp changes whenever the shadow may have changed.</summary>
internal readonly record struct ShadowCaster(Renderer Renderer, ShadowWindow Place, long Stamp);

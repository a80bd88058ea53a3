using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>The positions of a blade's two ends at a certain time.</summary>
internal readonly record struct BladePosition(Vector3 Base, Vector3 Tip, double Time);

/// <summary>Draws the trail of an <see cref="SfxTrail"/>, which is on the same object.</summary>
internal sealed class SfxTrailRenderer : Renderer
{
    /// <summary>
    /// In a long straight movement, at least this many positions are stored during the lifetime of the trail, so that its
    /// end fades out evenly.
    /// </summary>
    private const int MIN_POSITIONS = 6;
    private const int QUAD_INDICES = 6;

    private readonly List<BladePosition> mPositions = [];
    private SfxTrail? mTrail;

    public bool IsEmpty => mPositions.Count == 0;

    public override Bounds Bounds
    {
        get
        {
            Vector3 min = Transform.Position;
            Vector3 max = min;
            foreach (BladePosition position in mPositions)
            {
                min = Vector3.Min(min, Vector3.Min(position.Base, position.Tip));
                max = Vector3.Max(max, Vector3.Max(position.Base, position.Tip));
            }
            return Bounds.FromMinMax(min, max);
        }
    }

    public void Clear() => mPositions.Clear();

    public void RemovePositionsBefore(double time)
    {
        int old = 0;
        while (old < mPositions.Count && mPositions[old].Time < time)
            old++;
        mPositions.RemoveRange(0, old);
    }

    /// <summary>
    /// Adds the blade's current position to the trail. If the newest stored position isn't needed, the current one replaces
    /// it, so that the trail doesn't get more positions than necessary.
    /// </summary>
    public void AddPosition(in BladePosition now, SfxTrail trail)
    {
        mTrail = trail;
        if (mPositions.Count > 1 && CanReplaceLast(now, trail))
            mPositions[^1] = now;
        else
            mPositions.Add(now);
    }

    protected override void AddToDrawList(Camera camera, DrawList list)
    {
        Material? material = GetMaterial(0);
        if (mTrail == null || mPositions.Count < 2 || material == null)
            return;

        // Each position on the curve has two vertices, one for each end of the blade.
        int steps = Math.Max(mTrail.subdivisions, 0) + 1;
        int count = (mPositions.Count - 1) * steps + 1;
        DrawShape shape = list.AllocateShape(count * 2, (count - 1) * QUAD_INDICES);
        for (int i = 0; i < count; i++)
        {
            BladePosition position = GetCurvePosition(i / steps, (float)(i % steps) / steps);
            // The age is 0 for a new position, and 1 for one that disappears.
            float age = (float)(Time.ExactNow - position.Time) / mTrail.lifeTime;
            // The trail can extend beyond both ends of the blade.
            Vector3 extension = (position.Tip - position.Base) * (Interpolate(mTrail.sizes, age, float.Lerp) / 2);
            Color color = mTrail.colors.Length == 0 ? new(1, 1, 1, 1 - age) : Interpolate(mTrail.colors, age, Color.Lerp);
            SetVertex(ref shape.Vertices[i * 2], position.Base - extension, color, new((float)i / count, 0));
            SetVertex(ref shape.Vertices[i * 2 + 1], position.Tip + extension, color, new((float)i / count, 1));
        }

        // Connect each two successive positions by a quad of two triangles.
        for (int i = 0; i + 1 < count; i++)
        {
            int corner = i * 2;
            ReadOnlySpan<int> quad = [corner, corner + 1, corner + 3, corner, corner + 3, corner + 2];
            quad.CopyTo(shape.Indices[(i * QUAD_INDICES)..]);
        }
        list.Add(shape, Bounds.Center, material, Order);
    }

    /// <summary>
    /// Returns whether the newest stored position isn't needed: the blade is still close to the position before it, or
    /// continues to move in the same direction.
    /// </summary>
    private bool CanReplaceLast(in BladePosition now, SfxTrail trail)
    {
        // Compare the current position with the second newest one, because only the newest one can be replaced.
        BladePosition previous = mPositions[^2];
        float distance = Vector3.Distance(now.Base + now.Tip, previous.Base + previous.Tip) / 2;
        if (distance <= trail.minVertexDistance)
            return true;
        if (mPositions.Count < 3)
            return false;

        // Even in a straight movement, keep enough positions for the end of the trail to fade out evenly.
        bool isWithinLimits = distance <= trail.maxVertexDistance && now.Time - previous.Time < trail.lifeTime / MIN_POSITIONS;
        if (!isWithinLimits)
            return false;
        Vector3 previousDirection = previous.Tip - mPositions[^3].Tip;
        return Angles.GetAngle(now.Tip - previous.Tip, previousDirection) <= trail.maxAngle;
    }

    /// <summary>Returns a point on the smooth curve through all positions.</summary>
    /// <param name="part">
    /// How far the point is between the position at <paramref name="index"/> and the next one, from 0 to 1.
    /// </param>
    private BladePosition GetCurvePosition(int index, float part)
    {
        BladePosition from = mPositions[index];
        if (part == 0)
            return from;

        BladePosition before = mPositions[Math.Max(index - 1, 0)];
        BladePosition to = mPositions[index + 1];
        BladePosition after = mPositions[Math.Min(index + 2, mPositions.Count - 1)];
        return new(
            GetCurvePoint(before.Base, from.Base, to.Base, after.Base, part),
            GetCurvePoint(before.Tip, from.Tip, to.Tip, after.Tip, part),
            from.Time + (to.Time - from.Time) * part);
    }

    /// <summary>
    /// Returns a point on the curve between two positions. At each position, the curve has the direction from the position
    /// before it to the one after it.
    /// </summary>
    private static Vector3 GetCurvePoint(Vector3 before, Vector3 from, Vector3 to, Vector3 after, float part) =>
        // The two middle arguments are the control points of the Bezier curve.
        MathHelper.GetBezierPoint(from, from + (to - before) / 6, to - (after - from) / 6, to, part);

    /// <summary>
    /// Returns the value for an age from a list of values, which are evenly distributed over the ages from 0 to 1.
    /// </summary>
    private static T? Interpolate<T>(T[] values, float age, Func<T, T, float, T> lerp)
    {
        if (values.Length == 0)
            return default;
        float index = Math.Clamp(age, 0, 1) * (values.Length - 1);
        int before = (int)index;
        int after = Math.Min(before + 1, values.Length - 1);
        return lerp(values[before], values[after], index - before);
    }

    private static void SetVertex(ref UIVertex vertex, Vector3 position, Color color, Vector2 coordinates)
    {
        vertex.Position = position;
        vertex.Normal = Vector3.UnitY;
        vertex.Color = color;
        vertex.Coordinates = coordinates;
    }
}

/*
 * Turns the recent places of a blade into a smooth strip of triangles. Follow adds the newest
 * place or moves the last one, and Forget drops those that are too old. Collect then reads the
 * list, rounds the path between the places, and colours and widens it by age. All of them share
 * one list, oldest first, so Follow needs times that don't go backwards.
 */
using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>Where a blade was at a time.</summary>
internal readonly record struct BladePlace(Vector3 Base, Vector3 Tip, double Time);

/// <summary>Draws what an <see cref="SfxTrail"/> remembers. It is seen and hidden with its object.</summary>
internal sealed class TrailBand : Renderer
{
    /// <summary>A long way straight on is kept in so many pieces of its time, so that its end fades evenly.</summary>
    private const int PIECES = 6;

    private readonly List<BladePlace> mPlaces = [];
    /// <summary>
    /// Null until the first Follow, and Collect draws nothing until then. Its settings are read at
    /// each drawing, so a change also affects places already in the list.
    /// </summary>
    private SfxTrail? mTrail;

    public bool IsEmpty => mPlaces.Count == 0;

    public override Bounds Bounds
    {
        get
        {
            // Starting from the object's own position gives valid bounds even when the list is
            // empty.
            Vector3 min = Transform.Position, max = min;
            foreach (BladePlace place in mPlaces)
            {
                min = Vector3.Min(min, Vector3.Min(place.Base, place.Tip));
                max = Vector3.Max(max, Vector3.Max(place.Base, place.Tip));
            }
            return Bounds.FromMinMax(min, max);
        }
    }

    public void Clear() => mPlaces.Clear();

    public void Forget(double before)
    {
        int old = 0;
        // Stopping at the first young enough place suffices because times ascend. A place exactly
        // at the limit stays.
        while (old < mPlaces.Count && mPlaces[old].Time < before)
            old++;
        mPlaces.RemoveRange(0, old);
    }

    /// <summary>The last place is where the blade is; it is kept when the blade has gone far enough.</summary>
    public void Follow(in BladePlace now, SfxTrail trail)
    {
        mTrail = trail;
        if (mPlaces.Count > 1 && IsNear(now, trail))
            mPlaces[^1] = now;
        else
            mPlaces.Add(now);
    }

    protected override void Collect(Camera camera, DrawList list)
    {
        Material? material = MaterialOf(0);
        if (mTrail == null || mPlaces.Count < 2 || material == null)
            return;
        // With 3 places and 4 subdivisions, steps is 5 and count is 2 * 5 + 1 = 11, which gives 22
        // vertices and 60 indices.
        int steps = Math.Max(mTrail.subdivisions, 0) + 1, count = (mPlaces.Count - 1) * steps + 1;
        DrawShape shape = list.MakeShape(count * 2, (count - 1) * 6);
        for (int i = 0; i < count; i++)
        {
            BladePlace place = At(i / steps, (float)(i % steps) / steps);
            float age = (float)(Time.ExactNow - place.Time) / mTrail.lifeTime;
            // Half of the extra width goes to each end, so a size of 1 doubles the width in total.
            Vector3 more = (place.Tip - place.Base) * (Blend(mTrail.sizes, age, float.Lerp) / 2);
            Color color = mTrail.colors.Length == 0 ? new(1, 1, 1, 1 - age) : Blend(mTrail.colors, age, Color.Lerp);
            Set(ref shape.Vertices[i * 2], place.Base - more, color, new((float)i / count, 0));
            Set(ref shape.Vertices[i * 2 + 1], place.Tip + more, color, new((float)i / count, 1));
        }
        for (int i = 0; i + 1 < count; i++)
        {
            int corner = i * 2;
            ReadOnlySpan<int> quad = [corner, corner + 1, corner + 3, corner, corner + 3, corner + 2];
            quad.CopyTo(shape.Indices[(i * 6)..]);
        }
        list.Add(shape, Bounds.Center, material, Order);
    }

    private bool IsNear(in BladePlace now, SfxTrail trail)
    {
        // The last place still moves with the blade, so distance and direction are measured from
        // the one before it. Follow ensures that there are at least two.
        BladePlace kept = mPlaces[^2];
        float way = Vector3.Distance(now.Base + now.Tip, kept.Base + kept.Tip) / 2;
        // Two places give no earlier direction to compare with, so distance alone decides.
        if (way <= trail.minVertexDistance || mPlaces.Count < 3)
            return way <= trail.minVertexDistance;
        // With a lifetime of 1 second, even a straight movement gets a new place after about 0.17
        // seconds.
        return way <= trail.maxVertexDistance && now.Time - kept.Time < trail.lifeTime / PIECES
            && Angles.Between(now.Tip - kept.Tip, kept.Tip - mPlaces[^3].Tip) <= trail.maxAngle;
    }

    /// <summary>On a round way through all places, so far after one of them.</summary>
    private BladePlace At(int index, float part)
    {
        BladePlace from = mPlaces[index];
        // The last point of the strip has part 0 and must return here, because no place follows
        // it.
        if (part == 0)
            return from;
        BladePlace before = mPlaces[Math.Max(index - 1, 0)], to = mPlaces[index + 1];
        BladePlace after = mPlaces[Math.Min(index + 2, mPlaces.Count - 1)];
        return new(
            Round(before.Base, from.Base, to.Base, after.Base, part),
            Round(before.Tip, from.Tip, to.Tip, after.Tip, part),
            from.Time + (to.Time - from.Time) * part);
    }

    /// <summary>
    /// Dividing by 6 gives neighbouring sections the same direction where they meet, so the strip
    /// has no kink there.
    /// </summary>
    private static Vector3 Round(Vector3 before, Vector3 from, Vector3 to, Vector3 after, float part) =>
        MathHelper.GetBezierPoint(from, from + (to - before) / 6, to - (after - from) / 6, to, part);

    /// <summary>What lies at an age from 0 to 1 in a list that is evenly spread over it.</summary>
    private static T? Blend<T>(T[] values, float age, Func<T, T, float, T> mix)
    {
        if (values.Length == 0)
            return default;
        // With 3 values, age 0.75 gives 1.5, halfway between the second and third. At age 1, the
        // Math.Min below keeps the index within the array.
        float place = Math.Clamp(age, 0, 1) * (values.Length - 1);
        int before = (int)place;
        return mix(values[before], values[Math.Min(before + 1, values.Length - 1)], place - before);
    }

    private static void Set(ref UIVertex vertex, Vector3 position, Color color, Vector2 coordinates)
    {
        vertex.Position = position;
        vertex.Normal = Vector3.UnitY;
        vertex.Color = color;
        vertex.Coordinates = coordinates;
    }
}

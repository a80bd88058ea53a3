using System.Numerics;
using Engine;

namespace Kestrun.Data;

/// <summary>A box around an entity. Only what overlaps it can hit or be hit.</summary>
public abstract class BaseBoxData(string name) : KxData(name, true, false)
{
    /// <summary>By this a box reaches further up and down than its collider: nobody jumps over a blow.</summary>
    private const float EXTRA_HEIGHT = 10;

    /// <summary>From the owner to the box's centre, on the ground.</summary>
    protected Vector3 mMult;
    protected Bounds mBox;
    private Vector3 mWay;

    /// <param name="bounds">Those of a collider; without size when it is off.</param>
    /// <param name="way">By which it has come there: all that lies on it is touched, too.</param>
    public void SetBound(Bounds bounds, Vector3 way = default)
    {
        mWay = way;
        if (parent is not BaseCoreData owner)
            return;
        mMult = (bounds.Center - owner.position) with { Y = 0 };
        mBox = bounds;
        if (bounds.Extents != default)
            mBox.Extents += new Vector3(0, EXTRA_HEIGHT, 0);
    }

    public virtual Bounds GetBound() => mBox;

    /// <summary>Touching counts. A box without size hits nothing.</summary>
    public bool IsCollide(Bounds bounds) => !MathHelper.Vector3Equal(bounds.Extents, default) &&
        !MathHelper.Vector3Equal(mBox.Extents, default) && IsMet(GetBound(), bounds);

    private bool IsMet(Bounds box, Bounds other)
    {
        Vector3 half = mWay / 2, between = box.Center - half - other.Center, reach = box.Extents + other.Extents;
        return new Bounds(box.Center - half, box.Extents + Vector3.Abs(half)).Intersects(other) &&
            // Seen from above, a slanting way leaves out two corners of the box around it.
            Math.Abs(half.X * between.Z - half.Z * between.X) <= reach.X * Math.Abs(half.Z) + reach.Z * Math.Abs(half.X);
    }
}

using System.Numerics;
using Engine;

namespace Kestrun.Data;

/// <summary>The box of an attack, or the box in which an entity can be hit. An attack hits if the two overlap.</summary>
public abstract class BaseBoxData(string name) : KxData(name, true, false)
{
    /// <summary>
    /// Metres by which a box reaches further up and down than its collider, so that nobody can jump over an attack.
    /// </summary>
    private const float EXTRA_HEIGHT = 10;

    /// <summary>The offset from the owner to the centre of the box, without height.</summary>
    protected Vector3 mMult;
    protected Bounds mBox;
    private Vector3 mMovement;

    /// <summary>Sets the box to that of a collider, and makes it higher.</summary>
    /// <param name="bounds">The bounds of the collider. Their size is 0 if the collider is off.</param>
    /// <param name="movement">The movement of the box since the last check. The box touches everything on this path.</param>
    public void SetBound(Bounds bounds, Vector3 movement = default)
    {
        mMovement = movement;
        if (parent is not BaseCoreData owner)
            return;
        mMult = (bounds.Center - owner.position) with { Y = 0 };
        mBox = bounds;
        if (bounds.Extents != default)
            mBox.Extents += new Vector3(0, EXTRA_HEIGHT, 0);
    }

    public virtual Bounds GetBound() => mBox;

    /// <summary>Returns whether the boxes overlap or touch. A box with a size of 0 hits nothing.</summary>
    public bool IsCollide(Bounds bounds) => !MathHelper.Vector3Equal(bounds.Extents, default) &&
        !MathHelper.Vector3Equal(mBox.Extents, default) && IntersectsPath(GetBound(), bounds);

    private bool IntersectsPath(Bounds box, Bounds other)
    {
        Vector3 half = mMovement / 2, between = box.Center - half - other.Center, reach = box.Extents + other.Extents;
        return new Bounds(box.Center - half, box.Extents + Vector3.Abs(half)).Intersects(other) &&
            // The box around a diagonal movement has two corners that the movement doesn't touch. This condition
            // excludes them.
            Math.Abs(half.X * between.Z - half.Z * between.X) <= reach.X * Math.Abs(half.Z) + reach.Z * Math.Abs(half.X);
    }
}

using System.Numerics;
using Engine;

namespace Kestrun.Data;

/// <summary>The box of an attack, or the box in which an entity can be hit. An attack hits if the two overlap.</summary>
public abstract class BaseBoxData(string name) : KxData(name, isAtOnce: true, isUpNotify: false)
{
    /// <summary>
    /// Metres by which a box reaches further up and down than its collider, so that no entity can jump over an attack.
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
        // The next check uses the movement to find everything on the path of the box.
        mMovement = movement;
        if (parent is not BaseCoreData owner)
            return;
        // mMult is the horizontal offset from the owner to the box. A box that moves with its owner keeps it.
        mMult = (bounds.Center - owner.position) with { Y = 0 };
        mBox = bounds;
        // Make the box much higher, so that no entity can jump over an attack.
        if (bounds.Extents != default)
            mBox.Extents += new Vector3(0, EXTRA_HEIGHT, 0);
    }

    public virtual Bounds GetBound() => mBox;

    /// <summary>Returns whether the boxes overlap or touch. A box with a size of 0 hits nothing.</summary>
    public bool IsCollide(Bounds bounds)
    {
        if (MathHelper.Vector3Equal(bounds.Extents, default) || MathHelper.Vector3Equal(mBox.Extents, default))
            return false;
        return IntersectsPath(GetBound(), bounds);
    }

    /// <summary>Returns whether the other box touches this box anywhere on the path of its last movement.</summary>
    /// <param name="box">This box at the end of the path.</param>
    private bool IntersectsPath(Bounds box, Bounds other)
    {
        // The box is at the end of its path now, so the middle of the path is half the movement behind it.
        Vector3 halfPath = mMovement / 2;
        Vector3 middle = box.Center - halfPath;
        var boxAroundPath = new Bounds(middle, box.Extents + Vector3.Abs(halfPath));
        if (!boxAroundPath.Intersects(other))
            return false;

        // The box around a diagonal path has two corners that the path doesn't touch. To exclude them, compare the
        // distance between the other box and the line of the path. Both values are multiplied by half the path's length.
        Vector3 offset = middle - other.Center;
        Vector3 reach = box.Extents + other.Extents;
        float distance = Math.Abs(halfPath.X * offset.Z - halfPath.Z * offset.X);
        float maxDistance = reach.X * Math.Abs(halfPath.Z) + reach.Z * Math.Abs(halfPath.X);
        return distance <= maxDistance;
    }
}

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

    /// <param name="bounds">Those of a collider; without size when it is off.</param>
    public void SetBound(Bounds bounds)
    {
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
        !MathHelper.Vector3Equal(mBox.Extents, default) && GetBound().Intersects(bounds);
}

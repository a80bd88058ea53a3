using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Where an object stands, and its place in the tree. World matrices are cached and renewed on demand.
/// </summary>
public partial class Transform : Component
{
    private const float ROUNDING = 1e-5f;

    private Vector3 mLocalPosition;
    private Quaternion mLocalRotation = Quaternion.Identity;
    private Vector3 mLocalScale = Vector3.One;

    private bool mIsCurrent;
    private int mVersion;
    private Quaternion mRotation;
    private Matrix4x4 mMatrix;
    /// <summary>Most are never asked for it, and of bones there are thousands, which all move in each frame.</summary>
    private Inverse? mInverse;

    [NotCopied]
    public Vector3 Position
    {
        get => LocalToWorld.Translation;
        set => LocalPosition = mParent is null ? value : mParent.InverseTransformPoint(value);
    }

    public Vector3 LocalPosition
    {
        get => Place;
        set
        {
            if (Put(value))
                MarkMoved();
        }
    }

    public Vector3 LocalScale
    {
        get => mLocalScale;
        set
        {
            if (Resize(value))
                MarkMoved();
        }
    }

    /// <summary>The scale in the world, as far as three numbers can say it.</summary>
    public Vector3 LossyScale => ScaleOf(LocalToWorld, Rotation);
    [NotCopied]
    public Vector3 EulerAngles { get => Angles.FromRotation(Rotation); set => Rotation = Angles.ToRotation(value); }
    [NotCopied]
    public Vector3 LocalEulerAngles
    {
        get => Angles.FromRotation(LocalRotation);
        set => LocalRotation = Angles.ToRotation(value);
    }

    /// <summary>The zero quaternion counts as identity.</summary>
    [NotCopied]
    public Quaternion Rotation
    {
        get
        {
            Renew();
            return mRotation;
        }
        set => LocalRotation = mParent is null ? value : Quaternion.Conjugate(mParent.Rotation) * Sound(value);
    }

    public Quaternion LocalRotation
    {
        get => mLocalRotation;
        set
        {
            if (Turn(value))
                MarkMoved();
        }
    }

    public Vector3 Right => TransformDirection(Vector3.UnitX);
    public Vector3 Up => TransformDirection(Vector3.UnitY);
    [NotCopied]
    public Vector3 Forward
    {
        get => TransformDirection(Vector3.UnitZ);
        set => Rotation = Angles.Look(value, Vector3.UnitY);
    }

    public Matrix4x4 LocalToWorld
    {
        get
        {
            Renew();
            return mMatrix;
        }
    }

    /// <summary>The matrix itself, good until the object moves.</summary>
    internal ref readonly Matrix4x4 World
    {
        get
        {
            Renew();
            return ref mMatrix;
        }
    }

    /// <summary>Where the object is scaled to nothing, and no way leads back, the scale is left out.</summary>
    public Matrix4x4 WorldToLocal
    {
        get
        {
            Renew();
            mInverse ??= new();
            if (mInverse.Version != mVersion)
            {
                mInverse.Version = mVersion;
                if (!Matrix4x4.Invert(mMatrix, out mInverse.Matrix))
                    mInverse.Matrix = InvertUnscaled();
            }
            return mInverse.Matrix;
        }
    }

    /// <summary>
    /// Grows whenever the world matrix may have changed, so that users can cache what they derive from it.
    /// </summary>
    public int Version
    {
        get
        {
            Renew();
            return mVersion;
        }
    }

    /// <summary>
    /// The world matrix may have changed. Comes once, and again only after somebody has asked for the matrix.
    /// </summary>
    internal event Action? Moved;

    /// <summary>Where it stands in its parent; rectangles derive it from their anchors.</summary>
    private protected virtual Vector3 Place { get => mLocalPosition; set => mLocalPosition = value; }

    public Vector3 TransformPoint(Vector3 point) => Vector3.Transform(point, LocalToWorld);
    /// <summary>Turned, not scaled.</summary>
    public Vector3 TransformDirection(Vector3 direction) => Vector3.Transform(direction, Rotation);
    /// <summary>Turned and scaled.</summary>
    public Vector3 TransformVector(Vector3 vector) => Vector3.TransformNormal(vector, LocalToWorld);
    public Vector3 InverseTransformPoint(Vector3 point) => Vector3.Transform(point, WorldToLocal);
    public Vector3 InverseTransformDirection(Vector3 direction) =>
        Vector3.Transform(direction, Quaternion.Conjugate(Rotation));

    public void Rotate(Vector3 axis, float degrees, bool world = false)
    {
        if (axis == Vector3.Zero)
            return;
        var turn = Quaternion.CreateFromAxisAngle(Vector3.Normalize(axis), degrees * (MathF.PI / 180));
        if (world)
            Rotation = turn * Rotation;
        else
            LocalRotation = LocalRotation * turn;
    }

    public void LookAt(Vector3 target) => Rotation = Angles.Look(target - Position, Vector3.UnitY);

    // For whoever changes many: each answers whether MarkMoved has to follow.

    internal bool Put(Vector3 place)
    {
        if (Place == place)
            return false;
        Place = place;
        return true;
    }

    internal bool Turn(Quaternion rotation)
    {
        rotation = Sound(rotation);
        if (mLocalRotation == rotation)
            return false;
        mLocalRotation = rotation;
        return true;
    }

    internal bool Resize(Vector3 scale)
    {
        if (mLocalScale == scale)
            return false;
        mLocalScale = scale;
        return true;
    }

    /// <summary>To be called when something changed from which the world matrix follows.</summary>
    internal void MarkMoved()
    {
        // Whoever isn't current has no descendant that is.
        if (!mIsCurrent)
            return;
        mIsCurrent = false;
        Moved?.Invoke();
        foreach (Transform child in CollectionsMarshal.AsSpan(mChildren))
            child.MarkMoved();
    }

    private void Renew()
    {
        if (mIsCurrent)
            return;
        Matrix4x4 local = Matrix4x4.CreateFromQuaternion(mLocalRotation);
        if (mLocalScale != Vector3.One)
            local = Matrix4x4.CreateScale(mLocalScale) * local;
        local.Translation = Place;
        if (mParent is null)
        {
            mMatrix = local;
            mRotation = mLocalRotation;
        }
        else
        {
            mParent.Renew();
            mMatrix = local * mParent.mMatrix;
            mRotation = mParent.mRotation * mLocalRotation;
        }
        mVersion++;
        mIsCurrent = true;
    }

    private Matrix4x4 InvertUnscaled() =>
        Matrix4x4.CreateTranslation(-mMatrix.Translation)
        * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(mRotation));

    private static Quaternion Sound(Quaternion rotation)
    {
        float length = rotation.LengthSquared();
        if (length == 0)
            return Quaternion.Identity;
        return Math.Abs(length - 1) > ROUNDING ? Quaternion.Normalize(rotation) : rotation;
    }

    private static Vector3 ScaleOf(in Matrix4x4 matrix, Quaternion rotation)
    {
        Matrix4x4 scale = matrix * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(rotation));
        return new(scale.M11, scale.M22, scale.M33);
    }

    private sealed class Inverse
    {
        public int Version = -1;
        public Matrix4x4 Matrix;
    }
}

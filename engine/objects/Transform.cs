using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The position, rotation and scale of an object, and its place in the tree. World matrices are cached and updated when
/// they are needed.
/// </summary>
public partial class Transform : Component
{
    /// <summary>Smaller relative differences are rounding errors.</summary>
    private const float ROUNDING = 1e-5f;

    private Vector3 mLocalPosition;
    private Quaternion mLocalRotation = Quaternion.Identity;
    private Vector3 mLocalScale = Vector3.One;

    private bool mIsMatrixValid;
    private int mVersion;
    private Quaternion mRotation;
    private Matrix4x4 mMatrix;
    /// <summary>
    /// The inverse of the world matrix. Created on first use, because most transforms never need it, such as those of
    /// thousands of bones.
    /// </summary>
    private Inverse? mInverse;

    [NotCopied]
    public Vector3 Position
    {
        get => LocalToWorld.Translation;
        set => LocalPosition = mParent is null ? value : mParent.InverseTransformPoint(value);
    }

    public Vector3 LocalPosition
    {
        get => LocalPositionCore;
        set
        {
            if (SetLocalPosition(value))
                MarkMoved();
        }
    }

    public Vector3 LocalScale
    {
        get => mLocalScale;
        set
        {
            if (SetLocalScale(value))
                MarkMoved();
        }
    }

    /// <summary>
    /// The scale in the world. It is only approximate if parents are scaled and rotated in such a way that the object
    /// is distorted.
    /// </summary>
    public Vector3 LossyScale => GetScale(LocalToWorld, Rotation);
    [NotCopied]
    public Vector3 EulerAngles { get => Angles.FromRotation(Rotation); set => Rotation = Angles.ToRotation(value); }
    [NotCopied]
    public Vector3 LocalEulerAngles
    {
        get => Angles.FromRotation(LocalRotation);
        set => LocalRotation = Angles.ToRotation(value);
    }

    /// <summary>The rotation in the world. A quaternion that consists of zeros counts as no rotation.</summary>
    [NotCopied]
    public Quaternion Rotation
    {
        get
        {
            UpdateMatrix();
            return mRotation;
        }
        set => LocalRotation = mParent is null ? value : Quaternion.Conjugate(mParent.Rotation) * NormalizeRotation(value);
    }

    public Quaternion LocalRotation
    {
        get => mLocalRotation;
        set
        {
            if (SetLocalRotation(value))
                MarkMoved();
        }
    }

    public Vector3 Right => TransformDirection(Vector3.UnitX);
    public Vector3 Up => TransformDirection(Vector3.UnitY);
    [NotCopied]
    public Vector3 Forward
    {
        get => TransformDirection(Vector3.UnitZ);
        set => Rotation = Angles.LookRotation(value, Vector3.UnitY);
    }

    public Matrix4x4 LocalToWorld
    {
        get
        {
            UpdateMatrix();
            return mMatrix;
        }
    }

    /// <summary>A reference to the world matrix, without copying it. Valid until the object moves.</summary>
    internal ref readonly Matrix4x4 WorldMatrix
    {
        get
        {
            UpdateMatrix();
            return ref mMatrix;
        }
    }

    /// <summary>
    /// The matrix that converts from world to local coordinates. If the object is scaled to zero, there is no such
    /// matrix, and the result ignores the scale.
    /// </summary>
    public Matrix4x4 WorldToLocal
    {
        get
        {
            UpdateMatrix();
            mInverse ??= new();
            if (mInverse.Version != mVersion)
            {
                mInverse.Version = mVersion;
                if (!Matrix4x4.Invert(mMatrix, out mInverse.Matrix))
                    mInverse.Matrix = InvertWithoutScale();
            }
            return mInverse.Matrix;
        }
    }

    /// <summary>
    /// Increases whenever the world matrix may have changed. Code that stores values calculated from the matrix can
    /// check it to see whether they are still valid.
    /// </summary>
    public int Version
    {
        get
        {
            UpdateMatrix();
            return mVersion;
        }
    }

    /// <summary>
    /// Raised when the world matrix may have changed. After that it isn't raised again until the matrix has been read.
    /// </summary>
    internal event Action? Moved;

    /// <summary>
    /// The local position. <see cref="RectTransform"/> overrides this property and calculates the position from the
    /// anchors.
    /// </summary>
    private protected virtual Vector3 LocalPositionCore { get => mLocalPosition; set => mLocalPosition = value; }

    public Vector3 TransformPoint(Vector3 point) => Vector3.Transform(point, LocalToWorld);
    /// <summary>Rotates a direction from local to world space, without scaling it.</summary>
    public Vector3 TransformDirection(Vector3 direction) => Vector3.Transform(direction, Rotation);
    /// <summary>Rotates and scales a vector from local to world space.</summary>
    public Vector3 TransformVector(Vector3 vector) => Vector3.TransformNormal(vector, LocalToWorld);
    public Vector3 InverseTransformPoint(Vector3 point) => Vector3.Transform(point, WorldToLocal);
    public Vector3 InverseTransformDirection(Vector3 direction) =>
        Vector3.Transform(direction, Quaternion.Conjugate(Rotation));

    /// <param name="world">True if the axis is in world space, false if it is in local space.</param>
    public void Rotate(Vector3 axis, float degrees, bool world = false)
    {
        if (axis == Vector3.Zero)
            return;
        var change = Quaternion.CreateFromAxisAngle(Vector3.Normalize(axis), degrees * (MathF.PI / 180));
        if (world)
            Rotation = change * Rotation;
        else
            LocalRotation = LocalRotation * change;
    }

    public void LookAt(Vector3 target) => Rotation = Angles.LookRotation(target - Position, Vector3.UnitY);

    // The next methods are for code that changes several values at once. Each returns true if the value has changed.
    // After the last one, the caller must call MarkMoved if any of them returned true.

    internal bool SetLocalPosition(Vector3 position)
    {
        if (LocalPositionCore == position)
            return false;
        LocalPositionCore = position;
        return true;
    }

    internal bool SetLocalRotation(Quaternion rotation)
    {
        rotation = NormalizeRotation(rotation);
        if (mLocalRotation == rotation)
            return false;
        mLocalRotation = rotation;
        return true;
    }

    internal bool SetLocalScale(Vector3 scale)
    {
        if (mLocalScale == scale)
            return false;
        mLocalScale = scale;
        return true;
    }

    /// <summary>Marks the world matrix as outdated. Must be called after every change that affects it.</summary>
    internal void MarkMoved()
    {
        // If this matrix is outdated, those of all descendants are outdated already.
        if (!mIsMatrixValid)
            return;
        mIsMatrixValid = false;
        Moved?.Invoke();
        foreach (Transform child in CollectionsMarshal.AsSpan(mChildren))
            child.MarkMoved();
    }

    private void UpdateMatrix()
    {
        if (mIsMatrixValid)
            return;
        Matrix4x4 local = Matrix4x4.CreateFromQuaternion(mLocalRotation);
        if (mLocalScale != Vector3.One)
            local = Matrix4x4.CreateScale(mLocalScale) * local;
        local.Translation = LocalPositionCore;
        if (mParent is null)
        {
            mMatrix = local;
            mRotation = mLocalRotation;
        }
        else
        {
            mParent.UpdateMatrix();
            mMatrix = local * mParent.mMatrix;
            mRotation = mParent.mRotation * mLocalRotation;
        }
        mVersion++;
        mIsMatrixValid = true;
    }

    private Matrix4x4 InvertWithoutScale() =>
        Matrix4x4.CreateTranslation(-mMatrix.Translation)
        * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(mRotation));

    /// <summary>
    /// Returns a rotation with the length 1, as a quaternion needs it. Zeros become the rotation that changes nothing.
    /// </summary>
    private static Quaternion NormalizeRotation(Quaternion rotation)
    {
        float length = rotation.LengthSquared();
        if (length == 0)
            return Quaternion.Identity;
        return Math.Abs(length - 1) > ROUNDING ? Quaternion.Normalize(rotation) : rotation;
    }

    /// <summary>Returns the scale that a matrix contains besides a given rotation.</summary>
    private static Vector3 GetScale(in Matrix4x4 matrix, Quaternion rotation)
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

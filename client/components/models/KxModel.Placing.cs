using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <content>Where the model stands, and where it looks.</content>
public partial class KxModel
{
    /// <summary>Who is nearer than this is no direction to look in.</summary>
    private const float NEAREST = 0.1f;

    private Vector3 mRealForward;
    private Quaternion mTargetRotation;
    private float mRotateSpeed;
    private bool mIsTurning;

    public Vector3 position => mTransform == null ? mCurPos + ParentPosition : mTransform.Position;
    public Quaternion rotation => mTransform == null ? Quaternion.Identity : mTransform.Rotation;
    public Vector3 forward => mTransform == null ? Vector3.Zero : mTransform.Forward;
    public Vector3 realForward => Vectors.Unit(mRealForward);

    public Vector3 TransformVector(Vector3 vector) =>
        mTransform == null ? Vector3.Zero : mTransform.TransformVector(vector);
    public Vector3 TransformDirection(Vector3 direction) =>
        mTransform == null ? Vector3.Zero : mTransform.TransformDirection(direction);
    public Vector3 TransformPoint(Vector3 point) =>
        mTransform == null ? Vector3.Zero : mTransform.TransformPoint(point);

    public virtual void SetInitialParent(Transform? parent)
    {
        mParentTrans = parent;
        UpdateParent();
    }

    public void SetIntialTransform(Vector3 position, Quaternion rotation)
    {
        mCurPos = position;
        mInitialRot = rotation;
        UpdatePosRot();
    }

    public virtual void SetPosition(Vector3 position, bool isWorld)
    {
        if (mTransform != null)
            mTransform.Position = position;
        mCurPos = position - ParentPosition;
    }

    public void SetScale(float factor)
    {
        if (mTransform != null)
            mTransform.LocalScale = new(factor);
    }

    public void SetRotation(Quaternion rotation, bool isAnim, float rotateSpeed)
    {
        mInitialRot = rotation;
        // Also without an object: a turn that was overruled mustn't begin with the next one.
        mIsTurning = isAnim;
        if (isAnim)
            (mTargetRotation, mRotateSpeed) = (rotation, rotateSpeed);
        else if (mTransform != null)
            mTransform.Rotation = rotation;
    }

    public void StopRotationAnim() => mIsTurning = false;

    public void FaceToPoint(Vector3 point, bool isAnim, float rotateSpeed)
    {
        if (mTransform == null)
            return;
        Vector3 way = point - mTransform.Position;
        way.Y = 0;
        if (way.Length() < NEAREST)
            mRealForward = mTransform.Forward;
        else
            FaceToDir(way, isAnim, rotateSpeed);
    }

    public void FaceToDir(Vector3 direction, bool isAnim, float rotateSpeed)
    {
        direction.Y = 0;
        if (Vectors.Unit(direction) == Vector3.Zero)
            return;
        mRealForward = direction;
        SetRotation(Angles.Look(direction, Vector3.UnitY), isAnim, rotateSpeed);
    }

    /// <summary>Puts the object where it was asked to be.</summary>
    protected virtual void UpdatePosRot()
    {
        if (mTransform == null)
            return;
        // An agent would hold it to the ground where it comes from.
        NavAgent? agent = mTransform.GetComponent<NavAgent>();
        bool isWalking = agent != null && agent.Enabled;
        if (isWalking)
            agent!.Enabled = false;
        mTransform.Position = mCurPos + ParentPosition;
        mTransform.Rotation = mInitialRot;
        mRealForward = mTransform.Forward;
        if (isWalking)
            agent!.Enabled = true;
    }

    /// <summary>Remembers an object's place for the one that follows.</summary>
    protected virtual void KeepPlace(Transform old)
    {
        mCurPos = old.Position - ParentPosition;
        mInitialRot = old.Rotation;
    }

    private Vector3 ParentPosition => mParentTrans == null ? Vector3.Zero : mParentTrans.Position;

    private void UpdateParent()
    {
        if (mTransform == null)
            return;
        if (mParentTrans == null)
        {
            SetParent(mTransform);
            return;
        }
        mTransform.SetParent(mParentTrans, keepWorld: false);
        CommonHelper.ResetTransform(mTransform, changeScale: false);
    }

    /// <summary>One step of a turn, which ends exactly on its target.</summary>
    private void FixRotation()
    {
        if (!mIsTurning || mTransform == null)
            return;
        float left = Angles.Between(mTransform.Rotation, mTargetRotation);
        float step = mRotateSpeed * Time.Delta;
        mIsTurning = left > step;
        mInitialRot = mIsTurning ? Quaternion.Slerp(mTransform.Rotation, mTargetRotation, step / left) : mTargetRotation;
        mTransform.Rotation = mInitialRot;
    }
}

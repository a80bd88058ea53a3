using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <content>The position and direction of the model.</content>
public partial class KxModel
{
    /// <summary>If a point is nearer than this, in metres, the model doesn't turn to it.</summary>
    private const float MIN_FACE_DISTANCE = 0.1f;

    private Vector3 mRealForward;
    private Quaternion mTargetRotation;
    private float mRotateSpeed;
    private bool mIsTurning;

    public Vector3 position => mTransform == null ? mCurPos + ParentPosition : mTransform.Position;
    public Quaternion rotation => mTransform == null ? Quaternion.Identity : mTransform.Rotation;
    public Vector3 forward => mTransform == null ? Vector3.Zero : mTransform.Forward;
    public Vector3 realForward => Vectors.NormalizeOrZero(mRealForward);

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
        // This is always a position in the world. Only effects use the second parameter.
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
        // This also ends an earlier turn if there is no object, so that the next object doesn't continue it.
        mIsTurning = isAnim;
        if (isAnim)
        {
            mTargetRotation = rotation;
            mRotateSpeed = rotateSpeed;
        }
        else if (mTransform != null)
            mTransform.Rotation = rotation;
    }

    public void StopRotationAnim() => mIsTurning = false;

    public void FaceToPoint(Vector3 point, bool isAnim, float rotateSpeed)
    {
        if (mTransform == null)
            return;
        Vector3 offset = point - mTransform.Position;
        offset.Y = 0;
        // If the point is too near, there is no clear direction to it, and the model keeps its own.
        if (offset.Length() < MIN_FACE_DISTANCE)
            mRealForward = mTransform.Forward;
        else
            FaceToDir(offset, isAnim, rotateSpeed);
    }

    public void FaceToDir(Vector3 direction, bool isAnim, float rotateSpeed)
    {
        direction.Y = 0;
        if (Vectors.NormalizeOrZero(direction) == Vector3.Zero)
            return;
        mRealForward = direction;
        SetRotation(Angles.LookRotation(direction, Vector3.UnitY), isAnim, rotateSpeed);
    }

    /// <summary>Moves the object to the position and direction that were set.</summary>
    protected virtual void UpdatePosRot()
    {
        if (mTransform == null)
            return;
        // Disable the navigation agent for now. Otherwise it would keep the object on the ground at its old position.
        NavAgent? agent = mTransform.GetComponent<NavAgent>();
        bool hasActiveAgent = agent != null && agent.Enabled;
        if (hasActiveAgent)
            agent!.Enabled = false;
        mTransform.Position = mCurPos + ParentPosition;
        mTransform.Rotation = mInitialRot;
        mRealForward = mTransform.Forward;
        if (hasActiveAgent)
            agent!.Enabled = true;
    }

    /// <summary>
    /// Stores the position and direction of the current model object, so that the next object gets them.
    /// </summary>
    protected virtual void StorePositionAndRotation(Transform old)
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
            // Place the model under the common parent of all models.
            SetParent(mTransform);
            return;
        }
        mTransform.SetParent(mParentTrans, keepWorld: false);
        CommonHelper.ResetTransform(mTransform, changeScale: false);
    }

    /// <summary>Continues a gradual turn, which ends exactly in the requested direction.</summary>
    private void FixRotation()
    {
        if (!mIsTurning || mTransform == null)
            return;
        float remainingAngle = Angles.GetAngle(mTransform.Rotation, mTargetRotation);
        float step = mRotateSpeed * Time.Delta;
        mIsTurning = remainingAngle > step;
        Quaternion next = mTargetRotation;
        if (mIsTurning)
            next = Quaternion.Slerp(mTransform.Rotation, mTargetRotation, step / remainingAngle);
        mTransform.Rotation = next;
        // If the model gets another object, that object starts with this rotation.
        mInitialRot = next;
    }
}

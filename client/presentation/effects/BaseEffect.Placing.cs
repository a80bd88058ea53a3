using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>Where it is, and what it follows.</content>
public sealed partial class BaseEffect
{
    private Hold mParent;
    private Hold mPosTransform;
    private Hold mRotTransform;
    private Vector3 mInitialPos;
    private Quaternion mInitialRot = Quaternion.Identity;
    private Vector3 mOffsetPos;
    private Quaternion mSelfRotation = Quaternion.Identity;

    /// <summary>None while it loads.</summary>
    public Transform? transform => mModel.transform;
    public Vector3 position => mModel.position;
    public Quaternion rotation => mModel.rotation;
    public EffectBindRoleType bindRoleType { get; set; }
    /// <summary>It turns to the camera.</summary>
    public bool isBillboard { get; set; }
    /// <summary>It turns to <see cref="facePoint"/>.</summary>
    public bool isFacePoint { get; set; }
    public Vector3 facePoint { get; set; }

    public void SetInitialParent(Transform? parent)
    {
        mParent.Node = parent;
        mModel.SetInitialParent(parent);
    }

    /// <summary>In its parent.</summary>
    public void SetIntialTransform(Vector3 place, Quaternion turn)
    {
        (mInitialPos, mInitialRot) = (place, turn);
        mModel.SetIntialTransform(place, turn);
        StickToGround();
    }

    /// <summary>The model that it hangs on goes. It waits unseen for the next one.</summary>
    public void LeaveModel(Transform gone)
    {
        mPosTransform.Leave(gone);
        mRotTransform.Leave(gone);
        if (!mParent.Leave(gone))
            return;
        SetActive(false);
        mModel.SetInitialParent(GlobalContext.effectParent.Transform);
    }

    /// <summary>It hangs where it hung before, as far as this model has such a place.</summary>
    public void JoinModel(Transform next)
    {
        mPosTransform.Join(next);
        mRotTransform.Join(next);
        if (!mParent.Join(next))
            return;
        SetInitialParent(mParent.Node);
        SetIntialTransform(mInitialPos, mInitialRot);
    }

    public void SetBindRole(bool isBind) => mModel.SetBindRole(isBind);

    /// <summary>Whose place it takes, if it is bound to a role by its place.</summary>
    public void SetPosTranform(Transform? node) => mPosTransform.Node = node;

    /// <summary>With whom it turns then.</summary>
    public void SetRotTranform(Transform? node) => mRotTransform.Node = node;

    /// <summary>So far from there, in its parent's directions.</summary>
    public void SetOffsetPos(Vector3 offset) => mOffsetPos = offset;
    public void SetSelfRotation(Quaternion turn) => mSelfRotation = turn;

    public void SetRotation(Quaternion turn, bool isAnim, float rotateSpeed) =>
        mModel.SetRotation(turn, isAnim, rotateSpeed);
    public void FaceToPoint(Vector3 point, bool isAnim, float rotateSpeed) =>
        mModel.FaceToPoint(point, isAnim, rotateSpeed);
    public void FaceToDirection(Vector3 direction, bool isAnim, float rotateSpeed) =>
        mModel.FaceToDir(direction, isAnim, rotateSpeed);
    [Given] public void StopRotation() => mModel.StopRotationAnim();
    public void Scale(float factor) => mModel.SetScale(factor);

    /// <summary>Takes the place of what it follows.</summary>
    public void AdjustPosRot()
    {
        if (transform == null || bindRoleType is not (EffectBindRoleType.PosHorizontalRot or EffectBindRoleType.Pos))
            return;
        if (mPosTransform.Node != null && transform.Parent != null)
            mModel.SetPosition(
                mPosTransform.Node.Position + transform.Parent.TransformVector(mOffsetPos), isWorld: true);
        if (mRotTransform.Node != null)
            SetRotation(mRotTransform.Node.Rotation * mSelfRotation, false, 0);
    }

    private void Face()
    {
        Camera? camera = isBillboard ? GlobalContext.mainCamera : null;
        if (camera != null)
            FaceToDirection(camera.Transform.Position - position, false, 0);
        if (isFacePoint)
            FaceToDirection(facePoint - position, false, 0);
    }

    private void StickToGround()
    {
        if (mIsGroundEffect && transform != null)
            mModel.SetPosition(CommonHelper.GetGroundPosition(position), isWorld: true);
    }

    /// <summary>A node of a model, which is looked for by its name in the next one.</summary>
    private struct Hold
    {
        private string? mLostName;

        public Transform? Node;

        public bool Leave(Transform gone)
        {
            if (Node == null || !Node.IsChildOf(gone))
                return false;
            mLostName = Node == gone ? "" : Node.Name;
            return true;
        }

        public bool Join(Transform next)
        {
            if (mLostName is null)
                return false;
            Node = mLostName == "" ? next : CommonHelper.FindChild(next, mLostName);
            if (Node == null)
                Node = next;
            mLostName = null;
            return true;
        }
    }
}

using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>
/// The position of an effect, and the nodes that it follows. A node is a named part of a model, for example a hand.
/// </content>
public sealed partial class BaseEffect
{
    private ModelNode mParent;
    private ModelNode mPosTransform;
    private ModelNode mRotTransform;
    private Vector3 mInitialPos;
    private Quaternion mInitialRot = Quaternion.Identity;
    private Vector3 mOffsetPos;
    private Quaternion mSelfRotation = Quaternion.Identity;

    /// <summary>The transform of the effect's object, or null while the object is loading.</summary>
    public Transform? transform => mModel.transform;
    public Vector3 position => mModel.position;
    public Quaternion rotation => mModel.rotation;
    public EffectBindRoleType bindRoleType { get; set; }
    /// <summary>True if the effect always faces the camera.</summary>
    public bool isBillboard { get; set; }
    /// <summary>True if the effect always faces <see cref="facePoint"/>.</summary>
    public bool isFacePoint { get; set; }
    public Vector3 facePoint { get; set; }

    public void SetInitialParent(Transform? parent)
    {
        mParent.Node = parent;
        mModel.SetInitialParent(parent);
    }

    /// <summary>Sets the position and rotation relative to the parent.</summary>
    public void SetIntialTransform(Vector3 position, Quaternion rotation)
    {
        mInitialPos = position;
        mInitialRot = rotation;
        mModel.SetIntialTransform(position, rotation);
        StickToGround();
    }

    /// <summary>
    /// Detaches the effect from a model that is removed. Until the owner has a new model, the effect is hidden.
    /// </summary>
    public void DetachFromModel(Transform removedModel)
    {
        mPosTransform.TryStoreName(removedModel);
        mRotTransform.TryStoreName(removedModel);
        if (!mParent.TryStoreName(removedModel))
            return;
        SetActive(false);
        mModel.SetInitialParent(GlobalContext.effectParent.Transform);
    }

    /// <summary>
    /// Attaches the effect to the owner's new model, at the node with the same name as before. If the new model has no
    /// such node, the effect is attached to the model itself.
    /// </summary>
    public void AttachToModel(Transform newModel)
    {
        mPosTransform.TryAttach(newModel);
        mRotTransform.TryAttach(newModel);
        if (!mParent.TryAttach(newModel))
            return;
        SetInitialParent(mParent.Node);
        SetIntialTransform(mInitialPos, mInitialRot);
    }

    public void SetBindRole(bool isBind) => mModel.SetBindRole(isBind);

    /// <summary>
    /// Sets the node whose position the effect copies. This is only used if <see cref="bindRoleType"/> binds the effect
    /// by position.
    /// </summary>
    public void SetPosTranform(Transform? node) => mPosTransform.Node = node;

    /// <summary>
    /// Sets the node whose rotation the effect copies, under the same condition as <see cref="SetPosTranform"/>.
    /// </summary>
    public void SetRotTranform(Transform? node) => mRotTransform.Node = node;

    /// <summary>Sets the offset from the node that the effect follows, along the axes of the effect's parent.</summary>
    public void SetOffsetPos(Vector3 offset) => mOffsetPos = offset;
    public void SetSelfRotation(Quaternion rotation) => mSelfRotation = rotation;

    public void SetRotation(Quaternion rotation, bool isAnim, float rotateSpeed) =>
        mModel.SetRotation(rotation, isAnim, rotateSpeed);
    public void FaceToPoint(Vector3 point, bool isAnim, float rotateSpeed) =>
        mModel.FaceToPoint(point, isAnim, rotateSpeed);
    public void FaceToDirection(Vector3 direction, bool isAnim, float rotateSpeed) =>
        mModel.FaceToDir(direction, isAnim, rotateSpeed);
    [Given] public void StopRotation() => mModel.StopRotationAnim();
    public void Scale(float factor) => mModel.SetScale(factor);

    /// <summary>Copies the position and rotation of the nodes that the effect follows.</summary>
    public void AdjustPosRot()
    {
        bool isBoundByPosition = bindRoleType is EffectBindRoleType.PosHorizontalRot or EffectBindRoleType.Pos;
        if (!isBoundByPosition || transform == null)
            return;

        if (mPosTransform.Node != null && transform.Parent != null)
        {
            Vector3 offset = transform.Parent.TransformVector(mOffsetPos);
            mModel.SetPosition(mPosTransform.Node.Position + offset, isWorld: true);
        }
        if (mRotTransform.Node != null)
            SetRotation(mRotTransform.Node.Rotation * mSelfRotation, isAnim: false, rotateSpeed: 0);
    }

    private void UpdateFacing()
    {
        Camera? camera = isBillboard ? GlobalContext.mainCamera : null;
        if (camera != null)
            FaceToDirection(camera.Transform.Position - position, isAnim: false, rotateSpeed: 0);
        if (isFacePoint)
            FaceToDirection(facePoint - position, isAnim: false, rotateSpeed: 0);
    }

    private void StickToGround()
    {
        if (mIsGroundEffect && transform != null)
            mModel.SetPosition(CommonHelper.GetGroundPosition(position), isWorld: true);
    }

    /// <summary>
    /// A node of a model. When the model is replaced, the node with the same name in the new model takes its place.
    /// </summary>
    private struct ModelNode
    {
        /// <summary>
        /// The name of the node in the removed model, or "" for the model itself. Null unless a model was removed.
        /// </summary>
        private string? mRemovedNodeName;

        public Transform? Node;

        /// <summary>
        /// Stores the name of the node, so that <see cref="TryAttach"/> can find the same node in the next model. Returns
        /// false if the node doesn't belong to the removed model.
        /// </summary>
        public bool TryStoreName(Transform removedModel)
        {
            if (Node == null || !Node.IsChildOf(removedModel))
                return false;
            mRemovedNodeName = Node == removedModel ? "" : Node.Name;
            return true;
        }

        /// <summary>Finds the node in the new model. Returns false if the node wasn't in the removed model.</summary>
        public bool TryAttach(Transform newModel)
        {
            if (mRemovedNodeName is null)
                return false;
            // An empty name stands for the model itself.
            Node = mRemovedNodeName == "" ? newModel : CommonHelper.FindChild(newModel, mRemovedNodeName);
            if (Node == null)
                Node = newModel;
            mRemovedNodeName = null;
            return true;
        }
    }
}

using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>
/// The model of an effect. It is placed relative to its parent, has the same layer, and has neither a shadow nor bones.
/// </summary>
public sealed class EffectModel : KxModel, IEffectModel
{
    /// <summary>True if the effect follows an entity.</summary>
    public bool isBound { get; private set; }

    /// <summary>True if the object can't be used again because it, or a part of it, destroys itself.</summary>
    public bool isSingleUse { get; set; }

    public void SetBindRole(bool isBind) => isBound = isBind;

    /// <summary>Sets the layer of the parent, whatever the parameter says, so that the same cameras see both.</summary>
    public override void UpdateLayer(int layer)
    {
        if (mParentTrans != null && mOriginObject != null)
            CommonHelper.SetGOLayer(mOriginObject.Transform, mParentTrans.SceneObject.Layer);
    }

    public override void SetInitialParent(Transform? parent)
    {
        base.SetInitialParent(parent);
        UpdateLayer(0);
    }

    public override void SetPosition(Vector3 position, bool isWorld)
    {
        mCurPos = isWorld && mParentTrans != null ? mParentTrans.InverseTransformPoint(position) : position;
        if (mTransform == null)
            return;
        if (isWorld)
            mTransform.Position = position;
        else
            mTransform.LocalPosition = position;
    }

    protected override void AfterCreateObject()
    {
        UpdateLayer(0);
        SendEvent(ComEvent.MODEL_RENDER_EVENT, 0);
    }

    protected override void CollectComponent() => AddRenderers(mOriginObject!);

    protected override void DestroyObj(string path, SceneObject? obj)
    {
        if (isSingleUse)
            EngineObject.Destroy(obj);
        else
            base.DestroyObj(path, obj);
    }

    protected override void CreateShadowImage() { }

    protected override void UpdatePosRot()
    {
        if (mTransform == null)
            return;
        mTransform.LocalPosition = mCurPos;
        mTransform.LocalRotation = mInitialRot;
    }

    protected override void StorePositionAndRotation(Transform old)
    {
        mCurPos = old.LocalPosition;
        mInitialRot = old.LocalRotation;
    }
}

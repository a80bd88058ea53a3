using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>The model of an effect: it stands in its parent, on the parent's layer, without shadow and bones.</summary>
public sealed class EffectModel : KxModel, IEffectModel
{
    public bool isBound { get; private set; }

    /// <summary>Its object, or a part of that, ends by itself, so it can't be used a second time.</summary>
    public bool isOnlyOnce { get; set; }

    public void SetBindRole(bool isBind) => isBound = isBind;

    /// <summary>Whatever is asked for, it is seen by those who see its parent.</summary>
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

    protected override void CollectComponent() => TakeRenders(mOriginObject!);

    protected override void DestroyObj(string path, SceneObject? obj)
    {
        if (isOnlyOnce)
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

    protected override void KeepPlace(Transform old)
    {
        mCurPos = old.LocalPosition;
        mInitialRot = old.LocalRotation;
    }
}

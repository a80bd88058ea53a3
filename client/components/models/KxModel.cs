using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>
/// The model of an entity. Its object comes from the pool or is created from a template, at once or later. Everything
/// that is set before then is stored and applied to the object.
/// </summary>
public partial class KxModel() : KxComponent(COM_MODEL), IModel
{
    protected Transform? mParentTrans;
    /// <summary>The position in the world, or relative to the parent if there is one.</summary>
    protected Vector3 mCurPos;
    /// <summary>The current rotation. If the model gets another object, that object starts with it.</summary>
    protected Quaternion mInitialRot;
    /// <summary>
    /// The renderers of the model, without those of attached effects, and their original settings for shadows.
    /// </summary>
    private readonly List<(Renderer Renderer, bool Casts, bool Receives)> mRenders = [];
    private string? mOriginObjectPath;
    private int mLayer;
    private bool mIsVisible = true;

    public SceneObject? modelObject => mOriginObject.OrNull();
    public Transform? transform => mTransform.OrNull();

    public virtual void UpdateLayer(int layer)
    {
        if (layer <= 0)
            return;
        mLayer = layer;
        if (mOriginObject != null)
            CommonHelper.SetGOLayer(mOriginObject.Transform, layer);
    }

    public void ChangeModelByPath(string? path)
    {
        if (string.IsNullOrEmpty(path))
            return;
        if (mTransform != null)
            StorePositionAndRotation(mTransform);
        CreateOriginObject(path);
    }

    public bool SetVisible(bool isShow)
    {
        if (mOriginObject == null)
            return false;
        mIsVisible = isShow;
        foreach ((Renderer render, _, _) in mRenders)
            if (render != null)
                render.Enabled = isShow;
        SendEvent(ComEvent.MODEL_VISIBLE_EVENT, isShow ? 1 : 0);
        return true;
    }

    public override void Loop()
    {
        FixRotation();
        UpdateShadowPosition();
    }

    protected override void Init() => AddEvent(ComEvent.LOAD_COMPLETE, LoadComplete);

    protected override void UnInit()
    {
        RemoveEvent(ComEvent.LOAD_COMPLETE, LoadComplete);
        DestroyOriginObject();
        mOriginObjectPath = null;
        mParentTrans = null;
        mCurPos = mRealForward = Vector3.Zero;
        mIsTurning = false;
        mLayer = 0;
        mIsVisible = true;
        mIsShadowClosed = false;
        mShadowType = ShadowType.None;
    }

    /// <summary>Called when an asset has been loaded that was requested for the owner.</summary>
    /// <returns>True if the asset is the template of this model.</returns>
    protected virtual bool LoadComplete(string path)
    {
        if (path == SHADOW_PATH)
            CreateShadowImage();
        if (path != mOriginObjectPath)
            return false;
        // The model may have this object already, because another component has requested the same file.
        if (mOriginObject == null)
            ChangeModelByPath(path);
        return true;
    }

    /// <summary>Called when the new object has its parent, but not its position yet.</summary>
    protected virtual void AfterCreateObject() { }

    /// <summary>Called before the object returns to the pool. Changes to it must be undone here.</summary>
    protected virtual void BeforeDestroyObject() { }

    /// <summary>Finds the renderers and bones of a new object.</summary>
    protected virtual void CollectComponent()
    {
        AddRenderers(mOriginObject!);
        CollectBones();
    }

    /// <summary>
    /// Adds the renderers of an object to the model, so that the object is shown and hidden together with the model.
    /// </summary>
    protected void AddRenderers(SceneObject part)
    {
        List<Renderer> renders = ListPool<Renderer>.Get();
        part.GetInChildren(renders, inactive: true);
        foreach (Renderer render in renders)
        {
            mRenders.Add((render, render.CastShadows, render.ReceiveShadows));
            render.Enabled = mIsVisible;
            if (!mHasLightShadows)
                render.CastShadows = render.ReceiveShadows = false;
        }
        ListPool<Renderer>.Release(renders);
    }

    /// <summary>
    /// Removes an object from the model. Its renderers are visible then, and have their original settings for shadows.
    /// </summary>
    protected void RestoreRenderers(SceneObject part)
    {
        for (int i = mRenders.Count - 1; i >= 0; i--)
        {
            (Renderer render, bool casts, bool receives) = mRenders[i];
            if (render == null)
            {
                mRenders.RemoveAt(i);
                continue;
            }
            if (!render.Transform.IsChildOf(part.Transform))
                continue;
            render.Enabled = true;
            render.CastShadows = casts;
            render.ReceiveShadows = receives;
            mRenders.RemoveAt(i);
        }
    }

    /// <summary>Restores the object and returns it to the pool.</summary>
    private void DestroyOriginObject()
    {
        if (mOriginObject != null)
        {
            SendEvent(ComEvent.MODEL_REMOVE_EVENT, [mOriginObject]);
            BeforeDestroyObject();
        }
        // The shadow is below the model object, but returns to the pool by itself.
        RemoveShadow();
        if (mOriginObject != null)
        {
            RestoreRenderers(mOriginObject);
            DestroyObj(mOriginObjectPath!, mOriginObject);
        }
        mRenders.Clear();
        ClearBones();
        mOriginObject = null;
        mTransform = null;
    }

    private void CreateOriginObject(string path)
    {
        DestroyOriginObject();
        mOriginObjectPath = path;
        SceneObject? created = LoadGoInstance(path);
        if (created == null)
        {
            SendEvent(ComEvent.LOAD_NULL_ERROR, 0);
            return;
        }
        created.SetActive(true);
        mOriginObject = created;
        mTransform = created.Transform;
        SendEvent(ComEvent.MODEL_CREATED_EVENT, [created]);
        // The position is relative to the parent, so the parent must be set first.
        UpdateParent();
        AfterCreateObject();
        UpdatePosRot();
        mTransform.LocalScale = Vector3.One;
        UpdateLayer(mLayer);
        CollectComponent();
        CreateShadowImage();
        // The owner shows the model when everything else is loaded too.
        SetVisible(false);
        SendEvent(ComEvent.MODEL_CHANGE_EVENT, [created]);
    }
}

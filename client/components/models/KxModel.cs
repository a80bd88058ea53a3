using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>
/// The model of an entity: an object out of the pool or made of a template, which comes at once or later. What is
/// asked before it comes is kept for it.
/// </summary>
public partial class KxModel() : KxComponent(COM_MODEL), IModel
{
    protected Transform? mParentTrans;
    /// <summary>Where it is to stand: in the world, or from its parent.</summary>
    protected Vector3 mCurPos;
    protected Quaternion mInitialRot;
    /// <summary>Its own, not those of effects that hang on it, with how they took part in shadows when they came.</summary>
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
            KeepPlace(mTransform);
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
        LayShadow();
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

    /// <summary>Something that was asked for in the owner's name has arrived.</summary>
    protected virtual bool LoadComplete(string path)
    {
        if (path == SHADOW_PATH)
            CreateShadowImage();
        if (path != mOriginObjectPath)
            return false;
        // The owner may have asked for the same file for another reason.
        if (mOriginObject == null)
            ChangeModelByPath(path);
        return true;
    }

    /// <summary>The model's object stands in the tree, but not in its place yet.</summary>
    protected virtual void AfterCreateObject() { }

    /// <summary>What was done to the object has to be undone.</summary>
    protected virtual void BeforeDestroyObject() { }

    /// <summary>Finds in a new object what the model works with.</summary>
    protected virtual void CollectComponent()
    {
        TakeRenders(mOriginObject!);
        FindBones();
    }

    /// <summary>Something more belongs to the model, and is seen when the model is.</summary>
    protected void TakeRenders(SceneObject part)
    {
        List<Renderer> renders = ListPool<Renderer>.Get();
        part.GetInChildren(renders, inactive: true);
        foreach (Renderer render in renders)
        {
            mRenders.Add((render, render.CastShadows, render.ReceiveShadows));
            render.Enabled = mIsVisible;
            if (mIsUnlit)
                render.CastShadows = render.ReceiveShadows = false;
        }
        ListPool<Renderer>.Release(renders);
    }

    /// <summary>It leaves the model, as if it had never been there.</summary>
    protected void LoseRenders(SceneObject part)
    {
        for (int i = mRenders.Count - 1; i >= 0; i--)
        {
            (Renderer render, bool casts, bool receives) = mRenders[i];
            if (render != null && !render.Transform.IsChildOf(part.Transform))
                continue;
            if (render != null)
                (render.Enabled, render.CastShadows, render.ReceiveShadows) = (true, casts, receives);
            mRenders.RemoveAt(i);
        }
    }

    /// <summary>Gives the object back to the pool, as if nobody had ever used it.</summary>
    private void DestroyOriginObject()
    {
        if (mOriginObject != null)
        {
            SendEvent(ComEvent.MODEL_REMOVE_EVENT, [mOriginObject]);
            BeforeDestroyObject();
        }
        RemoveShadow();
        if (mOriginObject != null)
        {
            LoseRenders(mOriginObject);
            DestroyObj(mOriginObjectPath!, mOriginObject);
        }
        mRenders.Clear();
        ForgetBones();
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
        UpdateParent();
        AfterCreateObject();
        UpdatePosRot();
        mTransform.LocalScale = Vector3.One;
        UpdateLayer(mLayer);
        CollectComponent();
        CreateShadowImage();
        // The owner shows it when everything else is ready too.
        SetVisible(false);
        SendEvent(ComEvent.MODEL_CHANGE_EVENT, [created]);
    }
}

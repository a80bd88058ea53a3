using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>The shadow at the model's feet.</content>
public partial class KxModel
{
    public const string SHADOW_PATH = "Prefab/Role/Common/shadow.prefab";

    /// <summary>Whoever is so wide, in metres from his middle, has the shadow as it is in the template.</summary>
    private const float USUAL_RADIUS = 0.35f;

    /// <summary>So far below somebody the ground still gets his shadow.</summary>
    private const float GROUND_DEPTH = 20;

    /// <summary>
    /// Metres over the ground at which the spot below somebody has gone. Where the sun throws a shadow, his lies elsewhere by then, and
    /// this would be a second one. What flies high has none at all: nobody would know whose it is.
    /// </summary>
    private const float ALOFT = 1, HIGH = 2.5f;
    /// <summary>Uneven ground alone lifts nobody.</summary>
    private const float UNEVEN = 0.3f;

    private ShadowType mShadowType;
    /// <summary>The scene's light throws no shadows of it, and none on it.</summary>
    private bool mIsUnlit;
    private bool mIsShadowClosed;
    private SceneObject? mShadowObj;
    private float mShadowWidth = 1;
    /// <summary>The version of the model's place for which the shadow lies right.</summary>
    private int mShadowPlace;

    /// <summary>Counts for the next object.</summary>
    public void SetShadow(ShadowType type) => mShadowType = type;

    public void CloseShadow(bool isClosed) => mIsShadowClosed = isClosed;

    public void SetShadowVisible(bool isVisible)
    {
        if (mShadowObj != null)
            mShadowObj.SetActive(isVisible && !mIsShadowClosed);
    }

    protected virtual void CreateShadowImage()
    {
        if (mOriginObject == null)
            return;
        mIsUnlit = (mShadowType & ShadowType.Light) == 0;
        if (mIsUnlit)
            foreach ((Renderer render, _, _) in mRenders)
                render.CastShadows = render.ReceiveShadows = false;
        if ((mShadowType & ShadowType.Image) == 0 || mShadowObj != null)
            return;
        mShadowObj = LoadGoInstance(SHADOW_PATH);
        if (mShadowObj == null)
            return;
        mShadowObj.Transform.SetParent(mOriginObject.Transform, keepWorld: false);
        CommonHelper.ResetTransform(mShadowObj.Transform);
        CommonHelper.SetGOLayer(mShadowObj.Transform, mOriginObject.Layer);
        mShadowObj.SetActive(!mIsShadowClosed);
        TakeRenders(mShadowObj);
        FitShadow();
        mShadowPlace = -1;
        SendEvent(ComEvent.MODEL_SHADOW_EVENT, [mShadowObj]);
    }

    /// <summary>The spot is as wide as the body.</summary>
    protected void FitShadow()
    {
        if (mShadowObj == null)
            return;
        CapsuleCollider? body = mOriginObject.OrNull()?.GetComponent<CapsuleCollider>();
        mShadowWidth = body == null ? 1 : body.Radius / USUAL_RADIUS;
        mShadowObj.Transform.LocalScale = new(mShadowWidth);
    }

    /// <summary>Who jumps leaves his shadow on the ground.</summary>
    private void LayShadow()
    {
        if (mShadowObj == null || !mShadowObj.ActiveSelf || !mIsVisible)
            return;
        // A clip may carry the body away from its place, which stays the same.
        bool isFlying = (mShadowType & ShadowType.Flying) != 0;
        Transform? body = isFlying ? GetBone(EffectLocType.Back) : null;
        Transform place = body == null ? mTransform! : body;
        if (place.Version == mShadowPlace)
            return;
        mShadowPlace = place.Version;
        Vector3 feet = place.Position with { Y = mTransform!.Position.Y };
        float ground = GroundBelow(feet), height = place.Position.Y - ground;
        float gone = !mIsUnlit && Light.AreThereShadows ? ALOFT : isFlying ? HIGH : float.MaxValue;
        mShadowObj.Transform.Position = feet with { Y = ground };
        mShadowObj.Transform.LocalScale = new(mShadowWidth * Math.Clamp((gone - height) / (gone - UNEVEN), 0, 1));
    }

    private float GroundBelow(Vector3 feet)
    {
        // Who walks knows his ground, which is much quicker than to look for it.
        NavAgent? agent = mTransform!.GetComponent<NavAgent>();
        if (agent != null && agent.IsOnMesh && Vectors.AreSame(agent.NextPosition with { Y = 0 }, feet with { Y = 0 }))
            return agent.NextPosition.Y;
        return NavMesh.Sample(feet, GROUND_DEPTH, NavMesh.ALL_AREAS, out NavHit ground) ? ground.Position.Y : feet.Y;
    }

    private void RemoveShadow()
    {
        mIsUnlit = false;
        if (mShadowObj == null)
            return;
        LoseRenders(mShadowObj);
        DestroyObj(SHADOW_PATH, mShadowObj);
        mShadowObj = null;
    }
}

using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>The shadow on the ground.</content>
public partial class KxModel
{
    public const string SHADOW_PATH = "Prefab/Role/Common/shadow.prefab";

    /// <summary>The radius, in metres, of a body for which the shadow has its normal size.</summary>
    private const float DEFAULT_RADIUS = 0.35f;

    /// <summary>
    /// The ground below an entity is searched within this distance, in metres. If there is none, the shadow is at the
    /// feet.
    /// </summary>
    private const float MAX_GROUND_DEPTH = 20;

    /// <summary>
    /// The dark spot below an entity gets smaller with the height of the entity above the ground, and disappears at
    /// this height, in metres. The first value applies if the scene's light also casts a shadow: during a jump, both
    /// would be at different places and look like two shadows. The second value applies to flying entities, because
    /// players can't see to which entity a spot far below belongs.
    /// </summary>
    private const float MAX_SPOT_HEIGHT_IN_SUN = 1, MAX_SPOT_HEIGHT_FLYING = 2.5f;
    /// <summary>Heights up to this, in metres, can be caused by uneven ground and don't change the spot.</summary>
    private const float GROUND_TOLERANCE = 0.3f;

    private ShadowType mShadowType;
    /// <summary>False if the model neither casts nor receives shadows of the scene's light.</summary>
    private bool mHasLightShadows = true;
    private bool mIsShadowClosed;
    private SceneObject? mShadowObj;
    private float mShadowWidth = 1;
    /// <summary>The version of the model's transform for which the shadow was placed last.</summary>
    private int mShadowVersion;

    /// <summary>Sets the kinds of shadow for the next model object.</summary>
    public void SetShadow(ShadowType type) => mShadowType = type;

    public void CloseShadow(bool isClosed) => mIsShadowClosed = isClosed;

    public void SetShadowVisible(bool isVisible)
    {
        if (mShadowObj != null)
            mShadowObj.SetActive(isVisible && !mIsShadowClosed);
    }

    /// <summary>
    /// Applies <see cref="SetShadow"/> to the model object: turns the shadows of the scene's light off, and adds the dark
    /// spot on the ground.
    /// </summary>
    protected virtual void CreateShadowImage()
    {
        if (mOriginObject == null)
            return;
        mHasLightShadows = (mShadowType & ShadowType.Light) != 0;
        if (!mHasLightShadows)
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
        AddRenderers(mShadowObj);
        UpdateShadowSize();
        // Place the shadow in the next update, even if the model doesn't move.
        mShadowVersion = -1;
        SendEvent(ComEvent.MODEL_SHADOW_EVENT, [mShadowObj]);
    }

    /// <summary>Makes the dark spot on the ground as wide as the body.</summary>
    protected void UpdateShadowSize()
    {
        if (mShadowObj == null)
            return;
        CapsuleCollider? body = mOriginObject.OrNull()?.GetComponent<CapsuleCollider>();
        mShadowWidth = body == null ? 1 : body.Radius / DEFAULT_RADIUS;
        mShadowObj.Transform.LocalScale = new(mShadowWidth);
    }

    /// <summary>Places the shadow on the ground below the model, for example during a jump.</summary>
    private void UpdateShadowPosition()
    {
        if (mShadowObj == null || !mShadowObj.ActiveSelf || !mIsVisible)
            return;
        // The animation of a flying entity can move the body while the position of the entity stays the same.
        bool isFlying = (mShadowType & ShadowType.Flying) != 0;
        Transform? spine = isFlying ? GetBone(EffectLocType.Back) : null;
        Transform body = spine == null ? mTransform! : spine;
        if (body.Version == mShadowVersion)
            return;
        mShadowVersion = body.Version;
        Vector3 feet = body.Position with { Y = mTransform!.Position.Y };
        float ground = GetGroundHeight(feet);
        float height = body.Position.Y - ground;

        // The spot gets smaller with the height and disappears at maxHeight. If the scene's light also casts a shadow, it
        // disappears early, so that players don't see two shadows.
        float maxHeight = float.MaxValue;
        if (mHasLightShadows && Light.AnyCastsShadows)
            maxHeight = MAX_SPOT_HEIGHT_IN_SUN;
        else if (isFlying)
            maxHeight = MAX_SPOT_HEIGHT_FLYING;
        float sizeFactor = Math.Clamp((maxHeight - height) / (maxHeight - GROUND_TOLERANCE), 0, 1);
        mShadowObj.Transform.Position = feet with { Y = ground };
        mShadowObj.Transform.LocalScale = new(mShadowWidth * sizeFactor);
    }

    private float GetGroundHeight(Vector3 feet)
    {
        // The navigation agent of an entity on the ground already has this height. Searching for it takes much longer.
        NavAgent? agent = mTransform!.GetComponent<NavAgent>();
        if (agent != null && agent.IsOnMesh && Vectors.AreClose(agent.NextPosition with { Y = 0 }, feet with { Y = 0 }))
            return agent.NextPosition.Y;
        if (NavMesh.Sample(feet, MAX_GROUND_DEPTH, NavMesh.ALL_AREAS, out NavHit ground))
            return ground.Position.Y;
        return feet.Y;
    }

    private void RemoveShadow()
    {
        mHasLightShadows = true;
        if (mShadowObj == null)
            return;
        RestoreRenderers(mShadowObj);
        DestroyObj(SHADOW_PATH, mShadowObj);
        mShadowObj = null;
    }
}

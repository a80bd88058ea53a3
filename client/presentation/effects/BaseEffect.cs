using Engine;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Com;

/// <summary>
/// One effect that plays: the particles, animations and trails of a template, together with their position and duration.
/// Its creator must call <see cref="Loop"/> in each frame, and <see cref="Uninit"/> when <see cref="IsDestory"/> is true.
/// </summary>
public sealed partial class BaseEffect : KxObject
{
    /// <summary>
    /// The number of frames until the second attempt to load a template that isn't available yet. The delay grows with
    /// each attempt.
    /// </summary>
    private const int LOAD_DELAY = 15;

    private readonly EffectModel mModel = new();
    private readonly KxListener mListener = new();
    /// <summary>
    /// Changes the materials of the effect together with those of its owner, for example the colour after a hit. Null
    /// unless the effect is a part of the owner's body or clothes.
    /// </summary>
    private readonly KxMaterial? mMaterial;
    private readonly EffectParts mParts = new();
    private readonly bool mIsGroundEffect;
    private EffectType mTag;
    private int mTagID;
    /// <summary>The number of frames until the next attempt to load the template.</summary>
    private int mLoadCount = LOAD_DELAY;
    /// <summary>The number of repeated attempts to load the template.</summary>
    private int mLoadTimes;

    /// <param name="isGroundEffect">True to place the effect on the ground.</param>
    /// <param name="isPartEffect">True if the effect is a part of an entity's body or clothes.</param>
    /// <param name="isLoadWait">True to wait until the template is loaded, instead of ending the effect.</param>
    /// <param name="entityId">The entity for which the template is loaded, or 0.</param>
    public BaseEffect(
        string path, bool isGroundEffect, bool isPartEffect, EffectType tag, long id, bool isLoadWait, long entityId)
    {
        this.path = path;
        this.id = id;
        this.isLoadWait = isLoadWait;
        this.entityId = entityId;
        mIsGroundEffect = isGroundEffect;
        mTag = tag;
        mMaterial = isPartEffect ? new() : null;
    }

    public enum Status
    {
        Initializing = 0,
        Playing = 1,
        Paused = 2,
        ToBeDestroyed = 3,
    }

    public SceneManager? scene { get; set; }
    public string path { get; }
    public long entityId { get; set; }
    public int effectID { get; set; }
    public int sceneEffectTagID { get; private set; }
    /// <summary>True if the effect belongs to the hero. Must be set before the effect's object is loaded.</summary>
    public bool isHeroEffect { get; set; }
    public bool isLoadWait { get; set; }
    /// <summary>
    /// The owner's permanent material effect (for example another colour), or null. It is applied when the effect's
    /// object has been loaded.
    /// </summary>
    public (int Type, object?[] Args)? ownerMaterialEffect { get; set; }

    public EffectType GetTag() => mTag;
    [Given] public void SetTag(EffectType value) => mTag = value;
    public int GetTagID() => mTagID;
    public void SetTagID(int value) => mTagID = value;
    public void SetSceneEffectTagID(int value) => sceneEffectTagID = value;

    public override void Init()
    {
        base.Init();
        foreach (IComponent component in Components)
        {
            component.scene = scene;
            component.SetID(entityId);
            component.AddEventListener(mListener);
            component.Create();
        }
        mListener.AddEvent(ComEvent.MODEL_CHANGE_EVENT, OnGameObjectChanged);
        mListener.AddEvent(ComEvent.LOAD_NULL_ERROR, OnLoadError);
        if (!isLoadWait && !mInHide)
            CreateByPath(path);
    }

    public override void Uninit()
    {
        SetActive(false);
        mParts.Release();
        foreach (IComponent component in Components)
            component.Destroy();
        base.Uninit();
    }

    /// <summary>Applies the owner's material effect, if this effect is a part of the owner's body or clothes.</summary>
    public void SetMaterialEffect(int effectType, object?[] args) => mMaterial?.SetMaterialEffect(effectType, args);

    public void CreateByPath(string assetPath) => mModel.ChangeModelByPath(assetPath);

    /// <summary>
    /// The components of this effect. The listener must be the last one, because the others still use it while they are
    /// destroyed.
    /// </summary>
    private IEnumerable<IComponent> Components =>
        mMaterial is null ? [mModel, mListener] : [mMaterial, mModel, mListener];

    private void OnGameObjectChanged(object?[] args)
    {
        var effectObject = (SceneObject)args[0]!;
        mModel.isSingleUse = effectObject.GetInChildren<SfxDestroy>(inactive: true) != null;
        mParts.SetObject(effectObject);
        // 0 is the lowest quality.
        int particlePercent = GlobalContext.performManager.GetQuality() switch { 0 => 60, 1 => 80, _ => 100 };
        mParts.SetParticlePercent(particlePercent);
        StickToGround();
        if (mMaterial is not null)
        {
            // The owner's own material component ignores objects with this tag.
            effectObject.Tag = KxMaterial.tagName;
            mMaterial.SetVisibleThroughWalls(isHeroEffect);
            if (ownerMaterialEffect is { } materialEffect)
                SetMaterialEffect(materialEffect.Type, materialEffect.Args);
        }

        // If other code has destroyed the old object, the effect still counts as visible, and the new object would stay
        // hidden. So hide the effect before showing it.
        SetActive(false);
        mHasStarted = false;
        Show();
    }

    private void OnLoadError(long _)
    {
        if (!isLoadWait)
            Stop();
    }

    /// <summary>Tries again to load the template if it wasn't available before. Called in each frame.</summary>
    private void RetryLoad()
    {
        bool isObjectNeeded = isLoadWait && !mInHide && transform == null;
        if (!isObjectNeeded || GlobalContext.performManager.IsLowFps())
            return;
        // mLoadCount is the number of frames until the next attempt.
        if (mLoadCount >= 0)
        {
            mLoadCount--;
            return;
        }
        // Wait longer after each attempt.
        mLoadTimes++;
        mLoadCount = LOAD_DELAY * mLoadTimes;
        CreateByPath(path);
    }
}

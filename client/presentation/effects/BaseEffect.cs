using Engine;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Com;

/// <summary>
/// One effect that plays: particles, clips and trails out of a template, and how long and where. Whoever made it steps
/// it, and takes it down once it <see cref="IsDestory"/>.
/// </summary>
public sealed partial class BaseEffect : KxObject
{
    /// <summary>A template that is late is asked for again after so many frames, later after longer ones.</summary>
    private const int LOAD_DELAY = 15;

    private readonly EffectModel mModel = new();
    private readonly KxListener mListener = new();
    /// <summary>Only for parts of a being, which look as it does.</summary>
    private readonly KxMaterial? mMaterial;
    private readonly EffectParts mParts = new();
    private readonly bool mIsGroundEffect;
    private EffectType mTag;
    private int mTagID;
    private int mLoadCount = LOAD_DELAY;
    private int mLoadTimes;

    /// <param name="isGroundEffect">It lies on the ground where it is put.</param>
    /// <param name="isPartEffect">It belongs to a being's looks.</param>
    /// <param name="isLoadWait">Wait for a template that is late instead of giving up.</param>
    /// <param name="entityId">In whose name it loads; 0 for nobody.</param>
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
    /// <summary>Has to be known before the effect's object comes.</summary>
    public bool isHeroEffect { get; set; }
    public bool isLoadWait { get; set; }
    /// <summary>What its owner looks like for good, which a part of him takes on as soon as it is there.</summary>
    public (int Type, object?[] Args)? ownerLook { get; set; }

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
        mParts.Leave();
        foreach (IComponent component in Components)
            component.Destroy();
        base.Uninit();
    }

    /// <summary>The same as its owner shows now, if it is a part of him.</summary>
    public void SetMaterialEffect(int effectType, object?[] args) => mMaterial?.SetMaterialEffect(effectType, args);

    public void CreateByPath(string assetPath) => mModel.ChangeModelByPath(assetPath);

    /// <summary>The listener goes last, for the others take leave by it.</summary>
    private IEnumerable<IComponent> Components =>
        mMaterial is null ? [mModel, mListener] : [mMaterial, mModel, mListener];

    private void OnGameObjectChanged(object?[] args)
    {
        var thing = (SceneObject)args[0]!;
        mModel.isOnlyOnce = thing.GetInChildren<SfxDestroy>(inactive: true) != null;
        mParts.Take(thing);
        mParts.SetAmount(GlobalContext.performManager.GetQuality() switch { 0 => 60, 1 => 80, _ => 100 });
        StickToGround();
        if (mMaterial is not null)
        {
            thing.Tag = KxMaterial.tagName;
            mMaterial.ShowThroughWalls(isHeroEffect);
            if (ownerLook is { } look)
                SetMaterialEffect(look.Type, look.Args);
        }
        // Somebody may have destroyed the object before.
        SetActive(false);
        mHasBegun = false;
        Show();
    }

    private void OnLoadError(long _)
    {
        if (!isLoadWait)
            Stop();
    }

    private void CheckLoad()
    {
        if (!isLoadWait || mInHide || transform != null || GlobalContext.performManager.IsLowFps() || mLoadCount-- >= 0)
            return;
        mLoadCount = LOAD_DELAY * ++mLoadTimes;
        CreateByPath(path);
    }
}

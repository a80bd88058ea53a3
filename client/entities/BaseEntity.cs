using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// The base class of everything that exists in a scene: players, monsters, items and so on. An entity consists of
/// components, which its class chooses once. Its data describes its current state; an entity that comes out of the pool
/// gets new data. When the data changes or a component raises an event, the entity calls a virtual method, which
/// subclasses can override.
/// </summary>
public abstract partial class BaseEntity : KxObject, ISceneEntity, IResourceRequester
{
    // Every entity has the first three components. If one of the others is missing, calls that need it do nothing.

    protected IModel mModel = null!;
    protected IListener mListener = null!;
    protected IAnimation mAnimation = null!;

    protected IAudio? mAudio;
    protected IState? mState;
    protected IMove? mMove;
    protected ITrack? mTrack;
    protected IEffect? mEffect;
    protected IName? mName;
    protected IHud? mHud;
    protected IMaterial? mMaterial;
    protected IDebugDraw? mDebugDraw;

    /// <summary>The data of the entity. Null while the entity is in the pool.</summary>
    protected EntityData mEntityData = null!;

    /// <summary>The entity's row in the table for its type, or null if there is none.</summary>
    protected EntityConfig? mConfigData;

    private readonly List<IComponent> mComList = [];
    private readonly List<(KxData Node, OnDataNotify Handler)> mWatchedNodes = [];
    private bool mInView;
    private int mType;

    protected BaseEntity(SceneManager scene)
    {
        this.scene = scene;
        InitComponent();
        InitListener();
        events = mListener.CreateListeners();
    }

    public SceneManager scene { get; }

    public Transform? transform => mModel.transform;
    public Vector3 forward => mModel.forward;
    /// <summary>The current position. Setting it places the entity there at once and ends its movement.</summary>
    public Vector3 position { get => mModel.position; set => UpdateToPoint(value); }

    /// <summary>One of the constants of <see cref="EntityType"/>.</summary>
    public int entityType => mType;
    public EntityMode mode => mEntityData?.GetMode() ?? EntityMode.NONE;

    /// <summary>True if the server controls the entity, false if this client simulates it.</summary>
    public bool mIsNetwork => mEntityData is null || !mEntityData.IsSingleMode();

    public virtual bool inView { get => mInView; set => mInView = value; }

    /// <summary>
    /// The handlers of this entity for the events of its components. They are removed when the entity ends.
    /// </summary>
    protected Listeners<ComEvent> events { get; }

    protected bool isStory => mEntityData.isInStory;

    /// <summary>The speed in metres per second, including changes by buffs.</summary>
    protected float Speed => mEntityData.propertyData.GetFloatProp(PropDefine.speed, withVariation: true);

    /// <summary>Adds the components. They start, run and end in this order.</summary>
    protected virtual void InitComponent() => AddComponents(
        new KxMaterial(), new KxListener(), new KxAudio(), new KxAnimation(), new KxMove(), new KxTrack(), new KxName(),
        new KxHud(), new KxModel(), new KxEffect());

    protected void AddComponents(params ReadOnlySpan<IComponent> components)
    {
        foreach (IComponent component in components)
            AddComponent(component);
    }

    /// <summary>Adds a component and stores it in the field for its interface.</summary>
    protected virtual void AddComponent(IComponent component)
    {
        component.scene = scene;
        mComList.Add(component);
        switch (component)
        {
            case IModel model:
                mModel = model;
                break;
            case IListener listener:
                mListener = listener;
                break;
            case IAnimation animation:
                mAnimation = animation;
                break;
            case IAudio audio:
                mAudio = audio;
                break;
            case IState state:
                mState = state;
                break;
            case IMove move:
                mMove = move;
                break;
            case ITrack track:
                mTrack = track;
                break;
            case IEffect effect:
                mEffect = effect;
                break;
            case IName name:
                mName = name;
                break;
            case IHud hud:
                mHud = hud;
                break;
            case IMaterial material:
                mMaterial = material;
                break;
            case IDebugDraw lines:
                mDebugDraw = lines;
                break;
        }
    }

    protected virtual void InitListener()
    {
        foreach (IComponent component in mComList)
            component.AddEventListener(mListener);
    }

    /// <summary>Gives the entity its data. Called before <see cref="Init"/>.</summary>
    public virtual void InitData(EntityData data)
    {
        mEntityData = data;
        GenEntityConfig();
        mType = data.coreData.etype;
        data.config = mConfigData;
        SetIntialTransform(data.coreData.position, data.coreData.rotation);
    }

    /// <summary>Finds the entity's row in the table for its type.</summary>
    protected abstract void GenEntityConfig();

    /// <summary>Returns the row that the entity's data names, or null if it isn't in the table.</summary>
    protected T? GetRow<T>(string table) where T : EntityConfig =>
        ConfigHelper.GetConfig<T>(table, (int)mEntityData.coreData.configID);

    public void SetIntialTransform(Vector3 position, Quaternion rotation) =>
        mModel.SetIntialTransform(position, rotation);

    /// <summary>
    /// Starts the entity. If an object for its model is already available, the events for a new model are raised during
    /// this call. Otherwise the object is loaded first.
    /// </summary>
    public override void Init()
    {
        PropData props = mEntityData.coreProp;
        mJumpId = props.GetProp(PropDefine.jumpId);
        Watch(props.GetProp(PropDefine.isInHide)!, OnInHideChange);
        base.Init();
        mModel.UpdateLayer(GlobalConstant.ENTITY_LAYER_VALUE);
        UpdateShadow();
        PauseSM(isPaused: false);
        AddData(DataDefine.Root, mEntityData);
        StartComponents();
        mAnimation.alwaysActive = isStory;

        Watch(mEntityData.coreData.behitBox, OnBehit);
        Watch(mEntityData.outlook, OnChangeOutLook);
        Watch(mEntityData.rotateHandler, OnRotateChange);
        Watch(mEntityData.moveHandler, OnMove);
        Watch(mEntityData.flyHandler, OnFly);
        Watch(mEntityData.effect, OnEffectChange);

        // The components registered first, so they receive these events before the entity does.
        events.Listen(ComEvent.MODEL_CHANGE_EVENT, OnModelObjectChanged);
        events.Listen(ComEvent.MOTION_KEY_EVENT, new TwoDelegate<long, int>(OnMotionKey));
        events.Listen(ComEvent.MOTION_PLAY_END_EVENT, OnMotionPlayOver);
        events.Listen(ComEvent.MOTION_BREAK_EVENT, OnMotionBreak);
        events.Listen(ComEvent.STATE_CHANGE_EVENT, OnStateChange);
        events.Listen(ComEvent.MOVE_POINT_END_EVENT, OnMovePointEnd);
        events.Listen(ComEvent.MOVE_DIR_END_EVENT, OnMoveDirEnd);
        events.Listen(ComEvent.TRACK_ON_FORWARD, OnForward);
        events.Listen(ComEvent.EFFECT_CREATE_EVENT, OnCreateBehitEffect);
        events.Listen(ComEvent.SPECIAL_EFFECT_CREATE_EVENT, OnCreattSpecialEffect);
        events.Listen(ComEvent.FADED_EVENT, OnFaded);
        events.Listen(ComEvent.MOTION_LOAD_COMPELTE, OnMotionLoadCompelte);

        mEntityData.Init();
    }

    protected void StartComponents()
    {
        foreach (IComponent component in mComList)
        {
            component.SetID(id);
            component.Create();
        }
    }

    /// <summary>Calls the handler for each change of the node until the entity ends.</summary>
    protected void Watch(KxData node, OnDataNotify handler)
    {
        node.Bind(handler);
        mWatchedNodes.Add((node, handler));
    }

    public override void Loop()
    {
        if (mEntityData is { } data)
        {
            UpdateAppearance();
            // Entities that the client simulates, hidden entities and souls (dead players who move around) are updated
            // even if they are out of view.
            inView = data.isInView || data.IsSingleMode() || data.IsHideState() || data.IsSoulState();
            ResumeGoal();
            UpdateComponents(inView, data.isInHide);
            WritePositionToData(data.coreData);
            UpdateNameHeight();
            UpdateName();
            UpdateHud();
        }
        // These two are for movements without walking, such as throws and rolls.
        TweenLoop(mMoveTween);
        TweenLoop(mPosTween);
        UpdatePositionAfterTweens();
    }

    /// <summary>
    /// Updates the position in the data once more, because throws and rolls move the entity at the end of its update.
    /// Without this, its name and the camera would be one frame behind.
    /// </summary>
    protected void UpdatePositionAfterTweens()
    {
        if (mEntityData is not { } data || data.coreData.position == mModel.position)
            return;
        WritePositionToData(data.coreData);
        UpdateName();
        UpdateHud();
    }

    /// <summary>Ends the entity. It can be started again with other data.</summary>
    public override void Uninit()
    {
        base.Uninit();
        OnDelFollowEntity();
        foreach ((KxData node, OnDataNotify handler) in mWatchedNodes)
            node.UnBind(handler);
        mWatchedNodes.Clear();
        events.RemoveAll();
        foreach (IComponent component in mComList)
            component.Destroy();
        mEntityData = null!;
        mConfigData = null;
        mInView = false;
        ResetMotions();
        ResetMovement();
        ResetAppearance();
    }

    /// <summary>
    /// Shows or hides the entity and its followers. Without a model nothing happens, and the next call tries again.
    /// </summary>
    public override void SetActive(bool value)
    {
        if (value == isActive || !mModel.SetVisible(value))
            return;
        base.SetActive(value);
        foreach (long follower in mEntityData.createHandler.GetFollowList())
            scene.GetObjectById<BaseEntity>(follower)?.UpdateVisible(value);
    }

    /// <summary>
    /// Shows or hides the entity. Does nothing until everything that the entity needs has been loaded.
    /// </summary>
    /// <param name="visible">True to show the entity, if the scene allows it to be visible.</param>
    public virtual void UpdateVisible(bool visible)
    {
        if (IsReady)
            SetActive(visible && !mEntityData.isFilteredOut && scene.IsEntityVisible(mEntityData));
    }

    protected virtual void OnInHideChange(KxData data) => UpdateAppearance();

    public void LoadComplete(string path) => mListener.Post(ComEvent.LOAD_COMPLETE, path);

    /// <summary>Replaces a model that can't be loaded with the default model for this type of entity.</summary>
    public virtual bool LoadError(string path) => TryReplaceMissingModel(path, EntityUtil.GetDefaultModelID(mType));

    /// <summary>Replaces the current model if it can't be loaded.</summary>
    /// <returns>False if this isn't the current model, or if the replacement is the same file.</returns>
    protected bool TryReplaceMissingModel(string missingPath, int replacementId)
    {
        // The missing file can also be that of a mount or of a piece of clothing.
        if (missingPath != mModelConfig?.modelPath)
            return false;
        ModelConfig? replacement = GetModelConfig(replacementId);
        if (replacement is null || replacement.modelPath == missingPath)
            return false;
        ChangeModel(replacementId, updateAction: false);
        return true;
    }

    protected virtual void OnBehit(KxData data) { }

    private void UpdateComponents(bool isInView, bool isHidden)
    {
        foreach (IComponent component in mComList)
        {
            component.inView = isInView;
            component.inHide = isHidden;
            component.Loop();
        }
    }

    /// <summary>
    /// Writes the position and direction of the model to the data, where scripts read them. Until there is a model
    /// object, the direction stays as it was set.
    /// </summary>
    private void WritePositionToData(BaseCoreData core)
    {
        core.position = mModel.position;
        if (mModel.transform == null)
            return;
        core.forward = mModel.forward;
        core.rotation = mModel.rotation;
    }
}

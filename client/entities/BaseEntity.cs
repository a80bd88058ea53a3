using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// Somebody or something in the scene. It consists of components, which its kind chooses once; what it is and does, its
/// data says, which it gets anew whenever it comes out of the pool. Changes of the data and events of the components end
/// in its virtual operations, where the kinds differ.
/// </summary>
public abstract partial class BaseEntity : KxObject, ISceneEntity, IResourceRequester
{
    // Every kind has these. Of all others, what is asked of one that a kind lacks just doesn't happen.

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

    /// <summary>None in the pool.</summary>
    protected EntityData mEntityData = null!;

    /// <summary>The row of the kind's table, if there is one.</summary>
    protected EntityConfig? mConfigData;

    private readonly List<IComponent> mComList = [];
    private readonly List<(KxData Node, OnDataNotify Handler)> mWatched = [];
    private bool mInView;
    private int mType;

    protected BaseEntity(SceneManager scene)
    {
        this.scene = scene;
        InitComponent();
        InitListener();
        events = mListener.NewListeners();
    }

    public SceneManager scene { get; }

    public Transform? transform => mModel.transform;
    public Vector3 forward => mModel.forward;
    /// <summary>Setting it places the entity there at once and ends its move.</summary>
    public Vector3 position { get => mModel.position; set => UpdateToPoint(value); }

    /// <summary>One of the constants of <see cref="EntityType"/>.</summary>
    public int entityType => mType;
    public EntityMode mode => mEntityData?.GetMode() ?? EntityMode.NONE;

    /// <summary>The server decides what it does, not this client.</summary>
    public bool mIsNetwork => mEntityData is null || !mEntityData.IsSingleMode();

    public virtual bool inView { get => mInView; set => mInView = value; }

    /// <summary>What it hears of its components, until it ends.</summary>
    protected Listeners<ComEvent> events { get; }

    protected bool isStory => mEntityData.isInStory;

    /// <summary>Chooses the components, in the order in which they begin, are stepped and end.</summary>
    protected virtual void InitComponent() => AddComponents(
        new KxMaterial(), new KxListener(), new KxAudio(), new KxAnimation(), new KxMove(), new KxTrack(), new KxName(),
        new KxHud(), new KxModel(), new KxEffect());

    protected void AddComponents(params ReadOnlySpan<IComponent> components)
    {
        foreach (IComponent component in components)
            AddComponent(component);
    }

    /// <summary>Components are known by what they can do.</summary>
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

    /// <summary>It is to stand for this data from now on.</summary>
    public virtual void InitData(EntityData data)
    {
        mEntityData = data;
        GenEntityConfig();
        mType = data.coreData.etype;
        data.config = mConfigData;
        SetIntialTransform(data.coreData.position, data.coreData.rotation);
    }

    /// <summary>Finds the row of the kind's table.</summary>
    protected abstract void GenEntityConfig();

    /// <summary>The row that its data names, if the table has one.</summary>
    protected T? GetRow<T>(string table) where T : EntityConfig =>
        ConfigHelper.GetConfig<T>(table, (int)mEntityData.coreData.configID);

    public void SetIntialTransform(Vector3 position, Quaternion rotation) =>
        mModel.SetIntialTransform(position, rotation);

    /// <summary>
    /// It begins. A model that waits in the pool is there at once, with all that this brings about; any other comes later.
    /// </summary>
    public override void Init()
    {
        PropData props = mEntityData.coreProp;
        mJumpId = props.GetProp(PropDefine.jumpId);
        Watch(props.GetProp(PropDefine.isInHide)!, OnInHideChange);
        base.Init();
        mModel.UpdateLayer(GlobalConstant.ENTITY_LAYER_VALUE);
        UpdateShadow();
        PauseSM(false);
        AddData(DataDefine.Root, mEntityData);
        BeginComponents();
        mAnimation.alwaysActive = isStory;

        Watch(mEntityData.coreData.behitBox, OnBehit);
        Watch(mEntityData.outlook, OnChangeOutLook);
        Watch(mEntityData.rotateHandler, OnRotateChange);
        Watch(mEntityData.moveHandler, OnMove);
        Watch(mEntityData.flyHandler, OnFly);
        Watch(mEntityData.effect, OnEffectChange);

        // The components that listen to the same events are asked before the entity.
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

    protected void BeginComponents()
    {
        foreach (IComponent component in mComList)
        {
            component.SetID(id);
            component.Create();
        }
    }

    /// <summary>The handler hears of the node's changes until the entity ends.</summary>
    protected void Watch(KxData node, OnDataNotify handler)
    {
        node.Bind(handler);
        mWatched.Add((node, handler));
    }

    public override void Loop()
    {
        if (mEntityData is { } data)
        {
            Appear();
            // Whom the client simulates goes on out of sight, and so does who is only hidden from others.
            inView = data.isInView || data.IsSingleMode() || data.IsHideState() || data.IsSoulState();
            GoOn();
            StepComponents(inView, data.isInHide);
            TellPlace(data.coreData);
            Bow();
            UpdateName();
            UpdateHud();
        }
        TweenLoop(mMoveTween);
        TweenLoop(mPosTween);
        CatchUp();
    }

    /// <summary>Who was thrown or rolls has moved last of all. His name and the camera would be where he was before.</summary>
    protected void CatchUp()
    {
        if (mEntityData is not { } data || data.coreData.position == mModel.position)
            return;
        TellPlace(data.coreData);
        UpdateName();
        UpdateHud();
    }

    /// <summary>It ends, and may come again as somebody else.</summary>
    public override void Uninit()
    {
        base.Uninit();
        OnDelFollowEntity();
        foreach ((KxData node, OnDataNotify handler) in mWatched)
            node.UnBind(handler);
        mWatched.Clear();
        events.End();
        foreach (IComponent component in mComList)
            component.Destroy();
        mEntityData = null!;
        mConfigData = null;
        mInView = false;
        ForgetMotions();
        ForgetMoves();
        ForgetLooks();
    }

    /// <summary>
    /// Its followers come and go with it, in the same frame. Without a model nothing changes, and the next call tries again.
    /// </summary>
    public override void SetActive(bool value)
    {
        if (value == isActive || !mModel.SetVisible(value))
            return;
        base.SetActive(value);
        foreach (long follower in mEntityData.createHandler.GetFollowList())
            scene.GetObjectById<BaseEntity>(follower)?.UpdateVisible(value);
    }

    /// <summary>Shows the entity, if it is to be seen at all, or hides it. Before it can move it isn't seen.</summary>
    public virtual void UpdateVisible(bool visible)
    {
        if (IsReady)
            SetActive(visible && !mEntityData.isLeftOut && scene.IsEntityVisible(mEntityData));
    }

    protected virtual void OnInHideChange(KxData data) => Appear();

    public void LoadComplete(string path) => mListener.Post(ComEvent.LOAD_COMPLETE, path);

    /// <summary>Who has no model of his own looks like most of his kind.</summary>
    public virtual bool LoadError(string path) => ReplaceModel(path, EntityUtil.GetDefaultModelID(mType));

    /// <summary>Shows another model in place of the one that can't be loaded, unless that is the very same.</summary>
    protected bool ReplaceModel(string path, int modelId)
    {
        if (path != mModelConfig?.modelPath || GetModelConfig(modelId) is not { } other || other.modelPath == path)
            return false;
        ChangeModel(modelId, false);
        return true;
    }

    protected virtual void OnBehit(KxData data) { }

    private void StepComponents(bool isInView, bool isHidden)
    {
        foreach (IComponent component in mComList)
        {
            component.inView = isInView;
            component.inHide = isHidden;
            component.Loop();
        }
    }

    /// <summary>The data and the scripts see the entity where it is here. What has no model yet looks where it was told.</summary>
    private void TellPlace(BaseCoreData core)
    {
        core.position = mModel.position;
        if (mModel.transform == null)
            return;
        core.forward = mModel.forward;
        core.rotation = mModel.rotation;
    }
}

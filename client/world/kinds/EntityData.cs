using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>The root of an entity's tree, and the base of what each kind of entity has.</summary>
public partial class EntityData : KxData
{
    public readonly BaseCoreData coreData;

    public readonly CreateHandler createHandler = new();
    public readonly DelHandler delHandler = new();
    public readonly MoveHandler moveHandler = new();
    public readonly FlyHandler flyHandler = new();
    public readonly RotateHandler rotateHandler = new();
    public readonly FadeHandler fadeHandler = new();
    public readonly RollHandler rollHandler = new();
    public readonly DieHandler dieHandler = new();
    public readonly OutLookData outlook = new();
    public readonly EffectData effect = new();
    public readonly StateData stateData = new();
    public readonly ModelData modelData = new();
    public readonly PropData coreProp = new();

    /// <summary>The properties that count at the moment: a transformation may bring its own.</summary>
    public PropData mCurProp;

    /// <summary>The entity's record, set by the entity before <see cref="Init"/>.</summary>
    public EntityConfig? config;
    public bool isDead;
    /// <summary>As of the last data loop.</summary>
    public bool isInView;
    /// <summary>It was sent away, and goes in one of the next frames.</summary>
    public bool isLeaving;
    /// <summary>When he and the hero exchanged the last blow.</summary>
    public double foughtHero = double.NegativeInfinity;

    private readonly Dictionary<int, string> mMotionDic = [];
    private readonly Dictionary<int, string> mMotionPathDic = [];
    private readonly Camp mOwnCamp;
    private Camp mCamp;
    private bool mIsInHide = true;
    private bool mIsToldToHide;
    private bool mIsShowEffect = true;
    private PropBaseData mHideState = null!;
    private PropBaseData mSoul = null!;
    private PropBaseData mTeam = null!;
    private PropBaseData mGang = null!;

    /// <param name="ownCamp">The camp of all of its kind; none where each has his own.</param>
    /// <param name="notifyType">Which properties the scripts hear of.</param>
    public EntityData(BaseCoreData coreData, Camp ownCamp = Camp.None, PropNotifyType notifyType = PropNotifyType.NEVER)
        : base(DataDefine.Root, false, false)
    {
        id = coreData.id;
        this.coreData = coreData;
        mOwnCamp = ownCamp;
        mCurProp = coreProp;
        coreProp.SetNotifyType(notifyType);
    }

    /// <summary>The property "isStory": the entity plays a part in a story.</summary>
    public PropBaseData storyData { get; private set; } = null!;

    public PropData propertyData => mCurProp;

    /// <summary>The looks: the ids of what the entity wears.</summary>
    public virtual int[]? magicalList
    {
        set
        {
            coreData.magicalList = value;
            outlook.ParseMagic(value, true);
        }
    }

    /// <summary>Whoever takes it along on his mount shows it there.</summary>
    public bool isCarried { get; private set; }

    /// <summary>Its effects are shown. Only some kinds can do without.</summary>
    public bool isShowEffect
    {
        get => mIsShowEffect;
        set
        {
            if (mIsShowEffect == value || !hasEffectSwitch)
                return;
            mIsShowEffect = value;
            coreProp.SetProp(PropDefine.isShowEffect, value);
        }
    }

    public virtual Camp camp
    {
        get => mCamp;
        set => mCamp = value;
    }

    /// <summary>Nobody may aim at it now.</summary>
    public virtual bool isForbid => stateData.state is State.DIE or State.APPEAR or State.DISAPPEAR or State.JUMP;

    protected virtual bool hasEffectSwitch => false;

    /// <summary>Not shown, though it may be in view.</summary>
    public bool isInHide
    {
        get => mIsInHide;
        set
        {
            if (mIsInHide == value)
                return;
            mIsInHide = value;
            coreProp.SetProp(PropDefine.isInHide, value);
        }
    }

    /// <summary>The same, but a story shows all who play a part in it.</summary>
    public bool isLeftOut => mIsInHide && !isInStory;

    public bool isInStory => storyData.GetIntTotal() == 1;

    public override void OnCreate()
    {
        base.OnCreate();
        AddData(coreData);
        AddData(fadeHandler);
        AddData(dieHandler);
        AddData(createHandler);
        AddData(delHandler);
        AddData(flyHandler);
        AddData(moveHandler);
        AddData(rollHandler);
        AddData(rotateHandler);
        AddData(outlook);
        AddData(effect);
        AddData(stateData);
        AddData(modelData);
        AddData(coreProp);
        storyData = coreProp.SetProp(PropDefine.isStory, 0)!;
        mHideState = coreProp.GetProp(PropDefine.hideState)!;
        coreProp.SetProp(PropDefine.visibleFlag, true);
        mSoul = coreProp.GetProp(PropDefine.isSoul)!;
        mTeam = coreProp.GetProp(PropDefine.teamId)!;
        mGang = coreProp.GetProp(PropDefine.gangId)!;
    }

    /// <summary>
    /// The entity is set up: its record gives the model, its core data the rest of its looks. What the server says of its
    /// camp comes later and counts.
    /// </summary>
    public void Init()
    {
        if (config is not null)
            outlook.curModel = config.modelId;
        magicalList = coreData.magicalList;
        if (mOwnCamp != Camp.None)
            camp = mOwnCamp;
    }

    /// <summary>Takes over the properties that came with the core data.</summary>
    public virtual void UpdatePropData() => isDead = coreProp.GetLongProp(PropDefine.hp) == 0;

    public virtual void ParseProp(Dictionary<string, object?>? props) => coreProp.Parse(props);

    /// <summary>For what the server tells of somebody's life, whatever shape he has taken on.</summary>
    public virtual void SetVital(string name, object value)
    {
        coreProp.Hear(name, value);
        if (mCurProp != coreProp)
            mCurProp.Hear(name, value);
    }

    public virtual void SetMode(EntityMode mode) => coreData.mode = mode;
    public EntityMode GetMode() => coreData.mode;

    /// <summary>The client simulates it.</summary>
    public bool IsSingleMode() => coreData.IsSingleMode();

    /// <summary>The server reckons what becomes of it.</summary>
    public bool isLed => !IsSingleMode() && !scene.oldAsynMode;

    /// <summary>This entity may strike at that one.</summary>
    public virtual bool IsEnemy(EntityData? target) => false;

    /// <summary>Where players and their company may not be struck.</summary>
    public bool IsInSafeArea() => coreProp.GetIntProp(PropDefine.isSafeArea, true) == 1;

    /// <summary>Who is in no team shares none.</summary>
    public bool IsSameTeam(EntityData other) => IsShared(mTeam, other.mTeam);
    public bool IsSameGang(EntityData other) => IsShared(mGang, other.mGang);

    public PosData GetPosData() => coreData.posData;

    /// <summary>Dead, and on the way as a soul.</summary>
    public bool IsSoulState() => mSoul.GetIntTotal() == 1;
    public bool IsHideState() => mHideState.GetBoolValue();

    /// <summary>It hides from others, or shows itself again, and fades while it does.</summary>
    public void SetHideState(bool isHidden)
    {
        mIsToldToHide = isHidden;
        UpdateVisibleFlag();
    }

    public void SetCarried(bool value)
    {
        if (isCarried == value)
            return;
        isCarried = value;
        UpdateVisibleFlag();
    }

    /// <summary>Not even his friends see him.</summary>
    public bool isWithdrawn => mIsToldToHide || isCarried;

    private void UpdateVisibleFlag()
    {
        coreProp.SetProp(PropDefine.visibleFlag, !isWithdrawn);
        UpdateHideState();
    }

    /// <summary>It may hide for several reasons at once, and shows itself again when there is none left.</summary>
    public void UpdateHideState()
    {
        bool isHidden = isWithdrawn || hidesByBuff;
        coreProp.SetProp(PropDefine.hideState, isHidden);
        effect.Trigger(SpecialEffect.Fade, id, id, isHidden);
    }

    protected virtual bool hidesByBuff => false;

    public bool IsVisibleFlag() => coreProp.GetBoolProp(PropDefine.visibleFlag);

    /// <summary>From now on this entity plays another motion in a state, perhaps out of another file.</summary>
    public void ChangeMotion(int state, string motion, string? path)
    {
        mMotionDic[state] = motion;
        if (!string.IsNullOrEmpty(path))
            mMotionPathDic[state] = path;
    }

    public string? GetMotion(int state) => mMotionDic.GetValueOrDefault(state);
    public string? GetMotionPath(int state) => mMotionPathDic.GetValueOrDefault(state);

    public void RevertMotion(int state)
    {
        mMotionDic.Remove(state);
        mMotionPathDic.Remove(state);
    }

    public override void Loop()
    {
        base.Loop();
        if (coreProp.IsNeedAsyn())
            coreProp.DirtyData();
    }

    /// <summary>It belongs to somebody. How much of the company of others is shown is the player's choice.</summary>
    protected void SetOwner(long owner)
    {
        effect.belongID = owner;
        isShowEffect = scene.IsHero(owner) || scene.CanShowPlayerEffect();
    }

    private static bool IsShared(PropBaseData mine, PropBaseData theirs) =>
        mine.GetLongValue() is not 0 and var value && theirs.GetLongValue() == value;
}

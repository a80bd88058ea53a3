using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>The root of an entity's data tree, with the data that every type of entity has.</summary>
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

    /// <summary>The properties in use: those of the entity itself, or those of its transformation.</summary>
    public PropData mCurProp;

    /// <summary>The entity's row in the tables. The entity sets it before <see cref="Init"/>.</summary>
    public EntityConfig? config;
    public bool isDead;
    /// <summary>True if the entity was in view in the last update.</summary>
    public bool isInView;
    /// <summary>True if the entity will be removed in one of the next frames.</summary>
    public bool isLeaving;
    /// <summary>The time of the last hit between this entity and the hero.</summary>
    public double lastHeroFightTime = double.NegativeInfinity;

    private readonly Dictionary<int, string> mMotionDic = [];
    private readonly Dictionary<int, string> mMotionPathDic = [];
    private readonly Camp mDefaultCamp;
    private Camp mCamp;
    private bool mIsInHide = true;
    private bool mIsHideRequested;
    private bool mIsShowEffect = true;
    private PropBaseData mHideStateProp = null!;
    private PropBaseData mSoulProp = null!;
    private PropBaseData mTeamProp = null!;
    private PropBaseData mGangProp = null!;

    /// <param name="defaultCamp">The camp of all entities of this type, or None if each has its own.</param>
    /// <param name="notifyType">Says which properties are sent to the scripts.</param>
    public EntityData(BaseCoreData coreData, Camp defaultCamp = Camp.None, PropNotifyType notifyType = PropNotifyType.NEVER)
        : base(DataDefine.Root, isAtOnce: false, isUpNotify: false)
    {
        id = coreData.id;
        this.coreData = coreData;
        mDefaultCamp = defaultCamp;
        mCurProp = coreProp;
        coreProp.SetNotifyType(notifyType);
    }

    /// <summary>The property "isStory": 1 while the entity takes part in a story.</summary>
    public PropBaseData storyData { get; private set; } = null!;

    public PropData propertyData => mCurProp;

    /// <summary>The IDs of the items that the entity wears.</summary>
    public virtual int[]? magicalList
    {
        set
        {
            coreData.magicalList = value;
            outlook.ParseMagic(value, isUpdate: true);
        }
    }

    /// <summary>True if the entity is a passenger whose model is shown by the driver's entity.</summary>
    public bool isCarried { get; private set; }

    /// <summary>True if the entity's effects are shown. They can be turned off only for some types.</summary>
    public bool isShowEffect
    {
        get => mIsShowEffect;
        set
        {
            if (mIsShowEffect == value || !canHideEffects)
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

    /// <summary>True if the entity can't be targeted now.</summary>
    public virtual bool isForbid => stateData.state is State.DIE or State.APPEAR or State.DISAPPEAR or State.JUMP;

    protected virtual bool canHideEffects => false;

    /// <summary>
    /// True if the entity isn't shown although it may be in view, for example because there are too many players.
    /// </summary>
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

    /// <summary>Like <see cref="isInHide"/>, but always false for entities that take part in a story.</summary>
    public bool isFilteredOut => mIsInHide && !isInStory;

    public bool isInStory => storyData.GetIntWithVariation() == 1;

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
        mHideStateProp = coreProp.GetProp(PropDefine.hideState)!;
        coreProp.SetProp(PropDefine.visibleFlag, true);
        mSoulProp = coreProp.GetProp(PropDefine.isSoul)!;
        mTeamProp = coreProp.GetProp(PropDefine.teamId)!;
        mGangProp = coreProp.GetProp(PropDefine.gangId)!;
    }

    /// <summary>Sets the model, the worn items and the camp of a new entity. The server can change the camp later.</summary>
    public void Init()
    {
        if (config is not null)
            outlook.curModel = config.modelId;
        magicalList = coreData.magicalList;
        if (mDefaultCamp != Camp.None)
            camp = mDefaultCamp;
    }

    /// <summary>Applies the properties that came with the core data.</summary>
    public virtual void UpdatePropData() => isDead = coreProp.GetLongProp(PropDefine.hp) == 0;

    public virtual void ParseProp(Dictionary<string, object?>? props) => coreProp.Parse(props);

    /// <summary>
    /// Sets a property, such as the health, to a value from the server. If a transformation has its own properties, the
    /// value is set there, too.
    /// </summary>
    public virtual void SetServerProp(string name, object value)
    {
        coreProp.SetServerProp(name, value);
        if (mCurProp != coreProp)
            mCurProp.SetServerProp(name, value);
    }

    public virtual void SetMode(EntityMode mode) => coreData.mode = mode;
    public EntityMode GetMode() => coreData.mode;

    /// <summary>Returns whether the client simulates the entity.</summary>
    public bool IsSingleMode() => coreData.IsSingleMode();

    /// <summary>True if the server computes the entity's fights and properties.</summary>
    public bool isComputedByServer => !IsSingleMode() && !scene.oldAsynMode;

    /// <summary>Returns whether this entity may attack the target.</summary>
    public virtual bool IsEnemy(EntityData? target) => false;

    /// <summary>Returns whether the entity is in an area where players and their companions can't be attacked.</summary>
    public bool IsInSafeArea() => coreProp.GetIntProp(PropDefine.isSafeArea, withVariation: true) == 1;

    /// <summary>Returns whether both entities are in the same team. Returns false if they have no team.</summary>
    public bool IsSameTeam(EntityData other) => IsSameGroup(mTeamProp, other.mTeamProp);
    public bool IsSameGang(EntityData other) => IsSameGroup(mGangProp, other.mGangProp);

    public PosData GetPosData() => coreData.posData;

    /// <summary>Returns whether the entity is dead and moves around as a soul.</summary>
    public bool IsSoulState() => mSoulProp.GetIntWithVariation() == 1;
    /// <summary>
    /// Returns whether the entity is hidden, for example by a buff. The player may still see it, for example as a team
    /// member.
    /// </summary>
    public bool IsHideState() => mHideStateProp.GetBoolValue();

    /// <summary>Hides the entity from everybody, even from friends, or removes this reason to hide it.</summary>
    public void SetFullyHidden(bool isHidden)
    {
        mIsHideRequested = isHidden;
        UpdateVisibleFlag();
    }

    public void SetCarried(bool value)
    {
        if (isCarried == value)
            return;
        isCarried = value;
        UpdateVisibleFlag();
    }

    /// <summary>True if nobody can see the entity, not even its friends.</summary>
    public bool isFullyHidden => mIsHideRequested || isCarried;

    private void UpdateVisibleFlag()
    {
        coreProp.SetProp(PropDefine.visibleFlag, !isFullyHidden);
        UpdateHideState();
    }

    /// <summary>Hides the entity with a fade if there is any reason to hide it. Otherwise shows it again.</summary>
    public void UpdateHideState()
    {
        bool isHidden = isFullyHidden || isHiddenByBuff;
        coreProp.SetProp(PropDefine.hideState, isHidden);
        // The first ID is the target. The other two values are the arguments of the effect.
        effect.Trigger(SpecialEffect.Fade, id, id, isHidden);
    }

    protected virtual bool isHiddenByBuff => false;

    /// <summary>Returns the property "visibleFlag": false while nobody can see the entity.</summary>
    public bool IsVisibleFlag() => coreProp.GetBoolProp(PropDefine.visibleFlag);

    /// <summary>Replaces the motion that this entity plays in a state, optionally by one from another file.</summary>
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

    /// <summary>
    /// Sets the owner of a companion. The companion's effects are shown if it belongs to the hero, or if the player
    /// wants to see the effects of other players.
    /// </summary>
    protected void SetEffectOwner(long owner)
    {
        effect.belongID = owner;
        isShowEffect = scene.IsHero(owner) || scene.CanShowPlayerEffect();
    }

    private static bool IsSameGroup(PropBaseData mine, PropBaseData theirs)
    {
        long group = mine.GetLongValue();
        return group != 0 && theirs.GetLongValue() == group;
    }
}

namespace Kestrun.Data;

/// <content>Decides which entities are visible, and finds entities near others.</content>
public sealed partial class DataMgr
{
    private EntityMode mEntityShowMode = EntityMode.NONE;

    /// <summary>Returns whether a position is on the screen and its entity is visible.</summary>
    public bool IsInView(PosData position)
    {
        // The position is a part of the core data, which is a part of the entity's data.
        var data = position.parent?.parent as EntityData;
        return WindowHelper.IsInScreen(position.GetPos()) && IsObjectVisible(data);
    }

    /// <summary>Returns whether an entity is visible.</summary>
    /// <param name="checkHide">
    /// True if entities that aren't shown (<see cref="EntityData.isInHide"/>) count as invisible.
    /// </param>
    public bool IsObjectVisible(long id, bool checkHide) =>
        GetEntityData(id) is { } data && !(checkHide && data.isInHide) && IsObjectVisible(data);

    /// <summary>
    /// Returns whether an entity is visible. All rules for this are in this method. It is called in every frame for all
    /// entities on the screen.
    /// </summary>
    public bool IsObjectVisible(EntityData? data)
    {
        if (data is null or { isLeaving: true } or { isFullyHidden: true })
            return false;
        if (IsHero(data.id))
            return data.IsVisibleFlag();
        if (data.stateData.state == State.DISAPPEAR || !IsModeShown(data.GetMode()))
            return false;
        if (data.IsHideState() && !IsFriendOfHero(data))
            return false;
        if (data is not FightData)
            return true;
        if (data.IsSoulState())
            return false;
        if (data is not PlayerData player || player.GetMode() != EntityMode.MULT)
            return true;
        // Other players are invisible while they see their own version of the scene: a phase or a story.
        return player.phaseData.GetIntValue() != 1 && player.storyData.GetIntValue() != 1;
    }

    /// <summary>
    /// Adds the IDs of all entities within the radius to the position's list of nearby entities, including the entity
    /// at the position itself.
    /// </summary>
    /// <param name="radius">The radius in metres, or 0 for the default radius.</param>
    public void CalcAroundList(PosData center, float radius)
    {
        if (radius == 0)
            radius = GlobalConstant.ENTITY_OUTTER_DIS;
        for (int i = 0; i < mEntityDatas.Count; i++)
        {
            (long id, EntityData data) = mEntityDatas.GetAt(i);
            PosData position = data.GetPosData();
            float distance = position.GetDistance(center);
            if (distance >= radius)
                continue;
            // Despite its name, toHeroDis is the distance to the centre of the last search, which may be any entity.
            position.toHeroDis = distance;
            center.AddAround(id);
        }
    }

    /// <summary>Returns whether any entity of type T is within a distance of the given one, in metres.</summary>
    public bool IsAnyNear<T>(EntityData data, float distance) where T : EntityData
    {
        for (int i = 0; i < mEntityDatas.Count; i++)
        {
            if (mEntityDatas.GetAt(i).Value is T other && other.GetPosData().GetDistance(data.GetPosData()) < distance)
                return true;
        }
        return false;
    }

    /// <summary>Returns the player on a seat of the driver's mount, or null if the seat is free.</summary>
    public PlayerData? FindPassenger(long driver, int seat)
    {
        for (int i = 0; i < mEntityDatas.Count; i++)
        {
            if (mEntityDatas.GetAt(i).Value is not PlayerData player)
                continue;
            // A passenger has the ID of its driver, and the number of its seat, which the server calls "passengerId".
            PropData props = player.coreProp;
            if (props.GetLongProp(PropDefine.driverId) == driver &&
                props.GetIntProp(PropDefine.passengerId, withVariation: false) == seat)
                return player;
        }
        return null;
    }

    private bool IsModeShown(EntityMode mode) =>
        mode == mEntityShowMode || mode == EntityMode.NONE || mEntityShowMode == EntityMode.NONE;

    /// <summary>
    /// Returns whether the entity is in the hero's team or is the hero's pet. The player sees such entities even if they
    /// are hidden.
    /// </summary>
    private bool IsFriendOfHero(EntityData data) =>
        heroData?.IsTeamMember(data) == true || mScene.IsHeroPet(data.id, data);

    /// <summary>Called when only entities of one mode are shown from now on, or all again (<see cref="EntityMode.NONE"/>).</summary>
    private void OnShowEntityByMode(long mode)
    {
        mEntityShowMode = (EntityMode)mode;
        for (int i = 0; i < mEntityDatas.Count; i++)
            UpdateEntityVisible(mEntityDatas.GetAt(i).Key);
    }

    /// <summary>Makes an entity check its visibility after a change.</summary>
    private void UpdateEntityVisible(long id) => mScene.GetObjectById<ISceneEntity>(id)?.UpdateVisible(true);

    private void OnShowPetChange(long value)
    {
        foreach (EntityData data in GetAllData())
        {
            if (data is ICompanion companion)
                companion.isCanShow = value == 1;
        }
    }

    /// <summary>
    /// Turns the effects of other players and of all pets on or off. This includes the hero's own pet, because the
    /// setting is meant to help slow computers.
    /// </summary>
    private void OnPlayerEffectChange(long value)
    {
        foreach (EntityData data in GetAllData())
        {
            if (data.coreData.etype is EntityType.Player or EntityType.Pet)
                data.isShowEffect = value == 1;
        }
    }

    /// <summary>Returns the data of all entities, including those that are still being created.</summary>
    private EntityData[] GetAllData() => [.. mEntityDatas.Values, .. mRegDatas.Values];
}

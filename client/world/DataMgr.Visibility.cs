namespace Kestrun.Data;

/// <content>Who is to be seen, and who is near whom.</content>
public sealed partial class DataMgr
{
    private EntityMode mEntityShowMode = EntityMode.NONE;

    /// <summary>On the screen, and to be seen.</summary>
    public bool IsInView(PosData place) =>
        WindowHelper.IsInScreen(place.GetPos()) && place.parent?.parent is EntityData data && IsObjectVisible(data);

    /// <param name="checkHide">Who isn't shown isn't to be seen.</param>
    public bool IsObjectVisible(long id, bool checkHide) =>
        GetEntityData(id) is { } data && !(checkHide && data.isInHide) && IsObjectVisible(data);

    /// <summary>The one place that decides it. Everybody asks in every frame, so nobody need be told of what changes.</summary>
    public bool IsObjectVisible(EntityData? data)
    {
        if (data is null or { isLeaving: true } or { isWithdrawn: true })
            return false;
        if (IsHero(data.id))
            return data.IsVisibleFlag();
        if (data.stateData.state == State.DISAPPEAR || !IsShown(data.GetMode()))
            return false;
        if (data.IsHideState() && !IsFriendOfHero(data))
            return false;
        if (data is not FightData)
            return true;
        if (data.IsSoulState())
            return false;
        // Each player's phases and stories are his own.
        return data is not PlayerData player || player.GetMode() != EntityMode.MULT ||
            player.phaseData.GetIntValue() != 1 && player.storyData.GetIntValue() != 1;
    }

    /// <summary>Adds everybody within the radius to the list of the place, whoever stands there included.</summary>
    /// <param name="radius">0 stands for the usual one.</param>
    public void CalcAroundList(PosData center, float radius)
    {
        if (radius == 0)
            radius = GlobalConstant.ENTITY_OUTTER_DIS;
        for (int i = 0; i < mEntityDatas.Count; i++)
        {
            (long id, EntityData data) = mEntityDatas.GetAt(i);
            PosData place = data.GetPosData();
            float distance = place.GetDistance(center);
            if (distance >= radius)
                continue;
            place.toHeroDis = distance;
            center.AddAround(id);
        }
    }

    /// <summary>Somebody of that kind is within so many metres of him.</summary>
    public bool IsNear<T>(EntityData data, float distance) where T : EntityData
    {
        for (int i = 0; i < mEntityDatas.Count; i++)
            if (mEntityDatas.GetAt(i).Value is T other && other.GetPosData().GetDistance(data.GetPosData()) < distance)
                return true;
        return false;
    }

    public PlayerData? FindGuest(long driver, int seat)
    {
        for (int i = 0; i < mEntityDatas.Count; i++)
            if (mEntityDatas.GetAt(i).Value is PlayerData player && player.coreProp.GetLongProp(PropDefine.driverId) == driver &&
                player.coreProp.GetIntProp(PropDefine.passengerId, false) == seat)
                return player;
        return null;
    }

    private bool IsShown(EntityMode mode) =>
        mode == mEntityShowMode || mode == EntityMode.NONE || mEntityShowMode == EntityMode.NONE;

    private bool IsFriendOfHero(EntityData data) =>
        heroData is { } hero && hero.IsTeamMember(data) || mScene.IsHeroPet(data.id, data);

    private void OnShowEntityByMode(long mode)
    {
        mEntityShowMode = (EntityMode)mode;
        for (int i = 0; i < mEntityDatas.Count; i++)
            UpdateEntityVisible(mEntityDatas.GetAt(i).Key);
    }

    /// <summary>Something has changed that decides whether it is to be seen: it asks again.</summary>
    private void UpdateEntityVisible(long id) => mScene.GetObjectById<ISceneEntity>(id)?.UpdateVisible(true);

    private void OnShowPetChange(long value)
    {
        foreach (EntityData data in Everybody())
        {
            if (data is ICompanion companion)
                companion.isCanShow = value == 1;
        }
    }

    /// <summary>Also of the hero's own pet: a slow machine is to get rid of them.</summary>
    private void OnPlayerEffectChange(long value)
    {
        foreach (EntityData data in Everybody())
        {
            if (data.coreData.etype is EntityType.Player or EntityType.Pet)
                data.isShowEffect = value == 1;
        }
    }

    /// <summary>Also those who are still coming.</summary>
    private EntityData[] Everybody() => [.. mEntityDatas.Values, .. mRegDatas.Values];
}

using Kestrun.Data;

namespace Kestrun;

/// <content>
/// The state of entities in the client. The client reports only the hero's movements to the server, such as rolls and
/// jumps.
/// </content>
public static partial class KxLuaWrapper
{
    /// <summary>Sets any property of an entity to an integer.</summary>
    public static void UpdateEntityProp(long eid, string prop, int value) =>
        SceneHelper.GetEntityData(eid)?.coreProp.SetProp(prop, value);

    /// <summary>Sets the speed of an entity in metres per second.</summary>
    public static bool RoleSpeed(long id, float speed)
    {
        speed = ScriptArguments.CheckNumber(speed, "speed");
        PropBaseData? property = SceneHelper.GetEntityData(id)?.coreProp.SetProp(PropDefine.speed, speed);
        return property is not null;
    }

    /// <summary>Starts a jump of an entity, by its row in the table "jump_path". 0 ends the jump.</summary>
    public static void RoleJump(long id, int jumpID) => UpdateEntityProp(id, PropDefine.jumpId, jumpID);

    /// <summary>
    /// Replaces the motion that an entity plays in a state. The new motion can be in another file. An empty motion
    /// restores the original.
    /// </summary>
    public static void RoleMotion(long id, int state, string? motion, string? path)
    {
        if (SceneHelper.GetEntityData(id) is not { } data)
            return;
        if (string.IsNullOrEmpty(motion))
            data.RevertMotion(state);
        else
            data.ChangeMotion(state, motion, path);
    }

    /// <summary>Restores all health of an entity, and revives it if it is dead.</summary>
    public static void RoleRevive(long id)
    {
        if (SceneHelper.GetEntityData(id) is not { } data)
            return;
        data.isDead = false;
        data.propertyData.SetProp(PropDefine.hp, data.coreProp.GetLongWithVariation(PropDefine.hpMax));
        data.dieHandler.ClearKiller();
    }

    /// <summary>Sets what controls an entity: 0 for the client, 1 for the server.</summary>
    public static void RoleUpdateMode(long id, int mode)
    {
        if (SceneHelper.GetEntityData(id) is not { } data || data.GetMode() == (EntityMode)mode)
            return;
        data.SetMode((EntityMode)mode);
        Scene?.SendEvent(MgrEvent.OnEntityModeChange, id);
    }

    /// <summary>Lets the hero mount or dismount.</summary>
    public static void HeroRide()
    {
        const int ON_FOOT = 0, MOUNTED = 1;
        if (SceneHelper.GetHeroData() is not { outlook.rideModelId: > 0 } hero)
            return;
        bool isMounted = hero.propertyData.GetIntProp(PropDefine.rideId, withVariation: true) != ON_FOOT;
        hero.coreProp.SetProp(PropDefine.rideId, isMounted ? ON_FOOT : MOUNTED);
    }

    /// <summary>Adds a buff to a fighter, or removes it. The client must simulate the fighter.</summary>
    public static void RoleBuff(long id, int buffID, bool isAdd)
    {
        if (GetFighter(id) is not { } fighter)
            return;
        if (isAdd)
            fighter.buffData.AddBuff(buffID);
        else
            fighter.buffData.RemoveBuff(buffID);
    }

    /// <summary>Adds a feature to a fighter, or removes it. A feature is an ability that works automatically.</summary>
    public static void RoleFeature(long id, int featureID, bool isAdd)
    {
        if (GetFighter(id) is not { } fighter)
            return;
        if (isAdd)
            fighter.featureData.AddFeature(featureID, isCosPlay: false);
        else
            fighter.featureData.RemoveFeature(featureID);
    }

    /// <summary>Gives a fighter the features that belong to a level of a skill.</summary>
    public static void AddGestSkill(long id, int skillId, int level)
    {
        foreach (int feature in EntityUtil.GetGestSkill(skillId, level)?.addFeature ?? [])
            RoleFeature(id, feature, isAdd: true);
    }

    /// <summary>Lets an entity roll (1), run quickly (2) or stop running quickly (3).</summary>
    public static void RoleSlide(long id, int type)
    {
        const int ROLL = 1;
        if (SceneHelper.GetEntityData(id) is not { } data)
            return;
        // An entity can roll several times in succession, but it can't start or stop running twice.
        if (type == data.rollHandler.type && type != ROLL)
            return;
        data.rollHandler.type = type;
        data.rollHandler.DirtyData();
    }

    /// <summary>Sets whether a fighter is ready to fight.</summary>
    public static void RoleFightState(long entityId, bool flag) => GetFighter(entityId)?.SetFightState(flag);

    /// <summary>Fades an entity out to hide it, or fades it in again.</summary>
    public static void RoleHideState(long entityId, bool isHide) =>
        SceneHelper.GetEntityData(entityId)?.SetFullyHidden(isHide);

    /// <summary>Lets the hero (the first ID) attack the same targets as another entity (the second ID).</summary>
    public static void OnSetFollowerId(long entityId, long followerId) =>
        (SceneHelper.GetEntityData(entityId) as HeroData)?.SetFollowAttack(followerId);

    /// <summary>Lets a player bend down to gather something, or get up again.</summary>
    public static void OnUpdateCollectState(long entityId, bool bState) =>
        (SceneHelper.GetEntityData(entityId) as PlayerData)?.coreProp.SetProp(PropDefine.collectState, bState);

    /// <summary>Sets the name above an entity.</summary>
    public static void OnSetEntityName(long entityId, string? name) =>
        SceneHelper.GetEntityData(entityId)?.coreProp.SetProp(PropDefine.name, name);

    /// <summary>Sets the camp that an entity belongs to. Entities of different camps can fight each other.</summary>
    public static void OnSetEntityCampId(long entityId, int campId) =>
        UpdateEntityProp(entityId, PropDefine.campId, campId);

    private static FightData? GetFighter(long id) => SceneHelper.GetEntityData(id) as FightData;
}

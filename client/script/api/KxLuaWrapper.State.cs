using Kestrun.Data;

namespace Kestrun;

/// <content>What the client keeps of an entity's state. The server hears of none of it.</content>
public static partial class KxLuaWrapper
{
    /// <summary>Gives any property a whole number.</summary>
    public static void UpdateEntityProp(long eid, string prop, int value) =>
        SceneHelper.GetEntityData(eid)?.coreProp.SetProp(prop, value);

    /// <summary>How fast somebody is, in metres a second.</summary>
    public static bool RoleSpeed(long id, float speed)
    {
        speed = ScriptArguments.Number(speed, "speed");
        return SceneHelper.GetEntityData(id)?.coreProp.SetProp(PropDefine.speed, speed) is not null;
    }

    /// <summary>Sends somebody on a way through the air, by its row in the table "jump_path"; 0 ends it.</summary>
    public static void RoleJump(long id, int jumpID) => UpdateEntityProp(id, PropDefine.jumpId, jumpID);

    /// <summary>Lets somebody show a state by another motion, perhaps out of another file; an empty one undoes it.</summary>
    public static void RoleMotion(long id, int state, string? motion, string? path)
    {
        if (SceneHelper.GetEntityData(id) is not { } data)
            return;
        if (string.IsNullOrEmpty(motion))
            data.RevertMotion(state);
        else
            data.ChangeMotion(state, motion, path);
    }

    /// <summary>Gives somebody all his life back, though he be dead.</summary>
    public static void RoleRevive(long id)
    {
        if (SceneHelper.GetEntityData(id) is not { } data)
            return;
        data.isDead = false;
        data.propertyData.SetProp(PropDefine.hp, data.coreProp.GetLongTotal(PropDefine.hpMax));
        data.dieHandler.ClearKiller();
    }

    /// <summary>Says who decides what somebody does: 0 the client, 1 the server.</summary>
    public static void RoleUpdateMode(long id, int mode)
    {
        if (SceneHelper.GetEntityData(id) is not { } data || data.GetMode() == (EntityMode)mode)
            return;
        data.SetMode((EntityMode)mode);
        Scene?.SendEvent(MgrEvent.OnEntityModeChange, id);
    }

    /// <summary>The hero mounts, or gets off.</summary>
    public static void HeroRide()
    {
        if (SceneHelper.GetHeroData() is { outlook.rideModelId: > 0 } hero)
            hero.coreProp.SetProp(PropDefine.rideId, hero.propertyData.GetIntProp(PropDefine.rideId, true) != 0 ? 0 : 1);
    }

    /// <summary>Gives a fighter a buff, where the client simulates him, or takes it away.</summary>
    public static void RoleBuff(long id, int buffID, bool isAdd)
    {
        if (GetFighter(id) is not { buffData: var buffs })
            return;
        if (isAdd)
            buffs.AddBuff(buffID);
        else
            buffs.RemoveBuff(buffID);
    }

    /// <summary>Gives a fighter a feature, which is something that he does by himself, or takes it away.</summary>
    public static void RoleFeature(long id, int featureID, bool isAdd)
    {
        if (GetFighter(id) is not { featureData: var features })
            return;
        if (isAdd)
            features.AddFeature(featureID, false);
        else
            features.RemoveFeature(featureID);
    }

    /// <summary>Gives a fighter the features that a level of a skill brings along.</summary>
    public static void AddGestSkill(long id, int skillId, int level)
    {
        foreach (int feature in EntityUtil.GetGestSkill(skillId, level)?.addFeature ?? [])
            RoleFeature(id, feature, true);
    }

    /// <summary>Lets somebody roll (1), run quickly (2) or stop that (3).</summary>
    public static void RoleSlide(long id, int type)
    {
        const int ROLL = 1;
        if (SceneHelper.GetEntityData(id) is not { rollHandler: var roll } || type != ROLL && type == roll.type)
            return;
        roll.type = type;
        roll.DirtyData();
    }

    /// <summary>Whether a fighter stands ready for a fight.</summary>
    public static void RoleFightState(long entityId, bool flag) => GetFighter(entityId)?.SetFightState(flag);

    /// <summary>Somebody hides from others, or shows himself again, and fades while he does.</summary>
    public static void RoleHideState(long entityId, bool isHide) =>
        SceneHelper.GetEntityData(entityId)?.SetHideState(isHide);

    /// <summary>The hero strikes at whomever this one attacks.</summary>
    public static void OnSetFollowerId(long entityId, long followerId) =>
        (SceneHelper.GetEntityData(entityId) as HeroData)?.SetFollowAttack(followerId);

    /// <summary>Whether a player bends down to gather something.</summary>
    public static void OnUpdateCollectState(long entityId, bool bState) =>
        (SceneHelper.GetEntityData(entityId) as PlayerData)?.coreProp.SetProp(PropDefine.collectState, bState);

    /// <summary>The name above somebody's head.</summary>
    public static void OnSetEntityName(long entityId, string? name) =>
        SceneHelper.GetEntityData(entityId)?.coreProp.SetProp(PropDefine.name, name);

    /// <summary>On whose side somebody is. Fights are between camps.</summary>
    public static void OnSetEntityCampId(long entityId, int campId) =>
        UpdateEntityProp(entityId, PropDefine.campId, campId);

    private static FightData? GetFighter(long id) => SceneHelper.GetEntityData(id) as FightData;
}

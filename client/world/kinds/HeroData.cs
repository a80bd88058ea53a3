using System.Globalization;
using System.Numerics;

namespace Kestrun.Data;

/// <summary>The data of the player's own hero. It includes the joystick, and scripts receive all its properties.</summary>
public sealed class HeroData(BaseCoreData coreData) : PlayerData(coreData, PropNotifyType.ALL)
{
    /// <summary>The previous direction of the joystick.</summary>
    public Vector3 preStickDirection;
    public readonly StickData stickData = new();
    public readonly JumpPartData jumpPartData = new();
    /// <summary>True if the hero must not move, because of a script or during a teleport.</summary>
    public bool isLocked;
    /// <summary>True if the hero's skills keep their target.</summary>
    public bool isSkillLock = GlobalContext.performManager.GetSetting(Setting.SKILL_LOCK_TYPE, 1) == 1;

    private Vector3 mStickDirection;
    private long mFollowAttackID;

    private static PlayerInfo Player => GlobalContext.loginManager.playerInfo;

    public Vector3 stickDirection
    {
        get => mStickDirection;
        set
        {
            stickData.value = value;
            stickData.DirtyData();
            mStickDirection = value;
        }
    }

    /// <summary>Makes the hero walk on after an interruption, if the player still holds the joystick.</summary>
    public void ResumeWalk()
    {
        if (stickData.IsHaveDir())
            stickData.DirtyData();
    }

    /// <summary>Allows the hero to move again.</summary>
    public void UnlockMovement()
    {
        isLocked = false;
        ResumeWalk();
    }

    /// <summary>
    /// True once the next scene has accepted the hero. The player's record then has the state that the next scene has
    /// sent. Messages that still arrive from the old scene must not overwrite it.
    /// </summary>
    private static bool isRecordNewer => GlobalContext.protoManager.specialPaused;

    public override int[]? magicalList
    {
        set
        {
            base.magicalList = value;
            Player.magicalList = value;
        }
    }

    /// <summary>Saves changed properties in the player's record, so that the hero has them in the next scene.</summary>
    public void SaveToPlayerRecord(Dictionary<string, object?> props)
    {
        if (isRecordNewer)
            return;
        // A hero that rides also rides in the next scene. All other activities end with the scene, so they must not be in
        // the record.
        foreach (string activity in PropDefine.activities)
        {
            if (activity == PropDefine.rideId)
                continue;
            // The record may still have the activity with which the hero arrived. After a change, that value is outdated.
            bool hasChanged = props.Remove(activity);
            if (hasChanged)
                Player.props?.Remove(activity);
        }
        Player.UpdateProps(props);
    }

    public override void SetServerProp(string name, object value)
    {
        if (!isRecordNewer)
            Player.UpdateProp(name, value);
        base.SetServerProp(name, value);
    }

    public override void OnCreate()
    {
        base.OnCreate();
        isShowEffect = true;
        AddData(stickData);
        AddData(jumpPartData);
        // Scripts receive the experience after every assignment, even if the number is the same.
        coreProp.GetProp(PropDefine.exp)!.alwaysUpdate = true;
        // The server sends changes of the hero's properties by itself, so the client never has to request them.
        coreProp.SetUseLocal(true);
        // Scripts also receive all properties of a transformation.
        changeProp.SetNotifyType(PropNotifyType.ALL);
        // While aysnState is true, every change of the position or the direction calls the handlers.
        coreData.posData.aysnState = true;
        coreData.forwardData.aysnState = true;
    }

    public override void ParseProp(Dictionary<string, object?>? props)
    {
        // Handlers of the new health read isDead, so it is set first.
        if (props?.GetValueOrDefault(PropDefine.hp) is { } hp)
            isDead = Convert.ToInt64(hp, CultureInfo.InvariantCulture) <= 0;
        base.ParseProp(props);
    }

    /// <summary>Also applies the properties and features in the player's record.</summary>
    public override void UpdatePropData()
    {
        ParseProp(Player.props);
        featureData.InitList(Player.features);
        base.UpdatePropData();
    }

    /// <summary>Saves the hero's current features in the player's record.</summary>
    public void UpdateFeaturesList() => Player.features = featureData.GetFeatureList();

    /// <summary>Returns whether the hero attacks the same targets as this entity.</summary>
    public bool IsFollowAttack(long id) => id == mFollowAttackID;
    public void SetFollowAttack(long id) => mFollowAttackID = id;
    public void SetFightTarget(long id) => coreProp.SetProp(PropDefine.fightID, id);

    /// <summary>Also shows the player how much health was restored.</summary>
    public override void OnUpdateReversion()
    {
        if (isDead || !IsSingleMode() || !scene.oldAsynMode)
            return;
        int restored = (int)RestoreHealthIfDue();
        if (restored > 0)
            damage.Trigger(DamageType.CURE, id, restored, isShake: false);
    }

    public override void Loop()
    {
        base.Loop();
        if (buffData.IsNeedAsyn())
            buffData.DirtyData();
    }
}

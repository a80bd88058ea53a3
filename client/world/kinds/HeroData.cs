using System.Globalization;
using System.Numerics;

namespace Kestrun.Data;

/// <summary>The player's own hero: he hears of all his properties, and his joystick is part of the data.</summary>
public sealed class HeroData(BaseCoreData coreData) : PlayerData(coreData, PropNotifyType.ALL)
{
    /// <summary>The joystick's direction before this one.</summary>
    public Vector3 preStickDirection;
    public readonly StickData stickData = new();
    public readonly JumpPartData jumpPartData = new();
    /// <summary>The scripts hold him.</summary>
    public bool isLocked;
    /// <summary>His skills keep their target.</summary>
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

    /// <summary>He may go again. If the player has held the stick all the while, he walks on.</summary>
    public void WalkOn()
    {
        if (stickData.IsHaveDir())
            stickData.DirtyData();
    }

    /// <summary>Whoever held him lets him go.</summary>
    public void Unlock()
    {
        isLocked = false;
        WalkOn();
    }

    // The player's record remembers what the server says of him here for the next scene. Once that has let him in, it has told anew
    // how he is, and what is still heard here is older.

    private static bool isExpectedElsewhere => GlobalContext.protoManager.specialPaused;

    public override int[]? magicalList
    {
        set
        {
            base.magicalList = value;
            Player.magicalList = value;
        }
    }

    /// <summary>He rides on there. Nothing else that he does here goes on, nor what he did when he came into the game.</summary>
    public void Remember(Dictionary<string, object?> news)
    {
        if (isExpectedElsewhere)
            return;
        foreach (string deed in PropDefine.deeds)
            if (deed != PropDefine.rideId && news.Remove(deed))
                Player.props?.Remove(deed);
        Player.UpdateProps(news);
    }

    public override void SetVital(string name, object value)
    {
        if (!isExpectedElsewhere)
            Player.UpdateProp(name, value);
        base.SetVital(name, value);
    }

    public override void OnCreate()
    {
        base.OnCreate();
        isShowEffect = true;
        AddData(stickData);
        AddData(jumpPartData);
        coreProp.GetProp(PropDefine.exp)!.alwaysUpdate = true;
        coreProp.SetUseLocal(true);
        changeProp.SetNotifyType(PropNotifyType.ALL);
        coreData.posData.aysnState = true;
        coreData.forwardData.aysnState = true;
    }

    public override void ParseProp(Dictionary<string, object?>? props)
    {
        // Whoever hears of his life finds him dead or alive already.
        if (props?.GetValueOrDefault(PropDefine.hp) is { } hp)
            isDead = Convert.ToInt64(hp, CultureInfo.InvariantCulture) <= 0;
        base.ParseProp(props);
    }

    /// <summary>What the player's record knows of him counts as well.</summary>
    public override void UpdatePropData()
    {
        ParseProp(Player.props);
        featureData.InitList(Player.features);
        base.UpdatePropData();
    }

    /// <summary>Lets the player's record know the features that the hero has now.</summary>
    public void UpdateFeaturesList() => Player.features = featureData.GetFeatureList();

    /// <summary>The hero takes on whom this one attacks.</summary>
    public bool IsFollowAttack(long id) => id == mFollowAttackID;
    public void SetFollowAttack(long id) => mFollowAttackID = id;
    public void SetFightTarget(long id) => coreProp.SetProp(PropDefine.fightID, id);

    /// <summary>The player sees how much he gets back.</summary>
    public override void OnUpdateReversion()
    {
        if (isDead || !IsSingleMode() || !scene.oldAsynMode)
            return;
        if ((int)Recover() is > 0 and var gain)
            damage.Trigger(DamageType.CURE, id, gain, false);
    }

    public override void Loop()
    {
        base.Loop();
        if (buffData.IsNeedAsyn())
            buffData.DirtyData();
    }
}

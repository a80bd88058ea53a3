using System.Numerics;

namespace Kestrun.Data;

/// <summary>The player's own hero: he hears of all his properties, and his joystick is part of the data.</summary>
public sealed class HeroData(BaseCoreData coreData) : PlayerData(coreData)
{
    /// <summary>The joystick's direction before this one.</summary>
    public Vector3 preStickDirection;
    public readonly StickData stickData = new();
    public readonly JumpPartData jumpPartData = new();
    /// <summary>The scripts hold him.</summary>
    public bool isLocked;
    /// <summary>His skills keep their target.</summary>
    public bool isSkillLock;

    private Vector3 mStickDirection;
    private long mFollowAttackID;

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

    /// <summary>The hero takes on whom this one attacks.</summary>
    public bool IsFollowAttack(long id) => id == mFollowAttackID;
    public void SetFollowAttack(long id) => mFollowAttackID = id;
    public void SetFightTarget(long id) => coreProp.SetProp(PropDefine.fightID, id);

    /// <summary>Lets the player's record know the features that the hero has now.</summary>
    public void UpdateFeaturesList() => throw new NotImplementedException();
}

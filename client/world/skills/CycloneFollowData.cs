using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>While the skill lasts, its user moves to the point that the player taps.</summary>
public class CycloneFollowData : SpecialSkillData
{
    private const float DEFAULT_SPEED = 5;

    protected readonly float mMoveSpeed = DEFAULT_SPEED;
    private FightData? mFightData;

    public override float Speed => mMoveSpeed;

    /// <param name="configData">The speed in metres per second, or 0 for the normal speed of the skill's user.</param>
    public CycloneFollowData(BaseCoreData coreData, JToken? configData) : base(coreData, configData)
    {
        if (configData is JArray { Count: > 0 })
            mMoveSpeed = GetConfigNumber(0);
        if (mMoveSpeed == 0 && coreData.parent is EntityData data)
            mMoveSpeed = data.coreProp.GetFloatProp(PropDefine.speed, withVariation: true);
    }

    public override void OnCreate()
    {
        base.OnCreate();
        mFightData = GetFighterMovedBySkill();
        mFightData?.clickData.Bind(OnClick);
    }

    public override void Destroy()
    {
        base.Destroy();
        if (mFightData is null)
            return;
        mFightData.moveHandler.StopMove();
        mFightData.clickData.UnBind(OnClick);
    }

    protected override FightData? GetFighterMovedBySkill() => parent as FightData;

    /// <summary>Makes the fighter move to a tapped point. Ignores the end of the walk, which calls the same handler.</summary>
    private void OnClick(KxData data)
    {
        if (data is ClickData { type: not ClickData.ENDED } click)
            mFightData?.moveHandler.SetTaget(click.targetPos, mMoveSpeed);
    }
}

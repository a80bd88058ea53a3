using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>As long as the skill lasts, its user goes to wherever the player taps.</summary>
public class CycloneFollowData : SpecialSkillData
{
    private const float USUAL_SPEED = 5;

    protected readonly float mMoveSpeed = USUAL_SPEED;
    private FightData? mFightData;

    public override float Speed => mMoveSpeed;

    /// <param name="configData">The speed, or 0 for the user's own.</param>
    public CycloneFollowData(BaseCoreData coreData, JToken? configData) : base(coreData, configData)
    {
        if (configData is JArray { Count: > 0 })
            mMoveSpeed = GetNumber(0);
        if (mMoveSpeed == 0 && coreData.parent is EntityData data)
            mMoveSpeed = data.coreProp.GetFloatProp(PropDefine.speed, true);
    }

    public override void OnCreate()
    {
        base.OnCreate();
        mFightData = FindWalker();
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

    protected override FightData? FindWalker() => parent as FightData;

    /// <summary>A walk that was stopped is no tap.</summary>
    private void OnClick(KxData data)
    {
        if (data is ClickData { type: not 1 } click)
            mFightData?.moveHandler.SetTaget(click.targetPos, mMoveSpeed);
    }
}

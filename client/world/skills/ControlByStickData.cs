using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>As long as the skill lasts, the hero goes where the joystick points, or to where the player taps.</summary>
public sealed class ControlByStickData : SpecialSkillData
{
    private const float USUAL_SPEED = 5;

    private readonly float mMoveSpeed = USUAL_SPEED;
    private HeroData? mHero;

    /// <param name="configData">The speed, or 0 for the hero's own.</param>
    public ControlByStickData(BaseCoreData coreData, JToken? configData) : base(coreData, configData)
    {
        if (configData is JArray)
            mMoveSpeed = GetNumber(0);
        if (mMoveSpeed == 0 && coreData.parent is EntityData data)
            mMoveSpeed = data.coreProp.GetFloatProp(PropDefine.speed, true);
    }

    public override void OnCreate()
    {
        base.OnCreate();
        mHero = parent as HeroData;
        if (mHero is null)
            return;
        mHero.aoiSkillData.canMove = 1;
        mHero.clickData.Bind(OnHeroClick);
    }

    public override void Loop()
    {
        base.Loop();
        if (mHero is not null && mHero.stickData.IsHaveDir())
            mHero.moveHandler.SetDir(mHero.stickDirection, mMoveSpeed);
    }

    public override void Destroy()
    {
        base.Destroy();
        if (mHero is null)
            return;
        mHero.moveHandler.StopMove();
        mHero.clickData.UnBind(OnHeroClick);
    }

    /// <summary>A walk that was stopped is no tap.</summary>
    private void OnHeroClick(KxData data)
    {
        if (data is ClickData { type: not 1 } click)
            mHero?.moveHandler.SetTaget(click.targetPos, mMoveSpeed);
    }
}

using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Ends the cooldown of a skill, or lets all of them run faster: by the heartbeat divided by the value.
/// </summary>
public sealed class SkillCDBuffEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
    public override void Excute()
    {
        base.Excute();
        if (effectType == BuffEffectType.SpeedUpCD)
            LetNewestPrevail(IsRival);
        else
            mSelfData.skillCDData.Change(ToInt(effectValue), CDHandleType.CLEAR);
    }

    public override void Destroy()
    {
        if (effectType == BuffEffectType.SpeedUpCD && !LetNewestPrevail(IsRival))
            mSelfData.skillCDData.SpeedUp(1, CDHandleType.SPEED);
    }

    protected override void Prevail() =>
        mSelfData.skillCDData.SpeedUp(mConfig.heartbeat / ToFloat(effectValue), CDHandleType.SPEED);

    private static bool IsRival(BuffEffect other) => other.effectType == BuffEffectType.SpeedUpCD;
}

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

    /// <summary>By nothing nobody can divide: then they run as always.</summary>
    protected override void Prevail() => mSelfData.skillCDData.SpeedUp(
        ToFloat(effectValue) is > 0 and var part ? mConfig.heartbeat / part : 1, CDHandleType.SPEED);

    private static bool IsRival(BuffEffect other) => other.effectType == BuffEffectType.SpeedUpCD;
}

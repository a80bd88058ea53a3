using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Ends the cooldown of one skill, or changes the speed of all cooldowns of the fighter. The speed factor is the
/// effect's heartbeat in seconds, divided by its value.
/// </summary>
public sealed class SkillCDBuffEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
    public override void Excute()
    {
        base.Excute();
        // Several buffs may change the speed. ApplyNewestEffect finds the newest one and calls its ApplyOverOlderEffects.
        if (effectType == BuffEffectType.SpeedUpCD)
            ApplyNewestEffect(ChangesCooldownSpeed);
        else
            mSelfData.skillCDData.Change(ToInt(effectValue), CDHandleType.CLEAR);
    }

    public override void Destroy()
    {
        if (effectType != BuffEffectType.SpeedUpCD)
            return;
        bool isStillChanged = ApplyNewestEffect(ChangesCooldownSpeed);
        if (!isStillChanged)
            mSelfData.skillCDData.SpeedUp(factor: 1, CDHandleType.SPEED);
    }

    /// <summary>Sets the speed of the cooldowns. If the effect's value isn't above 0, they run at normal speed.</summary>
    protected override void ApplyOverOlderEffects()
    {
        float value = ToFloat(effectValue);
        // For this effect, the tables define the speed by two numbers: the heartbeat, divided by the value.
        float factor = value > 0 ? mConfig.heartbeat / value : 1;
        mSelfData.skillCDData.SpeedUp(factor, CDHandleType.SPEED);
    }

    private static bool ChangesCooldownSpeed(BuffEffect other) => other.effectType == BuffEffectType.SpeedUpCD;
}

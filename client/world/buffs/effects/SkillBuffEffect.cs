using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>Makes one skill or all skills of a type stronger, or replaces a skill.</summary>
public sealed class SkillBuffEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
    /// <summary>The skill or the type of skills that the effect changes.</summary>
    private int mGestSkill;
    private float mPower;

    public override void Excute()
    {
        base.Excute();
        mGestSkill = ToInt(effectValue);
        mPower = ToFloat(mConfig.effectValue2);
        switch (effectType)
        {
            case BuffEffectType.ChangeSkill:
                // Several buffs may replace the same skill. Only the newest of them applies.
                ApplyNewestEffect(ReplacesSameSkill);
                break;
            case BuffEffectType.AddSkillPower:
                mSelfData.gestData.AddSkillPower(mGestSkill, mPower);
                break;
            case BuffEffectType.AddTypeSkillPower:
                // For this effect, the number is a type of skills instead of one skill.
                mSelfData.gestData.AddTypePower(mGestSkill, mPower);
                break;
        }
    }

    public override void Destroy()
    {
        // gestData has all changes of the fighter's skills by buffs.
        switch (effectType)
        {
            case BuffEffectType.ChangeSkill:
                // Other buffs may still replace the same skill. In this case, the newest of them applies now.
                bool isStillReplaced = ApplyNewestEffect(ReplacesSameSkill);
                if (!isStillReplaced)
                    mSelfData.gestData.RemoveSkill(mGestSkill);
                break;
            case BuffEffectType.AddSkillPower:
                mSelfData.gestData.RemoveSkillPower(mGestSkill, mPower);
                break;
            case BuffEffectType.AddTypeSkillPower:
                mSelfData.gestData.RemoveTypePower(mGestSkill, mPower);
                break;
        }
    }

    protected override void ApplyOverOlderEffects() => mSelfData.gestData.ChangeSkill(mGestSkill, ToInt(mConfig.effectValue2));

    /// <summary>Returns whether the other effect replaces the same skill as this one.</summary>
    private bool ReplacesSameSkill(BuffEffect other) =>
        other is SkillBuffEffect { effectType: BuffEffectType.ChangeSkill } effect && effect.mGestSkill == mGestSkill;
}

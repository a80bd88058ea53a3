using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>Makes skills stronger, one or all of a type, or puts another skill in the place of one.</summary>
public sealed class SkillBuffEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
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
                LetNewestPrevail(IsRival);
                break;
            case BuffEffectType.AddSkillPower:
                mSelfData.gestData.AddSkillPower(mGestSkill, mPower);
                break;
            case BuffEffectType.AddTypeSkillPower:
                mSelfData.gestData.AddTypePower(mGestSkill, mPower);
                break;
        }
    }

    public override void Destroy()
    {
        switch (effectType)
        {
            case BuffEffectType.ChangeSkill:
                if (!LetNewestPrevail(IsRival))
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

    protected override void Prevail() => mSelfData.gestData.ChangeSkill(mGestSkill, ToInt(mConfig.effectValue2));

    /// <summary>It puts a skill in the same place.</summary>
    private bool IsRival(BuffEffect other) =>
        other is SkillBuffEffect { effectType: BuffEffectType.ChangeSkill } rival && rival.mGestSkill == mGestSkill;
}

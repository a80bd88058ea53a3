using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>
/// As long as the skill lasts, the hero runs on, and the joystick turns him no faster than the table says.
/// </summary>
public class ForwardControlData : SpecialSkillData
{
    private readonly float mSpeed;
    /// <summary>Degrees a second.</summary>
    private readonly float mMaxAnglePreS;

    /// <param name="configData">The speed, and the most degrees that he turns in a second.</param>
    public ForwardControlData(BaseCoreData coreData, JToken? configData) : base(coreData, configData)
    {
        mSpeed = GetNumber(0);
        mMaxAnglePreS = GetNumber(1);
        RegTrigger(SkillTriggerType.OnSkillEnd, OnSkillOver);
    }

    public override float Speed => mSpeed;

    /// <summary>Seconds since the last loop; before the first one, those of the frame.</summary>
    public float deltaTime => mLastLoopTime == 0 ? Time.Delta : (float)(Time.ExactNow - mLastLoopTime);

    public override void Loop()
    {
        base.Loop();
        if (parent is not HeroData hero)
            return;
        if (hero.stickDirection != default)
            Turn(hero, hero.stickDirection);
        hero.moveHandler.SetDir(mCoreData.forward, mSpeed);
        mLastLoopTime = Time.ExactNow;
    }

    protected override FightData? FindWalker() => parent as HeroData;

    private void Turn(HeroData hero, Vector3 direction)
    {
        float angle = Angles.Between(direction, mCoreData.forward);
        if (angle > 0)
            hero.rotateHandler.SetRotation(Angles.Blend(
                mCoreData.rotation, Angles.Look(direction, Vector3.UnitY), mMaxAnglePreS * deltaTime / angle));
    }

    private void OnSkillOver(KxData? data) => (parent as HeroData)?.moveHandler.SetDir(default, mSpeed);
}

using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>While the skill lasts, the hero keeps running. The joystick turns the hero at a limited speed.</summary>
public class ForwardControlData : SpecialSkillData
{
    private readonly float mSpeed;
    /// <summary>The maximum turning speed, in degrees per second.</summary>
    private readonly float mMaxAnglePreS;

    /// <param name="configData">The speed in metres per second, and the maximum turning speed in degrees per second.</param>
    public ForwardControlData(BaseCoreData coreData, JToken? configData) : base(coreData, configData)
    {
        mSpeed = GetConfigNumber(0);
        mMaxAnglePreS = GetConfigNumber(1);
        RegTrigger(SkillTriggerType.OnSkillEnd, OnSkillOver);
    }

    public override float Speed => mSpeed;

    /// <summary>Seconds since the last loop. Before the first loop, the length of the frame.</summary>
    public float deltaTime => mLastLoopTime == 0 ? Time.Delta : (float)(Time.ExactNow - mLastLoopTime);

    public override void Loop()
    {
        base.Loop();
        if (parent is not HeroData hero)
            return;
        if (hero.stickDirection != default)
            TurnHero(hero, hero.stickDirection);
        hero.moveHandler.SetDir(mCoreData.forward, mSpeed);
        mLastLoopTime = Time.ExactNow;
    }

    protected override FightData? GetFighterMovedBySkill() => parent as HeroData;

    /// <summary>Turns the hero to a direction, as far as the turning speed allows in this frame.</summary>
    private void TurnHero(HeroData hero, Vector3 direction)
    {
        float angle = Angles.GetAngle(direction, mCoreData.forward);
        if (angle > 0)
        {
            Quaternion target = Angles.LookRotation(direction, Vector3.UnitY);
            // The part of the angle by which the hero can turn in this frame. If it is above 1, the hero turns all the way.
            float share = mMaxAnglePreS * deltaTime / angle;
            hero.rotateHandler.SetRotation(Angles.Interpolate(mCoreData.rotation, target, share));
        }
    }

    private void OnSkillOver(KxData? data) => (parent as HeroData)?.moveHandler.SetDir(default, mSpeed);
}

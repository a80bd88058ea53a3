using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>While the skill lasts, the joystick moves the hero without turning it.</summary>
/// <param name="configData">The speed in metres per second.</param>
public sealed class MoveRotateData(BaseCoreData coreData, JToken? configData) : SpecialSkillData(coreData, configData)
{
    public override float Speed => GetConfigNumber(0);

    public override void OnCreate()
    {
        base.OnCreate();
        SetFacesMoveDirection(false);
    }

    public override void Loop()
    {
        base.Loop();
        if (parent is HeroData hero)
            hero.moveHandler.SetDir(hero.stickDirection, Speed);
    }

    public override void Destroy()
    {
        if (parent is HeroData hero)
            hero.moveHandler.SetDir(default, Speed);
        SetFacesMoveDirection(true);
        base.Destroy();
    }

    protected override FightData? GetFighterMovedBySkill() => parent as HeroData;

    /// <summary>
    /// Sets whether the fighter turns in the direction in which it moves. This is needed for all fighters with this
    /// skill, even if the server moves them.
    /// </summary>
    private void SetFacesMoveDirection(bool isOn)
    {
        if (parent is FightData fighter)
            fighter.moveHandler.isFaceOn = isOn;
    }
}

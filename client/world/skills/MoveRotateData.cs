using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>As long as the skill lasts, the hero moves where the joystick points without turning there.</summary>
/// <param name="configData">The speed.</param>
public sealed class MoveRotateData(BaseCoreData coreData, JToken? configData) : SpecialSkillData(coreData, configData)
{
    public override float Speed => GetNumber(0);

    public override void OnCreate()
    {
        base.OnCreate();
        LookAhead(false);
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
        LookAhead(true);
        base.Destroy();
    }

    protected override FightData? FindWalker() => parent as HeroData;

    /// <summary>Others too look where they did, while the server has them go.</summary>
    private void LookAhead(bool isOn)
    {
        if (parent is FightData fighter)
            fighter.moveHandler.isFaceOn = isOn;
    }
}

using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>As long as the skill lasts, the hero moves where the joystick points without turning there.</summary>
/// <param name="configData">The speed.</param>
public sealed class MoveRotateData(BaseCoreData coreData, JToken? configData) : SpecialSkillData(coreData, configData)
{
    public override void Loop()
    {
        base.Loop();
        if (parent is not HeroData hero)
            return;
        hero.moveHandler.isFaceOn = false;
        hero.moveHandler.SetDir(hero.stickDirection, GetNumber(0));
    }

    public override void Destroy()
    {
        if (parent is HeroData hero)
            hero.moveHandler.isFaceOn = true;
        base.Destroy();
    }
}

using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>
/// While the skill lasts, the hero moves in the direction of the joystick, or to the point that the player taps.
/// </summary>
public sealed class ControlByStickData(BaseCoreData coreData, JToken? configData)
    : CycloneFollowData(coreData, configData)
{
    public override void Loop()
    {
        base.Loop();
        if (parent is HeroData hero && hero.stickData.IsHaveDir())
            hero.moveHandler.SetDir(hero.stickDirection, mMoveSpeed);
    }

    protected override FightData? GetFighterMovedBySkill() => parent as HeroData;
}

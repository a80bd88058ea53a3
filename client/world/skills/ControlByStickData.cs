using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>As long as the skill lasts, the hero goes where the joystick points, or to where the player taps.</summary>
public sealed class ControlByStickData(BaseCoreData coreData, JToken? configData)
    : CycloneFollowData(coreData, configData)
{
    public override void Loop()
    {
        base.Loop();
        if (parent is HeroData hero && hero.stickData.IsHaveDir())
            hero.moveHandler.SetDir(hero.stickDirection, mMoveSpeed);
    }

    protected override FightData? FindWalker() => parent as HeroData;
}

using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Journeys;

/// <summary>What the player sees of his hero.</summary>
public sealed class HeroJourney : WindowJourney
{
    private const string LEVEL = "valley/own/portrait/level/number";

    [WindowFact]
    public void The_hero_stands_in_the_valley_and_goes_where_he_is_led_and_what_he_gains_there_stays_his()
    {
        HeroEntity hero = EnterValley(isOnline: false);
        SavePicture("hero stands");
        Vector3 start = hero.position;
        GlobalContext.sceneManager.JoystickControl(-Vector3.UnitZ);
        Step(15);
        SavePicture("hero runs");
        Assert.True(hero.IsStateOn(State.RUN) && hero.position.Z < start.Z - 0.5f);
        GlobalContext.sceneManager.JoystickControl(Vector3.Zero);
        hero.MoveToPoint(start, false, false);
        Until(() => hero.IsStateOn(State.STAND), "the end of his way");
        Assert.True(Vector3.Distance(start, hero.position) < 0.2f);

        // As three rams bring him on.
        Assert.True(GlobalContext.luaManager.Machine!.Run("for _ = 1, 3 do require('offline.experience').gain({ row = 21 }) end"));
        Step(15);
        SavePicture("hero rises");
        Assert.Equal(("2", "1100"), (GetText(LEVEL), GetText("valley/own/figure")));
        Click("valley/menu");
        WaitForWindow("menu");
        Click("menu/panel/heroes");
        WaitForWindow("roles");
        Assert.Contains("2", GetText("roles/panel/roles/view/rows/row/about"));
        Press(Key.Enter);
        WaitForWindow("valley");
        Until(() => GetText(LEVEL) == "2" && GetText("valley/own/figure") == "1100", "his strength");
    }
}

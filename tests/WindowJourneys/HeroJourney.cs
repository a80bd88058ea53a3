/*
 * Plays one offline session in which a hero runs and walks back, gains a level, and is entered
 * again through the role list. The steps run in one game and build on each other: the walk back
 * needs the position noted at the start, and the last check needs the level gained before the menu
 * was opened.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Journeys;

public sealed class HeroJourney : WindowJourney
{
    private const string LEVEL = "valley/own/portrait/level/number", HEALTH = "valley/own/figure";

    [WindowFact]
    public void The_hero_walks_and_keeps_its_new_level_after_the_next_login()
    {
        HeroEntity hero = EnterValley(isOnline: false);
        SavePicture("hero stands");
        Vector3 start = hero.position;
        GlobalContext.sceneManager.JoystickControl(-Vector3.UnitZ);
        Step(15);
        SavePicture("hero runs");
        Assert.True(hero.IsStateOn(State.RUN) && hero.position.Z < start.Z - 0.5f);
        GlobalContext.sceneManager.JoystickControl(Vector3.Zero);
        // The joystick is set to zero before this, and the hero then has to end within 0.2 of its
        // first position.
        hero.MoveToPoint(start, isForce: false, isIngroneObstruct: false);
        Until(() => hero.IsStateOn(State.STAND), "the way back");
        Assert.True(Vector3.Distance(start, hero.position) < 0.2f);

        // The experience for three mossrams is enough for level 2, which adds 100 to the health of 1000.
        HeroControl.RunScript("for _ = 1, 3 do require('offline.experience').gain({ row = 21 }) end");
        Step(15);
        SavePicture("hero reaches a new level");
        Assert.Equal("2", GetText(LEVEL));
        Assert.Equal("1100", GetText(HEALTH));

        Click("valley/menu");
        WaitForWindow("menu");
        Click("menu/panel/heroes");
        WaitForWindow("roles");
        Assert.Contains("2", GetText("roles/panel/roles/view/rows/row/about"));
        Press(Key.Enter);
        WaitForWindow("valley");
        // Waits for both texts together, so labels that are filled some frames after the window
        // opens don't fail the test.
        Until(() => GetText(LEVEL) == "2" && GetText(HEALTH) == "1100", "the new level");
    }
}

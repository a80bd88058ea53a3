/*
 * Steers the hero by the scene manager's joystick call instead of keys, then orders him straight
 * back to his first position.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Journeys;

/// <summary>What the player sees of his hero.</summary>
public sealed class HeroJourney : WindowJourney
{
    [WindowFact]
    public void The_hero_stands_in_the_valley_and_goes_where_he_is_led()
    {
        HeroEntity hero = EnterValley(isOnline: false);
        Picture("hero stands");
        Vector3 start = hero.position;
        GlobalContext.sceneManager.JoystickControl(-Vector3.UnitZ);
        Step(15);
        Picture("hero runs");
        // From Z = 1, for example, he must have got below 0.5 while still running.
        Assert.True(hero.IsStateOn(State.RUN) && hero.position.Z < start.Z - 0.5f);
        // A zero direction lets go of the joystick before the next order.
        GlobalContext.sceneManager.JoystickControl(Vector3.Zero);
        hero.MoveToPoint(start, false, false);
        Until(() => hero.IsStateOn(State.STAND), "the end of his way");
        Assert.True(Vector3.Distance(start, hero.position) < 0.2f);
    }
}

using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Entity;

namespace Kestrun.Journeys;

/// <summary>What the player sees of the places.</summary>
public sealed class ValleyJourney : WindowJourney
{
    [WindowFact]
    public void Who_plays_alone_makes_a_hero_once_and_finds_him_again()
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        WaitForWindow("login");
        SavePicture("login alone");
        WaitUntilSteady();
        Press(Key.Enter);
        WaitForWindow("create");
        WaitUntilSteady();
        TypeText("Wren");
        Press(Key.Enter);
        Until(() => SceneObject.Find("Canvas").OrNull()?.ActiveInHierarchy == true, "the loading picture");
        Step(3);
        SavePicture("on the way");
        WaitForWindow("valley");
        SavePicture("behind the curtain");
        Until(() => SceneObject.Find("Curtain") == null, "the view");
        SavePicture("valley alone");
        Press(Key.Tab);
        Until(() => IsShown("valley/target"), "a foe");
        WaitUntilSteady();

        KxLuaHelper.DoSchemeChangeScene(5001, 0, 0, 0, 0);
        WaitForScene("hollow");
        WaitForWindow("valley");
        Step(20);
        SavePicture("hollow");

        GoToHeroes();
        Assert.Equal("Wren", GetText("roles/panel/roles/view/rows/row/name"));
        // A new one begins where everybody does; after that each goes on where he was himself.
        Press(Key.Down);
        Press(Key.Enter);
        WaitForWindow("create");
        TypeText("Ash");
        Press(Key.Enter);
        HeroEntity hero = UntilPlaying(VALLEY);
        Vector3 start = MathHelper.ToVector3(ConfigHelper.GetMap(VALLEY)!.spawnPos![0]);
        Assert.InRange(Vector3.Distance(start, hero.position), 0, 0.5f);
        hero.UpdateToPoint(start + new Vector3(0, 0, 3));
        Step(5);
        Vector3 last = hero.position;

        GoToHeroes();
        Press(Key.Up);
        Press(Key.Enter);
        UntilPlaying(HOLLOW);
        GoToHeroes();
        // Who was played last is marked.
        Press(Key.Down);
        Press(Key.Enter);
        Assert.InRange(Vector3.Distance(last, UntilPlaying(VALLEY).position), 0, 0.5f);
    }

    private void GoToHeroes()
    {
        Press(Key.Escape);
        WaitForWindow("menu");
        WaitUntilSteady();
        Click("menu/panel/heroes");
        WaitForWindow("roles");
    }

    private HeroEntity UntilPlaying(int place)
    {
        WaitForPlace(place);
        WaitForWindow("valley");
        return GlobalContext.sceneManager.GetObjectById<HeroEntity>(GlobalContext.sceneManager.GetHeroID())!;
    }
}

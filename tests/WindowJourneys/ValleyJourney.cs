using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Entity;

namespace Kestrun.Journeys;

public sealed class ValleyJourney : WindowJourney
{
    [WindowFact]
    public void In_single_player_each_hero_continues_where_it_was()
    {
        GlobalConstant.IS_NETWORK = false;
        CreateFirstHero();
        RequestPlaceChange(HOLLOW);
        WaitForScene("hollow");
        WaitForWindow("valley");
        Step(20);
        SavePicture("hollow");

        // A new hero begins in the valley, where all heroes begin.
        OpenRoleWindow();
        Assert.Equal("Wren", GetText("roles/panel/roles/view/rows/row/name"));
        Press(Key.Down);
        Press(Key.Enter);
        WaitForWindow("create");
        TypeText("Ash");
        Press(Key.Enter);
        HeroEntity ash = WaitForGame(VALLEY);
        Vector3 start = MathHelper.ToVector3(ConfigHelper.GetMap(VALLEY)!.spawnPos![0]);
        Assert.InRange(Vector3.Distance(start, ash.position), 0, 0.5f);
        ash.UpdateToPoint(start + new Vector3(0, 0, 3));
        Step(5);
        Vector3 ashPosition = ash.position;

        // The first hero is still in the hollow.
        OpenRoleWindow();
        Press(Key.Up);
        Press(Key.Enter);
        WaitForGame(HOLLOW);

        // The window selects the hero that was played last, so the other one is below it.
        OpenRoleWindow();
        Press(Key.Down);
        Press(Key.Enter);
        Assert.InRange(Vector3.Distance(ashPosition, WaitForGame(VALLEY).position), 0, 0.5f);
    }

    /// <summary>Goes from the login to the valley, with pictures of what the player sees on the way.</summary>
    private void CreateFirstHero()
    {
        StartGame();
        WaitForWindow("login");
        SavePicture("single-player login");
        WaitUntilSteady();
        Press(Key.Enter);
        WaitForWindow("create");
        WaitUntilSteady();
        TypeText("Wren");
        Press(Key.Enter);
        Until(() => SceneObject.Find("Canvas").OrNull()?.ActiveInHierarchy == true, "the loading picture");
        Step(3);
        SavePicture("loading");
        WaitForWindow("valley");
        SavePicture("behind the curtain");
        Until(() => SceneObject.Find("Curtain") == null, "the view of the valley");
        SavePicture("single-player valley");
        Press(Key.Tab);
        Until(() => IsShown("valley/target"), "a target");
        WaitUntilSteady();
    }

    private void OpenRoleWindow()
    {
        Press(Key.Escape);
        WaitForWindow("menu");
        WaitUntilSteady();
        Click("menu/panel/heroes");
        WaitForWindow("roles");
    }

    private HeroEntity WaitForGame(int place)
    {
        WaitForPlace(place);
        WaitForWindow("valley");
        return GlobalContext.sceneManager.GetObjectById<HeroEntity>(GlobalContext.sceneManager.GetHeroID())!;
    }
}

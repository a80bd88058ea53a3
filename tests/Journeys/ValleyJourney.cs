/*
 * Plays without a network in a window, from the login over the creation of a hero to the valley
 * and the hollow, and takes pictures on the way. Each step waits for a window or scene before the
 * next key, since keys go to what is open.
 */
using Engine;

namespace Kestrun.Journeys;

/// <summary>What the player sees of the places.</summary>
public sealed class ValleyJourney : WindowJourney
{
    [WindowFact]
    public void Who_plays_alone_makes_a_hero_once_and_finds_him_again()
    {
        GlobalConstant.IS_NETWORK = false;
        Start();
        UntilOpen("login");
        Picture("login alone");
        Press(Key.Enter);
        UntilOpen("create");
        Write("Wren");
        Press(Key.Enter);
        Until(() => SceneObject.Find("Canvas").OrNull()?.ActiveInHierarchy == true, "the loading picture");
        Step(3);
        Picture("on the way");
        UntilOpen("valley");
        Picture("behind the curtain");
        Until(() => SceneObject.Find("Curtain") == null, "the view");
        Picture("valley alone");

        KxLuaHelper.DoSchemeChangeScene(5001, 0, 0, 0, 0);
        UntilScene("hollow");
        UntilOpen("valley");
        Step(20);
        Picture("hollow");

        Press(Key.Escape);
        UntilOpen("menu");
        Click("menu/panel/heroes");
        UntilOpen("roles");
        // The name typed at the creation must come back in the list of heroes.
        Assert.Equal("Wren", TextOf("roles/panel/roles/view/rows/row/name"));
        Press(Key.Enter);
        UntilScene("hollow");
    }
}

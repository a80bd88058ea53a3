/*
 * Plays the offline game in a window and checks how the menu and the game behind it affect each
 * other. Each test enters the valley first, then acts through keys, clicks, events or Lua scripts,
 * and polls with Until because the client reacts some frames later. Escape both opens the menu and
 * closes the topmost window, so the order of key presses matters.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>The game goes on behind the menu.</summary>
public sealed class MenuJourney : WindowJourney
{
    private const int MOSSRAM = 21;

    private static SceneManager Scene => GlobalContext.sceneManager;

    [WindowFact]
    public void The_menu_stays_open_and_warns_the_player_when_the_hero_is_attacked_or_defeated()
    {
        HeroEntity hero = EnterValley(isOnline: false);
        Vector3 behindHero = hero.position - hero.forward * 15;
        long ram = SceneHelper.CreateEntity(EntityType.Monster, MOSSRAM, behindHero, name: null, bRobot: false, aiName: "");
        // The ram's id is the attacker in the event below, so the ram must be active before that
        // is sent.
        Until(() => Scene.GetObjectById<MonsterEntity>(ram) is { isActive: true }, "a ram");
        OpenMenu();
        // The empty text here shows that the later warning comes from the hit.
        Assert.Equal("", GetText("menu/danger"));

        // The warning is visible beside the list of keys, too.
        Click("menu/panel/keys");
        WaitForWindow("keylist");
        // Reports a hit of 7 by the ram on the hero. Nothing here lowers the health, unlike the
        // defeat below.
        Scene.SendEvent(MgrEvent.OnRoleDamage, ram, hero.id, 7, (int)DamageType.HERO_HURT, true);
        Until(() => GetText("menu/danger").Contains("under attack"), "the warning");
        SavePicture("keys in a fight");
        Press(Key.Escape);
        WaitUntilClosed("keylist");
        SavePicture("menu in a fight");
        Until(() => GetText("menu/danger") == "", "the end of the warning");

        // Sets the health to zero directly, without a hit. The old warning has gone by now, so the
        // next text can only come from the defeat.
        Scene.GetHeroData()!.coreProp.SetProp(PropDefine.hp, 0L);
        Until(() => GetText("menu/danger") == "Out of breath", "the message about the defeat");
        // These steps give a menu that closes with a delay the time to do so, which the next line
        // would catch.
        Step(200);
        Assert.True(IsShown("menu/panel"));
        Press(Key.Escape);
        WaitUntilClosed("menu");
        Assert.True(FindPart("valley").GetComponent<CanvasGroup>()!.Alpha == 1);
        Until(() => IsShown("valley/defeat/getUp"), "the button to get up");
    }

    /// <summary>Games that are made from the sample game can have more keys.</summary>
    [WindowFact]
    public void The_list_of_keys_has_room_for_more_keys_in_each_language()
    {
        EnterValley(isOnline: false);
        OpenMenu();
        foreach ((int width, int height) in ((int, int)[])[(1136, 640), (420, 800)])
        {
            ResizeWindow(width, height);
            foreach (string language in (string[])["en", "cn"])
            {
                foreach (int newKeys in (int[])[0, 1, 6])
                {
                    // Copies the language's own list into a new table before adding lines, so the
                    // rounds don't add up: the third has 6 new keys, not 7. Double braces insert
                    // C# values, and single ones belong to Lua.
                    HeroControl.RunScript($$"""
                        local keys = table.move(require("texts.{{language}}").keys, 1, 99, 1, {})
                        for _ = 1, {{newKeys}} do table.insert(keys, { "N", does = "News" }) end
                        require("texts").keys = keys
                        """);

                    Click("menu/panel/keys");
                    WaitForWindow("keylist");

                    SavePicture($"keys {width} {language} {newKeys}");
                    RectTransform panel = FindPart("keylist/panel"), lines = FindPart("keylist/panel/lines");
                    var lastLine = (RectTransform)lines.GetChild(lines.ChildCount - 1);
                    // Y grows upwards, so a last line ending at -180 fits a panel ending at -200.
                    Assert.True(GetBottom(lastLine) > GetBottom(panel), $"The last of the {lines.ChildCount} lines leaves the panel.");
                    Press(Key.Escape);
                    WaitUntilClosed("keylist");
                }
            }
        }

        // The line and the panel have different local coordinates, so both edges are transformed
        // into shared ones before they are compared.
        static float GetBottom(RectTransform part) => part.TransformPoint(new(0, part.Rect.YMin, 0)).Y;
    }

    [WindowFact]
    public void Important_hints_wait_until_the_menu_has_closed()
    {
        // Both texts are put between double quotes in Lua, so they must not contain any.
        const string FIRST = "A line that the player has begun to read", SECOND = "A line that came while the menu was open";
        EnterValley(isOnline: false);
        HeroControl.RunScript($"""require("hint").showImportant("{FIRST}")""");
        Until(() => HintText == FIRST, "the first hint");

        OpenMenu();
        HeroControl.RunScript($"""require("hint").showImportant("{SECOND}")""");
        // The second hint has been requested by now, so no text at all means that both are held
        // back.
        Until(() => HintText is null, "the end of the hint over the menu");
        SavePicture("menu without a hint");

        Press(Key.Escape);
        Until(() => HintText == FIRST, "the first hint again");
        Until(() => HintText == SECOND, "the second hint");
    }

    /// <summary>Online, the server can send an item late, and a stolen item can come back while the menu is open.</summary>
    [WindowFact]
    public void The_figure_in_the_menu_wears_new_items_at_once()
    {
        const int HAT = 1;
        EnterValley(isOnline: false);
        OpenMenu();
        Until(() => IsShown("menu/figure"), "the hero's figure");
        // Taken before the hat arrives, as the number to exceed. The figure must be there already,
        // or the count throws.
        int verticesWithoutHat = CountFigureVertices();

        HeroControl.RunScript($$"""
            require("offline.wardrobe").putOn({{HAT}})
            require("server").raise("Got", { itemId = {{HAT}} })
            """);

        Until(() => CountFigureVertices() > verticesWithoutHat, "the hat on the figure");
        SavePicture("menu with a new hat");
    }

    [WindowFact]
    public void If_the_menu_doesnt_open_the_game_stays_visible()
    {
        // Matches the text of the error that the script below raises.
        ExpectErrors("broken");
        EnterValley(isOnline: false);
        HeroControl.RunScript("require('ui.menu').blur = function() error('broken') end");

        // OpenMenu would wait here for a window that isn't expected to open.
        Press(Key.Escape);
        Step(10);

        Assert.True(IsShown("valley/skills") && FindPart("valley").GetComponent<CanvasGroup>()!.Alpha == 1);
    }

    private void OpenMenu()
    {
        Press(Key.Escape);
        WaitForWindow("menu");
    }

    /// <summary>Returns the number of vertices of the figure in the menu. It stands high above the world, where nothing else is.</summary>
    private static int CountFigureVertices()
    {
        const float HEIGHT = 1000;
        // Single throws unless exactly one mesh is above the limit, so a second figure or none
        // fails the test instead of giving a wrong count.
        return SceneTree.Roots.SelectMany(FindMeshes).Single(mesh => mesh.Transform.Position.Y > HEIGHT).Mesh!.VertexCount;

        static List<SkinnedMeshRenderer> FindMeshes(Transform root)
        {
            List<SkinnedMeshRenderer> meshes = [];
            root.SceneObject.GetInChildren(meshes);
            return meshes;
        }
    }
}

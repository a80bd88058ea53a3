using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>The game goes on behind the menu.</summary>
public sealed class MenuJourney : WindowJourney
{
    private const int MOSSRAM = 21;
    private const string FIRST = "What he had begun to read", SECOND = "What came meanwhile";
    /// <summary>Frames in which it might have closed.</summary>
    private const int CALM = 200;

    private HeroEntity mHero = null!;
    private long mRam;

    private static SceneManager Scene => GlobalContext.sceneManager;

    private static string? Hint => SceneObject.Find("Hints/hint/panel/text").OrNull()?.GetComponent<Text>()!.Value;

    [WindowFact]
    public void It_stays_while_he_is_struck_or_falls_and_tells_of_that()
    {
        mHero = EnterValley(isOnline: false);
        mRam = SceneHelper.CreateEntity(EntityType.Monster, MOSSRAM, mHero.position - mHero.forward * 15, null, false, "");
        Until(() => Scene.GetObjectById<MonsterEntity>(mRam) is { isActive: true }, "a ram");
        Open();
        Assert.Equal("", GetText("menu/danger"));
        Click("menu/panel/keys");
        WaitForWindow("keylist");
        Strike();
        Until(() => GetText("menu/danger").Contains("under attack"), "a word of it");
        SavePicture("keys in a fight");
        Press(Key.Escape);
        WaitUntilClosed("keylist");
        SavePicture("menu in a fight");
        Until(() => GetText("menu/danger") == "", "peace");

        Scene.GetHeroData()!.coreProp.SetProp(PropDefine.hp, 0L);
        Until(() => GetText("menu/danger") == "Out of breath", "a word of his fall");
        Step(CALM);
        Assert.True(IsShown("menu/panel"));
        Press(Key.Escape);
        WaitUntilClosed("menu");
        Assert.True(FindPart("valley").GetComponent<CanvasGroup>()!.Alpha == 1);
        Until(() => IsShown("valley/defeat/getUp"), "the way back");
    }

    [WindowFact]
    public void Lines_above_the_game_are_read_when_it_has_closed()
    {
        EnterValley(isOnline: false);
        HeroControl.RunScript($"""require("hint").showImportant("{FIRST}")""");
        Until(() => Hint == FIRST, "the first line");
        Open();
        HeroControl.RunScript($"""require("hint").showImportant("{SECOND}")""");
        Until(() => Hint is null, "room for the menu");
        SavePicture("menu without a line");
        Press(Key.Escape);
        Until(() => Hint == FIRST, "the first line once more");
        Until(() => Hint == SECOND, "the other");
    }

    /// <summary>The server tells of it a moment later, and what a thief had taken flies back.</summary>
    [WindowFact]
    public void The_hero_s_figure_wears_also_what_he_gets_behind_it()
    {
        EnterValley(isOnline: false);
        Open();
        Until(() => IsShown("menu/figure"), "his figure");
        int bare = SizeOfFigure();
        HeroControl.RunScript("""
            require("offline.wardrobe").putOn(1)
            require("server").raise("Got", { itemId = 1 })
            """);
        Until(() => SizeOfFigure() > bare, "the hat on its head");
        SavePicture("menu with a new hat");
    }

    [WindowFact]
    public void When_it_cant_open_the_game_stays_in_sight()
    {
        ExpectErrors("broken");
        EnterValley(isOnline: false);
        HeroControl.RunScript("require('ui.menu').blur = function() error('broken') end");
        Press(Key.Escape);
        Step(10);
        Assert.True(IsShown("valley/skills") && FindPart("valley").GetComponent<CanvasGroup>()!.Alpha == 1);
    }

    private void Open()
    {
        Press(Key.Escape);
        WaitForWindow("menu");
    }

    /// <summary>It stands high above the world.</summary>
    private static int SizeOfFigure()
    {
        return SceneTree.Roots.SelectMany(BodiesOf).Single(body => body.Transform.Position.Y > 1000).Mesh!.VertexCount;

        static List<SkinnedMeshRenderer> BodiesOf(Transform root)
        {
            List<SkinnedMeshRenderer> bodies = [];
            root.SceneObject.GetInChildren(bodies);
            return bodies;
        }
    }

    private void Strike() => Scene.SendEvent(MgrEvent.OnRoleDamage, mRam, mHero.id, 7, (int)DamageType.HERO_HURT, true);
}

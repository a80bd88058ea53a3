using Engine;

namespace Kestrun.Tests.Assets;

/// <summary>Assets by their path: at once where their bundle is open, else later and with a word to who asked.</summary>
public sealed class AssetReadTests : PackedTest
{
    private const string PICTURE =
        "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==";

    private readonly List<(string Outcome, long Requester, string Path)> mTold = [];

    public AssetReadTests()
    {
        Put("scripts/Main.lua", "");
        Put("resources/A/a.prefab", "{}");
        Put("resources/Text/s.txt", "some");
        Put("resources/Text/t.txt", "other");
        Put("resources/UI/icon.png", Convert.FromBase64String(PICTURE));
        Install();
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnResourceLoaded, (long id, string path) => mTold.Add(("loaded", id, path)));
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnResourceLoadedError, (long id, string path) => mTold.Add(("missing", id, path)));
    }

    [Fact]
    public void Who_asks_for_what_lies_in_a_closed_bundle_hears_of_it_in_turn_and_once()
    {
        for (int i = 0; i < 2; i++)
        {
            Assert.Null(ResourceHelper.LoadResource<Template>(@"A\a.prefab", true, 11));
            Assert.Null(ResourceHelper.LoadResource<Template>("A/none.prefab", true, 12));
            Assert.Null(ResourceHelper.LoadResource<TextAsset>("Text/s.txt", false, 13));
            Assert.Null(ResourceHelper.LoadResource<TextAsset>("Text/s.txt", true, 14));
            KxCoroutine.Execute(Bundles.LoadSubResourcesAsync(@"UI\icon.png", typeof(Sprite), true, 15));
        }
        Until(() => mTold.Count >= 5 && !Bundles.NeedDelayLoadResourceAsync());
        Assert.Equal(
            [("loaded", 11, "A/a.prefab"), ("missing", 12, "A/none.prefab"), ("loaded", 13, "Text/s.txt"),
                ("loaded", 14, "Text/s.txt"), ("loaded", 15, "UI/icon.png")],
            mTold);
        Assert.True(ResourceHelper.IsResourceLoaded("A/a.prefab") && ResourceHelper.IsResourceLoaded("UI/icon"));
        var template = ResourceHelper.LoadResource<Template>("A/a.prefab");
        Assert.Same(template, ResourceHelper.LoadResource<Template>(@"A\a.prefab"));

        // The bundle is open now, but whoever left a number relies on an answer.
        Assert.Null(ResourceHelper.LoadResource<Template>("A/none.prefab", true, 16));
        Until(() => mTold.Count == 6);
        Assert.Equal(("missing", 16, "A/none.prefab"), mTold[5]);
    }

    [Fact]
    public void A_requester_that_throws_holds_up_nobody()
    {
        ExpectErrors();
        GlobalContext.eventDispatcher.Register(KxEventType.OnResourceLoaded, (long id, string _) =>
        {
            if (id == 11)
                throw new InvalidOperationException("the requester's own fault");
        });
        ResourceHelper.LoadResource<Template>("A/a.prefab", true, 11);
        ResourceHelper.LoadResource<TextAsset>("Text/s.txt", true, 12);
        Until(() => mTold.Count == 2);
        Assert.Contains("the requester's own fault", Assert.Single(Errors));
    }

    [Fact]
    public void What_was_loaded_ahead_is_there_as_whatever_it_can_be()
    {
        Run(Bundles.LoadABs(["resources_ui"], 1, false, true, true));
        Run(Bundles.LoadAssets(["UI/icon.png"], false));
        Assert.NotNull(ResourceHelper.LoadResource<Sprite>("UI/icon.png"));
        Assert.NotNull(ResourceHelper.LoadResource<Texture>("UI/icon.png"));
    }

    [Fact]
    public void Assets_of_the_last_level_go_with_the_next_scene()
    {
        Run(Bundles.LoadABs(["resources_text"], 1, false, true, true));
        Run(Bundles.LoadAssets(["Text/s.txt", @"Text\t.txt", "Text/none.txt"], true));
        Assert.Equal(2, Bundles.objCount);
        Bundles.RemoveOldObjects([@"Text\t.txt"]);
        Assert.Equal(2, Bundles.objCount);
        Scenes.Define("next", () => { });
        Scenes.Load("next");
        Step();
        Assert.False(Bundles.IsResourceLoaded("Text/s.txt"));
        Assert.True(Bundles.IsResourceLoaded("Text/t.txt"));
    }

    [Fact]
    public void An_entity_gets_its_object_out_of_the_pool_or_else_the_template()
    {
        Run(Bundles.LoadABs(["resources_a"], 1, false, true, true));
        EnterGame();
        var got = new List<(EngineObject? Object, bool IsPooled)>();
        SceneObject[] pooled = [.. Enumerable.Range(0, 3).Select(_ => ResourceHelper.LoadGoInstanceEntity("A/a.prefab", 1)!)];
        foreach (SceneObject go in pooled)
            ResourceHelper.DestoryGOEntity("A/a.prefab", go);
        Assert.False(pooled[0].ActiveSelf);
        EngineObject.DestroyNow(pooled[1]);
        for (int i = 0; i < 4; i++)
            ResourceHelper.LoadGoEntity("A/a.prefab", true, (go, isPooled) => got.Add((go, isPooled)), 5 + i);
        Assert.Equal([(pooled[0], true), (pooled[2], true)], got);
        Assert.True(pooled[0].ActiveSelf);
        // The one who goes doesn't wait any more.
        GlobalContext.eventDispatcher.Execute(KxEventType.OnEntityObjRemove, 8L, "");
        Step(3);
        Assert.Equal(3, got.Count);
        Assert.True(got[2] is (Template { Name: "a" }, false));
    }

    [Fact]
    public void An_entity_that_goes_while_its_template_is_read_gets_nothing()
    {
        Run(Bundles.LoadABs(["resources_a"], 1, false, true, true));
        EnterGame();
        int count = 0;
        for (int id = 5; id <= 6; id++)
            ResourceHelper.LoadGoEntity("A/a.prefab", false, (_, _) => count += 1, id);
        Step();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnEntityObjRemove, 5L, "");
        Until(() => count > 0);
        Step(10);
        Assert.Equal(1, count);
    }

    [Fact]
    public void A_crowd_that_comes_in_one_frame_gets_its_objects_one_after_another()
    {
        const int COUNT = 40;
        EnterGame();
        for (int i = 1; i <= COUNT; i++)
            Assert.Null(ResourceHelper.LoadGoInstanceEntity("A/a.prefab", i));
        Until(() => mTold.Count == COUNT);
        Assert.Equal(Enumerable.Range(1, COUNT).Select(i => ("loaded", (long)i, "A/a.prefab")), mTold);
        Assert.NotNull(ResourceHelper.LoadGoInstanceEntity("A/a.prefab", 1));
    }

    private static void EnterGame()
    {
        GlobalContext.Init(GlobalContext.ContextType.Update);
        GlobalContext.Init(GlobalContext.ContextType.Game);
    }
}

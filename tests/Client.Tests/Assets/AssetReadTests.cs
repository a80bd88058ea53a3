/*
 * Publishes a few small assets, starts the client with them, and loads them by path through
 * ResourceHelper and Bundles. The constructor prepares this for each test and records the events
 * about loaded and missing assets in mEvents. Tests that need an open bundle call LoadBundles
 * first; in the others, the request itself has to open it. As answers can take several frames, the
 * tests let the client run with Until or Step before they compare the results.
 */
using Engine;

namespace Kestrun.Tests.Assets;

/// <summary>
/// Assets that are loaded by their path. If an asset's bundle is open, the result comes at once. Otherwise it comes
/// later, and an event reports it to the requester.
/// </summary>
public sealed class AssetReadTests : PackedTest
{
    /// <summary>An image of one pixel, in Base64.</summary>
    private const string PNG_FILE =
        "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==";

    /// <summary>The events that requesters have received.</summary>
    private readonly List<(string Result, long Requester, string Path)> mEvents = [];

    /// <summary>
    /// xUnit creates a new instance for each test case, so mEvents starts empty each time. The
    /// content must be written before PublishAndStart, which packs it. Each folder in "resources"
    /// gets its own bundle, for example "resources_a" for "A".
    /// </summary>
    public AssetReadTests()
    {
        WriteContent("scripts/Main.lua", "");
        WriteContent("resources/A/a.prefab", "{}");
        WriteContent("resources/Text/s.txt", "some");
        WriteContent("resources/Text/t.txt", "other");
        WriteContent("resources/UI/icon.png", Convert.FromBase64String(PNG_FILE));
        PublishAndStart();
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnResourceLoaded, (long id, string path) => mEvents.Add(("loaded", id, path)));
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnResourceLoadedError, (long id, string path) => mEvents.Add(("missing", id, path)));
    }

    [Fact]
    public void Requesters_of_assets_in_closed_bundles_receive_one_event_each_in_the_order_of_their_requests()
    {
        // "notifyData" is the ID of the requester. The second round repeats each request before the first one is
        // answered.
        for (int round = 0; round < 2; round++)
        {
            Assert.Null(ResourceHelper.LoadResource<Template>(@"A\a.prefab", bNeedCache: true, notifyData: 11));
            Assert.Null(ResourceHelper.LoadResource<Template>("A/none.prefab", bNeedCache: true, notifyData: 12));
            Assert.Null(ResourceHelper.LoadResource<TextAsset>("Text/s.txt", bNeedCache: false, notifyData: 13));
            // This differs from the request before it only in its requester and in bNeedCache, and
            // still has to get its own event.
            Assert.Null(ResourceHelper.LoadResource<TextAsset>("Text/s.txt", bNeedCache: true, notifyData: 14));
            KxCoroutine.Execute(
                Bundles.LoadSubResourcesAsync(@"UI\icon.png", typeof(Sprite), bNeedCache: true, notifyData: 15));
        }
        // Ten requests come from five requesters, so five events are right. Waiting until nothing
        // is left to load, with ">=" instead of "==", lets a surplus event arrive and fail the
        // comparison below.
        Until(() => mEvents.Count >= 5 && !Bundles.NeedDelayLoadResourceAsync());

        Assert.Equal(
            [("loaded", 11, "A/a.prefab"), ("missing", 12, "A/none.prefab"), ("loaded", 13, "Text/s.txt"),
                ("loaded", 14, "Text/s.txt"), ("loaded", 15, "UI/icon.png")],
            mEvents);
        Assert.True(ResourceHelper.IsResourceLoaded("A/a.prefab"));
        Assert.True(ResourceHelper.IsResourceLoaded("UI/icon"), "A sprite is cached under its own name.");
    }

    [Fact]
    public void A_requester_receives_an_event_about_a_missing_asset_also_if_the_bundle_is_open()
    {
        LoadBundles("resources_a");

        Assert.Null(ResourceHelper.LoadResource<Template>("A/none.prefab", bNeedCache: true, notifyData: 16));

        Until(() => mEvents.Count > 0);
        Assert.Equal([("missing", 16, "A/none.prefab")], mEvents);
    }

    [Fact]
    public void Both_separators_lead_to_the_same_cached_asset()
    {
        LoadBundles("resources_a");

        var template = ResourceHelper.LoadResource<Template>("A/a.prefab");

        Assert.NotNull(template);
        // Assert.Same compares references, so a second copy that was loaded for the other spelling
        // would fail here.
        Assert.Same(template, ResourceHelper.LoadResource<Template>(@"A\a.prefab"));
    }

    [Fact]
    public void A_requester_that_throws_does_not_stop_the_next_request()
    {
        ExpectErrors();
        // This is a second handler of the same event. The one from the constructor must still
        // record both requesters, although this one throws for the first.
        GlobalContext.eventDispatcher.Register(KxEventType.OnResourceLoaded, (long id, string _) =>
        {
            if (id == 11)
                throw new InvalidOperationException("the requester's own fault");
        });

        ResourceHelper.LoadResource<Template>("A/a.prefab", bNeedCache: true, notifyData: 11);
        ResourceHelper.LoadResource<TextAsset>("Text/s.txt", bNeedCache: true, notifyData: 12);

        Until(() => mEvents.Count == 2);
        Assert.Contains("the requester's own fault", Assert.Single(Errors));
    }

    [Fact]
    public void An_image_that_was_loaded_in_advance_can_be_used_as_a_sprite_and_as_a_texture()
    {
        LoadBundles("resources_ui");
        // The batch gets only a path and no type, so what it loads has to serve both requests
        // below.
        RunToEnd(Bundles.LoadAssets(["UI/icon.png"], isSync: false));

        Assert.NotNull(ResourceHelper.LoadResource<Sprite>("UI/icon.png"));
        Assert.NotNull(ResourceHelper.LoadResource<Texture>("UI/icon.png"));
    }

    [Fact]
    public void Assets_that_the_next_level_does_not_need_leave_the_cache_when_its_scene_has_loaded()
    {
        LoadBundles("resources_text");
        RunToEnd(Bundles.LoadAssets(["Text/s.txt", @"Text\t.txt", "Text/none.txt"], isSync: true));
        // Three paths were requested, but "none.txt" doesn't exist, so only two objects are
        // cached.
        Assert.Equal(2, Bundles.objCount);

        // The argument lists what to keep. The call itself removes nothing yet, as the unchanged
        // count shows; "s.txt" leaves only after the next scene has loaded.
        Bundles.RemoveOldObjects([@"Text\t.txt"]);
        Assert.Equal(2, Bundles.objCount);
        Scenes.Define("next", () => { });
        Scenes.Load("next");
        Step();

        Assert.False(Bundles.IsResourceLoaded("Text/s.txt"));
        Assert.True(Bundles.IsResourceLoaded("Text/t.txt"));
    }

    [Fact]
    public void An_entity_gets_an_object_from_the_pool_or_the_template_if_the_pool_is_empty()
    {
        LoadBundles("resources_a");
        EnterGame();
        SceneObject first = ResourceHelper.LoadGoInstanceEntity("A/a.prefab", 1)!;
        SceneObject second = ResourceHelper.LoadGoInstanceEntity("A/a.prefab", 2)!;
        // This puts the object into the pool and deactivates it instead of destroying it, so the
        // pool now has two.
        ResourceHelper.DestoryGOEntity("A/a.prefab", first);
        ResourceHelper.DestoryGOEntity("A/a.prefab", second);
        Assert.False(first.ActiveSelf);
        // Something else has destroyed an object in the pool.
        EngineObject.DestroyNow(second);

        // Two entities request an object, but the pool has only one left.
        var results = new List<(EngineObject? Object, bool IsPooled)>();
        for (int id = 5; id <= 6; id++)
            ResourceHelper.LoadGoEntity("A/a.prefab", isSync: true, (go, isPooled) => results.Add((go, isPooled)), id);
        Until(() => results.Count == 2);

        // Entity 5 gets the object that is left, active again. The destroyed one must not be
        // handed out, so entity 6 gets the template itself, with isPooled false.
        Assert.Equal((first, true), results[0]);
        Assert.True(first.ActiveSelf);
        Assert.Equal("a", Assert.IsType<Template>(results[1].Object).Name);
        Assert.False(results[1].IsPooled);
    }

    /// <summary>
    /// The entity is removed either in the frame of its request or one frame later.
    /// </summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void A_removed_entity_does_not_get_the_template_that_it_has_requested(int framesBeforeRemoval)
    {
        const int REMOVED_ENTITY = 5;
        const int OTHER_ENTITY = 6;
        LoadBundles("resources_a");
        EnterGame();
        var receivers = new List<int>();
        // Each pass of a foreach loop has its own "id", so each callback adds the ID of its own
        // entity.
        foreach (int id in (int[])[REMOVED_ENTITY, OTHER_ENTITY])
            ResourceHelper.LoadGoEntity("A/a.prefab", isSync: false, (_, _) => receivers.Add(id), id);

        Step(framesBeforeRemoval);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnEntityObjRemove, (long)REMOVED_ENTITY, "");
        Until(() => receivers.Count > 0);
        // The removed entity asked first, but its callback could still come late. These frames
        // give it time to show up in the list.
        Step(10);

        Assert.Equal([OTHER_ENTITY], receivers);
    }

    [Fact]
    public void Many_entities_that_request_the_same_object_in_one_frame_are_answered_in_order()
    {
        const int COUNT = 40;
        EnterGame();

        // The bundle is closed, so each call returns null and the answer follows as an event.
        for (int id = 1; id <= COUNT; id++)
            Assert.Null(ResourceHelper.LoadGoInstanceEntity("A/a.prefab", id));
        Until(() => mEvents.Count == COUNT);

        Assert.Equal(Enumerable.Range(1, COUNT).Select(id => ("loaded", (long)id, "A/a.prefab")), mEvents);
        // The bundle is open by now, so the same call returns an object at once.
        Assert.NotNull(ResourceHelper.LoadGoInstanceEntity("A/a.prefab", 1));
    }

    /// <summary>
    /// The tests that load objects for entities call this before their first request.
    /// </summary>
    private static void EnterGame()
    {
        GlobalContext.Init(GlobalContext.ContextType.Update);
        GlobalContext.Init(GlobalContext.ContextType.Game);
    }
}

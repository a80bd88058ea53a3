using Engine;

namespace Kestrun.Tests.Assets;

/// <summary>
/// Opening and closing bundles. The bundles HOUSE and TOWER depend on STONE, because their templates use one of it.
/// </summary>
public sealed class BundleTests : PackedTest
{
    private const string HOUSE = "resources_house.assets";
    private const string STONE = "resources_stone.assets";
    private const string TOWER = "resources_tower.assets";
    /// <summary>Enciphered; depends on nothing.</summary>
    private const string SECRET = "resources_secret.assets";
    private const string MEADOW = "scene_meadow.assets";

    public BundleTests()
    {
        WriteContent("resources/Stone/stone.prefab", "{}");
        WriteContent("resources/House/house.prefab", """{ "children": [ { "name": "wall", "from": "Stone/stone.prefab" } ] }""");
        WriteContent("resources/Tower/tower.prefab", """{ "children": [ { "name": "wall", "from": "Stone/stone.prefab" } ] }""");
        WriteContent("scripts/Main.lua", "");
        WriteContent("resources/Secret/s.txt", "secret");
        WriteContent("tables/scene.json", """{ "1": { "sceneName": "meadow", "scenePath": "Assets/Scene/meadow.scene" } }""");
        WriteContent("scene/meadow.scene", "{}");
        WriteContent("publish.json", $$"""{ "confidential": ["{{SECRET}}"], "keepGame": ["{{TOWER}}"] }""");
    }

    [Theory]
    [InlineData(@"Texture/Role\Hero01.png", "resources_texture_role.assets")]
    [InlineData("readme.txt", "resources_readme.txt.assets")]
    public void A_bundle_is_named_after_its_folder(string path, string bundle) =>
        Assert.Equal(bundle, Game.ResMgr.GetABCacheKeyByAssetPath(path));

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_batch_opens_its_bundles_with_their_dependencies_and_reports_its_end_once(bool isSync)
    {
        PublishAndStart();

        // One name without its extension, and one twice.
        string[] names = ["resources_house", TOWER, HOUSE];
        RunToEnd(Bundles.LoadABs(names, uid: 7, isDependency: false, isSync, isLoadDependencyAB: true));

        Assert.Equal([(KxEventType.OnABAllLoadComplete, 7L)], RaisedEvents);
        // Both bundles depend on STONE.
        Assert.Equal([HOUSE, STONE, TOWER], GetOpenBundles());
        SceneObject house = ResourceHelper.LoadGoInstance("House/house.prefab")!;
        Assert.Equal("wall", house.Transform.GetChild(0).Name);
    }

    [Fact]
    public void A_dependency_closes_with_the_last_bundle_that_needs_it()
    {
        PublishAndStart();
        // Both bundles depend on STONE.
        LoadBundles(HOUSE, TOWER);

        Unload(HOUSE);
        Assert.Equal([STONE, TOWER], GetOpenBundles());

        Unload(TOWER);
        Assert.Empty(GetOpenBundles());
    }

    [Fact]
    public void A_bundle_that_an_update_replaces_stays_in_use_and_opens_its_new_dependencies()
    {
        const string GLASS = "resources_glass";
        WriteContent("resources/Stone/text.txt", "old");
        WriteContent("resources/Glass/glass.prefab", "{}");
        PublishAndStart();
        // Both bundles depend on STONE, so three bundles are open.
        LoadBundles(HOUSE, TOWER);
        Assert.Equal("old", ResourceHelper.LoadTxt("Stone/text.txt"));

        // The update changes STONE, and lets TOWER depend on GLASS instead of STONE.
        WriteContent("resources/Stone/text.txt", "new");
        WriteContent("resources/Tower/tower.prefab", """{ "children": [ { "name": "wall", "from": "Glass/glass.prefab" } ] }""");
        Publish();
        Replace(STONE);
        Replace(TOWER);
        Until(() => GetOpenBundles().Count == 3, "HOUSE, STONE and TOWER to be open again");
        // The new manifest says that TOWER depends on GLASS.
        Assert.True(Bundles.LoadABManifest());

        Assert.Equal("new", ResourceHelper.LoadTxt("Stone/text.txt"));
        Assert.True(Bundles.IsAbLoaded(GLASS));

        // GLASS closes with TOWER, but HOUSE still needs STONE.
        Unload(TOWER);
        Assert.False(Bundles.IsAbLoaded(GLASS));
        Assert.Equal([HOUSE, STONE], GetOpenBundles());

        Unload(HOUSE);
        Assert.Equal(0, Bundles.abCount);
    }

    [Fact]
    public void Assets_of_a_bundle_can_be_used_in_the_frame_in_which_an_update_replaces_it()
    {
        PublishAndStart();
        LoadBundles(HOUSE);

        // The house has a child from this bundle.
        Replace(STONE);

        SceneObject house = ResourceHelper.LoadGoInstance("House/house.prefab")!;
        Assert.Equal("wall", house.Transform.GetChild(0).Name);
    }

    [Fact]
    public void A_change_of_level_closes_all_bundles_but_the_kept_ones_and_their_dependencies()
    {
        PublishAndStart();
        LoadBundles(HOUSE, STONE, TOWER);

        // "publish.json" always keeps TOWER, which needs STONE. The second change finds STONE open only as a
        // dependency.
        for (int change = 0; change < 2; change++)
        {
            Bundles.UnloadABExceptKeep([]);
            Assert.Equal([STONE, TOWER], GetOpenBundles());
        }
    }

    [Fact]
    public void A_kept_bundle_stays_open_when_the_bundles_that_depend_on_it_close()
    {
        PublishAndStart();
        // This also opens STONE, because HOUSE depends on it.
        LoadBundles(HOUSE);

        // STONE is kept twice, but that counts as one use. So it closes as soon as it isn't kept any more.
        for (int change = 0; change < 2; change++)
        {
            Bundles.UnloadABExceptKeep([STONE]);
            Assert.Equal([STONE], GetOpenBundles());
        }

        Bundles.UnloadABExceptKeep([]);
        Assert.Empty(GetOpenBundles());
    }

    [Fact]
    public void A_bundle_waits_for_a_dependency_that_is_already_being_opened()
    {
        PublishAndStart();
        StartToOpen(STONE);
        Assert.False(Bundles.IsAbLoaded(STONE));

        // HOUSE depends on STONE.
        LoadBundles(HOUSE);

        Assert.Equal([HOUSE, STONE], GetOpenBundles());
    }

    [Fact]
    public void A_new_login_can_open_a_bundle_that_the_last_login_was_still_opening()
    {
        PublishAndStart();
        // Try this several times, because the result could depend on which of two threads finishes first.
        for (int i = 0; i < 30; i++)
        {
            StartToOpen(STONE);
            // A new login begins with these two calls.
            Bundles.CloseAllBundles();
            Assert.True(Bundles.LoadABManifest());

            RunToEnd(Bundles.LoadABs([HOUSE], uid: 1, isDependency: false, isSync: false, isLoadDependencyAB: true));

            Assert.Equal([HOUSE, STONE], GetOpenBundles());
        }
    }

    [Fact]
    public void The_configuration_adds_bundles_to_the_preload_lists_at_each_login()
    {
        // "publish.json" decides which bundles the version file lists. The table adds STONE to both lists.
        WriteContent("publish.json", """{ "login": ["resources_house*"], "game": ["resources_house*"] }""");
        WriteContent("tables/functionablist.json", $$"""{ "1": { "loginpack": true, "inpack": true, "vcList": ["{{STONE}}"] } }""");
        PublishAndStart();
        LoadTables();

        for (int login = 0; login < 2; login++)
        {
            Assert.Equal([HOUSE, STONE, Game.ResMgr.LUA_AB_NAME], Versions.GetLoginPreloadList());
            Assert.Equal([HOUSE, STONE], Versions.GetGamePreloadList());
            // The next login begins by reading the version file, which doesn't have STONE in its lists.
            Versions.LoadCurVersionFile();
        }
    }

    [Fact]
    public void Batches_end_in_order_even_if_one_has_an_unknown_bundle()
    {
        ExpectErrors();
        PublishAndStart();

        StartBatch([HOUSE], id: 1);
        StartBatch(["nothing"], id: 2);
        StartBatch([TOWER], id: 3);
        Until(() => RaisedEvents.Count == 3);

        Assert.Equal([1, 2, 3], RaisedEvents.Select(raised => raised.Id));
        Assert.Contains("Can not get load info of AB:nothing.", Assert.Single(Errors));
    }

    [Fact]
    public void The_callback_of_an_unknown_bundle_is_called_too()
    {
        ExpectErrors();
        PublishAndStart();
        string? loadedName = null;

        Bundles.LoadAB("nothing", name => loadedName = name, isDependency: false, isLoadDependencyAB: false);

        Assert.Equal("nothing", loadedName);
        Assert.Contains("Can not get load info of AB:nothing.", Assert.Single(Errors));
    }

    [Fact]
    public void A_confidential_bundle_is_enciphered_in_the_package_but_not_in_the_game()
    {
        PublishAndStart();
        string file = Versions.GetFileVerInfo(SECRET)!.loadPath;
        Assert.DoesNotContain("secret", File.ReadAllText(file));

        LoadBundles(SECRET);

        Assert.Equal("secret", ResourceHelper.LoadTxt("Secret/s.txt"));
    }

    [Fact]
    public void A_confidential_bundle_can_not_be_opened_synchronously()
    {
        PublishAndStart();

        Bundles.LoadABSync(Versions.GetFileVerInfo(SECRET));

        Assert.False(Bundles.IsAbLoaded(SECRET));
        Assert.Contains(SECRET, Assert.Single(Errors));
    }

    [Fact]
    public void Without_its_key_a_confidential_bundle_logs_one_error_for_each_try()
    {
        ExpectErrors();
        PublishAndStart();
        GlobalContext.logManager.GetPlatFormCfg().SetValue(CipherKeys.SIMPLE, "");

        LoadBundles(SECRET);
        LoadBundles(SECRET);

        Assert.False(Bundles.IsAbLoaded(SECRET));
        Assert.Equal(2, Errors.Count);
        Assert.All(Errors, error => Assert.Contains(CipherKeys.SIMPLE, error));
    }

    [Fact]
    public void A_level_opens_its_bundle_and_closes_the_one_of_the_last_level()
    {
        PublishAndStart();
        LoadTables();
        RaisedEvents.Clear();

        RunToEnd(Bundles.LoadLevelAB("meadow", uid: 5));
        Assert.True(Bundles.IsAbLoaded(MEADOW));

        RunToEnd(Bundles.LoadLevelAB("a scene without a bundle", uid: 6));
        Assert.False(Bundles.IsAbLoaded(MEADOW));
        Assert.Equal([5, 6], RaisedEvents.Select(raised => raised.Id));
    }

    [Fact]
    public void A_level_whose_file_is_missing_shows_an_error_and_loads_when_the_file_is_there()
    {
        ExpectErrors();
        PublishAndStart();
        LoadTables();
        string file = Versions.GetFileVerInfo(MEADOW)!.loadPath;
        File.Move(file, file + ".away");

        Routine loading = KxCoroutine.Execute(Bundles.LoadLevelAB("meadow", uid: 5))!;
        Until(() => GlobalContext.progressInfo.error is not null);
        Assert.False(loading.IsDone);
        File.Move(file + ".away", file);
        Until(() => loading.IsDone);

        Assert.True(Bundles.IsAbLoaded(MEADOW));
        Assert.Null(GlobalContext.progressInfo.error);
    }

    /// <summary>Returns those of HOUSE, STONE and TOWER that are open.</summary>
    private static List<string> GetOpenBundles() => new List<string> { HOUSE, STONE, TOWER }.FindAll(Bundles.IsAbLoaded);

    private static void StartToOpen(string name) =>
        KxCoroutine.Execute(Bundles.LoadGameAB(name, isDependency: true, isSync: false, isLoadDependencyAB: true));

    private static void StartBatch(string[] names, long id) =>
        KxCoroutine.Execute(Bundles.LoadABs(names, id, isDependency: false, isSync: false, isLoadDependencyAB: true));

    private static void Unload(string name) =>
        Bundles.UnloadAB(name, unloadAllLoadedObjects: true, isDependency: false, isUnloadDependency: true);

    /// <summary>Closes an open bundle and opens it again from its file, as an update does.</summary>
    private static void Replace(string name)
    {
        Assert.True(Bundles.RemoveCacheAB(name));
        Bundles.LoadAB(name, callback: null, isDependency: false, isLoadDependencyAB: false);
    }
}

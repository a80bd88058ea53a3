using Engine;

namespace Kestrun.Tests.Assets;

public sealed class BundleTests : PackedTest
{
    private const string A = "resources_a.assets";
    private const string B = "resources_b.assets";
    private const string C = "resources_c.assets";

    public BundleTests()
    {
        Put("resources/B/part.prefab", "{}");
        Put("resources/A/a.prefab", """{ "children": [ { "name": "part", "from": "B/part.prefab" } ] }""");
        Put("resources/C/c.prefab", """{ "children": [ { "name": "part", "from": "B/part.prefab" } ] }""");
        Put("scripts/Main.lua", "");
        Put("resources/Secret/s.txt", "secret");
        Put("tables/scene.json", """{ "1": { "sceneName": "meadow", "scenePath": "Assets/Scene/meadow.scene" } }""");
        Put("scene/meadow.scene", "{}");
        Put("publish.json", """{ "confidential": ["resources_secret.assets"], "keepGame": ["resources_c.assets"] }""");
    }

    [Theory]
    [InlineData(@"Texture/Role\Hero01.png", "resources_texture_role.assets")]
    [InlineData("readme.txt", "resources_readme.txt.assets")]
    public void A_bundle_is_named_after_its_folder(string path, string bundle) =>
        Assert.Equal(bundle, Game.ResMgr.GetABCacheKeyByAssetPath(path));

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_bundle_stays_open_as_long_as_one_that_needs_it(bool isSync)
    {
        Install();
        // Names without their ending are as good.
        Run(Bundles.LoadABs(["resources_a", C, A], 7, false, isSync, true));
        Assert.Equal([(KxEventType.OnABAllLoadComplete, 7L)], Heard);
        Assert.Equal((true, true, true), AreOpen());
        Assert.Equal("part", ResourceHelper.LoadGoInstance("A/a.prefab")!.Transform.GetChild(0).Name);

        Bundles.UnloadAB(A, true, false, true);
        Assert.Equal((false, true, true), AreOpen());
        Bundles.UnloadAB(C, true, false, true);
        Assert.Equal((false, false, false), AreOpen());
    }

    [Fact]
    public void A_bundle_that_is_replaced_while_open_stays_in_use_with_what_its_new_file_needs()
    {
        Put("resources/B/text.txt", "old");
        Put("resources/D/d.prefab", "{}");
        Install();
        Run(Bundles.LoadABs([A, C], 1, false, true, true));
        Assert.Equal("old", ResourceHelper.LoadTxt("B/text.txt"));

        // What an update does: both files are new, and one of them needs another bundle than before.
        Put("resources/B/text.txt", "new");
        Put("resources/C/c.prefab", """{ "children": [ { "name": "part", "from": "D/d.prefab" } ] }""");
        Publish();
        foreach (string name in (string[])[B, C])
        {
            Assert.True(Bundles.RemoveCacheAB(name));
            Bundles.LoadAB(name, null, false, false);
        }
        Until(() => AreOpen() == (true, true, true));
        Assert.True(Bundles.LoadABManifest());
        Assert.Equal("new", ResourceHelper.LoadTxt("B/text.txt"));
        Assert.True(Bundles.IsAbLoaded("resources_d"));

        // Only A needs B now, and only C needs D.
        Bundles.UnloadAB(C, true, false, true);
        Assert.Equal((true, true, false), AreOpen());
        Assert.False(Bundles.IsAbLoaded("resources_d"));
        Bundles.UnloadAB(A, true, false, true);
        Assert.Equal((false, false, false), AreOpen());
        Assert.Equal(0, Bundles.abCount);
    }

    [Fact]
    public void What_lies_in_a_bundle_is_found_also_in_the_frame_in_which_that_is_replaced()
    {
        Install();
        Run(Bundles.LoadABs([A], 1, false, true, true));
        Assert.True(Bundles.RemoveCacheAB(B));
        Bundles.LoadAB(B, null, false, false);
        Assert.Equal("part", ResourceHelper.LoadGoInstance("A/a.prefab")!.Transform.GetChild(0).Name);
    }

    [Fact]
    public void Between_levels_only_what_is_kept_stays_open()
    {
        Install();
        Run(Bundles.LoadABs([A, C], 1, false, true, true));
        Run(Bundles.LoadABs([B], 2, false, true, true));
        Bundles.UnloadABExceptKeep(["resources_secret"]);
        Assert.Equal((false, true, true), AreOpen());
    }

    [Fact]
    public void What_a_kept_bundle_needs_stays_open_also_when_no_level_wants_it_for_itself_any_more()
    {
        Install();
        Run(Bundles.LoadABs([B, C], 1, false, true, true));
        for (int level = 0; level < 2; level++)
        {
            Bundles.UnloadABExceptKeep([]);
            Assert.Equal((false, true, true), AreOpen());
        }
    }

    [Fact]
    public void A_kept_bundle_does_not_go_with_one_that_only_needed_it()
    {
        Install();
        Run(Bundles.LoadABs([A, B], 1, false, true, true));
        for (int level = 0; level < 2; level++)
        {
            Bundles.UnloadABExceptKeep([B]);
            Assert.Equal((false, true, false), AreOpen());
        }
        Bundles.UnloadABExceptKeep([]);
        Assert.Equal((false, false, false), AreOpen());
    }

    [Fact]
    public void A_bundle_waits_for_one_that_it_needs_and_that_somebody_else_is_opening()
    {
        Install();
        KxCoroutine.Execute(Bundles.LoadGameAB(B, true, isSync: false, true));
        Assert.False(Bundles.IsAbLoaded(B));
        Run(Bundles.LoadABs([A], 1, false, isSync: true, true));
        Assert.Equal((true, true, false), AreOpen());
    }

    [Fact]
    public void A_bundle_that_two_logins_are_opening_is_there_for_the_second_one()
    {
        Install();
        for (int i = 0; i < 30; i++)
        {
            KxCoroutine.Execute(Bundles.LoadGameAB(B, true, isSync: false, true));
            Bundles.CloseAll();
            Assert.True(Bundles.LoadABManifest());
            Run(Bundles.LoadABs([A], 1, false, isSync: false, true));
            Assert.Equal((true, true, false), AreOpen());
        }
    }

    [Fact]
    public void Another_login_loads_as_much_ahead_as_the_first_one()
    {
        Put("publish.json", """{ "login": ["resources_a*"], "game": ["resources_a*"] }""");
        Put("tables/functionablist.json", $$"""{ "1": { "loginpack": true, "inpack": true, "vcList": ["{{B}}"] } }""");
        Install();
        Run(Bundles.LoadABs(["resources_config_stream"], 1, false, true, true));
        Run(GlobalContext.streamcfgManager.ReLoad());
        for (int login = 0; login < 2; login++)
        {
            Assert.Equal([A, B, Game.ResMgr.LUA_AB_NAME], Versions.GetLoginPreloadList());
            Assert.Equal([A, B], Versions.GetGamePreloadList());
            Versions.LoadCurVersionFile();
        }
    }

    [Fact]
    public void Batches_end_one_after_another_also_with_names_that_nobody_knows()
    {
        ExpectErrors();
        Install();
        KxCoroutine.Execute(Bundles.LoadABs([A], 1, false, false, true));
        KxCoroutine.Execute(Bundles.LoadABs(["nothing"], 2, false, false, true));
        Run(Bundles.LoadABs([C], 3, false, false, true));
        Assert.Equal([1, 2, 3], Heard.Select(heard => heard.Id));
        Assert.Equal(1, CountErrors("Can not get load info of AB:nothing."));

        string? told = null;
        Bundles.LoadAB("nothing", name => told = name, false, false);
        Assert.Equal("nothing", told);
        Assert.Equal(2, CountErrors("Can not get load info of AB:nothing."));
    }

    [Fact]
    public void A_confidential_bundle_is_enciphered_in_the_package_and_readable_in_the_game()
    {
        Install();
        string file = Versions.GetFileVerInfo("resources_secret")!.loadPath;
        Assert.DoesNotContain("secret", File.ReadAllText(file));
        Run(Bundles.LoadABs(["resources_secret"], 1, false, true, true));
        Assert.Equal("secret", ResourceHelper.LoadTxt("Secret/s.txt"));

        Bundles.UnloadAB("resources_secret", true, false, true);
        Bundles.LoadABSync(Versions.GetFileVerInfo("resources_secret"));
        Assert.Contains("resources_secret.assets", Assert.Single(Errors));

        GlobalContext.logManager.GetPlatFormCfg().SetValue(CipherKeys.SIMPLE, "");
        for (int i = 0; i < 2; i++)
            Run(Bundles.LoadABs(["resources_secret"], 2, false, true, true));
        Assert.False(Bundles.IsAbLoaded("resources_secret"));
        Assert.Equal(3, Errors.Count());
    }

    [Fact]
    public void A_scene_opens_its_bundle_and_one_without_a_file_is_tried_until_it_is_there()
    {
        Install();
        Run(GlobalContext.streamcfgManager.DoLoad());
        Run(Bundles.LoadABs(["resources_config_stream"], 1, false, true, true));
        Run(GlobalContext.streamcfgManager.ReLoad());
        Run(Bundles.LoadLevelAB("meadow", 5));
        Assert.True(Bundles.IsAbLoaded("scene_meadow"));
        Run(Bundles.LoadLevelAB("nowhere", 6));
        Assert.False(Bundles.IsAbLoaded("scene_meadow"));

        string file = Versions.GetFileVerInfo("scene_meadow")!.loadPath;
        File.Move(file, file + ".away");
        ExpectErrors();
        KxCoroutine.Execute(Bundles.LoadLevelAB("meadow", 8));
        Until(() => GlobalContext.progressInfo.error is not null);
        Assert.Equal([1, 5, 6], Heard.Select(heard => heard.Id));
        Assert.NotEmpty(Errors);
        File.Move(file + ".away", file);
        Until(() => Heard.Count == 4);
        Assert.True(Bundles.IsAbLoaded("scene_meadow") && GlobalContext.progressInfo.error is null);
    }

    private static (bool A, bool B, bool C) AreOpen() =>
        (Bundles.IsAbLoaded(A), Bundles.IsAbLoaded(B), Bundles.IsAbLoaded(C));
}

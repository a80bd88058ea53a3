using Engine;
using Kestrun.Config;
using Kestrun.Game;
using Kestrun.Packer;

namespace Kestrun.Tests.Config;

public sealed class ConfigStoreTests : ConfigTest
{
    private const string MATERIALS = """
        { "1": { "id": 1, "name": "moss" }, "2": { "id": 2, "name": "slate" }, "3": { "id": 3, "name": "larch" } }
        """;

    public ConfigStoreTests()
    {
        Put("Config/config.txt", """{ "--": "", "langId": "en", "since": "2026-01-01T00:00:00Z" }""");
        PutTable("material", nameof(MaterialConfig), MATERIALS);
        PutTable("loadingmsg", nameof(LoadingMsgConfig), """{ "1": { "id": 1, "msg": "hello" } }""");
    }

    [Fact]
    public void Records_are_decoded_when_they_are_asked_for_and_then_shared()
    {
        Load(StreamManager.Instance);
        var tables = StreamDataMananger.Instance;

        var slate = ConfigHelper.GetConfig<MaterialConfig>("material", 2);
        Assert.Equal("slate", slate?.name);
        Assert.Same(slate, ConfigHelper.GetConfig("material", "2"));
        Assert.Null(ConfigHelper.GetConfig("material", 9));
        Assert.Null(ConfigHelper.GetConfig("nowhere", 1));
        Assert.False(tables.IsCacheOver("material"));

        var all = ConfigHelper.GetConfigs("material");
        Assert.Equal(["larch", "moss", "slate"], all.Select(record => ((MaterialConfig)record).name).Order());
        Assert.Contains(slate, all);
        Assert.True(tables.IsCacheOver("material"));
        Assert.Equal(3, ConfigHelper.GetConfigsDict("material")!.Count);
        Assert.Null(ConfigHelper.GetConfigsDict("nowhere"));
        Assert.Empty(ConfigHelper.GetConfigs("nowhere"));
        Assert.Equal(1, ConfigHelper.GetProfSex(7));
    }

    [Fact]
    public void A_full_load_starts_from_nothing()
    {
        var store = StreamManager.Instance;
        Load(store);
        var before = ConfigHelper.GetConfig("material", 1);

        Load(store);

        Assert.NotNull(before);
        Assert.NotSame(before, ConfigHelper.GetConfig("material", 1));
    }

    [Fact]
    public void A_load_that_begins_while_another_is_under_way_leaves_nothing_out()
    {
        PutTable("ablist", nameof(CustomAbListConfig), """{ "1": { "assets": ["a"] } }""");
        int tick = GlobalConstant.LOAD_CFG_TICK;
        GlobalConstant.LOAD_CFG_TICK = 1;
        try
        {
            var store = StreamManager.Instance;
            Routine first = store.StartRoutine(store.ReLoad());
            Step();
            Run(store.ReLoad());
            Assert.True(first.IsDone);
        }
        finally
        {
            GlobalConstant.LOAD_CFG_TICK = tick;
        }

        Assert.Single(ConfigHelper.GetConfigs("ablist"));
        Assert.Equal(3, ConfigHelper.GetConfigs("material").Count);
    }

    [Fact]
    public void Tables_and_plain_texts_come_out_of_their_bundles_when_these_are_open()
    {
        ResourceHelper.Loader = null;
        IConfigManager store = StreamManager.Instance;
        Assert.Null(store.GetConfigTextAsset("material"));

        Open("resources_config_stream.assets", "Config/stream/material.bytes");
        Open("resources_config.assets", "Config/config.txt", "Config/material.txt");
        Run(store.ReLoad());
        Assert.Equal("slate", ConfigHelper.GetConfig<MaterialConfig>("material", 2)?.name);
        Assert.Equal(MATERIALS, store.GetConfigTextAsset("material").OrNull()?.Text);

        store.LoadAllConfigTextAssets();
        var kept = store.GetConfigTextAsset("material");
        Assert.Same(kept, store.GetConfigTextAsset("material"));
        store.UnloadConfigTextAsset("material");
        Assert.True(kept == null);
    }

    [Fact]
    public void The_override_file_adds_parameters_and_replaces_none()
    {
        Write("test.txt", """{ "langId": "cn", "cdn": "http://127.0.0.1/" }""");
        var store = StreamManager.Instance;

        store.PreLoad();
        Assert.Equal("cn", ConfigHelper.GetParamConfig()!.GetValue("langId"));

        Run(store.DoLoad());
        Assert.True(store.firstLoaded);
        var parameters = ConfigHelper.GetParamConfig()!;
        Assert.Equal(("en", "http://127.0.0.1/"), (parameters.GetValue("langId"), parameters.GetValue("cdn")));
        Assert.Equal("2026-01-01T00:00:00Z", parameters.GetValue("since"));
    }

    [Fact]
    public void An_override_file_with_a_slip_in_it_is_ignored_and_said_so()
    {
        Write("test.txt", """{ "cdn": """);

        Run(StreamManager.Instance.DoLoad());

        Assert.Equal("en", ConfigHelper.GetParamConfig()!.GetValue("langId"));
        Assert.StartsWith("test.txt is ignored: ", Assert.Single(Errors));
    }

    [Fact]
    public void Dynamic_tables_are_read_once_and_by_their_sub_key()
    {
        Put("Config/distribute/1001.txt", """
            { "monster": { "5": { "id": 5, "configId": 21 } }, "npc": { "5": { "id": 5, "configId": 41 } } }
            """);
        IConfigManager store = StreamManager.Instance;
        store.ClearDynamicConfigs();

        for (int i = 0; i < 2; i++)
        {
            store.LoadDynamicConfig("distribute/1001", nameof(MonsterDistributeConfig), "monster");
            store.LoadDynamicConfig("distribute/1001", nameof(PlantDistributeConfig), "plant");
        }

        Assert.Equal(2, Asked.Count(path => path == "Config/distribute/1001.txt"));
        var boar = Assert.IsType<MonsterDistributeConfig>(store.GetConfigData("distribute/1001", "5", "monster"));
        Assert.Equal(21, boar.configId);
        Assert.Null(store.GetConfigData("distribute/1001", "5"));
        Assert.Empty(store.GetConfigDatas("distribute/1001", "plant"));

        store.ClearDynamicConfigs();
        Assert.Null(store.GetConfigData("distribute/1001", "5", "monster"));
    }

    [Fact]
    public void A_scene_table_with_a_bad_record_is_empty_and_says_why()
    {
        Put("Config/scene/good.txt", """{ "a/b": { "prefab": "rock.prefab", "pos": [1, 2, 3] } }""");
        Put("Config/scene/bad.txt", """{ "a": { "pos": 5 } }""");
        Load(StreamManager.Instance);
        IConfigManager store = StreamManager.Instance;

        var rock = (SceneGoInfo)store.LoadSceneConfig("scene/good", nameof(SceneGoInfo))["a/b"];
        Assert.Equal([1, 2, 3], rock.pos!);
        Assert.Same(rock, store.GetConfigData("scene/good", "a/b"));
        Assert.Empty(store.LoadSceneConfig("scene/bad", nameof(SceneGoInfo)));
        Assert.Equal(1, CountErrors("ConfigManager: parse scene/bad error "));
    }

    [Fact]
    public void A_damaged_table_stops_the_load_but_keeps_what_came_before()
    {
        Put("Config/stream/sound.bytes", [0, 1, 0]);

        Load(StreamManager.Instance);

        Assert.NotNull(ConfigHelper.GetConfig("material", 1));
        Assert.Contains("the table sound can't be opened: damaged table", Assert.Single(Errors));
    }

    [Fact]
    public void The_other_stores_have_the_first_tables_after_their_first_load_and_all_after_the_second()
    {
        var json = ConfigManager.Instance;
        var binary = StreamCfgManager.Instance;

        Run(json.DoLoad());
        Run(binary.DoLoad());
        foreach (var find in new[] { json.GetConfigData, (Func<string, string, string?, KxConfig?>)binary.GetConfigData })
        {
            Assert.Equal("hello", ((LoadingMsgConfig)find("loadingmsg", "1", null)!).msg);
            Assert.Null(find("material", "1", null));
        }

        Run(json.ReLoad());
        Run(binary.ReLoad());
        Assert.Equal("moss", ((MaterialConfig)json.GetConfigData("material", "1")!).name);
        Assert.Equal("moss", ((MaterialConfig)binary.GetConfigData("material", "1")!).name);
        Assert.Empty(json.GetConfigDatas("monster"));
    }

    private void Load(StreamManager store)
    {
        Run(store.DoLoad());
        Run(store.ReLoad());
    }

    /// <summary>Packs some of the files into a bundle and hands it to the client.</summary>
    private void Open(string bundle, params string[] paths)
    {
        var assets = paths.Select(path => (Bundle.RESOURCES_ROOT + path, Files[path])).ToList();
        var info = new BundleInfo { Name = bundle, Assets = assets.ToDictionary(a => a.Item1, _ => new[] { "TextAsset" }) };
        string file = Path.Combine(App.PackagePath, bundle);
        BundleWriter.Write(file, info, assets);
        GlobalContext.resMgr = ResMgr.Instance;
        GlobalContext.resMgr.OnABLoaded(null, Bundle.Open(file), bundle);
    }

    /// <summary>Puts a table in both of its forms.</summary>
    private void PutTable(string table, string className, string json)
    {
        Put($"Config/{table}.txt", json);
        Put($"Config/stream/{table}.bytes", TableCompiler.Compile(table, className, json));
    }
}

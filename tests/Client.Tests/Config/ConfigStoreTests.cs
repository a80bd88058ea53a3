/*
 * Tests how the configuration stores load tables, share their records and report errors. The
 * constructor puts a parameter table and two record tables into memory, the latter both as JSON
 * and in binary form. Loading has two steps, DoLoad for the first few tables and ReLoad for the
 * rest, and both are routines that advance frame by frame until RunToEnd sees them finished. The
 * tests then ask ConfigHelper or the store itself for records. The stores are reached through a
 * shared Instance, and some tests replace the loader in memory with bundles opened from disk.
 */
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
    /// <summary>
    /// Has to match the number of rows in MATERIALS.
    /// </summary>
    private const int MATERIAL_COUNT = 3;
    /// <summary>The ID of the material "slate".</summary>
    private const int SLATE = 2;

    public ConfigStoreTests()
    {
        AddFile("Config/config.txt", """{ "--": "", "langId": "en", "since": "2026-01-01T00:00:00Z" }""");
        AddTable("material", nameof(MaterialConfig), MATERIALS);
        AddTable("loadingmsg", nameof(LoadingMsgConfig), """{ "1": { "id": 1, "msg": "hello" } }""");
    }

    [Fact]
    public void A_record_is_decoded_at_its_first_request_and_then_shared()
    {
        LoadAll(StreamManager.Instance);

        var slate = ConfigHelper.GetConfig<MaterialConfig>("material", SLATE);
        Assert.Equal("slate", slate?.name);
        // The number 2 and the text "2" name the same row, and the second request gets the record
        // that the first one has decoded.
        Assert.Same(slate, ConfigHelper.GetConfig("material", $"{SLATE}"));
        // The other materials haven't been decoded yet.
        Assert.False(StreamDataMananger.Instance.IsCacheOver("material"));

        // This decodes the two remaining materials and keeps the record of "slate" that was handed
        // out before. The names are sorted below, so the test doesn't rely on an order of the
        // list.
        List<KxConfig> all = ConfigHelper.GetConfigs("material");
        Assert.Equal(["larch", "moss", "slate"], all.Select(record => ((MaterialConfig)record).name).Order());
        Assert.Contains(slate, all);
        Assert.Equal(MATERIAL_COUNT, ConfigHelper.GetConfigsDict("material")!.Count);
        Assert.True(StreamDataMananger.Instance.IsCacheOver("material"));
    }

    [Fact]
    public void A_missing_table_or_row_has_no_records()
    {
        LoadAll(StreamManager.Instance);

        Assert.Null(ConfigHelper.GetConfig("material", 9));
        Assert.Null(ConfigHelper.GetConfig("no table", 1));
        // For an unknown table the dictionary is null but the list is empty, so only callers of
        // GetConfigsDict have to check for null.
        Assert.Null(ConfigHelper.GetConfigsDict("no table"));
        Assert.Empty(ConfigHelper.GetConfigs("no table"));
        // A profession that isn't in the table has the default sex.
        Assert.Equal(1, ConfigHelper.GetProfSex(7));
    }

    [Fact]
    public void A_reload_creates_new_records()
    {
        StreamManager store = StreamManager.Instance;
        LoadAll(store);
        KxConfig? oldRecord = ConfigHelper.GetConfig("material", 1);

        LoadAll(store);

        // Without this check the next one would also pass if the first load had found no record,
        // because null is not the same as a new record.
        Assert.NotNull(oldRecord);
        Assert.NotSame(oldRecord, ConfigHelper.GetConfig("material", 1));
    }

    [Fact]
    public void A_load_that_begins_while_another_one_runs_still_loads_all_tables()
    {
        AddTable("ablist", nameof(CustomAbListConfig), """{ "1": { "assets": ["a"] } }""");
        // The setting is static and outlives the test, so it is put back in the finally block even
        // if an assertion fails.
        int previousTick = GlobalConstant.LOAD_CFG_TICK;
        // With one table in each frame, the first load takes several frames.
        GlobalConstant.LOAD_CFG_TICK = 1;
        try
        {
            StreamManager store = StreamManager.Instance;
            Routine firstLoad = store.StartRoutine(store.ReLoad());
            // One step leaves the first load unfinished, with tables still to come. The second
            // load then starts in the middle of it, and by the time that one ends, the first must
            // have ended too.
            Step();
            RunToEnd(store.ReLoad());
            Assert.True(firstLoad.IsDone);
        }
        finally
        {
            GlobalConstant.LOAD_CFG_TICK = previousTick;
        }

        Assert.Single(ConfigHelper.GetConfigs("ablist"));
        Assert.Equal(MATERIAL_COUNT, ConfigHelper.GetConfigs("material").Count);
    }

    [Fact]
    public void Tables_and_their_texts_are_read_from_open_bundles()
    {
        // Without a loader, the client reads files from open bundles.
        ResourceHelper.Loader = null;
        IConfigManager store = StreamManager.Instance;
        // No bundle is open yet, so a missing text gives null and not an exception.
        Assert.Null(store.GetConfigTextAsset("material"));

        OpenBundle("resources_config_stream.assets", "Config/stream/material.bytes");
        OpenBundle("resources_config.assets", "Config/config.txt", "Config/material.txt");
        // ReLoad is enough here: the table is found in the bundle with the binary files, and its
        // text in the other one.
        RunToEnd(store.ReLoad());

        Assert.Equal("slate", ConfigHelper.GetConfig<MaterialConfig>("material", SLATE)?.name);
        Assert.Equal(MATERIALS, store.GetConfigTextAsset("material").OrNull()?.Text);
    }

    [Fact]
    public void The_texts_of_all_tables_stay_in_memory_until_they_are_unloaded()
    {
        // Without a loader, the client reads files from open bundles.
        ResourceHelper.Loader = null;
        IConfigManager store = StreamManager.Instance;
        OpenBundle("resources_config.assets", "Config/config.txt", "Config/material.txt");

        store.LoadAllConfigTextAssets();
        TextAsset? text = store.GetConfigTextAsset("material");
        Assert.Same(text, store.GetConfigTextAsset("material"));
        Assert.True(text != null);

        // The variable still refers to the same object afterwards, but the object now compares
        // equal to null. This works only through the == operator of TextAsset; Assert.Null looks
        // at the reference and would fail.
        store.UnloadConfigTextAsset("material");
        Assert.True(text == null);
    }

    [Fact]
    public void The_file_test_txt_adds_parameters_but_does_not_replace_any()
    {
        WritePackageFile("test.txt", """{ "langId": "cn", "cdn": "http://127.0.0.1/" }""");
        StreamManager store = StreamManager.Instance;

        // Before the parameter table is loaded, there are only the parameters of "test.txt".
        store.PreLoad();
        Assert.Equal("cn", ConfigHelper.GetParamConfig()!.GetValue("langId"));

        // The parameter table contains "langId" with the value "en", and "since".
        RunToEnd(store.DoLoad());
        Assert.True(store.firstLoaded);
        // Json.NET turns a text like the one in "since" into a date by default, and it would then
        // come back in another format.
        KeyValueConfig parameters = ConfigHelper.GetParamConfig()!;
        Assert.Equal("en", parameters.GetValue("langId"));
        Assert.Equal("http://127.0.0.1/", parameters.GetValue("cdn"));
        // A text that looks like a date stays as it is.
        Assert.Equal("2026-01-01T00:00:00Z", parameters.GetValue("since"));
    }

    [Fact]
    public void A_damaged_file_test_txt_is_ignored_with_an_error()
    {
        WritePackageFile("test.txt", """{ "cdn": """);

        // The text ends in the middle of an object and can't be parsed. The load must go on
        // regardless, without an exception.
        RunToEnd(StreamManager.Instance.DoLoad());

        // This value comes from the parameter table.
        Assert.Equal("en", ConfigHelper.GetParamConfig()!.GetValue("langId"));
        // Assert.Single also makes sure that the file is reported only once.
        Assert.StartsWith("test.txt is ignored: ", Assert.Single(Errors));
    }

    [Fact]
    public void The_tables_in_the_file_of_a_level_are_each_read_once()
    {
        const string FILE = "distribute/1001";
        AddFile($"Config/{FILE}.txt", """
            { "monster": { "5": { "id": 5, "configId": 21 } }, "npc": { "5": { "id": 5, "configId": 41 } } }
            """);
        IConfigManager store = StreamManager.Instance;
        // The store is shared, so tables that an earlier test has loaded would otherwise spoil the
        // count of requests.
        store.ClearDynamicConfigs();

        // The second round must not request the file again. This includes "plant", which the file
        // doesn't contain: a table that was not found is remembered as well, so four calls make
        // two requests.
        for (int i = 0; i < 2; i++)
        {
            store.LoadDynamicConfig(FILE, nameof(MonsterDistributeConfig), subKey: "monster");
            store.LoadDynamicConfig(FILE, nameof(PlantDistributeConfig), subKey: "plant");
        }

        // One request for each of the two tables.
        Assert.Equal(2, RequestedPaths.Count(path => path == $"Config/{FILE}.txt"));
        var monster = Assert.IsType<MonsterDistributeConfig>(store.GetConfigData(FILE, "5", subKey: "monster"));
        Assert.Equal(21, monster.configId);
        // A row is only found in the table with its name, and the file has no table of plants.
        Assert.Null(store.GetConfigData(FILE, "5"));
        Assert.Empty(store.GetConfigDatas(FILE, subKey: "plant"));

        // Clearing removes the tables of levels, so a row has to be loaded again before it can be
        // found.
        store.ClearDynamicConfigs();
        Assert.Null(store.GetConfigData(FILE, "5", subKey: "monster"));
    }

    [Fact]
    public void The_table_of_a_scene_is_loaded_at_its_first_request_and_then_shared()
    {
        AddFile("Config/scene/good.txt", """{ "a/b": { "prefab": "rock.prefab", "pos": [1, 2, 3] } }""");
        LoadAll(StreamManager.Instance);
        IConfigManager store = StreamManager.Instance;

        // The key "a/b" is one name and not a path through nested objects. Once loaded, the table
        // is also available to GetConfigData under its path.
        var rock = (SceneGoInfo)store.LoadSceneConfig("scene/good", nameof(SceneGoInfo))["a/b"];

        Assert.Equal([1, 2, 3], rock.pos!);
        Assert.Same(rock, store.GetConfigData("scene/good", "a/b"));
    }

    [Fact]
    public void A_wrong_record_leaves_the_table_of_a_scene_empty_and_is_an_error()
    {
        AddFile("Config/scene/bad.txt", """{ "a": { "pos": 5 } }""");
        LoadAll(StreamManager.Instance);
        IConfigManager store = StreamManager.Instance;

        // The field needs a list but gets the number 5. The caller receives an empty table instead
        // of an exception, and the failure shows only in the list of errors.
        Assert.Empty(store.LoadSceneConfig("scene/bad", nameof(SceneGoInfo)));

        Assert.Single(Errors, error => error == "ConfigManager: parse scene/bad error ");
    }

    [Fact]
    public void A_damaged_table_stops_the_load_but_the_tables_before_it_stay()
    {
        // The first byte says that this is no array table. The record count needs four bytes, but
        // only two follow, so the table already fails when it is opened.
        AddFile("Config/stream/sound.bytes", [0, 1, 0]);

        LoadAll(StreamManager.Instance);

        // The client loads the table "material" before "sound".
        Assert.NotNull(ConfigHelper.GetConfig("material", 1));
        Assert.Contains("the table sound can't be opened: damaged table", Assert.Single(Errors));
    }

    [Fact]
    public void The_json_store_and_the_binary_store_load_a_few_tables_first_and_the_rest_in_a_second_step()
    {
        ConfigManager jsonStore = ConfigManager.Instance;
        StreamCfgManager binaryStore = StreamCfgManager.Instance;

        // The constructor has added two tables. The loading screen needs the one with its messages, so this table is among
        // the first ones.
        RunToEnd(jsonStore.DoLoad());
        RunToEnd(binaryStore.DoLoad());
        Assert.Equal("hello", ((LoadingMsgConfig)jsonStore.GetConfigData("loadingmsg", "1")!).msg);
        Assert.Equal("hello", ((LoadingMsgConfig)binaryStore.GetConfigData("loadingmsg", "1")!).msg);
        // The first step has left this table out, so a request for it gives null until ReLoad has
        // run.
        Assert.Null(jsonStore.GetConfigData("material", "1"));
        Assert.Null(binaryStore.GetConfigData("material", "1"));

        RunToEnd(jsonStore.ReLoad());
        RunToEnd(binaryStore.ReLoad());
        Assert.Equal("moss", ((MaterialConfig)jsonStore.GetConfigData("material", "1")!).name);
        Assert.Equal("moss", ((MaterialConfig)binaryStore.GetConfigData("material", "1")!).name);
        // The second step also tries to load the table of monsters, which has no file in this test.
        Assert.Empty(jsonStore.GetConfigDatas("monster"));
    }

    private void LoadAll(StreamManager store)
    {
        // The order matters: DoLoad brings the parameters and the first tables, and ReLoad adds
        // the others. Each routine is finished before the next one starts.
        RunToEnd(store.DoLoad());
        RunToEnd(store.ReLoad());
    }

    /// <summary>Packs some of the files into a bundle, and opens the bundle for the client.</summary>
    private void OpenBundle(string bundle, params string[] paths)
    {
        // The paths must have been added with AddFile before, or the lookup throws. In the bundle
        // they get the root folder in front.
        var assets = paths.Select(path => (Path: Bundle.RESOURCES_ROOT + path, Bytes: Files[path])).ToList();
        var info = new BundleInfo
        {
            Name = bundle,
            Assets = assets.ToDictionary(asset => asset.Path, _ => new[] { "TextAsset" }),
        };
        string file = Path.Combine(App.PackagePath, bundle);
        BundleWriter.Write(file, info, assets);
        // The manager has to be in place before it is told that the bundle is loaded, since this
        // call is what makes the files available to the client.
        GlobalContext.resMgr = ResMgr.Instance;
        GlobalContext.resMgr.OnABLoaded(error: null, Bundle.Open(file), bundle);
    }

    /// <summary>Adds a table as JSON and in its binary form.</summary>
    private void AddTable(string table, string className, string json)
    {
        // Both forms come from the same text, so the JSON store and the binary store can be
        // compared row by row.
        AddFile($"Config/{table}.txt", json);
        AddFile($"Config/stream/{table}.bytes", TableCompiler.Compile(table, className, json));
    }
}

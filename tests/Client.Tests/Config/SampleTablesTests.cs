using Kestrun.Config;
using Kestrun.Game;
using Kestrun.Packer;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Config;

public class SampleTablesTests
{
    public static TheoryData<string> Tables => [.. Directory.GetFiles(Path.Combine(SampleContent.Folder, "tables"), "*.json")
        .Select(file => Path.GetFileName(file))];

    [Theory]
    [MemberData(nameof(Tables))]
    public void Every_table_of_the_sample_game_compiles(string table) =>
        Assert.NotEmpty(TableCompiler.Compile(Path.Combine(SampleContent.Folder, "tables", table)));

    [Fact]
    public void Every_monster_that_a_level_places_is_in_the_table_of_monsters()
    {
        var monsters = JObject.Parse(File.ReadAllText(Path.Combine(SampleContent.Folder, "tables/monster.json")));
        foreach (string file in Directory.GetFiles(Path.Combine(SampleContent.Folder, "resources/Config/distribute")))
        {
            foreach (var placed in (JObject)JObject.Parse(File.ReadAllText(file))["monster"]!)
            {
                var monster = ConfigHelper.ParseConfig<MonsterDistributeConfig>(placed.Value!);
                Assert.Equal(placed.Key, $"{monster.id}");
                Assert.True(monsters.ContainsKey($"{monster.configId}"), $"{file}: there is no monster {monster.configId}");
            }
        }
    }

    /// <summary>
    /// Test cases leave the player's own hero where they end. Places that share a scene have its gates; the valley may have more.
    /// </summary>
    [Fact]
    public void A_gate_leads_from_every_place_to_the_valley()
    {
        const string VALLEY = "1001";
        var gates = new Dictionary<int, string>();
        foreach (JProperty place in new[] { "world", "level" }.SelectMany(table => Read($"tables/{table}.json").Properties()))
        {
            JToken[] doodads = [.. Read($"resources/Config/distribute/{place.Name}.txt").SelectTokens("doodad.*")
                .Where(doodad => (string?)doodad["type"] == "Teleporter")];
            if (place.Name == VALLEY)
                continue;
            Assert.All(doodads, gate => Assert.Equal(VALLEY, $"{gate.SelectToken("data.teleporters[0].sceneId")}"));
            string spots = string.Join(' ', doodads.Select(gate => $"{gate["spawnPos"]}{gate["spawnRot"]}"));
            Assert.NotEmpty(spots);
            int scene = (int)place.Value["sceneId"]!;
            gates.TryAdd(scene, spots);
            Assert.Equal(gates[scene], spots);
        }

        static JObject Read(string file) => JObject.Parse(File.ReadAllText(Path.Combine(SampleContent.Folder, file)));
    }

    /// <summary>It flies to the thief as the row of "loot_type" that its own names.</summary>
    [Fact]
    public void Every_thing_that_a_thief_can_take_has_a_form_in_which_it_flies()
    {
        var loot = JObject.Parse(File.ReadAllText(Path.Combine(SampleContent.Folder, "tables/loot_type.json")));
        var goods = JObject.Parse(File.ReadAllText(Path.Combine(SampleContent.Folder, "tables/goods_type.json")));
        var monsters = JObject.Parse(File.ReadAllText(Path.Combine(SampleContent.Folder, "tables/monster.json")));
        IEnumerable<int> things = monsters.PropertyValues()
            .Where(row => row["steals"] is null && row["drops"] is not null)
            .SelectMany(row => row["drops"]!.Values<int>());
        Assert.All(things, thing => Assert.True(loot.ContainsKey($"{goods[$"{thing}"]!["lootId"]}"), $"{thing}"));
    }

    [Theory]
    [InlineData("en")]
    [InlineData("cn")]
    public void Every_message_code_has_a_text(string language)
    {
        string file = Path.Combine(SampleContent.Folder, "resources/Config/Msg", language, "main.txt");
        var texts = JObject.Parse(File.ReadAllText(file));

        foreach (var code in typeof(MessageCode).GetFields())
            Assert.True(texts.ContainsKey($"{code.GetValue(null)}"), $"{code.Name} has no text in {language}");
        var tips = JObject.Parse(File.ReadAllText(Path.Combine(SampleContent.Folder, "tables/loadingmsg.json")));
        Assert.All(tips.Properties(), tip => Assert.True(texts.ContainsKey((string)tip.Value["msg"]!), tip.Name));
    }

    /// <summary>They are read at once, and one whose bundle is closed would silently be empty.</summary>
    [Fact]
    public void Every_text_table_and_schema_is_open_from_the_login_on_and_stays_so()
    {
        var settings = PublishSettings.Load(SampleContent.Folder);
        string resources = Path.Combine(SampleContent.Folder, "resources");
        string[] folders = Directory.GetDirectories(resources, "*", SearchOption.AllDirectories);
        IEnumerable<string> bundles = folders.Select(folder => Path.GetRelativePath(resources, folder))
            .Where(folder => folder.StartsWith("Config", StringComparison.Ordinal) || folder == "Proto")
            .Append("Config/stream")
            .Select(folder => ResMgr.GetABCacheKeyByAssetPath(folder + "/any.txt"));
        Assert.All(bundles, bundle =>
        {
            Assert.True(PublishSettings.MatchesAny(bundle, [.. settings.Init, .. settings.Login]), bundle);
            Assert.True(PublishSettings.MatchesAny(bundle, settings.KeepGame), bundle);
        });
    }
}

using System.Security.Cryptography;
using Kestrun.Config;
using Kestrun.Game;
using Kestrun.Packer;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Config;

/// <summary>Tests of the tables and texts of the sample game.</summary>
public class SampleTablesTests
{
    private const string VALLEY_MAP = "1001";

    public static TheoryData<string> Tables =>
        [.. Directory.GetFiles(GetPath("tables"), "*.json").Select(file => Path.GetFileName(file))];

    [Theory]
    [MemberData(nameof(Tables))]
    public void Every_table_can_be_compiled(string table) =>
        Assert.NotEmpty(TableCompiler.Compile(GetPath($"tables/{table}")));

    [Fact]
    public void Every_monster_in_a_level_has_a_row_in_the_table_of_monsters()
    {
        JObject monsters = ReadJson("tables/monster.json");
        foreach (string file in Directory.GetFiles(GetPath("resources/Config/distribute")))
        {
            var placedMonsters = (JObject)JObject.Parse(File.ReadAllText(file))["monster"]!;
            foreach ((string key, JToken? row) in placedMonsters)
            {
                var monster = ConfigHelper.ParseConfig<MonsterDistributeConfig>(row!);
                Assert.Equal(key, $"{monster.id}");
                Assert.True(monsters.ContainsKey($"{monster.configId}"), $"{file}: there is no monster {monster.configId}");
            }
        }
    }

    /// <summary>
    /// Some test cases end on another map, and players must be able to return to the valley from there.
    /// </summary>
    [Fact]
    public void Every_map_except_the_valley_has_a_teleporter_to_the_valley()
    {
        foreach (JProperty map in ReadMaps().Where(map => map.Name != VALLEY_MAP))
        {
            JToken[] teleporters = ReadTeleporters(map.Name);
            Assert.NotEmpty(teleporters);
            Assert.All(teleporters, teleporter =>
                Assert.Equal(VALLEY_MAP, $"{teleporter.SelectToken("data.teleporters[0].sceneId")}"));
        }
    }

    /// <summary>
    /// The gates at the teleporters are part of the scene. The valley can have more teleporters than other maps with its
    /// scene.
    /// </summary>
    [Fact]
    public void Maps_with_the_same_scene_have_their_teleporters_at_the_same_positions()
    {
        IEnumerable<IGrouping<int, JProperty>> mapsByScene =
            ReadMaps().Where(map => map.Name != VALLEY_MAP).GroupBy(map => (int)map.Value["sceneId"]!);
        foreach (IGrouping<int, JProperty> maps in mapsByScene)
        {
            IEnumerable<string> positions = maps.Select(map => string.Join(
                ' ', ReadTeleporters(map.Name).Select(teleporter => $"{teleporter["spawnPos"]}{teleporter["spawnRot"]}")));
            Assert.Single(positions.Distinct());
        }
    }

    /// <summary>
    /// When a monster steals an item, the item flies to it. The row in "loot_type" says how the item looks then.
    /// </summary>
    [Fact]
    public void Every_item_that_can_be_stolen_has_a_row_in_the_table_of_loot()
    {
        JObject loot = ReadJson("tables/loot_type.json");
        JObject items = ReadJson("tables/goods_type.json");
        // Monsters that steal only take what the other monsters drop.
        IEnumerable<int> droppedItems = ReadJson("tables/monster.json").PropertyValues()
            .Where(monster => monster["steals"] is null && monster["drops"] is not null)
            .SelectMany(monster => monster["drops"]!.Values<int>());

        Assert.All(droppedItems, item => Assert.True(loot.ContainsKey($"{items[$"{item}"]!["lootId"]}"), $"{item}"));
    }

    /// <summary>Players want to see what they have found, and what their friends wear.</summary>
    [Fact]
    public void All_hats_and_weapons_of_a_calling_look_different()
    {
        JObject items = ReadJson("tables/goods_type.json");

        Assert.All(ReadHatsAndWeapons().GroupBy(row => (row.profession, row.showType)), kind =>
        {
            Assert.Distinct(kind.Select(row => HashModelFile(GetWornModel(row))));
            // The item also looks different while it lies on the ground.
            Assert.Distinct(kind.Select(row => HashModelFile((int)items[$"{row.id}"]!["modelId"]!)));
        });

        string HashModelFile(int model) =>
            Convert.ToHexString(SHA256.HashData(File.ReadAllBytes(GetPath($"resources/{GetModelPath(model)}"))));
    }

    /// <summary>
    /// This window has its own models and portraits, which must contain all hats and weapons. Their names consist of the
    /// calling and of the names of the files with the hat and the weapon.
    /// </summary>
    [Fact]
    public void The_window_with_the_heroes_can_show_all_hats_and_weapons()
    {
        JToken[] portraits = [.. ReadJson("resources/UI/Skin/portraits.sprites.json").SelectTokens("sprites[*].name")];

        Assert.All(ReadHatsAndWeapons(), row =>
        {
            string path = GetModelPath(GetWornModel(row));
            string calling = Path.GetFileName(Path.GetDirectoryName(path)!);
            string part = Path.GetFileNameWithoutExtension(path);
            JObject figure = ReadJson($"resources/Prefab/Role/{calling}/{calling.ToLowerInvariant()}_wardrobe.prefab");
            Assert.Contains(part, figure.SelectTokens("children[*].name").Select(name => (string?)name));
            string portrait = calling.ToLowerInvariant() + part[part.IndexOf('_')..];
            Assert.Contains(portrait, portraits.Select(name => (string?)name));
        });
    }

    [Theory]
    [InlineData("en")]
    [InlineData("cn")]
    public void Every_message_code_and_every_loading_tip_has_a_text(string language)
    {
        JObject texts = ReadJson($"resources/Config/Msg/{language}/main.txt");

        foreach (var code in typeof(MessageCode).GetFields())
            Assert.True(texts.ContainsKey($"{code.GetValue(null)}"), $"{code.Name} has no text in {language}");
        JObject tips = ReadJson("tables/loadingmsg.json");
        Assert.All(tips.Properties(), tip => Assert.True(texts.ContainsKey((string)tip.Value["msg"]!), tip.Name));
    }

    /// <summary>
    /// The client reads tables and schemas without waiting for their bundles. If a bundle weren't open, they would be
    /// empty, and no error would show it.
    /// </summary>
    [Fact]
    public void The_bundles_of_tables_and_schemas_are_open_from_the_login_on()
    {
        PublishSettings settings = PublishSettings.Load(SampleContent.Folder);
        string resources = GetPath("resources");
        IEnumerable<string> folders = Directory.GetDirectories(resources, "*", SearchOption.AllDirectories)
            .Select(folder => Path.GetRelativePath(resources, folder))
            .Where(folder => folder.StartsWith("Config", StringComparison.Ordinal) || folder == "Proto")
            // The packer creates this folder for the binary tables.
            .Append("Config/stream");

        foreach (string folder in folders)
        {
            string bundle = ResMgr.GetABCacheKeyByAssetPath($"{folder}/any.txt");
            Assert.True(PublishSettings.MatchesAny(bundle, [.. settings.Init, .. settings.Login]), bundle);
            Assert.True(PublishSettings.MatchesAny(bundle, settings.KeepGame), bundle);
        }
    }

    private static string GetPath(string relativePath) => Path.Combine(SampleContent.Folder, relativePath);

    private static JObject ReadJson(string relativePath) => JObject.Parse(File.ReadAllText(GetPath(relativePath)));

    /// <summary>Returns the hats and weapons that only one calling can wear, as the heroes of players do.</summary>
    private static MagicalConfig[] ReadHatsAndWeapons() =>
    [
        .. ReadJson("tables/magical_list.json").PropertyValues().Select(row => ConfigHelper.ParseConfig<MagicalConfig>(row))
            .Where(row => row.profession > 0 && row.showType is (MagicType.FASHION or MagicType.WEAPON))
    ];

    /// <summary>Returns the model of a hat or weapon. A weapon is in the left or in the right hand.</summary>
    private static int GetWornModel(MagicalConfig row) => row.model1 > 0 ? row.model1 : row.model2;

    private static string GetModelPath(int model)
    {
        JToken row = ReadJson("tables/model.json")[$"{model}"]!;
        return $"{row["path"]}/{row["modelPrefabName"]}";
    }

    /// <summary>Returns the maps of both map tables. The name of each property is the ID of the map.</summary>
    private static IEnumerable<JProperty> ReadMaps() =>
        ReadJson("tables/world.json").Properties().Concat(ReadJson("tables/level.json").Properties());

    private static JToken[] ReadTeleporters(string mapId)
    {
        IEnumerable<JToken> doodads = ReadJson($"resources/Config/distribute/{mapId}.txt").SelectTokens("doodad.*");
        return [.. doodads.Where(doodad => (string?)doodad["type"] == "Teleporter")];
    }
}

using System.Text;
using Engine;
using Kestrun.Config;
using Kestrun.Packer;

namespace Kestrun.Tests.Packer;

public sealed class ContentPackerTests : WorldTest
{
    private const string PNG = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

    private const string MALFORMED = "malformed; after \"=\", an operator or a parenthesis a minus belongs to a number behind it";

    private string Output => Path.Combine(Folder, "out");

    [Fact]
    public void Content_becomes_bundles_by_directory_that_the_game_can_read()
    {
        Put("resources/UI/Icon/Item01.png", "");
        Put("resources/UI/Icon/Item01.sprites.json", """{ "sprites": [ { "name": "gem", "rect": [0, 0, 1, 1] } ] }""");
        Put("resources/logo.txt", "logo");
        Put("resources/Prefab/Gem.prefab", """
            { "layer": "Entity", "components": [ { "type": "MeshRenderer", "sharedMaterials": ["Material/Gem.mat"] } ] }
            """);
        Put("resources/Material/Gem.mat", """{ "shader": "Engine/Unlit", "values": { "_MainTex": "UI/Icon/Item01.png" } }""");
        Put("scene/valley.scene", """{ "children": [ { "name": "gem", "from": "Prefab/Gem.prefab" } ] }""");
        Put("scripts/ui/login.lua", "return 1");
        Put("resources/.hidden", "");

        PackResult result = Pack();
        Assert.Equal(
            ["Resources", "lua.assets", "resources_logo.txt.assets", "resources_material.assets", "resources_prefab.assets",
                "resources_ui_icon.assets", "scene_valley.assets"],
            result.Bundles.Order(StringComparer.Ordinal));
        Assert.Equal(result.Bundles.Count, result.Written.Count);

        foreach (string name in result.Bundles)
            Assert.Equal(name, Open(name).Name);
        var manifest = (Manifest)Open("Resources").Read(Manifest.ASSET_NAME)!;
        Assert.Equal(["resources_prefab.assets"], manifest.GetDirectDependencies("scene_valley.assets"));
        Assert.Equal(
            ["resources_prefab.assets", "resources_material.assets", "resources_ui_icon.assets"],
            manifest.GetAllDependencies("scene_valley.assets"));
        Assert.Equal("return 1", Assert.Single(Open("lua.assets").ReadAll<TextAsset>(), text => text.Name == "ui_login").Text);
        // The settings of a picture are part of it.
        Assert.Equal(["Assets/Resources/UI/Icon/Item01.png"], Open("resources_ui_icon.assets").AssetNames);

        GameLayers.Define();
        Scenes.Load("valley");
        Step();
        var renderer = SceneObject.Find("gem")!.GetComponent<MeshRenderer>()!;
        EngineObject[] sprites = Open("resources_ui_icon.assets").ReadWithSubAssets("Assets/Resources/UI/Icon/Item01.png", typeof(Sprite));
        Assert.Same(renderer.SharedMaterial!.MainTexture, ((Sprite)Assert.Single(sprites)).Texture);
        Assert.Equal("gem", sprites[0].Name);
    }

    [Fact]
    public void An_asset_that_a_table_names_must_be_there_but_stays_out_of_the_tables_bundle()
    {
        Put("resources/Loading/valley.png", "");
        Put("tables/loadingpicture.json", """{ "7": { "id": 7, "texture": "Loading/valley.png" } }""");
        PackResult result = Pack();
        Assert.Empty(result.Problems);
        Assert.Empty(((Manifest)Open("Resources").Read(Manifest.ASSET_NAME)!).GetAllDependencies("resources_config_stream.assets"));

        File.Delete(Path.Combine(Folder, "resources/Loading/valley.png"));
        PackProblem problem = Assert.Single(Pack().Problems);
        Assert.Equal(("line 1, record 7", "texture: there is no \"Loading/valley.png\""), (problem.Place, problem.Text));
    }

    [Fact]
    public void A_row_that_a_table_or_a_level_names_must_be_in_the_other_table()
    {
        Put("tables/model.json", """{ "1": { "modelId": 1 }, "2": { "modelId": 2 } }""");
        Put("tables/buff.json", """{ "7": { "id": 7 } }""");
        Put("tables/monster.json", """
            { "21": { "configId": 21, "modelId": 1, "skillIds": [] },
              "22": { "configId": 22, "modelId": 2, "appearEffectID": -1 } }
            """);
        Put("tables/feature_effect.json", """
            { "1": { "type": "ADD_BUFF", "value": "7" }, "2": { "type": "ADD_PROP", "value": "speed = 3" } }
            """);
        Put("tables/frame_action.json", """{ "1": [ { "name": "run" } ] }""");
        Put("resources/Config/distribute/1001.txt", """{ "monster": { "1": { "configId": 22, "spawnPos": [0, 0, 0] } } }""");
        Put("resources/Config/config.txt", """{ "langId": "en", "defaultModelIDs": "1-0-2" }""");
        Assert.Empty(Pack().Problems);

        // Who names a row is looked at again when the other table changes.
        Put("tables/model.json", """{ "3": { "modelId": 1 } }""");
        Put("tables/buff.json", "{}");
        Put("resources/Config/distribute/1001.txt", """
            { "monster": { "1": { "configId": 23, "spawnPos": [0, 0, 0] },
                           "2": { "spwanPos": [0, 0, 0] } }, "tree": {} }
            """);
        Assert.Equal(
        [
            "config.txt (line 1, record parameters): defaultModelIDs: there is no 1 in the table \"model\"",
            "config.txt (line 1, record parameters): defaultModelIDs: there is no 2 in the table \"model\"",
            "1001.txt (line 2, record 2): spwanPos: there is no such setting; perhaps \"spawnPos\" is meant",
            "1001.txt (line 1, record 1): configId: there is no 23 in the table \"monster\"",
            "1001.txt (line 2): a level is made of monster, npc, doodad, plant, each with its records",
            "feature_effect.json (line 1, record 1): value: there is no 7 in the table \"buff\"",
            "frame_action.json (line 1, record 1): there is no 1 in the table \"model\"",
            "model.json (line 1, record 3): modelId: is 1, but the key of this record is 3",
            "monster.json (line 1, record 21): modelId: there is no 1 in the table \"model\"",
            "monster.json (line 2, record 22): modelId: there is no 2 in the table \"model\"",
        ], ProblemsOf(Pack()));
    }

    [Fact]
    public void A_skill_that_its_beings_model_has_no_motion_for_is_named_with_its_row()
    {
        Put("tables/model.json", """{ "1": { "modelId": 1 } }""");
        Put("tables/expression_skill.json", """
            { "301": { "id": 301, "actionName": "bite", "triggerDistance": [0, 2] },
              "302": { "id": 302, "actionName": "run", "triggerDistance": [0, 2] },
              "303": { "id": 303, "actionName": "run", "triggerDistance": [0, 2], "nextInputSkill": 301 } }
            """);
        Put("tables/frame_action.json", """{ "1": [ { "name": "bite" }, { "name": "run" } ] }""");
        Put("tables/monster.json", """
            { "21": { "configId": 21, "modelId": 1, "skillIds": [302, 301] },
              "22": { "configId": 22, "modelId": 1, "isUseFormula": true, "base_hpMax": "hpMax = 9" },
              "23": { "configId": 23, "modelId": 1, "skillIds": [303] } }
            """);
        Assert.Empty(Pack().Problems);
        Put("tables/monster.json", """
            { "21": { "configId": 21, "modelId": 1, "skillIds": [302, 301] },
              "22": { "configId": 22, "modelId": 1, "isUseFormula": true },
              "23": { "configId": 23, "modelId": 1, "skillIds": [303] } }
            """);
        Put("tables/frame_action.json", """{ "1": [ { "name": "run" } ] }""");
        Put("tables/expression_skill.json", """
            { "301": { "id": 301, "actionName": "bite", "triggerDistance": [0, 2] },
              "302": { "id": 302, "actionName": "run" },
              "303": { "id": 303, "actionName": "run", "triggerDistance": [0, 2], "nextInputSkill": 301 } }
            """);
        Assert.Equal(
        [
            "expression_skill.json (line 2, record 302): triggerDistance: is missing",
            "monster.json (line 1, record 21): skillIds: skill 301 plays \"bite\", which model 1 hasn't got in the table \"frame_action\"",
            "monster.json (line 2, record 22): base_hpMax: is missing",
            "monster.json (line 3, record 23): skillIds: skill 301 plays \"bite\", which model 1 hasn't got in the table \"frame_action\"",
        ], ProblemsOf(Pack()));
    }

    [Theory]
    [InlineData("hpMax = 300 + playerLvl", "nobody knows \"playerLvl\"; perhaps \"playerLv\" is meant")]
    [InlineData("hpMax = 300 + playerLv) * 2", "The formula \"hpMax = 300 + playerLv) * 2\" closes a parenthesis that it didn't open.")]
    [InlineData("hpMax = 300 * fixOne", "nobody knows \"fixOne\"")]
    [InlineData("hpMax = 300 - 400", "\"hpMax = 300 - 400\" is worth -100")]
    public void A_formula_with_which_no_beast_could_live_is_refused(string formula, string problem)
    {
        Put("tables/model.json", """{ "1": { "modelId": 1 } }""");
        Put("tables/monster.json", $$"""{ "21": { "configId": 21, "modelId": 1, "isUseFormula": true, "base_hpMax": "{{formula}}" } }""");
        Assert.Equal($"monster.json (line 1, record 21): base_hpMax: {problem}", ProblemOf(Pack()));
    }

    /// <summary>Each of these once stopped the game, or a part of it, after it had been packed without a word.</summary>
    [Theory]
    [InlineData("tables/expression_skill.json", """{ "8": { "id": 8, "actionName": "run", "triggerDistance": [2] } }""",
        "record 8): triggerDistance: wants 2 numbers or more, not 1")]
    [InlineData("tables/frame_action.json", """{ "1": [ { "name": "run", "checkBox": [ { "hitBoxSize": [1, 2] } ] } ] }""",
        "record 1): hitBoxSize: wants 3 numbers, not 2")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1, "spawnPos": [[1, 2, 3], [1, 2]], "revivePos": [[1, 2, 3]] } }""",
        "record 7): spawnPos: wants 3 numbers, not 2")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1, "spawnPos": [[1, 2, 3]], "revivePos": [] } }""",
        "record 7): revivePos: is missing")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""",
        "record 7): sceneId: \"Assets/Scene/valley.scene\" has no \"navMesh\", so it has no ground")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""",
        "record 7): sceneId: \"Assets/Scene/valley.scene\" has no \"MainCamera\", without which the game can't open there")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""",
        "record 7): sceneId: \"Assets/Scene/valley.scene\" has no \"GroundNormal\", so clicks and the camera find no ground")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""",
        "record 7): there is no \"Config/distribute/7.txt\", which says who lives there; {} for nobody")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""", "record 7): cameraParameter: is missing")]
    [InlineData("tables/level.json", """{ "4999": { "id": 4999, "sceneId": 1 } }""",
        "record 4999): nobody gets there: the numbers of places are 1000 to 4999 in \"world\", 5000 to 99998 in \"level\"")]
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "type": "Teleporter", "spawnPos": [0, 0, 0] } } }""", "record 1): data: is missing")]
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "type": "Teleporter", "spawnPos": [0, 0, 0], "data": { "teleporters": [ { "sceneId": 0 } ] } } } }""",
        "record 1): toPos: is missing")]
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "type": "Teleporter", "spawnPos": [0, 0, 0], "data": { "teleporters": [ { "toPos": [0, 0, 0] } ] } } } }""",
        "record 1): sceneId: is missing")]
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "configId": 4, "type": "JumpBlock", "spawnPos": [0, 0, 0] } } }""", "record 1): data: is missing")]
    [InlineData("resources/Config/distribute/1001.txt", """{ "doodad": { "1": { "configId": 4, "spawnPos": [0, 0, 0] } } }""",
        "record 1): type: is Default, but 4 is JumpBlock in the table \"doodad\"")]
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "configId": 4, "type": "JumpBlock", "spawnPos": [0, 0, 0], "data": { "jumpID": 1 } } } }""",
        "record 1): jumpID: there is no such setting; perhaps \"jumpId\" is meant")]
    [InlineData("resources/Config/distribute/1001.txt", """{ "doodad": { "1": { "spawnPos": [0, 0, 0] } } }""",
        "record 1): a banner stone, but \"Config/config.txt\" has no \"blessings\" that it could give")]
    [InlineData("tables/player.json", """{ "1": { "configId": 1, "modelId": 1, "normalSkillId": 8, "keyboardSkillIds": [0] } }""",
        "record 1): keyboardSkillIds: there is no 0 in the table \"expression_skill\"")]
    [InlineData("tables/player.json", """{ "1": { "configId": 1, "modelId": 1 } }""", "record 1): normalSkillId: is missing")]
    [InlineData("tables/state_motion_map.json", """{ "Stnd": { "state": "Stand" } }""",
        "record Stnd): nobody is ever in the state \"Stnd\", and another one lacks its motions")]
    [InlineData("tables/buff_effect.json", """{ "1": [ { "layer": 1, "effectType": 14, "effectValue1": "0.5" } ] }""",
        "record 1): heartbeat: is missing")]
    [InlineData("tables/buff_effect.json", """{ "1": [ { "layer": 1, "effectType": 2, "effectValue1": "sped = 3" } ] }""",
        "record 1): effectValue1: nobody knows \"sped\"; perhaps \"speed\" is meant")]
    [InlineData("tables/buff_effect.json", """{ "1": [ { "layer": 1, "effectType": 1, "effectValue1": "hp = -hpMax * 0.1" } ] }""",
        "record 1): effectValue1: " + MALFORMED)]
    [InlineData("tables/buff_effect.json", """{ "1": [ { "layer": 1, "effectType": 1, "effectValue1": "hp = (hpMax) -1" } ] }""",
        "record 1): effectValue1: " + MALFORMED)]
    [InlineData("tables/feature_judge.json", """{ "1": [ { "judgeMethod": 4, "parameter1": "hp", "parameter2": "final_hpMx" } ] }""",
        "record 1): parameter2: nobody knows \"final_hpMx\"; perhaps \"final_hpMax\" is meant")]
    [InlineData("tables/buff.json", """{ "7": { "id": 7, "isRemovePropertyZero": "hpp" } }""",
        "record 7): isRemovePropertyZero: there is no hpp in the table \"prop_type\"")]
    [InlineData("tables/buff_effect.json", """{ "1": [ { "layer": 1, "effectType": 10, "effectValue1": "21" } ] }""",
        "record 1): effectValue1: there is no 21 in the table \"monster\"")]
    [InlineData("tables/level_attribute.json", """{ "1": { "level": 1, "experience": 6 }, "2": { "level": 2 } }""",
        "record 2): experience: 0 isn't more than that of the level before")]
    [InlineData("tables/expression_skill.json",
        """{ "8": { "id": 8, "actionName": "run", "triggerDistance": [0, 2], "selectType": 9 } }""",
        "record 8): selectType: 9 isn't one of NONE, ALL, ENEMY, TEATM, SELF, SELF_TEAM")]
    [InlineData("tables/scene.json", """{ "1": { "sceneName": "valey", "scenePath": "Assets/Scene/valley.scene" } }""",
        "record 1): sceneName: is \"valey\", but that of the file in scenePath is \"valley\"")]
    [InlineData("resources/Config/config.txt", """{ "lowFps": 20.5 }""", "record parameters): lowFps: 20.5 isn't a whole number")]
    [InlineData("resources/Config/config.txt", """{ "maxPlayer": "many" }""",
        "record parameters): maxPlayer: \"many\" isn't a whole number")]
    [InlineData("resources/Config/config.txt", """{ "rollDis": true }""", "record parameters): rollDis: true isn't a whole number")]
    [InlineData("resources/Config/config.txt", """{ "lowfps": 20 }""",
        "record parameters): lowfps: there is no such setting; perhaps \"lowFps\" is meant")]
    [InlineData("resources/Config/config.txt", """{ "own": "many", "blessings": [7, 8] }""",
        "record parameters): blessings: there is no 8 in the table \"buff\"")]
    public void A_value_with_which_the_game_could_not_go_on_is_refused(string file, string text, string problem)
    {
        Put("scene/valley.scene", "{}");
        Put("tables/scene.json", """{ "1": { "sceneName": "valley", "scenePath": "Assets/Scene/valley.scene" } }""");
        Put("tables/model.json", """{ "1": { "modelId": 1 } }""");
        Put("tables/buff.json", """{ "7": { "id": 7 } }""");
        Put("tables/prop_type.json", """{ "hp": { "name": "hp" }, "hpMax": { "name": "hpMax" }, "speed": { "name": "speed" } }""");
        Put("resources/Config/config.txt", """{ "blessings": [] }""");
        Put("tables/doodad.json", """{ "4": { "configId": 4, "modelId": 1, "doodadType": "JumpBlock" } }""");
        Put(file, text);
        Assert.Contains($"{Path.GetFileName(file)} (line 1, {problem}", ProblemsOf(Pack()));
    }

    [Fact]
    public void Updates_come_from_a_web_address()
    {
        Put("resources/Config/config.txt", """{ "cdn": "game.example.org" }""");
        Assert.Equal(
            "config.txt (line 1): cdn: wants something like https://game.example.org/, not game.example.org", ProblemOf(Pack()));
    }

    [Fact]
    public void A_place_has_also_what_its_templates_have_from_others()
    {
        Put("tables/scene.json", """{ "1": { "sceneName": "valley", "scenePath": "Assets/Scene/valley.scene" } }""");
        Put("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""");
        Put("scene/valley.scene", """{ "children": [ { "name": "land", "from": "land.prefab" }, { "name": "MainCamera" } ] }""");
        Put("resources/land.prefab", """{ "children": [ { "name": "floor", "from": "floor.prefab" }, { "name": "UICamera" } ] }""");
        Put("resources/floor.prefab", """{ "layer": "GroundNormal" }""");
        Assert.Contains("has no \"navMesh\"", Assert.Single(ProblemsOf(Pack()), problem => problem.Contains("has no")));
    }

    /// <summary>As editors on other systems save it.</summary>
    [Fact]
    public void A_mark_at_the_start_of_a_file_is_no_part_of_it()
    {
        const string TEXTS = "return { greeting = 'Hello' }", SHADER = "resources/Shader/Plain.shader";
        Put("scripts/texts/en.lua", "\uFEFF" + TEXTS);
        Put("scripts/texts/cn.lua", TEXTS);
        Put(SHADER, "\uFEFF" + File.ReadAllText(Path.Combine(SampleContent.Folder, "resources/Shader/Kestrun/UI/Outline.shader")));
        Assert.Empty(ProblemsOf(Pack()));
    }

    [Fact]
    public void A_skill_whose_motion_is_no_clip_of_the_model_is_named()
    {
        const string CLIPS = "Prefab/Role/Dancer/motion_dancer_emoji.glb";
        Folder.Write($"resources/{CLIPS}", File.ReadAllBytes(Path.Combine(SampleContent.Folder, "resources", CLIPS)));
        Put("tables/model.json", $$"""{ "1": { "modelId": 1, "motionPath": "{{CLIPS}}" } }""");
        Put("tables/frame_action.json", """{ "1": [ { "name": "wave" }, { "name": "wawe" } ] }""");
        Put("tables/expression_skill.json", """
            { "301": { "id": 301, "actionName": "wave", "triggerDistance": [0, 2] },
              "302": { "id": 302, "actionName": "wawe", "triggerDistance": [0, 2] } }
            """);
        Put("tables/monster.json", """{ "21": { "configId": 21, "modelId": 1, "skillIds": [301, 302] } }""");
        Assert.Equal("monster.json (line 1, record 21): skillIds: " +
            $"skill 302 plays \"wawe\", which isn't among the clips of \"{CLIPS}\"; perhaps \"wave\" is meant", ProblemOf(Pack()));
    }

    [Fact]
    public void A_text_that_one_language_lacks_is_named_but_names_may_stay_as_they_are()
    {
        Put("scripts/texts/en.lua", """return { back = "Back", places = { [1] = "Valley", [2] = "Hollow" }, names = {} }""");
        Put("scripts/texts/cn.lua", """return { back = "返回", places = { [1] = "山谷", [2] = "洞" }, names = { Ram = "羊" } }""");
        Assert.Empty(Pack().Problems);
        Put("scripts/texts/cn.lua", "return {\n" + """back = "返回%s 100%", places = { [1] = "山谷" }, only = "只" }""");
        Put("resources/UI/x.prefab", """{ "components": [ { "type": "Text", "value": "@only" } ] }""");
        Put("resources/Config/config.txt", """{ "langId": "cm" }""");
        Put("resources/Config/Msg/en/main.txt", """{ "--": "Codes", "18": "Connecting", "24": "{0} fails" }""");
        Put("resources/Config/Msg/cn/main.txt", """{ "--": "Codes", "24": "{0" }""");
        Assert.Equal(
        [
            "main.txt: there is no text 18, which \"en\" has",
            "main.txt (line 1): text 24 fills in \"{\", but in \"en\" \"{0}\"",
            "main.txt (line 1): text 24 fills in \"{0}\", but in \"cn\" \"{\"",
            "config.txt (line 1): there is no language \"cm\" in scripts/texts; perhaps \"cn\" is meant",
            "x.prefab (line 1): there is no text \"only\" in en.lua",
            "cn.lua (line 2): the text \"back\" fills in \"%s\", so a % that is to be read has to be %%",
            "cn.lua (line 2): the text \"back\" fills in \"%s\", but in en.lua \"\"",
            "cn.lua: there is no text \"places.2\", which en.lua has",
            "en.lua (line 1): the text \"back\" fills in \"\", but in cn.lua \"%s\"",
            "en.lua: there is no text \"only\", which cn.lua has",
        ], ProblemsOf(Pack()));
        Put("resources/Config/Msg/cn/main.txt", """{ "18": 5, "24": "{0}" }""");
        Assert.Contains("main.txt (line 1): \"18\": a message is a whole number and its text", ProblemsOf(Pack()));
        Put("resources/Config/Msg/cn/main.txt", "[");
        Assert.EndsWith("cn/main.txt", Assert.Single(Pack().Problems, problem => problem.File.EndsWith("main.txt")).File);
    }

    [Fact]
    public void A_skill_is_one_row_and_a_text_in_each_language()
    {
        Put("resources/UI/Skin/icons.png", "");
        Put("resources/UI/Skin/icons.sprites.json", """{ "sprites": [ { "name": "volley", "rect": [0, 0, 1, 1] } ] }""");
        Put("tables/initiative_skill_level.json", """{ "7": { "id": 7, "level": 1, "exprId": 7, "addFeature": [] } }""");
        Put("tables/expression_skill.json", """
            { "7": { "id": 7, "actionName": "run", "triggerDistance": [0, 2] },
              "8": { "id": 8, "icon": "volley", "actionName": "run", "triggerDistance": [0, 2] } }
            """);
        Put("scripts/texts/en.lua", """return { skills = { [8] = { "Volley", "Many arrows." } } }""");
        Put("scripts/texts/cn.lua", """return { skills = { [8] = { "箭雨", "许多箭。" } } }""");
        Assert.Empty(Pack().Problems);
        string levels = Path.Combine(Folder, "tables/initiative_skill_level.json");
        IEnumerable<int> ReadLevels() => TableCompiler.Decode(levels, TableCompiler.Compile(levels)).Values
            .Cast<InitiativeSkillLevelConfig>().Where(row => row.level == 1).Select(row => row.exprId).Order();
        Assert.Equal([7, 8], ReadLevels());

        // One that somebody has by himself can also come in another's place.
        Put("tables/buff_effect.json", """
            { "1": [ { "buffEffectId": 1, "layer": 1, "effectType": 13, "effectValue1": "7", "effectValue2": "8" } ] }
            """);
        Assert.Equal([7], ReadLevels());
        Put("tables/player.json", """{ "1": { "normalSkillId": 7, "keyboardSkillIds": [8] } }""");
        Assert.Equal([7, 8], ReadLevels());
        File.Delete(Path.Combine(Folder, "tables/buff_effect.json"));
        File.Delete(Path.Combine(Folder, "tables/player.json"));

        Put("tables/expression_skill.json", """
            { "8": { "id": 8, "icon": "voley", "actionName": "run", "triggerDistance": [0, 2] } }
            """);
        Put("scripts/texts/cn.lua", """return { skills = { [8] = { "箭雨" } } }""");
        Assert.Equal(
        [
            "expression_skill.json (line 1, record 8): icon: " +
                "there is no \"voley\" in \"UI/Skin/icons.sprites.json\"; perhaps \"volley\" is meant",
            "initiative_skill_level.json (line 1, record 7): exprId: there is no 7 in the table \"expression_skill\"",
            "cn.lua: there is no text \"skills.8\" with a name and what the skill does, though it has an icon",
        ], ProblemsOf(Pack()));
    }

    [Fact]
    public void A_path_that_others_replace_is_warned_of_until_it_goes()
    {
        Put("resources/Ram/ram.txt", "");
        Put("resources/Ram/walk.txt", "");
        const string MODEL = """{ "1": { "modelId": 1, "path": "Ram", "motionPrefabName": "ram.txt"MORE } }""";
        Put("tables/model.json", MODEL.Replace("MORE", ""","motionPath": "Ram/walk.txt" """));
        for (int i = 0; i < 2; i++)
        {
            PackResult result = Pack();
            Assert.Empty(result.Problems);
            PackProblem warning = Assert.Single(result.Warnings);
            Assert.Equal("line 1, record 1", warning.Place);
            Assert.Equal("motionPath: nobody reads it, because of path and motionPrefabName", warning.Text);
        }
        Put("tables/model.json", MODEL.Replace("MORE", ""));
        Assert.Empty(Pack().Warnings);
    }

    [Fact]
    public void What_the_local_servers_do_not_do_is_warned_of()
    {
        Put("tables/model.json", """{ "1": { "modelId": 1 }, "2": { "modelId": 2 } }""");
        Put("tables/monster.json", """{ "21": { "configId": 21, "modelId": 1, "fixDamage": 5 } }""");
        Put("tables/frame_bullet.json", """
            {
              "1": { "pathData": "[[1, false], [0, 30, 0, 0, 0]]" },
              "2": { "pathData": "[[3, false], [8, 0, 3, 2]]" }
            }
            """);
        Put("tables/doodad.json", """{ "1": { "configId": 1, "modelId": 1, "doodadType": "AirBlock" } }""");
        Put("resources/Config/distribute/1001.txt",
            """{ "doodad": { "1": { "configId": 1, "type": "AirBlock", "spawnPos": [0, 0, 0], "spawnOnStart": true } } }""");
        Assert.Equal(
        [
            ("line 1, record 1", "spawnOnStart: online the local servers bring no AirBlock; see docs/steps.md"),
            ("line 3, record 2", "pathData: the local servers don't do that for beasts; see docs/buffs.md"),
            ("line 1, record 21", "fixDamage: the local servers don't do that; see docs/buffs.md"),
        ], Pack().Warnings.Select(warning => (warning.Place, warning.Text)));
    }

    [Fact]
    public void What_does_nothing_is_warned_of()
    {
        Put("tables/model.json", """{ "1": { "modelId": 1 } }""");
        Put("tables/frame_action.json", """{ "1": [ { "name": "hit", "checkBox": [ { "hitBoxSize": [1, 2, 3] } ] } ] }""");
        Put("tables/feature_effect.json", """{ "1": { "type": "ADD_PROP", "value": "speed = 3" } }""");
        Put("resources/Config/config.txt", """{ "beastLeesh": 18, "maxLevel": 30 }""");
        Assert.Equal(
        [
            ("line 1", "the game knows no parameter \"beastLeesh\"; perhaps \"beastLeash\" is meant"),
            ("line 1, record 1", "value: ADD_PROP does nothing; properties are changed by buffs"),
            ("line 1, record 1", "checkBox: strikes nobody, for no skill plays \"hit\""),
        ], Pack().Warnings.Select(warning => (warning.Place, warning.Text)));
    }

    [Fact]
    public void Scripts_that_could_not_start_are_refused()
    {
        Put("scripts/ui/login.lua", "return 1");
        Put("scripts/lib/keys.lua", "return 1");
        Put("scripts/Main.lua", """
            -- require("nothing") is no more than a comment, and neither is
            --[[ require("this") ]]
            local text = 'require("that")'
            require("ui.login") require "ui/login" require('keys') require("cjson")
            require("texts." .. text)
            """);
        Assert.Empty(Pack().Problems);

        File.Delete(Path.Combine(Folder, "scripts/ui/login.lua"));
        Put("scripts/lib/keys.lua", "local keys = {}\nfunction keys.step(\nreturn keys");
        Put("scripts/ui/news.lua", """
            local key = Engine.Key
            local ACTIONS = { { key.N }, { key.Nn }, [[ key.No ]] }
            return window.kind("UI/Windows/new.prefab")
            """);
        Put("resources/UI/Windows/news.prefab", "{}");
        Assert.Equal(
        [
            "Main.lua (line 4): requires \"ui.login\", which doesn't exist",
            "Main.lua (line 4): requires \"ui/login\", which doesn't exist",
            "keys.lua (line 3): <name> or '...' expected near 'return'",
            "news.lua (line 2): there is no key \"Nn\"; perhaps \"N\" is meant",
            "news.lua (line 3): names \"UI/Windows/new.prefab\", which doesn't exist; perhaps \"UI/Windows/news.prefab\" is meant",
        ], ProblemsOf(Pack()));
    }

    [Fact]
    public void Texts_neither_hold_up_the_packer_nor_end_it()
    {
        Put("scripts/texts/en.lua", "local a = 1\nwhile true do end");
        Put("scripts/texts/cn.lua", "os.exit(0)");
        Put("resources/UI/Windows/news.prefab", """{ "components": [ { "type": "Text", "value": "@back" } ] }""");
        PackResult result = Pack();
        Assert.Empty(result.Problems);
        Assert.Equal(["cn.lua", "en.lua"], result.Warnings.Select(warning => Path.GetFileName(warning.File)));
    }

    [Fact]
    public void What_a_script_asks_of_texts_and_tables_should_be_there()
    {
        Put("resources/Config/config.txt", """{ "dropLasts": 60 }""");
        Put("tables/model.json", "{}");
        Put("scripts/lib/tables.lua", "return {}");
        Put("scripts/lib/texts.lua", "local texts = {}\nfunction texts.short(text) end\nreturn texts");
        Put("scripts/texts/en.lua", """return { back = "Back", places = { "Valley" } }""");
        Put("scripts/keys.lua", "local texts = { open = 1 }\nreturn texts.opne");
        Put("scripts/Main.lua", """
            local tables = require("tables")
            local texts = require("texts")
            -- texts.nothing
            print(texts.short(texts.back), texts.places[1], "texts.nothing", texts.bak)
            return tables.parameter("dropLasts"), tables.row("model", 1), tables.parameter("dropLast"), tables.row("modl", 1)
            """);
        Assert.Equal(
        [
            ("line 4", "there is no text \"bak\" in en.lua; perhaps \"back\" is meant"),
            ("line 5", "there is no \"dropLast\" in \"Config/config.txt\"; perhaps \"dropLasts\" is meant"),
            ("line 5", "there is no table \"modl\"; perhaps \"model\" is meant"),
        ], Pack().Warnings.Select(warning => (warning.Place, warning.Text)));
    }

    [Fact]
    public void A_key_that_does_two_things_is_warned_of()
    {
        Put("scripts/controls.lua", "return {\n    { key.N, open },\n    { key.M, open },\n    { key.N, close },\n}");
        Assert.Equal("the key \"N\" does something else already, in line 2", Assert.Single(Pack().Warnings).Text);
    }

    [Fact]
    public void Requests_and_events_need_numbers_of_their_own_and_events_a_record()
    {
        Put("resources/Proto/push.txt", ".Said {\n    text 0 : string\n}\n.Got {\n    item 0 : thing\n}\npushEvent 200 {\n}\n");
        Put("resources/Proto/scene.txt", "# cheer 200 {\nroll 301 {\n}\ncheer 200 {\n}\n");
        Put("resources/Config/told.txt", """
            { "Said": 201,
              "Got": 202,
              "Cheered": 201,
              "Lifted": 107 }
            """);
        Assert.Equal(
        [
            "told.txt (line 3): there is no record \".Cheered\" in resources/Proto/",
            "told.txt (line 3): \"Cheered\" has the number 201, as \"Said\" has",
            "told.txt (line 4): there is no record \".Lifted\" in resources/Proto/",
            "told.txt (line 4): \"Lifted\" has the number 107, as \"KickOut\" has",
            "push.txt (line 5): there is no type \"thing\"",
            "scene.txt (line 4): \"cheer\" has the number 200, as \"pushEvent\" in push.txt has; 302 is free",
        ], ProblemsOf(Pack()));
    }

    [Theory]
    [InlineData(".Said {\n    text 0 : string\n    to 0 : string\n}", "line 3): type Said has two fields with the tag 0")]
    [InlineData(".Said {\n}\n\n{\n    text 0 : string\n}", "line 4): a block has no name on the line of its '{'")]
    [InlineData(".Said {\n    # whose\n    text first : string\n}", "line 3): The input string 'first' was not in a correct format.")]
    [InlineData(".Said {\n    text 0 string\n}", "line 2): wants to be like \"name 0 : type\", \"name 300 {\", \".Type {\" or \"}\"")]
    [InlineData(".Said {\n}\nsay 5 {\n    request {\n    response {\n    }\n}", "line 5): the block before this isn't closed")]
    [InlineData(".Said {\n    text 0 : string\n\n.Got {\n}", "line 4): the block before this isn't closed")]
    [InlineData(".Said {\n    text 0 : string\n", "line 2): the last block isn't closed")]
    public void A_slip_in_a_schema_is_told_of_its_line(string schema, string problem)
    {
        Put("resources/Proto/push.txt", schema);
        Put("resources/Proto/scene.txt", "roll 301 {\n}\n");
        Put("resources/Config/told.txt", """{ "Said": 201 }""");
        Assert.Equal(["push.txt (" + problem], ProblemsOf(Pack()));
    }

    [Fact]
    public void A_schema_is_laid_out_as_its_author_likes()
    {
        Put("resources/Proto/scene.txt", """
            .Empty {}
            roll 301 { request { # how often
                count 0:integer
            } }
            nod 302 {
                request {} response {
            	who 1 : *Empty
            	}
            }
            """.ReplaceLineEndings("\r\n"));
        Assert.Empty(ProblemsOf(Pack()));
    }

    [Fact]
    public void Only_what_changed_is_packed_again()
    {
        Put("resources/a/a.txt", "a");
        Put("resources/b/b.prefab", """{ "children": [ { "name": "node" } ] }""");
        Put("resources/c/c.prefab", """{ "from": "b/b.prefab", "components": [ { "type": "Behaviour" } ] }""");
        Assert.Equal(4, Pack().Written.Count);
        Assert.Empty(Pack().Written);

        byte[] before = File.ReadAllBytes(Path.Combine(Output, "resources_a.assets"));
        File.SetLastWriteTimeUtc(Path.Combine(Folder, "resources/a/a.txt"), DateTime.UtcNow.AddDays(1));
        Assert.Empty(Pack().Written);
        Put("resources/a/a.txt", "other");
        Assert.Equal(["resources_a.assets"], Pack().Written);
        Put("resources/a/a.txt", "a");
        Pack();
        Assert.Equal(before, File.ReadAllBytes(Path.Combine(Output, "resources_a.assets")));

        Put("resources/a/new.txt", "new");
        Assert.Equal(["resources_a.assets"], Pack().Written);
        File.Delete(Path.Combine(Output, "resources_b.assets"));
        Assert.Equal(["resources_b.assets"], Pack().Written);

        Put("resources/a/a.png", "");
        Pack();
        Put("resources/a/a.sprites.json", """{ "sprites": [ { "name": "gem" } ] }""");
        Pack();
        Assert.DoesNotContain("Assets/Resources/a/a.sprites.json", Open("resources_a.assets").AssetNames);

        File.Delete(Path.Combine(Folder, "resources/b/b.prefab"));
        Assert.Equal("c.prefab (line 1): names \"b/b.prefab\", which doesn't exist", ProblemOf(Pack()));
        File.Delete(Path.Combine(Folder, "resources/c/c.prefab"));
        Assert.Equal(["Resources"], Pack().Written);
        Assert.Equal(
            ["Resources", "resources_a.assets"],
            Directory.GetFiles(Output).Select(Path.GetFileName).Where(f => f![0] != '.').Order());
    }

    [Theory]
    [InlineData("x.prefab", "{\n \"from\": \"Prefab/no.prefab\" }", "x.prefab (line 2): names \"Prefab/no.prefab\", which doesn't exist")]
    [InlineData("x.prefab", "{ \"from\": \"ok.txt\" }", "x.prefab (line 1): names \"ok.txt\", which has no such Template")]
    [InlineData("x.prefab", "{ \"from\": \"x.prefab\" }", "x.prefab (line 1): names \"x.prefab\", which needs this file in turn")]
    [InlineData("x.prefab", "{ \"components\": [\n\n { \"type\": \"Ghost\" } ] }", "x.prefab (line 3): there is no component \"Ghost\"")]
    [InlineData(
        "x.mat", "{ \"shader\": \"Engine/Unlit\",\n \"values\": { \"_MainTex\": \"no.png\" } }",
        "x.mat (line 2): names \"no.png\", which doesn't exist")]
    [InlineData(
        "x.mat", "{ \"shader\": \"Engine/Unlit\",\n \"values\": { \"_MainTexture\": 1 } }",
        "x.mat (line 2): Engine/Unlit has no value \"_MainTexture\"; perhaps \"_MainTex\" is meant")]
    [InlineData("Config/x.txt", "{ \"a\": 1\n \"b\": 2 }", "x.txt (line 2): a comma or a bracket is missing before this")]
    [InlineData("x.png", "no picture", "x.png: the file is no .png or .jpg, or it is damaged")]
    [InlineData("x.xyz", "?", "x.xyz: nothing reads such files")]
    [InlineData("OK.txt", "?", "ok.txt: another file has the same name in the game")]
    public void What_would_fail_in_the_game_is_refused_with_file_and_place(string file, string text, string problem)
    {
        Put("resources/ok.txt", "");
        Put("resources/" + file, text);
        PackResult result = Pack();
        Assert.Equal(problem, ProblemOf(result));
        Assert.False(Directory.Exists(Output));
    }

    [Fact]
    public void A_text_is_saved_as_UTF_8()
    {
        Folder.Write("tables/npc.json", Encoding.Latin1.GetBytes("{\n\"1\": { \"configId\": 1, \"name\": \"Jörg\" } }"));
        Folder.Write("resources/Config/Msg/en/main.txt", Encoding.Unicode.GetPreamble().Concat(Encoding.Unicode.GetBytes("{}")).ToArray());
        Assert.Equal(
            ["main.txt (line 1): isn't saved as UTF-8", "npc.json (line 2): isn't saved as UTF-8"], ProblemsOf(Pack()));
    }

    [Fact]
    public void Bundles_that_need_one_another_are_refused()
    {
        Put("resources/a/1.prefab", """{ "from": "b/1.prefab" }""");
        Put("resources/b/1.prefab", "{}");
        Put("resources/b/2.prefab", """{ "from": "a/2.prefab" }""");
        Put("resources/a/2.prefab", "{}");
        Assert.Equal(
            "resources_a.assets: needs itself, by way of resources_b.assets, resources_a.assets:"
            + " a/1.prefab names b/1.prefab; b/2.prefab names a/2.prefab", ProblemOf(Pack()));
    }

    private void Put(string file, string text)
    {
        if (text == "" && file.EndsWith(".png", StringComparison.Ordinal))
            Folder.Write(file, Convert.FromBase64String(PNG));
        else
            Folder.Write(file, text);
    }

    private PackResult Pack() => ContentPacker.Pack(Folder, Output);
    private Bundle Open(string name) => Bundle.Open(Path.Combine(Output, name))!;

    private static string ProblemOf(PackResult result) => Assert.Single(ProblemsOf(result));

    /// <summary>With the files' names alone.</summary>
    private static IEnumerable<string> ProblemsOf(PackResult result) =>
        result.Problems.Select(problem => (problem with { File = Path.GetFileName(problem.File) }).ToString());
}

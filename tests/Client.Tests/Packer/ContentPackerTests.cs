using System.Text;
using Engine;
using Kestrun.Config;
using Kestrun.Packer;

namespace Kestrun.Tests.Packer;

public sealed class ContentPackerTests : WorldTest
{
    /// <summary>An image of one pixel.</summary>
    private const string PNG = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

    /// <summary>The bundle that contains the dependencies between all bundles.</summary>
    private const string MANIFEST = "Resources";
    /// <summary>The scene in which players choose and create their heroes. The client loads it by this name.</summary>
    private const string HERO_SCENE = "LevelsACreate";

    private const string MALFORMED_FORMULA =
        "malformed formula. After \"=\", an operator or a parenthesis, a minus sign always begins a negative number such as -1";

    private string Output => Path.Combine(Folder, "out");

    [Fact]
    public void Each_directory_becomes_a_bundle_that_the_game_can_read()
    {
        WriteFile("resources/UI/Icon/Item01.png", "");
        WriteFile("resources/UI/Icon/Item01.sprites.json", """{ "sprites": [ { "name": "gem", "rect": [0, 0, 1, 1] } ] }""");
        WriteFile("resources/logo.txt", "logo");
        WriteFile("resources/Prefab/Gem.prefab", """
            { "layer": "Entity", "components": [ { "type": "MeshRenderer", "sharedMaterials": ["Material/Gem.mat"] } ] }
            """);
        WriteFile("resources/Material/Gem.mat", """{ "shader": "Engine/Unlit", "values": { "_MainTex": "UI/Icon/Item01.png" } }""");
        WriteFile("scene/valley.scene", """{ "children": [ { "name": "gem", "from": "Prefab/Gem.prefab" } ] }""");
        WriteFile("scripts/ui/login.lua", "return 1");
        WriteFile("resources/.hidden", "");

        PackResult result = Pack();

        Assert.Equal(
            [MANIFEST, "lua.assets", "resources_logo.txt.assets", "resources_material.assets", "resources_prefab.assets",
                "resources_ui_icon.assets", "scene_valley.assets"],
            result.Bundles.Order(StringComparer.Ordinal));
        Assert.Equal(result.Bundles.Count, result.Written.Count);

        foreach (string name in result.Bundles)
            Assert.Equal(name, OpenBundle(name).Name);
        Manifest manifest = ReadManifest();
        Assert.Equal(["resources_prefab.assets"], manifest.GetDirectDependencies("scene_valley.assets"));
        Assert.Equal(
            ["resources_prefab.assets", "resources_material.assets", "resources_ui_icon.assets"],
            manifest.GetAllDependencies("scene_valley.assets"));
        TextAsset script = Assert.Single(OpenBundle("lua.assets").ReadAll<TextAsset>(), text => text.Name == "ui_login");
        Assert.Equal("return 1", script.Text);
        // The settings of an image are part of it, and not an asset.
        const string IMAGE = "Assets/Resources/UI/Icon/Item01.png";
        Assert.Equal([IMAGE], OpenBundle("resources_ui_icon.assets").AssetNames);

        // The scene, the template, the material and the image find each other across the bundles.
        GameLayers.Define();
        Scenes.Load("valley");
        Step();
        var renderer = SceneObject.Find("gem")!.GetComponent<MeshRenderer>()!;
        var sprite = (Sprite)Assert.Single(OpenBundle("resources_ui_icon.assets").ReadWithSubAssets(IMAGE, typeof(Sprite)));
        Assert.Same(renderer.SharedMaterial!.MainTexture, sprite.Texture);
        Assert.Equal("gem", sprite.Name);
    }

    [Fact]
    public void A_table_can_only_name_assets_that_exist_but_its_bundle_does_not_depend_on_them()
    {
        WriteFile("resources/Loading/valley.png", "");
        WriteFile("tables/loadingpicture.json", """{ "7": { "id": 7, "texture": "Loading/valley.png" } }""");
        Assert.Empty(Pack().Problems);
        Assert.Empty(ReadManifest().GetAllDependencies("resources_config_stream.assets"));

        File.Delete(Path.Combine(Folder, "resources/Loading/valley.png"));
        Assert.Equal(
            "loadingpicture.json (line 1, record 7): texture: there is no \"Loading/valley.png\"", GetProblem(Pack()));
    }

    [Fact]
    public void References_to_missing_table_rows_are_refused()
    {
        WriteFile("tables/model.json", """{ "1": { "modelId": 1 }, "2": { "modelId": 2 } }""");
        WriteFile("tables/buff.json", """{ "7": { "id": 7 } }""");
        WriteFile("tables/monster.json", """
            { "21": { "configId": 21, "modelId": 1, "skillIds": [] },
              "22": { "configId": 22, "modelId": 2, "appearEffectID": -1 } }
            """);
        WriteFile("tables/feature_effect.json", """
            { "1": { "type": "ADD_BUFF", "value": "7" }, "2": { "type": "ADD_PROP", "value": "speed = 3" } }
            """);
        WriteFile("tables/frame_action.json", """{ "1": [ { "name": "run" } ] }""");
        WriteFile("resources/Config/distribute/1001.txt", """{ "monster": { "1": { "configId": 22, "spawnPos": [0, 0, 0] } } }""");
        // This parameter contains a list of models, in which 0 stands for none.
        WriteFile("resources/Config/config.txt", """{ "langId": "en", "defaultModelIDs": "1-0-2" }""");
        Assert.Empty(Pack().Problems);

        // Remove both models and the buff, and let the place refer to a monster 23 that doesn't exist. The unchanged files that
        // refer to the removed rows are checked again. The new row 3 doesn't replace model 1, although it claims the ID 1,
        // because rows are found by their keys.
        WriteFile("tables/model.json", """{ "3": { "modelId": 1 } }""");
        WriteFile("tables/buff.json", "{}");
        WriteFile("resources/Config/distribute/1001.txt", """{ "monster": { "1": { "configId": 23, "spawnPos": [0, 0, 0] } } }""");
        Assert.Equal(
        [
            "config.txt (line 1, record parameters): defaultModelIDs: there is no record 1 in the table \"model\"",
            "config.txt (line 1, record parameters): defaultModelIDs: there is no record 2 in the table \"model\"",
            "1001.txt (line 1, record 1): configId: there is no record 23 in the table \"monster\"",
            "feature_effect.json (line 1, record 1): value: there is no record 7 in the table \"buff\"",
            "frame_action.json (line 1, record 1): there is no record 1 in the table \"model\"",
            "model.json (line 1, record 3): modelId: must be 3, the key of this record, not 1",
            "monster.json (line 1, record 21): modelId: there is no record 1 in the table \"model\"",
            "monster.json (line 2, record 22): modelId: there is no record 2 in the table \"model\"",
        ], GetProblems(Pack()));
    }

    [Fact]
    public void The_file_with_the_entities_of_a_place_can_only_have_known_settings_and_types()
    {
        WriteFile("resources/Config/distribute/1001.txt", """
            { "monster": {
                "2": { "spwanPos": [0, 0, 0] } }, "tree": {} }
            """);

        Assert.Equal(
        [
            "1001.txt (line 2, record 2): spwanPos: unknown setting; did you mean \"spawnPos\"?",
            "1001.txt (line 2): tree: this file can only contain monster, npc, doodad, plant, each with its records in braces",
        ], GetProblems(Pack()));
    }

    [Fact]
    public void A_monster_can_only_have_skills_for_which_its_model_has_motions()
    {
        WriteFile("tables/model.json", """{ "1": { "modelId": 1 } }""");
        WriteFile("tables/expression_skill.json", """
            { "301": { "id": 301, "actionName": "bite", "triggerDistance": [0, 2] },
              "302": { "id": 302, "actionName": "run", "triggerDistance": [0, 2] },
              "303": { "id": 303, "actionName": "run", "triggerDistance": [0, 2], "nextInputSkill": 301 } }
            """);
        WriteFile("tables/frame_action.json", """{ "1": [ { "name": "bite" }, { "name": "run" } ] }""");
        WriteFile("tables/monster.json", """
            { "21": { "configId": 21, "modelId": 1, "skillIds": [302, 301] },
              "23": { "configId": 23, "modelId": 1, "skillIds": [303] } }
            """);
        Assert.Empty(Pack().Problems);

        // Remove the motion of skill 301. Monster 23 also needs it, because skill 303 is followed by skill 301.
        WriteFile("tables/frame_action.json", """{ "1": [ { "name": "run" } ] }""");
        Assert.Equal(
        [
            "monster.json (line 1, record 21): skillIds: " +
                "skill 301 uses the motion \"bite\", which model 1 doesn't have in the table \"frame_action\"",
            "monster.json (line 2, record 23): skillIds: " +
                "skill 301 uses the motion \"bite\", which model 1 doesn't have in the table \"frame_action\"",
        ], GetProblems(Pack()));
    }

    [Fact]
    public void Some_records_must_have_a_value_because_of_their_other_settings()
    {
        WriteFile("tables/model.json", """{ "1": { "modelId": 1 } }""");
        WriteFile("tables/frame_action.json", """{ "1": [ { "name": "run" } ] }""");
        // A monster's skill needs the distance at which the monster uses it.
        WriteFile("tables/expression_skill.json", """{ "302": { "id": 302, "actionName": "run", "triggerDistance": [0, 2] } }""");
        // A monster with "isUseFormula" needs the formula for its health.
        WriteFile("tables/monster.json", """
            { "21": { "configId": 21, "modelId": 1, "skillIds": [302] },
              "22": { "configId": 22, "modelId": 1, "isUseFormula": true, "base_hpMax": "hpMax = 9" } }
            """);
        Assert.Empty(Pack().Problems);

        WriteFile("tables/expression_skill.json", """{ "302": { "id": 302, "actionName": "run" } }""");
        WriteFile("tables/monster.json", """
            { "21": { "configId": 21, "modelId": 1, "skillIds": [302] },
              "22": { "configId": 22, "modelId": 1, "isUseFormula": true } }
            """);
        Assert.Equal(
        [
            "expression_skill.json (line 1, record 302): triggerDistance: is missing",
            "monster.json (line 2, record 22): base_hpMax: is missing",
        ], GetProblems(Pack()));
    }

    [Theory]
    [InlineData("hpMax = 300 + playerLvl", "unknown name \"playerLvl\"; did you mean \"playerLv\"?")]
    [InlineData("hpMax = 300 + playerLv) * 2", "The formula \"hpMax = 300 + playerLv) * 2\" closes a parenthesis that it didn't open.")]
    // Only monsters with a correction table can use this name.
    [InlineData("hpMax = 300 * fixOne", "unknown name \"fixOne\"")]
    [InlineData("hpMax = 300 - 400", "the result of \"hpMax = 300 - 400\" must be at least 1, not -100")]
    public void A_formula_for_health_must_have_known_names_and_a_positive_result(string formula, string problem)
    {
        WriteFile("tables/model.json", """{ "1": { "modelId": 1 } }""");
        WriteFile("tables/monster.json",
            $$"""{ "21": { "configId": 21, "modelId": 1, "isUseFormula": true, "base_hpMax": "{{formula}}" } }""");

        Assert.Equal($"monster.json (line 1, record 21): base_hpMax: {problem}", GetProblem(Pack()));
    }

    /// <summary>
    /// Without these checks, the game would stop or a part of it would fail. The problem is in the first line of the
    /// file. The test itself writes the files to which the values can refer.
    /// </summary>
    [Theory]
    [InlineData("tables/expression_skill.json", """{ "8": { "id": 8, "actionName": "run", "triggerDistance": [2] } }""",
        "8", "triggerDistance: needs 2 numbers or more, not 1")]
    [InlineData("tables/frame_action.json", """{ "1": [ { "name": "run", "checkBox": [ { "hitBoxSize": [1, 2] } ] } ] }""",
        "1", "hitBoxSize: needs 3 numbers, not 2")]
    // Places and their scenes.
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1, "spawnPos": [[1, 2, 3], [1, 2]], "revivePos": [[1, 2, 3]] } }""",
        "7", "spawnPos: needs 3 numbers, not 2")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1, "spawnPos": [[1, 2, 3]], "revivePos": [] } }""",
        "7", "revivePos: is missing")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""",
        "7", "sceneId: \"Assets/Scene/valley.scene\" has no \"navMesh\", which entities need to walk there")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""",
        "7", "sceneId: \"Assets/Scene/valley.scene\" has no \"MainCamera\", which the game needs to show the scene")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""",
        "7", "sceneId: \"Assets/Scene/valley.scene\" has no \"GroundNormal\", which clicks and the camera need to find the ground")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""",
        "7", "the file \"Config/distribute/7.txt\" with the entities of this place is missing; write {} if there are none")]
    [InlineData("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""", "7", "cameraParameter: is missing")]
    [InlineData("tables/level.json", """{ "4999": { "id": 4999, "sceneId": 1 } }""",
        "4999", "heroes can't enter a place with this number; " +
            "it must be from 1000 to 4999 in \"world\", and from 5000 to 99998 in \"level\"")]
    // Objects on a map.
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "type": "Teleporter", "spawnPos": [0, 0, 0] } } }""", "1", "data: is missing")]
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "type": "Teleporter", "spawnPos": [0, 0, 0], "data": { "teleporters": [ { "sceneId": 0 } ] } } } }""",
        "1", "toPos: is missing")]
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "type": "Teleporter", "spawnPos": [0, 0, 0], "data": { "teleporters": [ { "toPos": [0, 0, 0] } ] } } } }""",
        "1", "sceneId: is missing")]
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "configId": 4, "type": "JumpBlock", "spawnPos": [0, 0, 0] } } }""", "1", "data: is missing")]
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "type": "teleporter", "spawnPos": [0, 0, 0] } } }""",
        "1", "type: must be \"Teleporter\", not \"teleporter\", because scripts compare it with exactly this text")]
    [InlineData("resources/Config/distribute/1001.txt", """{ "doodad": { "1": { "configId": 4, "spawnPos": [0, 0, 0] } } }""",
        "1", "type: must be JumpBlock, as for 4 in the table \"doodad\", not Default")]
    [InlineData("resources/Config/distribute/1001.txt",
        """{ "doodad": { "1": { "configId": 4, "type": "JumpBlock", "spawnPos": [0, 0, 0], "data": { "jumpID": 1 } } } }""",
        "1", "jumpID: unknown setting; did you mean \"jumpId\"?")]
    [InlineData("resources/Config/distribute/1001.txt", """{ "doodad": { "1": { "spawnPos": [0, 0, 0] } } }""",
        "1", "a banner stone gives heroes a blessing, but \"Config/config.txt\" has no \"blessings\"")]
    // Players and their states.
    [InlineData("tables/player.json", """{ "1": { "configId": 1, "modelId": 1, "normalSkillId": 8, "keyboardSkillIds": [0] } }""",
        "1", "keyboardSkillIds: there is no record 0 in the table \"expression_skill\"")]
    [InlineData("tables/player.json", """{ "1": { "configId": 1, "modelId": 1 } }""", "1", "normalSkillId: is missing")]
    [InlineData("tables/state_motion_map.json", """{ "Stnd": { "state": "Stand" } }""",
        "Stnd", "there is no state \"Stnd\"")]
    // Buffs and features.
    [InlineData("tables/buff_effect.json", """{ "1": [ { "layer": 1, "effectType": 14, "effectValue1": "0.5" } ] }""",
        "1", "heartbeat: is missing")]
    [InlineData("tables/buff_effect.json", """{ "1": [ { "layer": 1, "effectType": 2, "effectValue1": "sped = 3" } ] }""",
        "1", "effectValue1: unknown name \"sped\"; did you mean \"speed\"?")]
    [InlineData("tables/buff_effect.json", """{ "1": [ { "layer": 1, "effectType": 1, "effectValue1": "hp = -hpMax * 0.1" } ] }""",
        "1", "effectValue1: " + MALFORMED_FORMULA)]
    [InlineData("tables/buff_effect.json", """{ "1": [ { "layer": 1, "effectType": 1, "effectValue1": "hp = (hpMax) -1" } ] }""",
        "1", "effectValue1: " + MALFORMED_FORMULA)]
    [InlineData("tables/feature_judge.json", """{ "1": [ { "judgeMethod": 4, "parameter1": "hp", "parameter2": "final_hpMx" } ] }""",
        "1", "parameter2: unknown name \"final_hpMx\"; did you mean \"final_hpMax\"?")]
    [InlineData("tables/buff.json", """{ "7": { "id": 7, "isRemovePropertyZero": "hpp" } }""",
        "7", "isRemovePropertyZero: there is no record hpp in the table \"prop_type\"")]
    [InlineData("tables/buff_effect.json", """{ "1": [ { "layer": 1, "effectType": 10, "effectValue1": "21" } ] }""",
        "1", "effectValue1: there is no record 21 in the table \"monster\"")]
    // Other tables.
    [InlineData("tables/level_attribute.json", """{ "1": { "level": 1, "experience": 6 }, "2": { "level": 2 } }""",
        "2", "experience: must be more than 6, the experience of the previous level, not 0")]
    [InlineData("tables/expression_skill.json",
        """{ "8": { "id": 8, "actionName": "run", "triggerDistance": [0, 2], "selectType": 9 } }""",
        "8", "selectType: 9 isn't one of NONE, ALL, ENEMY, TEATM, SELF, SELF_TEAM")]
    [InlineData("tables/scene.json", """{ "1": { "sceneName": "valey", "scenePath": "Assets/Scene/valley.scene" } }""",
        "1", "sceneName: must be \"valley\", the name of the file in scenePath, not \"valey\"")]
    // Parameters.
    [InlineData("resources/Config/config.txt", """{ "lowFps": 20.5 }""", "parameters", "lowFps: 20.5 isn't a whole number")]
    [InlineData("resources/Config/config.txt", """{ "maxPlayer": "many" }""",
        "parameters", "maxPlayer: \"many\" isn't a whole number")]
    [InlineData("resources/Config/config.txt", """{ "rollDis": true }""", "parameters", "rollDis: true isn't a whole number")]
    [InlineData("resources/Config/config.txt", """{ "lowfps": 20 }""",
        "parameters", "lowfps: unknown setting; did you mean \"lowFps\"?")]
    [InlineData("resources/Config/config.txt", """{ "own": "many", "blessings": [7, 8] }""",
        "parameters", "blessings: there is no record 8 in the table \"buff\"")]
    public void Wrong_values_in_tables_maps_and_parameters_are_refused(string file, string text, string record, string problem)
    {
        WriteFile("scene/valley.scene", "{}");
        WriteFile("tables/scene.json", """{ "1": { "sceneName": "valley", "scenePath": "Assets/Scene/valley.scene" } }""");
        WriteFile("tables/model.json", """{ "1": { "modelId": 1 } }""");
        WriteFile("tables/buff.json", """{ "7": { "id": 7 } }""");
        WriteFile("tables/prop_type.json", """{ "hp": { "name": "hp" }, "hpMax": { "name": "hpMax" }, "speed": { "name": "speed" } }""");
        WriteFile("resources/Config/config.txt", """{ "blessings": [] }""");
        WriteFile("tables/doodad.json", """{ "4": { "configId": 4, "modelId": 1, "doodadType": "JumpBlock" } }""");
        WriteFile(file, text);

        Assert.Contains($"{Path.GetFileName(file)} (line 1, record {record}): {problem}", GetProblems(Pack()));
    }

    [Fact]
    public void A_type_that_is_misspelt_and_also_wrong_gets_only_one_message()
    {
        // The type "airBlock" has two faults: its name is "AirBlock", and the table has another type for this object. A
        // message about the spelling would be useless, because the word must be replaced anyway.
        WriteFile("tables/model.json", """{ "1": { "modelId": 1 } }""");
        WriteFile("tables/doodad.json", """{ "4": { "configId": 4, "modelId": 1, "doodadType": "JumpBlock" } }""");
        WriteFile("resources/Config/distribute/1001.txt",
            """{ "doodad": { "1": { "configId": 4, "type": "airBlock", "spawnPos": [0, 0, 0] } } }""");

        string problem = Assert.Single(GetProblems(Pack()), problem => problem.Contains("type:"));
        Assert.Contains("type: must be JumpBlock", problem);
    }

    [Fact]
    public void The_address_for_updates_must_be_a_web_address()
    {
        WriteFile("resources/Config/config.txt", """{ "cdn": "game.example.org" }""");

        Assert.Equal(
            "config.txt (line 1): cdn: must be a web address such as https://game.example.org/, not game.example.org", GetProblem(Pack()));
    }

    [Fact]
    public void The_required_parts_of_a_scene_can_be_in_templates_and_in_their_templates()
    {
        WriteFile("tables/scene.json", """{ "1": { "sceneName": "valley", "scenePath": "Assets/Scene/valley.scene" } }""");
        WriteFile("tables/world.json", """{ "7": { "id": 7, "sceneId": 1 } }""");
        // The scene has both cameras and a layer for the ground, partly in templates. It only lacks the "navMesh".
        WriteFile("scene/valley.scene", """{ "children": [ { "name": "land", "from": "land.prefab" }, { "name": "MainCamera" } ] }""");
        WriteFile("resources/land.prefab", """{ "children": [ { "name": "floor", "from": "floor.prefab" }, { "name": "UICamera" } ] }""");
        WriteFile("resources/floor.prefab", """{ "layer": "GroundNormal" }""");

        string missingPart = Assert.Single(GetProblems(Pack()), problem => problem.Contains("has no"));
        Assert.Contains("has no \"navMesh\"", missingPart);
    }

    [Theory]
    [InlineData("loading", "LoadingScript")]
    [InlineData("login", "LoginScript")]
    [InlineData(HERO_SCENE, "RoleScript")]
    public void A_scene_of_the_client_needs_the_script_that_continues_the_game(string scene, string script)
    {
        WriteFile($"scene/{scene}.scene", "{}");
        Assert.Equal(
            $"{scene}.scene (line 1): needs an object with the component \"Kestrun.{script}\", " +
                "because the game can't go on in this scene without it",
            GetProblem(Pack()));

        // The component can also be in a template.
        WriteFile($"scene/{scene}.scene", """{ "children": [ { "name": "start", "from": "start.prefab" } ] }""");
        WriteFile("resources/start.prefab", $$"""{ "components": [ { "type": "{{script}}" } ] }""");
        Assert.Empty(GetProblems(Pack()));
    }

    [Theory]
    [InlineData(HERO_SCENE, 0)]
    [InlineData("valley", 1)]
    public void The_scene_of_the_heroes_needs_a_record_in_the_table_of_scenes(string recordedScene, int warnings)
    {
        // Without this script, the packer would refuse the scene.
        WriteFile($"scene/{HERO_SCENE}.scene", """{ "components": [ { "type": "RoleScript" } ] }""");
        WriteFile("scene/valley.scene", "{}");
        WriteFile("tables/scene.json",
            $$"""{ "1": { "sceneName": "{{recordedScene}}", "scenePath": "Assets/Scene/{{recordedScene}}.scene" } }""");

        PackResult result = Pack();

        Assert.Empty(GetProblems(result));
        Assert.Equal(warnings, result.Warnings.Count(warning => warning.Text.Contains($"no record with the sceneName \"{HERO_SCENE}\"")));
    }

    /// <summary>Some editors save files with such a mark.</summary>
    [Fact]
    public void A_byte_order_mark_at_the_start_of_a_file_is_ignored()
    {
        const string BYTE_ORDER_MARK = "\uFEFF", TEXTS = "return { greeting = 'Hello' }";
        string shader = File.ReadAllText(Path.Combine(SampleContent.Folder, "resources/Shader/Kestrun/UI/Outline.shader"));
        WriteFile("scripts/texts/en.lua", BYTE_ORDER_MARK + TEXTS);
        WriteFile("scripts/texts/cn.lua", TEXTS);
        WriteFile("resources/Shader/Plain.shader", BYTE_ORDER_MARK + shader);

        Assert.Empty(GetProblems(Pack()));
    }

    [Fact]
    public void The_motion_of_a_skill_must_be_a_clip_of_the_model()
    {
        // This file has a clip "wave", but none "wawe".
        const string CLIPS = "Prefab/Role/Dancer/motion_dancer_emoji.glb";
        Folder.Write($"resources/{CLIPS}", File.ReadAllBytes(Path.Combine(SampleContent.Folder, "resources", CLIPS)));
        WriteFile("tables/model.json", $$"""{ "1": { "modelId": 1, "motionPath": "{{CLIPS}}" } }""");
        WriteFile("tables/frame_action.json", """{ "1": [ { "name": "wave" }, { "name": "wawe" } ] }""");
        WriteFile("tables/expression_skill.json", """
            { "301": { "id": 301, "actionName": "wave", "triggerDistance": [0, 2] },
              "302": { "id": 302, "actionName": "wawe", "triggerDistance": [0, 2] } }
            """);
        WriteFile("tables/monster.json", """{ "21": { "configId": 21, "modelId": 1, "skillIds": [301, 302] } }""");

        Assert.Equal("monster.json (line 1, record 21): skillIds: " +
            $"skill 302 uses the motion \"wawe\", but \"{CLIPS}\" has no such clip; did you mean \"wave\"?", GetProblem(Pack()));
    }

    [Fact]
    public void The_scripts_must_have_the_same_texts_and_placeholders_in_all_languages()
    {
        // Only the names of entities and items can differ.
        WriteFile("scripts/texts/en.lua", """return { back = "Back", places = { [1] = "Valley", [2] = "Hollow" }, names = {} }""");
        WriteFile("scripts/texts/cn.lua", """return { back = "返回", places = { [1] = "山谷", [2] = "洞" }, names = { Ram = "羊" } }""");
        Assert.Empty(Pack().Problems);

        // Now "back" has a placeholder only in Chinese, one place is missing there, and "only" is missing in English.
        WriteFile("scripts/texts/cn.lua", "return {\n" + """back = "返回%s 100%", places = { [1] = "山谷" }, only = "只" }""");
        WriteFile("resources/UI/x.prefab", """{ "components": [ { "type": "Text", "value": "@only" } ] }""");
        Assert.Equal(
        [
            "x.prefab (line 1): there is no text \"only\" in en.lua",
            "cn.lua (line 2): the text \"back\" has the placeholder \"%s\", so it needs %% to show a percent sign",
            "cn.lua (line 2): the text \"back\" has the placeholders \"%s\", but \"\" in en.lua",
            "cn.lua: the text \"places.2\" is missing; en.lua has it",
            "en.lua (line 1): the text \"back\" has the placeholders \"\", but \"%s\" in cn.lua",
            "en.lua: the text \"only\" is missing; cn.lua has it",
        ], GetProblems(Pack()));
    }

    [Fact]
    public void The_clients_messages_must_have_the_same_numbers_and_placeholders_in_all_languages()
    {
        // In Chinese, message 18 is missing, and the placeholder of message 24 has no end.
        WriteFile("resources/Config/Msg/en/main.txt", """{ "--": "Codes", "18": "Connecting", "24": "{0} fails" }""");
        WriteFile("resources/Config/Msg/cn/main.txt", """{ "--": "Codes", "24": "{0" }""");
        Assert.Equal(
        [
            "main.txt: the message 18 is missing; \"en\" has it",
            "main.txt (line 1): the message 24 has the placeholders \"{\", but \"{0}\" in \"en\"",
            "main.txt (line 1): the message 24 has the placeholders \"{0}\", but \"{\" in \"cn\"",
        ], GetProblems(Pack()));

        WriteFile("resources/Config/Msg/cn/main.txt", """{ "18": 5, "24": "{0}" }""");
        Assert.Contains(
            "main.txt (line 1): \"18\": a message must have a whole number as its name, and a text in quotes as its value",
            GetProblems(Pack()));

        // A malformed file causes only one message, and none for the other language.
        WriteFile("resources/Config/Msg/cn/main.txt", "[");
        Assert.EndsWith("cn/main.txt", Assert.Single(Pack().Problems, problem => problem.File.EndsWith("main.txt")).File);
    }

    [Fact]
    public void The_language_in_the_parameters_must_exist()
    {
        WriteFile("scripts/texts/en.lua", "return {}");
        WriteFile("scripts/texts/cn.lua", "return {}");
        WriteFile("resources/Config/config.txt", """{ "langId": "cm" }""");

        Assert.Equal(
            "config.txt (line 1): there is no language \"cm\" in scripts/texts; did you mean \"cn\"?", GetProblem(Pack()));
    }

    [Fact]
    public void A_new_skill_needs_only_one_table_row_and_gets_its_first_level_automatically()
    {
        // Only skill 7 has a level in the table. The packer adds one for skill 8.
        WriteSkills();

        Assert.Empty(Pack().Problems);
        Assert.Equal([7, 8], ReadSkillsWithLevels());
    }

    [Fact]
    public void A_skill_that_only_replaces_another_one_uses_the_levels_of_that_skill()
    {
        // Skill 7 has a level in the table, and skill 8 has none. A buff replaces skill 7 by skill 8.
        WriteSkills();
        WriteFile("tables/buff_effect.json", """
            { "1": [ { "buffEffectId": 1, "layer": 1, "effectType": 13, "effectValue1": "7", "effectValue2": "8" } ] }
            """);
        Assert.Equal([7], ReadSkillsWithLevels());

        // If players also have skill 8 directly, it needs a level of its own, which the packer adds.
        WriteFile("tables/player.json", """{ "1": { "normalSkillId": 7, "keyboardSkillIds": [8] } }""");
        Assert.Equal([7, 8], ReadSkillsWithLevels());
    }

    [Fact]
    public void Mistakes_in_the_icon_the_levels_or_the_texts_of_a_skill_are_refused()
    {
        WriteSkills();
        // The icon is misspelt, skill 7 is missing but has a level, and one language has no description.
        WriteFile("tables/expression_skill.json", """
            { "8": { "id": 8, "icon": "voley", "actionName": "run", "triggerDistance": [0, 2] } }
            """);
        WriteFile("scripts/texts/cn.lua", """return { skills = { [8] = { "箭雨" } } }""");

        Assert.Equal(
        [
            "expression_skill.json (line 1, record 8): icon: " +
                "there is no \"voley\" in \"UI/Skin/icons.sprites.json\"; did you mean \"volley\"?",
            "initiative_skill_level.json (line 1, record 7): exprId: there is no record 7 in the table \"expression_skill\"",
            "cn.lua: \"skills.8\" must have a name and a description, because the skill has an icon",
        ], GetProblems(Pack()));
    }

    /// <summary>Writes skill 7, which has a level, and skill 8, which has an icon and texts but no level.</summary>
    private void WriteSkills()
    {
        WriteFile("resources/UI/Skin/icons.png", "");
        WriteFile("resources/UI/Skin/icons.sprites.json", """{ "sprites": [ { "name": "volley", "rect": [0, 0, 1, 1] } ] }""");
        WriteFile("tables/initiative_skill_level.json", """{ "7": { "id": 7, "level": 1, "exprId": 7, "addFeature": [] } }""");
        WriteFile("tables/expression_skill.json", """
            { "7": { "id": 7, "actionName": "run", "triggerDistance": [0, 2] },
              "8": { "id": 8, "icon": "volley", "actionName": "run", "triggerDistance": [0, 2] } }
            """);
        WriteFile("scripts/texts/en.lua", """return { skills = { [8] = { "Volley", "Many arrows." } } }""");
        WriteFile("scripts/texts/cn.lua", """return { skills = { [8] = { "箭雨", "许多箭。" } } }""");
    }

    /// <summary>Compiles the table of levels, and returns the skills that have a first level in it.</summary>
    private IEnumerable<int> ReadSkillsWithLevels()
    {
        string table = Path.Combine(Folder, "tables/initiative_skill_level.json");
        return TableCompiler.Decode(table, TableCompiler.Compile(table)).Values
            .Cast<InitiativeSkillLevelConfig>().Where(row => row.level == 1).Select(row => row.exprId).Order();
    }

    [Fact]
    public void A_warning_about_an_unused_path_is_repeated_until_the_path_is_removed()
    {
        WriteFile("resources/Ram/ram.txt", "");
        WriteFile("resources/Ram/walk.txt", "");
        WriteFile("tables/model.json",
            """{ "1": { "modelId": 1, "path": "Ram", "motionPrefabName": "ram.txt", "motionPath": "Ram/walk.txt" } }""");
        for (int i = 0; i < 2; i++)
        {
            PackResult result = Pack();
            Assert.Empty(result.Problems);
            PackProblem warning = Assert.Single(result.Warnings);
            Assert.Equal("line 1, record 1", warning.Place);
            Assert.Equal("motionPath: isn't used, because the record has path and motionPrefabName", warning.Text);
        }

        WriteFile("tables/model.json", """{ "1": { "modelId": 1, "path": "Ram", "motionPrefabName": "ram.txt" } }""");
        Assert.Empty(Pack().Warnings);
    }

    [Fact]
    public void Values_that_the_local_servers_do_not_support_cause_warnings()
    {
        // The path type 1 is a straight line, which the servers support.
        WriteFile("tables/model.json", """{ "1": { "modelId": 1 }, "2": { "modelId": 2 } }""");
        WriteFile("tables/monster.json", """{ "21": { "configId": 21, "modelId": 1, "fixDamage": 5 } }""");
        WriteFile("tables/frame_bullet.json", """
            {
              "1": { "pathData": "[[1, false], [0, 30, 0, 0, 0]]" },
              "2": { "pathData": "[[3, false], [8, 0, 3, 2]]" }
            }
            """);
        WriteFile("tables/doodad.json", """{ "1": { "configId": 1, "modelId": 1, "doodadType": "AirBlock" } }""");
        WriteFile("resources/Config/distribute/1001.txt",
            """{ "doodad": { "1": { "configId": 1, "type": "AirBlock", "spawnPos": [0, 0, 0], "spawnOnStart": true } } }""");
        Assert.Equal(
        [
            ("line 1, record 1", "spawnOnStart: has no effect online, " +
                "because the local servers create no objects of the type AirBlock; see docs/steps.md"),
            ("line 3, record 2", "pathData: the local servers don't support this for monsters; see docs/buffs.md"),
            ("line 1, record 21", "fixDamage: the local servers don't support this; see docs/buffs.md"),
        ], Pack().Warnings.Select(warning => (warning.Place, warning.Text)));
    }

    [Fact]
    public void Values_without_an_effect_cause_warnings()
    {
        WriteFile("tables/model.json", """{ "1": { "modelId": 1 } }""");
        WriteFile("tables/frame_action.json", """{ "1": [ { "name": "hit", "checkBox": [ { "hitBoxSize": [1, 2, 3] } ] } ] }""");
        WriteFile("tables/feature_effect.json", """{ "1": { "type": "ADD_PROP", "value": "speed = 3" } }""");
        WriteFile("resources/Config/config.txt", """{ "beastLeesh": 18, "maxLevel": 30 }""");
        Assert.Equal(
        [
            ("line 1", "unknown parameter \"beastLeesh\"; did you mean \"beastLeash\"?"),
            ("line 1, record 1", "value: ADD_PROP has no effect; use a buff to change properties"),
            ("line 1, record 1", "checkBox: has no effect, because no skill uses the motion \"hit\""),
        ], Pack().Warnings.Select(warning => (warning.Place, warning.Text)));
    }

    [Fact]
    public void Scripts_with_syntax_errors_or_references_to_missing_files_are_refused()
    {
        WriteFile("scripts/ui/login.lua", "return 1");
        WriteFile("scripts/lib/keys.lua", "return 1");
        WriteFile("scripts/Main.lua", """
            -- require("nothing") is only a comment, and so is
            --[[ require("this") ]]
            local text = 'require("that")'
            require("ui.login") require "ui/login" require('keys') require("cjson")
            require("texts." .. text)
            """);
        Assert.Empty(Pack().Problems);

        File.Delete(Path.Combine(Folder, "scripts/ui/login.lua"));
        WriteFile("scripts/lib/keys.lua", "local keys = {}\nfunction keys.step(\nreturn keys");
        WriteFile("scripts/ui/news.lua", """
            local key = Engine.Key
            local ACTIONS = { { key.N }, { key.Nn }, [[ key.No ]] }
            return window.kind("UI/Windows/new.prefab")
            """);
        WriteFile("resources/UI/Windows/news.prefab", "{}");
        Assert.Equal(
        [
            "Main.lua (line 4): requires the module \"ui.login\", which doesn't exist",
            "Main.lua (line 4): requires the module \"ui/login\", which doesn't exist",
            "keys.lua (line 3): <name> or '...' expected near 'return'",
            "news.lua (line 2): there is no key \"Nn\"; did you mean \"N\"?",
            "news.lua (line 3): refers to \"UI/Windows/new.prefab\", which doesn't exist; did you mean \"UI/Windows/news.prefab\"?",
        ], GetProblems(Pack()));
    }

    [Fact]
    public void A_module_must_have_the_same_upper_and_lower_case_as_its_file()
    {
        WriteFile("scripts/play/Breeze.lua", "return 1");
        WriteFile("scripts/Main.lua", "-- The game's start\nrequire \"play.breeze\"");

        Assert.Equal(
            "Main.lua (line 2): requires the module \"play.breeze\", but its file \"play/Breeze.lua\" has other upper and lower case",
            GetProblem(Pack()));
    }

    [Fact]
    public void Scripts_can_not_require_each_other_while_they_start()
    {
        WriteFile("scripts/lib/wind.lua", """
            local function blow()
                for _ = 1, 2 do if true then require("rain") end end
            end
            return blow
            """);
        WriteFile("scripts/lib/rain.lua", "return require(\"wind\")");
        Assert.Empty(GetProblems(Pack()));

        // Now both scripts require each other outside of functions.
        WriteFile("scripts/lib/wind.lua", """
            local function blow() end
            if blow then require("rain") end
            return blow
            """);
        Assert.Equal(
            "rain.lua (line 1): circular dependency: requires \"wind\", wind.lua (line 2) requires \"rain\". " +
                "Move one of these calls into the function that needs the module",
            GetProblem(Pack()));
    }

    [Fact]
    public void A_game_needs_its_main_script_and_the_scenes_of_the_client()
    {
        WriteFile("scripts/main.lua", "return 1");
        WriteFile("scene/loading.scene", "{}");
        WriteFile("scene/login.scene", "{}");

        Assert.Equal(
        [
            "Main.lua: must have exactly this name, with the same upper and lower case; the game runs this script first",
            "LevelsACreate.scene: is missing; players choose and create their heroes in this scene",
        ], GetProblems(PackResult.FromProblems(RequiredFiles.FindMissing(Folder))));
    }

    /// <summary>
    /// The scripts in "texts" contain the texts of a language. The packer runs them to find out which texts exist, for
    /// example when a window refers to one.
    /// </summary>
    [Fact]
    public void A_script_with_texts_can_neither_block_the_packer_nor_end_it()
    {
        WriteFile("scripts/texts/en.lua", "while true do end");
        WriteFile("scripts/texts/cn.lua", "os.exit(0)");
        WriteFile("resources/UI/Windows/news.prefab", """{ "components": [ { "type": "Text", "value": "@back" } ] }""");

        PackResult result = Pack();

        // The packer still runs, and warns that it couldn't check the texts of the two languages.
        Assert.Empty(result.Problems);
        Assert.Equal(["cn.lua", "en.lua"], result.Warnings.Select(warning => Path.GetFileName(warning.File)));
    }

    [Fact]
    public void Scripts_that_use_missing_texts_parameters_or_tables_cause_warnings()
    {
        WriteFile("resources/Config/config.txt", """{ "dropLasts": 60 }""");
        WriteFile("tables/model.json", "{}");
        WriteFile("scripts/lib/tables.lua", "return {}");
        WriteFile("scripts/lib/texts.lua", "local texts = {}\nfunction texts.short(text) end\nreturn texts");
        WriteFile("scripts/texts/en.lua", """return { back = "Back", places = { "Valley" } }""");
        // This script uses the name "texts" for something else.
        WriteFile("scripts/keys.lua", "local texts = { open = 1 }\nreturn texts.opne");
        WriteFile("scripts/Main.lua", """
            local tables = require("tables")
            local texts = require("texts")
            -- texts.nothing
            print(texts.short(texts.back), texts.places[1], "texts.nothing", texts.bak)
            return tables.parameter("dropLasts"), tables.row("model", 1), tables.parameter("dropLast"), tables.row("modl", 1)
            """);
        Assert.Equal(
        [
            ("line 4", "there is no text \"bak\" in en.lua; did you mean \"back\"?"),
            ("line 5", "there is no parameter \"dropLast\" in \"Config/config.txt\"; did you mean \"dropLasts\"?"),
            ("line 5", "there is no table \"modl\"; did you mean \"model\"?"),
        ], Pack().Warnings.Select(warning => (warning.Place, warning.Text)));
    }

    [Fact]
    public void Two_tables_in_a_function_can_give_an_action_to_the_same_key_but_one_table_can_not_do_so_twice()
    {
        WriteFile("scripts/controls.lua", """
            local key = Engine.Key
            function step()
                use({
                    [key.R] = { ride },
                })
                use({
                    [key.R] = { ride },
                })
            end
            """);
        Assert.Empty(Pack().Warnings);

        // The brace after "talk" only ends the row, and not the table.
        WriteFile("scripts/controls.lua", """
            local key = Engine.Key
            function step()
                use({
                    [key.R] = { ride },
                    [key.T] = {
                        talk,
                    },
                    [key.R] = { ride },
                })
            end
            """);
        Assert.Contains("the key \"R\" already has another action", Assert.Single(Pack().Warnings).Text);
    }

    [Fact]
    public void A_table_within_another_one_can_use_the_same_keys()
    {
        WriteFile("scripts/controls.lua", """
            return {
                [key.R] = {
                    [key.R] = ride,
                    [key.T] = talk,
                },
                [key.T] = dance,
            }
            """);
        Assert.Empty(Pack().Warnings);

        // The inner table doesn't hide that the outer one has a key twice.
        WriteFile("scripts/controls.lua", """
            return {
                [key.T] = dance,
                [key.R] = {
                    [key.R] = ride,
                    [key.T] = talk,
                },
                [key.T] = dance,
            }
            """);
        PackProblem warning = Assert.Single(Pack().Warnings);
        Assert.Equal("the key \"T\" already has another action in line 2", warning.Text);
    }

    /// <summary>
    /// The script contains the table of the sample game, so that this test fails if the table gets another form.
    /// </summary>
    [Fact]
    public void A_key_with_two_actions_in_one_table_causes_a_warning()
    {
        const string START = "local ACTIONS = {\n", END = "\n}\n";
        string controls = File.ReadAllText(Path.Combine(SampleContent.Folder, "scripts/play/controls.lua"));
        string actions = controls[controls.IndexOf(START, StringComparison.Ordinal)..];
        actions = actions[..(actions.IndexOf(END, StringComparison.Ordinal) + END.Length)];
        WriteFile("scripts/controls.lua", $"{actions}\nlocal LABELS = {{\n    [key.R] = 'Ride',\n}}\n");
        Assert.Empty(Pack().Warnings);

        // The table already has a row for the key R. Add another one before it, in line 2 of the script.
        WriteFile("scripts/controls.lua", actions.Replace(START, $"{START}    [key.R] = dance,\n"));
        PackProblem warning = Assert.Single(Pack().Warnings);
        Assert.Equal("the key \"R\" already has another action in line 2", warning.Text);
    }

    [Fact]
    public void Requests_and_events_must_have_different_numbers_and_events_need_a_record()
    {
        // The file "told.txt" contains the numbers of the events that only scripts receive. "Said" and "Got" have records.
        // The client itself uses the number 107, for its event "KickOut".
        WriteFile("resources/Proto/push.txt", """
            .Said {
                text 0 : string
            }
            .Got {
                item 0 : thing
            }
            pushEvent 200 {
            }
            """);
        // The first line is a comment, so it isn't reported.
        WriteFile("resources/Proto/scene.txt", """
            # cheer 200 {
            roll 301 {
            }
            cheer 200 {
            }
            """);
        WriteFile("resources/Config/told.txt", """
            { "Said": 201,
              "Got": 202,
              "Cheered": 201,
              "Lifted": 107 }
            """);

        Assert.Equal(
        [
            "told.txt (line 3): there is no record \".Cheered\" in resources/Proto/",
            "told.txt (line 3): \"Cheered\" has the same number as \"Said\", 201",
            "told.txt (line 4): there is no record \".Lifted\" in resources/Proto/",
            "told.txt (line 4): \"Lifted\" has the same number as \"KickOut\", 107",
            "push.txt (line 5): there is no type \"thing\"",
            // 302 is the first number after all others.
            "scene.txt (line 4): \"cheer\" has the same number as \"pushEvent\" in push.txt, 200; use another one, such as 302",
        ], GetProblems(Pack()));
    }

    [Theory]
    [InlineData(".Said {\n    text 0 : string\n    to 0 : string\n}", 3, "type Said has two fields with the tag 0")]
    [InlineData(".Said {\n}\n\n{\n    text 0 : string\n}", 4, "the name of a block must be on the same line as its '{'")]
    [InlineData(".Said {\n    # whose\n    text first : string\n}", 3, "The input string 'first' was not in a correct format.")]
    [InlineData(".Said {\n    text 0 string\n}",
        2, "each line must have the form \"name 0 : type\", \"name 300 {\", \".Type {\" or \"}\"")]
    [InlineData(".Said {\n}\nsay 5 {\n    request {\n    response {\n    }\n}", 5, "the previous block isn't closed")]
    [InlineData(".Said {\n    text 0 : string\n\n.Got {\n}", 4, "the previous block isn't closed")]
    [InlineData(".Said {\n    text 0 : string\n", 2, "the last block isn't closed")]
    public void A_mistake_in_a_schema_is_reported_once_with_its_line(string schema, int line, string problem)
    {
        WriteFile("resources/Proto/push.txt", schema);
        WriteFile("resources/Proto/scene.txt", "roll 301 {\n}\n");
        WriteFile("resources/Config/told.txt", """{ "Said": 201 }""");

        Assert.Equal([$"push.txt (line {line}): {problem}"], GetProblems(Pack()));
    }

    [Fact]
    public void Spaces_and_line_breaks_in_a_schema_are_free()
    {
        WriteFile("resources/Proto/scene.txt", """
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

        Assert.Empty(GetProblems(Pack()));
    }

    [Fact]
    public void Only_changed_bundles_are_written_again()
    {
        WriteFile("resources/a/a.txt", "a");
        WriteFile("resources/b/b.txt", "b");
        Assert.Equal([MANIFEST, "resources_a.assets", "resources_b.assets"], Pack().Written.Order(StringComparer.Ordinal));
        Assert.Empty(Pack().Written);

        // A new time alone isn't a change.
        File.SetLastWriteTimeUtc(Path.Combine(Folder, "resources/a/a.txt"), DateTime.UtcNow.AddDays(1));
        Assert.Empty(Pack().Written);

        WriteFile("resources/a/a.txt", "other");
        Assert.Equal(["resources_a.assets"], Pack().Written);

        // The manifest doesn't change, because it only contains the dependencies between the bundles, and not their files.
        WriteFile("resources/a/new.txt", "new");
        Assert.Equal(["resources_a.assets"], Pack().Written);

        File.Delete(Path.Combine(Output, "resources_b.assets"));
        Assert.Equal(["resources_b.assets"], Pack().Written);
    }

    [Fact]
    public void The_same_content_always_gives_the_same_bundle()
    {
        string bundle = Path.Combine(Output, "resources_a.assets");
        WriteFile("resources/a/a.txt", "a");
        Pack();
        byte[] before = File.ReadAllBytes(bundle);

        WriteFile("resources/a/a.txt", "other");
        Pack();
        WriteFile("resources/a/a.txt", "a");
        Pack();

        Assert.Equal(before, File.ReadAllBytes(bundle));
    }

    [Fact]
    public void New_settings_become_part_of_an_image_that_was_packed_before()
    {
        WriteFile("resources/a/a.png", "");
        Pack();

        WriteFile("resources/a/a.sprites.json", """{ "sprites": [ { "name": "gem" } ] }""");
        Assert.Equal(["resources_a.assets"], Pack().Written);

        // The settings are part of the image, and not another asset.
        Assert.Equal(["Assets/Resources/a/a.png"], OpenBundle("resources_a.assets").AssetNames);
    }

    [Fact]
    public void A_bundle_is_deleted_with_its_last_file()
    {
        WriteFile("resources/a/a.txt", "a");
        WriteFile("resources/b/b.prefab", """{ "children": [ { "name": "node" } ] }""");
        WriteFile("resources/c/c.prefab", """{ "from": "b/b.prefab", "components": [ { "type": "Behaviour" } ] }""");
        Assert.Empty(Pack().Problems);

        // The bundle isn't deleted yet, because another template still refers to the file.
        File.Delete(Path.Combine(Folder, "resources/b/b.prefab"));
        Assert.Equal("c.prefab (line 1): refers to \"b/b.prefab\", which doesn't exist", GetProblem(Pack()));

        // Without the two templates, only the manifest has to be written again, because it no longer lists their bundles.
        File.Delete(Path.Combine(Folder, "resources/c/c.prefab"));
        Assert.Equal([MANIFEST], Pack().Written);
        // The packer's own files begin with a dot.
        Assert.Equal(
            [MANIFEST, "resources_a.assets"],
            Directory.GetFiles(Output).Select(Path.GetFileName).Where(name => name![0] != '.').Order());
    }

    [Theory]
    [InlineData(
        "x.prefab", "{\n \"from\": \"Prefab/no.prefab\" }",
        "x.prefab (line 2): refers to \"Prefab/no.prefab\", which doesn't exist")]
    [InlineData("x.prefab", "{ \"from\": \"ok.txt\" }", "x.prefab (line 1): \"ok.txt\" contains no Template")]
    [InlineData("x.prefab", "{ \"from\": \"x.prefab\" }", "x.prefab (line 1): refers to \"x.prefab\", which itself depends on this file")]
    [InlineData("x.prefab", "{ \"components\": [\n\n { \"type\": \"Ghost\" } ] }", "x.prefab (line 3): there is no component \"Ghost\"")]
    [InlineData(
        "x.mat", "{ \"shader\": \"Engine/Unlit\",\n \"values\": { \"_MainTex\": \"no.png\" } }",
        "x.mat (line 2): refers to \"no.png\", which doesn't exist")]
    [InlineData(
        "x.mat", "{ \"shader\": \"Engine/Unlit\",\n \"values\": { \"_MainTexture\": 1 } }",
        "x.mat (line 2): the shader Engine/Unlit has no value \"_MainTexture\"; did you mean \"_MainTex\"?")]
    [InlineData("Config/x.txt", "{ \"a\": 1\n \"b\": 2 }", "x.txt (line 2): a comma or a bracket is missing before this")]
    [InlineData("x.png", "no image", "x.png: this isn't a .png or .jpg file, or it is damaged")]
    [InlineData("x.xyz", "?", "x.xyz: this type of file isn't supported")]
    [InlineData(
        "OK.txt", "?",
        "ok.txt: another file has the same name in the game, which ignores upper and lower case; rename one of them")]
    public void Assets_that_would_fail_in_the_game_are_refused(string file, string text, string problem)
    {
        WriteFile("resources/ok.txt", "");
        WriteFile("resources/" + file, text);

        PackResult result = Pack();

        Assert.Equal(problem, GetProblem(result));
        Assert.False(Directory.Exists(Output));
    }

    [Fact]
    public void Text_files_must_be_saved_as_UTF_8()
    {
        Folder.Write("tables/npc.json", Encoding.Latin1.GetBytes("{\n\"1\": { \"configId\": 1, \"name\": \"Jörg\" } }"));
        Folder.Write("resources/Config/Msg/en/main.txt", [.. Encoding.Unicode.GetPreamble(), .. Encoding.Unicode.GetBytes("{}")]);

        Assert.Equal(
            ["main.txt (line 1): isn't saved as UTF-8", "npc.json (line 2): isn't saved as UTF-8"], GetProblems(Pack()));
    }

    [Fact]
    public void Circular_dependencies_between_bundles_are_refused()
    {
        WriteFile("resources/a/1.prefab", """{ "from": "b/1.prefab" }""");
        WriteFile("resources/b/1.prefab", "{}");
        WriteFile("resources/b/2.prefab", """{ "from": "a/2.prefab" }""");
        WriteFile("resources/a/2.prefab", "{}");

        Assert.Equal(
            "resources_a.assets: circular dependency with resources_b.assets: " +
                "a/1.prefab refers to b/1.prefab; b/2.prefab refers to a/2.prefab. " +
                "Each folder becomes a bundle, so move one of these files to a new folder",
            GetProblem(Pack()));
    }

    /// <summary>Writes a file of the content. An image without a text gets one pixel.</summary>
    private void WriteFile(string file, string text)
    {
        if (text == "" && file.EndsWith(".png", StringComparison.Ordinal))
            Folder.Write(file, Convert.FromBase64String(PNG));
        else
            Folder.Write(file, text);
    }

    private PackResult Pack() => ContentPacker.Pack(Folder, Output);
    private Bundle OpenBundle(string name) => Bundle.Open(Path.Combine(Output, name))!;
    private Manifest ReadManifest() => (Manifest)OpenBundle(MANIFEST).Read(Manifest.ASSET_NAME)!;

    private static string GetProblem(PackResult result) => Assert.Single(GetProblems(result));

    /// <summary>Returns the messages with the names of the files instead of their paths.</summary>
    private static IEnumerable<string> GetProblems(PackResult result) =>
        result.Problems.Select(problem => (problem with { File = Path.GetFileName(problem.File) }).ToString());
}

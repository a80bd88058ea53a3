using Xunit;

namespace Engine.Tests.Assets;

public sealed class TemplateTests : BundleTest
{
    [Fact]
    public void A_template_file_becomes_the_tree_it_describes()
    {
        Layers.Define(9, "Entity");
        Bundle bundle = Open("a", ("note.txt", "hello"), ("chest.prefab", """
            { "layer": "Entity", "tag": "box", "scale": 2,
              "components": [ { "type": "Sample", "speed": 1.5, "Kind": "Second", "tint": "FF0000", "size": [1, 2, 3],
                                "note": "note.txt", "lid": "#lid", "parts": ["#lid/hinge", null], "mask": ["Entity"] } ],
              "children": [ { "name": "lid", "active": false, "position": [0, 1, 0], "rotation": [0, 90, 0],
                              "components": [ { "type": "RectTransform", "anchorMin": [0, 0] }, { "type": "Engine.Tests.Assets.Sample" } ],
                              "children": [ { "name": "hinge" } ] } ] }
            """));
        SceneObject chest = Read<Template>(bundle, "chest.prefab").Instantiate();
        var sample = chest.GetComponent<Sample>()!;
        Transform lid = chest.Transform.Find("lid")!;

        Assert.Equal(("chest", 9, "box", new Vector3(2)), (chest.Name, chest.Layer, chest.Tag, chest.Transform.LocalScale));
        Assert.Equal((1.5f, SampleKind.Second, new Color(1, 0, 0), new Vector3(1, 2, 3), 1 << 9),
            (sample.Speed, sample.Kind, sample.Tint, sample.Size, sample.Mask));
        Assert.Equal("hello", sample.Note!.Text);
        Assert.Same(lid.GetComponent<Sample>(), sample.Lid);
        Assert.Equal([lid.Find("hinge"), null], sample.Parts);
        Assert.False(lid.SceneObject.ActiveSelf);
        Assert.Equal(90, lid.LocalEulerAngles.Y, 3);
        Assert.Equal((Vector2.Zero, new Vector3(0, 1, 0)), (Assert.IsType<RectTransform>(lid).AnchorMin, lid.LocalPosition));
    }

    [Fact]
    public void A_template_can_start_from_another_and_amend_its_nodes_by_name()
    {
        Bundle bundle = Open("a",
            ("base.prefab", """
                { "components": [ { "type": "Sample", "speed": 1, "kind": "Second" } ],
                  "children": [ { "name": "arm", "position": [1, 0, 0], "children": [ { "name": "hand" } ] },
                                { "name": "tail", "layer": 3, "children": [ { "name": "tip" } ] } ] }
                """),
            ("hero.prefab", """
                { "from": "base.prefab", "layer": 9, "components": [ { "type": "Sample", "speed": 2, "lid": "#arm/hand" } ],
                  "children": [ { "name": "arm", "scale": 3, "children": [ { "name": "ring" } ] },
                                { "name": "arm/hand", "components": [ { "type": "Sample" } ] },
                                { "name": "hat", "from": "base.prefab" } ] }
                """));
        SceneObject hero = Read<Template>(bundle, "hero.prefab").Instantiate();
        Sample sample = Assert.Single(hero.GetComponents<Sample>());
        Transform arm = hero.Transform.Find("arm")!;
        Assert.Equal(("hero", 2, SampleKind.Second), (hero.Name, sample.Speed, sample.Kind));
        Assert.Equal((new Vector3(1, 0, 0), new Vector3(3), 2), (arm.LocalPosition, arm.LocalScale, arm.ChildCount));
        Assert.Same(arm.Find("hand")!.GetComponent<Sample>(), sample.Lid);
        Assert.NotNull(hero.Transform.Find("hat/arm/hand"));
        string[] parts = ["arm/hand", "tail", "tail/tip", "hat"];
        Assert.Equal([9, 3, 0, 0], parts.Select(part => hero.Transform.Find(part)!.SceneObject.Layer));
    }

    [Fact]
    public void A_child_that_starts_from_a_template_takes_the_place_of_one_that_is_there()
    {
        Bundle bundle = Open("a",
            ("hat.prefab", """{ "tag": "hat", "children": [ { "name": "feather" } ] }"""),
            ("base.prefab", """{ "children": [ { "name": "arm", "children": [ { "name": "hand" } ] }, { "name": "leg" } ] }"""),
            ("hero.prefab", """
                { "from": "base.prefab", "components": [ { "type": "Sample", "parts": ["#arm", "#leg"] } ],
                  "children": [ { "name": "arm", "from": "hat.prefab", "children": [ { "name": "feather", "tag": "blue" } ] },
                                { "name": "leg", "tag": "long" } ] }
                """));
        Transform hero = Read<Template>(bundle, "hero.prefab").Instantiate().Transform;
        Assert.Equal(("arm", "hat", "leg", "long", 2),
            (hero.GetChild(0).Name, hero.GetChild(0).SceneObject.Tag,
                hero.GetChild(1).Name, hero.GetChild(1).SceneObject.Tag, hero.ChildCount));
        Assert.Equal(("blue", null), (hero.Find("arm/feather")!.SceneObject.Tag, hero.Find("arm/hand")));
        Assert.Equal([hero.GetChild(0), hero.GetChild(1)], hero.GetComponent<Sample>()!.Parts);
    }

    [Theory]
    [InlineData("{\n \"name\": }", "bad.prefab (line 2): this is no value")]
    [InlineData("{}\n x", "bad.prefab (line 2): ")]
    [InlineData("{ \"colour\": 1 }", "bad.prefab (line 1): nothing is called \"colour\" here")]
    [InlineData("{ \"layer\": \"Nowhere\" }", "bad.prefab (line 1): there is no layer \"Nowhere\"")]
    [InlineData("{ \"position\": [1, 2] }", "bad.prefab (line 1): position: [1,2] isn't a list of 3 numbers")]
    [InlineData("{ \"position\": [1, 2, 3, 4] }", "bad.prefab (line 1): position: [1,2,3,4] isn't a list of 3 numbers")]
    [InlineData("{ \"from\": \"missing.prefab\" }", "bad.prefab: names \"missing.prefab\", which no open bundle has as Template")]
    [InlineData("{ \"components\": [\n { \"type\": \"Nothing\" } ] }", "bad.prefab (line 2): there is no component \"Nothing\"")]
    [InlineData("{ \"components\": [ { \"type\": \"String\" } ] }", "bad.prefab (line 1): there is no component \"String\"")]
    [InlineData(
        "{ \"components\": [ { \"type\": \"Sample\",\n \"sped\": 1 } ] }",
        "bad.prefab (line 2): Sample has no setting \"sped\"; perhaps \"speed\" is meant")]
    [InlineData(
        "{ \"components\": [ { \"type\": \"Sample\", \"speed\": \"fast\" } ] }",
        "bad.prefab (line 1): speed: \"fast\" isn't a number")]
    [InlineData(
        "{ \"components\": [ { \"type\": \"Sample\", \"kind\": \"Frist\" } ] }",
        "bad.prefab (line 1): kind: \"Frist\" isn't one of First, Second")]
    [InlineData("{ \"components\": [ { \"type\": \"Sample\", \"parts\": \"#\" } ] }", "bad.prefab (line 1): parts: \"#\" isn't a list")]
    [InlineData(
        "{ \"components\": [ { \"type\": \"Sample\", \"lid\": \"#lid\" } ] }",
        "bad.prefab (line 1): lid: there is no node \"#lid\"")]
    [InlineData(
        "{ \"components\": [ { \"type\": \"Sample\", \"note\": \"x.txt\" } ] }",
        "bad.prefab: names \"x.txt\", which no open bundle has as TextAsset")]
    public void What_is_wrong_in_a_template_is_named_with_file_and_line(string json, string problem)
    {
        Bundle bundle = Open("a", ("bad.prefab", json), ("good.prefab", "{}"));
        EngineObject? template = bundle.Read(FullName("bad.prefab"));
        Assert.StartsWith(problem, Assert.Single(Errors), StringComparison.Ordinal);
        // Only what can't be read at all is missing altogether.
        Assert.Equal(json.StartsWith("{\n \"name\"", StringComparison.Ordinal) || json.EndsWith('x'), template == null);
        Assert.NotNull(Read<Template>(bundle, "good.prefab").Instantiate());
    }

    [Fact]
    public void A_scene_file_brings_its_objects_and_its_light()
    {
        Open("scene", ("Assets/Scene/Valley.scene", """
            { "ambient": [0.5, 0.5, 0.5], "fog": { "mode": "Exponential", "density": 0.5 },
              "children": [ { "name": "ground", "children": [ { "name": "tree" } ] }, { "name": "sun" } ] }
            """));
        var old = new SceneObject("old");
        AsyncRequest request = Scenes.Load("valley");
        Step();
        Assert.True(request.IsDone && old == null);
        Assert.Equal(("valley", true, FogMode.Exponential, 0.5f, 0.5f),
            (Scenes.ActiveName, Engine.Graphics.Fog, Engine.Graphics.FogMode, Engine.Graphics.FogDensity, Engine.Graphics.Ambient.G));
        Assert.NotNull(SceneObject.Find("ground/tree"));
        Assert.NotNull(SceneObject.Find("sun"));
    }

    [Fact]
    public void A_prepared_scene_has_everything_in_memory_until_it_is_opened()
    {
        Bundle notes = Open("notes", ("note.txt", "x"));
        Open("scene", ("Assets/Scene/Valley.scene",
            """{ "children": [ { "name": "sign", "components": [ { "type": "Sample", "note": "note.txt" } ] } ] }"""));
        Assert.Null(Scenes.Prepare("nowhere"));
        Finish(Scenes.Prepare("valley")!);
        Engine.Assets.FreeUnreferenced();
        Assert.NotNull(notes.FindLoaded(FullName("note.txt")));
        Scenes.Load("valley");
        Step();
        Assert.Equal("x", SceneObject.Find("sign")!.GetComponent<Sample>()!.Note!.Text);
    }
}

public enum SampleKind { First, Second }

public sealed class Sample : Behaviour
{
    public float Speed;
    public SampleKind Kind;
    public int Mask;
    public Color Tint { get; set; }
    public Vector3 Size { get; set; }
    public TextAsset? Note { get; set; }
    public Sample? Lid { get; set; }
    public Transform?[] Parts { get; set; } = [];
}

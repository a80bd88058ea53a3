/*
 * Checks how templates and scenes, which are JSON texts in bundles, become trees of scene objects.
 * Most tests write the text into a bundle, read it as a template, instantiate that and examine the
 * nodes and the settings of the Sample component, which is declared at the end and is also used by
 * the tests of bundles. The tests of scenes go through Scenes instead, which looks for a scene by
 * its short name in the open bundles. Layers are global and named in the files, so a test defines
 * a layer before it reads a file that names it.
 */
using Xunit;

namespace Engine.Tests.Assets;

public sealed class TemplateTests : BundleTest
{
    [Fact]
    public void A_template_file_is_read_as_a_tree_of_objects_with_their_components()
    {
        const int LAYER = 9;
        Layers.Define(LAYER, "Entity");
        // In this text, "#" starts a path to a node of the same template, seen from its root, and
        // "note.txt" is an asset. "Kind" has a capital letter here and a small one in other tests,
        // and both reach the same setting.
        Bundle bundle = OpenBundle("a", ("note.txt", "hello"), ("chest.prefab", """
            { "layer": "Entity", "tag": "box", "scale": 2,
              "components": [ { "type": "Sample", "speed": 1.5, "Kind": "Second", "tint": "FF0000", "size": [1, 2, 3],
                                "note": "note.txt", "lid": "#lid", "parts": ["#lid/hinge", null], "mask": ["Entity"] } ],
              "children": [ { "name": "lid", "active": false, "position": [0, 1, 0], "rotation": [0, 90, 0],
                              "components": [ { "type": "RectTransform", "anchorMin": [0, 0] }, { "type": "Engine.Tests.Assets.Sample" } ],
                              "children": [ { "name": "hinge" } ] } ] }
            """));

        SceneObject chest = ReadAsset<Template>(bundle, "chest.prefab").Instantiate();

        // The root has no name in the file, so it takes that of the file without the extension.
        Assert.Equal("chest", chest.Name);
        Assert.Equal(LAYER, chest.Layer);
        Assert.Equal("box", chest.Tag);
        // A single number applies to all three axes.
        Assert.Equal(new Vector3(2), chest.Transform.LocalScale);

        Transform lid = chest.Transform.Find("lid")!;
        Assert.False(lid.SceneObject.ActiveSelf);
        Assert.Equal(new Vector3(0, 1, 0), lid.LocalPosition);
        Assert.Equal(90, lid.LocalEulerAngles.Y, 3);
        // The RectTransform is listed among the components, but a node has one transform, so it
        // takes the place of the plain one. The lid that was found above is that object itself.
        Assert.Equal(Vector2.Zero, Assert.IsType<RectTransform>(lid).AnchorMin);

        var sample = chest.GetComponent<Sample>()!;
        Assert.Equal(1.5f, sample.Speed);
        Assert.Equal(SampleKind.Second, sample.Kind);
        Assert.Equal(new Color(1, 0, 0), sample.Tint);
        Assert.Equal(new Vector3(1, 2, 3), sample.Size);
        // The list of layer names becomes a set of bits: "Entity" is layer 9, so the mask is 1 <<
        // 9 = 512.
        Assert.Equal(1 << LAYER, sample.Mask);
        Assert.Equal("hello", sample.Note!.Text);
        // The type of the setting decides what a path to a node yields: here the Sample component
        // on the lid, and in the list below the transform of the hinge. A null in the list keeps
        // its place.
        Assert.Same(lid.GetComponent<Sample>(), sample.Lid);
        Assert.Equal([lid.Find("hinge"), null], sample.Parts);
    }

    [Fact]
    public void A_template_can_start_from_another_one_and_change_its_nodes_by_name()
    {
        // The children of the hero cover three cases. "arm" exists in the base and is changed,
        // "arm/hand" reaches a deeper node by its path, and "hat" is new, so it is added as a full
        // copy of the base.
        Bundle bundle = OpenBundle("a",
            ("base.prefab", """
                { "components": [ { "type": "Sample", "speed": 1, "kind": "Second" } ],
                  "children": [ { "name": "arm", "position": [1, 0, 0], "children": [ { "name": "hand" } ] } ] }
                """),
            ("hero.prefab", """
                { "from": "base.prefab", "components": [ { "type": "Sample", "speed": 2, "lid": "#arm/hand" } ],
                  "children": [ { "name": "arm", "scale": 3, "children": [ { "name": "ring" } ] },
                                { "name": "arm/hand", "components": [ { "type": "Sample" } ] },
                                { "name": "hat", "from": "base.prefab" } ] }
                """));

        SceneObject hero = ReadAsset<Template>(bundle, "hero.prefab").Instantiate();

        // The name comes from the file that was read, not from the template that it starts from.
        Assert.Equal("hero", hero.Name);
        Assert.NotNull(hero.Transform.Find("hat/arm/hand"));

        // The speed is new. The kind comes from the base.
        Sample sample = Assert.Single(hero.GetComponents<Sample>());
        Assert.Equal(2, sample.Speed);
        Assert.Equal(SampleKind.Second, sample.Kind);

        // The scale is new, and so is the ring beside the hand.
        Transform arm = hero.Transform.Find("arm")!;
        // The hero gives the arm a scale but no position, so the position of the base remains.
        Assert.Equal(new Vector3(1, 0, 0), arm.LocalPosition);
        Assert.Equal(new Vector3(3), arm.LocalScale);
        Assert.Equal(2, arm.ChildCount);
        // The base has no Sample on the hand; the hero adds it. So "#arm/hand" must be resolved in
        // the tree with the changes applied, not in the base.
        Assert.Same(arm.Find("hand")!.GetComponent<Sample>(), sample.Lid);
    }

    [Fact]
    public void A_changed_layer_applies_to_the_copied_nodes_that_have_no_layer_of_their_own()
    {
        // The hero uses the same base twice, for its root and for the hat, and sets the layer on
        // the root. Going down from there, arm and hand have no layer and get 9, while the tail
        // has 3 and keeps it.
        Bundle bundle = OpenBundle("a",
            ("base.prefab", """
                { "children": [ { "name": "arm", "children": [ { "name": "hand" } ] },
                                { "name": "tail", "layer": 3, "children": [ { "name": "tip" } ] } ] }
                """),
            ("hero.prefab", """
                { "from": "base.prefab", "layer": 9, "children": [ { "name": "hat", "from": "base.prefab" } ] }
                """));

        Transform hero = ReadAsset<Template>(bundle, "hero.prefab").Instantiate().Transform;

        Assert.Equal(9, GetLayer("arm/hand"));
        Assert.Equal(3, GetLayer("tail"));
        // The change ends at the tail, so it doesn't reach the tip.
        Assert.Equal(0, GetLayer("tail/tip"));
        // The hat isn't a part of the copy whose layer changes.
        Assert.Equal(0, GetLayer("hat"));

        int GetLayer(string path) => hero.Find(path)!.SceneObject.Layer;
    }

    [Fact]
    public void A_child_that_starts_from_a_template_replaces_the_existing_child_of_that_name()
    {
        // Both children of the hero name a child of the base. The arm has a "from" and is replaced
        // as a whole, while the leg has none and is just changed.
        Bundle bundle = OpenBundle("a",
            ("hat.prefab", """{ "tag": "hat", "children": [ { "name": "feather" } ] }"""),
            ("base.prefab", """{ "children": [ { "name": "arm", "children": [ { "name": "hand" } ] }, { "name": "leg" } ] }"""),
            ("hero.prefab", """
                { "from": "base.prefab", "components": [ { "type": "Sample", "parts": ["#arm", "#leg"] } ],
                  "children": [ { "name": "arm", "from": "hat.prefab", "children": [ { "name": "feather", "tag": "blue" } ] },
                                { "name": "leg", "tag": "long" } ] }
                """));

        Transform hero = ReadAsset<Template>(bundle, "hero.prefab").Instantiate().Transform;

        // The replacement takes the place of the old arm in the order of the children, so there
        // are still two and the arm comes first.
        Assert.Equal(2, hero.ChildCount);
        Transform arm = hero.GetChild(0), leg = hero.GetChild(1);
        Assert.Equal("arm", arm.Name);
        Assert.Equal("hat", arm.SceneObject.Tag);
        // The children that are listed under the arm change the nodes of the hat template, in the
        // same way as a root changes its base.
        Assert.Equal("blue", arm.Find("feather")!.SceneObject.Tag);
        // Nothing of the replaced arm is left, not even its children.
        Assert.Null(arm.Find("hand"));
        Assert.Equal("leg", leg.Name);
        Assert.Equal("long", leg.SceneObject.Tag);
        // References by path must lead to the new arm, not to the one that was replaced.
        Assert.Equal([arm, leg], hero.GetComponent<Sample>()!.Parts);
    }

    [Theory]
    [InlineData("{ \"colour\": 1 }", "bad.prefab (line 1): unknown property \"colour\"")]
    [InlineData("{ \"layer\": \"Nowhere\" }", "bad.prefab (line 1): there is no layer \"Nowhere\"")]
    [InlineData("{ \"position\": [1, 2] }", "bad.prefab (line 1): position: [1,2] isn't a list of 3 numbers")]
    [InlineData("{ \"position\": [1, 2, 3, 4] }", "bad.prefab (line 1): position: [1,2,3,4] isn't a list of 3 numbers")]
    [InlineData(
        "{ \"from\": \"missing.prefab\" }",
        "bad.prefab: refers to the Template \"missing.prefab\", which isn't in any open bundle")]
    [InlineData("{ \"components\": [\n { \"type\": \"Nothing\" } ] }", "bad.prefab (line 2): there is no component \"Nothing\"")]
    [InlineData("{ \"components\": [ { \"type\": \"String\" } ] }", "bad.prefab (line 1): there is no component \"String\"")]
    [InlineData(
        "{ \"components\": [ { \"type\": \"Sample\",\n \"sped\": 1 } ] }",
        "bad.prefab (line 2): Sample has no setting \"sped\"; did you mean \"speed\"?")]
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
        "bad.prefab: refers to the TextAsset \"x.txt\", which isn't in any open bundle")]
    public void An_error_names_the_file_and_line_of_a_mistake_and_the_rest_of_the_template_is_used(string json, string error)
    {
        // The second template is in the same bundle, to show that a mistake in one file doesn't
        // keep the others from being read.
        Bundle bundle = OpenBundle("a", ("bad.prefab", json), ("good.prefab", "{}"));

        EngineObject? template = bundle.Read(GetFullName("bad.prefab"));

        // One mistake gives one error. Just the start of the message is compared, so text may
        // follow it.
        Assert.StartsWith(error, Assert.Single(Errors), StringComparison.Ordinal);
        Assert.True(template != null);
        Assert.NotNull(ReadAsset<Template>(bundle, "good.prefab").Instantiate());
    }

    [Theory]
    [InlineData("{\n \"name\": }", "bad.prefab (line 2): this isn't a valid value")]
    [InlineData("{}\n x", "bad.prefab (line 2): ")]
    public void A_template_file_that_is_not_valid_JSON_is_refused(string json, string error)
    {
        // Unlike a wrong property or value, broken syntax leaves nothing to build from, so the
        // result is null. The second case has a complete object, but the text after it makes the
        // file invalid.
        Bundle bundle = OpenBundle("a", ("bad.prefab", json), ("good.prefab", "{}"));

        EngineObject? template = bundle.Read(GetFullName("bad.prefab"));

        Assert.StartsWith(error, Assert.Single(Errors), StringComparison.Ordinal);
        Assert.True(template == null);
        Assert.NotNull(ReadAsset<Template>(bundle, "good.prefab").Instantiate());
    }

    [Fact]
    public void Loading_a_scene_replaces_the_old_objects_and_applies_the_settings_of_the_scene()
    {
        // The name begins with "Assets/", so the helper doesn't put the resources root in front of
        // it. The scene is loaded below as "valley", without folder, extension or capital letter.
        OpenBundle("scene", ("Assets/Scene/Valley.scene", """
            { "ambient": [0.5, 0.5, 0.5], "fog": { "mode": "Exponential", "density": 0.5 },
              "children": [ { "name": "ground", "children": [ { "name": "tree" } ] }, { "name": "sun" } ] }
            """));
        var old = new SceneObject("old");

        AsyncRequest request = Scenes.Load("valley");
        // The call above starts the change of scenes, and a single frame has to complete it.
        Step();

        Assert.True(request.IsDone);
        // The old object was destroyed, not just left out of the new scene, so it equals null for
        // the engine.
        Assert.True(old == null);
        // The active name is spelled as in the call, not as in the file.
        Assert.Equal("valley", Scenes.ActiveName);
        Assert.NotNull(SceneObject.Find("ground/tree"));
        Assert.NotNull(SceneObject.Find("sun"));
        // The file gives a mode and a density but has no separate switch, and the fog must be on
        // afterwards.
        Assert.True(Engine.Graphics.Fog);
        Assert.Equal(FogMode.Exponential, Engine.Graphics.FogMode);
        Assert.Equal(0.5f, Engine.Graphics.FogDensity);
        Assert.Equal(0.5f, Engine.Graphics.Ambient.G);
    }

    [Fact]
    public void The_assets_of_a_prepared_scene_stay_in_memory_until_the_scene_is_loaded()
    {
        Bundle notes = OpenBundle("notes", ("note.txt", "x"));
        OpenBundle("scene", ("Assets/Scene/Valley.scene",
            """{ "children": [ { "name": "sign", "components": [ { "type": "Sample", "note": "note.txt" } ] } ] }"""));

        // Preparing loads what the scene needs without showing it. The result is null for an
        // unknown scene, so a caller has to check it before waiting.
        WaitFor(Scenes.Prepare("valley")!);
        // The test holds no reference to the note, so it would be freed here if the prepared scene
        // didn't keep it.
        Engine.Assets.FreeUnreferenced();
        Assert.NotNull(notes.FindLoaded(GetFullName("note.txt")));

        Scenes.Load("valley");
        Step();
        Assert.Equal("x", SceneObject.Find("sign")!.GetComponent<Sample>()!.Note!.Text);
    }

    [Fact]
    public void A_scene_that_no_open_bundle_contains_can_not_be_prepared() => Assert.Null(Scenes.Prepare("nowhere"));
}

/// <summary>
/// An error message lists these names in this order, and a test compares that text. Files in the
/// tests use Second, because First is the default and would not show that a value was set.
/// </summary>
public enum SampleKind { First, Second }

/// <summary>A component with one setting of each kind that files can contain.</summary>
public sealed class Sample : Behaviour
{
    /// <summary>
    /// Files can set public fields as well as properties. The name is part of the format that the
    /// tests use, and also appears in the expected suggestion for "sped".
    /// </summary>
    public float Speed;
    public SampleKind Kind;
    /// <summary>
    /// One bit per layer, filled from a list of layer names.
    /// </summary>
    public int Mask;
    public Color Tint { get; set; }
    public Vector3 Size { get; set; }
    public TextAsset? Note { get; set; }
    public Sample? Lid { get; set; }
    /// <summary>
    /// An element is null where the file has null. Without a setting in the file the list is empty,
    /// not null.
    /// </summary>
    public Transform?[] Parts { get; set; } = [];
}

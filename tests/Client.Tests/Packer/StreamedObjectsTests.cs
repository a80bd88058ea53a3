using Engine;
using Kestrun.Packer;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Packer;

/// <summary>A scene with streamed objects. They are in a file of their own, "things.prefab".</summary>
public sealed class StreamedObjectsTests : WorldTest
{
    public StreamedObjectsTests()
    {
        Folder.Write("resources/Land/Kinds/tree.prefab", "{}");
        Folder.Write("scene/land.scene", """
            { "children": [ { "name": "map", "children": [
                { "name": "ground" },
                { "name": "things", "from": "Land/things.prefab", "streamed": true }
            ] } ] }
            """);
    }

    [Fact]
    public void Streamed_objects_are_in_the_list_and_not_in_the_scene()
    {
        WriteStreamedObjects("""{ "name": "tree1", "from": "Land/Kinds/tree.prefab", "position": [1, 2, 3], "scale": 2 }""");

        JToken tree = PackAndReadList()["map/things/tree1"]!;
        Assert.Equal("Land/Kinds/tree.prefab", (string?)tree["prefab"]);
        Assert.Equal([1, 2, 3], tree["pos"]!.Values<float>());
        Assert.Equal([2, 2, 2], tree["scale"]!.Values<float>());

        Bundle[] bundles = PackAndOpenBundles();
        Scenes.Load("land");
        Step();
        Assert.Equal(0, SceneObject.Find("map/things")!.Transform.ChildCount);
        CloseBundles(bundles);
    }

    [Fact]
    public void The_list_is_created_again_when_the_file_with_the_streamed_objects_changes()
    {
        WriteStreamedObjects("""{ "name": "tree1", "from": "Land/Kinds/tree.prefab", "position": [1, 2, 3] }""");
        PackAndReadList();

        WriteStreamedObjects("""{ "name": "tree1", "from": "Land/Kinds/tree.prefab", "position": [4, 2, 3] }""");

        Assert.Equal([4, 2, 3], PackAndReadList()["map/things/tree1"]!["pos"]!.Values<float>());
    }

    [Theory]
    [InlineData("""{ "name": "tree", "from": "Land/Kinds/bush.prefab" }""", "refers to \"Land/Kinds/bush.prefab\", which doesn't exist")]
    [InlineData("""{ "name": "tree", "from": "Land/Kinds/tree.prefab", "layer": "Entity" }""",
        "a streamed object can't have \"layer\"; move it to the template")]
    [InlineData("""{ "name": "tree", "from": "Land/Kinds/tree.prefab", "position": [1, 2] }""", "position: must be a list of 3 numbers")]
    [InlineData("""{ "name": "a", "from": "Land/Kinds/tree.prefab" }, { "name": "a", "from": "Land/Kinds/tree.prefab" }""",
        "there is another streamed object \"map/things/a\"; their names must differ")]
    public void Wrong_streamed_objects_are_refused(string objects, string expectedProblem)
    {
        WriteStreamedObjects(objects);

        Assert.Contains(expectedProblem, Pack().Problems.Select(problem => problem.Text));
    }

    private void WriteStreamedObjects(string objects) =>
        Folder.Write("resources/Land/things.prefab", $$"""{ "children": [ {{objects}} ] }""");

    private PackResult Pack() => ContentPacker.Pack(Folder, Path.Combine(Folder, "out"));

    private Bundle[] PackAndOpenBundles()
    {
        PackResult result = Pack();
        Assert.Empty(result.Problems);
        return [.. result.Bundles.Select(name => Bundle.Open(Path.Combine(Folder, "out", name))!)];
    }

    private static void CloseBundles(Bundle[] bundles) => Array.ForEach(bundles, bundle => bundle.Close(withObjects: true));

    /// <summary>Packs the content and returns the list of the scene's streamed objects.</summary>
    private JObject PackAndReadList()
    {
        Bundle[] bundles = PackAndOpenBundles();
        var list = (TextAsset)bundles.First(bundle => bundle.Name == "resources_config_scene.assets")
            .Read("Assets/Resources/Config/scene/land.txt", typeof(TextAsset))!;
        var json = JObject.Parse(list.Text);
        CloseBundles(bundles);
        return json;
    }
}

using Engine;
using Kestrun.Packer;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Packer;

public sealed class SceneryPackTests : WorldTest
{
    private const string THINGS = """{ "name": "things", "from": "Land/things.prefab", "streamed": true }""";

    public SceneryPackTests()
    {
        Folder.Write("resources/Land/Kinds/tree.prefab", "{}");
        Write("""{ "name": "tree1", "from": "Land/Kinds/tree.prefab", "position": [1, 2, 3], "scale": 2 }""");
        Folder.Write("scene/land.scene", $$"""{ "children": [ { "name": "map", "children": [ { "name": "ground" }, {{THINGS}} ] } ] }""");
    }

    [Fact]
    public void Things_that_come_later_stand_in_the_list_instead_of_the_scene()
    {
        JToken thing = ReadList()["map/things/tree1"]!;
        Assert.Equal("Land/Kinds/tree.prefab", (string?)thing["prefab"]);
        Assert.Equal([1, 2, 3], thing["pos"]!.Values<float>());
        Assert.Equal([2, 2, 2], thing["scale"]!.Values<float>());

        Bundle[] bundles = Open();
        Scenes.Load("land");
        Step();
        Assert.Equal(0, SceneObject.Find("map/things")!.Transform.ChildCount);
        Array.ForEach(bundles, bundle => bundle.Close(withObjects: true));

        // Another place is another list.
        Write("""{ "name": "tree1", "from": "Land/Kinds/tree.prefab", "position": [4, 2, 3] }""");
        Assert.Equal([4, 2, 3], ReadList()["map/things/tree1"]!["pos"]!.Values<float>());
    }

    [Theory]
    [InlineData("""{ "name": "tree", "from": "Land/Kinds/bush.prefab" }""", "names \"Land/Kinds/bush.prefab\", which doesn't exist")]
    [InlineData("""{ "name": "tree", "from": "Land/Kinds/tree.prefab", "layer": "Entity" }""", "things that come later have no \"layer\"")]
    [InlineData("""{ "name": "tree", "from": "Land/Kinds/tree.prefab", "position": [1, 2] }""", "position: three numbers are wanted")]
    [InlineData("""{ "name": "a", "from": "Land/Kinds/tree.prefab" }, { "name": "a", "from": "Land/Kinds/tree.prefab" }""",
        "another thing is called \"map/things/a\" too")]
    public void What_could_not_come_is_refused(string things, string problem)
    {
        Write(things);
        Assert.Contains(problem, Pack().Problems.Select(found => found.Text));
    }

    private void Write(string things) => Folder.Write("resources/Land/things.prefab", $$"""{ "children": [ {{things}} ] }""");

    private PackResult Pack() => ContentPacker.Pack(Folder, Path.Combine(Folder, "out"));

    private Bundle[] Open()
    {
        PackResult result = Pack();
        Assert.Empty(result.Problems);
        return [.. result.Bundles.Select(name => Bundle.Open(Path.Combine(Folder, "out", name))!)];
    }

    private JObject ReadList()
    {
        Bundle[] bundles = Open();
        var list = (TextAsset)bundles.First(bundle => bundle.Name == "resources_config_scene.assets")
            .Read("Assets/Resources/Config/scene/land.txt", typeof(TextAsset))!;
        var json = JObject.Parse(list.Text);
        Array.ForEach(bundles, bundle => bundle.Close(withObjects: true));
        return json;
    }
}

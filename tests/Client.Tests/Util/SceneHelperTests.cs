using System.Numerics;
using Engine;
using Xunit;

namespace Kestrun.Tests.Util;

public class SceneHelperTests : WorldTest
{
    /// <summary>Makes objects out of paths, each below the one that its path names.</summary>
    private static SceneObject Tree(params string[] paths)
    {
        var made = new Dictionary<string, SceneObject>();
        foreach (string path in paths)
        {
            int slash = path.LastIndexOf('/');
            var go = new SceneObject(path[(slash + 1)..]);
            if (slash > 0)
                go.Transform.SetParent(made[path[..slash]].Transform);
            made.Add(path, go);
        }
        return made[paths[0]];
    }

    [Fact]
    public void Nodes_are_found_at_any_depth()
    {
        SceneObject root = Tree("Root", "Root/A", "Root/A/Hand", "Root/B", "Root/B/C", "Root/B/C/Hand");
        Assert.Equal("A", CommonHelper.FindChild(root.Transform, "Hand")!.Parent!.Name);
        Assert.Equal("C", CommonHelper.FindChild(root.Transform, "C/Hand")!.Parent!.Name);
        Assert.Null(CommonHelper.FindChild(root.Transform, "Foot"));
        Assert.Equal(2, CommonHelper.FindChildList(root.Transform, "Hand")!.Count);

        Assert.Equal("A", CommonHelper.TransformFind(root, "Root/A/Hand")!.Transform.Parent!.Name);
        Assert.Same(root, CommonHelper.TransformFind(root, "Root"));
        Assert.Null(CommonHelper.TransformFind(root, "Other/A"));
    }

    [Fact]
    public void A_layer_stops_at_what_is_on_it_already()
    {
        SceneObject root = Tree("Root", "Root/A", "Root/A/B", "Root/C");
        Transform a = root.Transform.Find("A")!;
        a.SceneObject.Layer = 5;
        CommonHelper.SetGOLayer(root.Transform, 5);
        Transform c = root.Transform.Find("C")!;
        Assert.Equal((5, 0, 5), (root.Layer, a.GetChild(0).SceneObject.Layer, c.SceneObject.Layer));
    }

    [Fact]
    public void The_whole_tree_is_visited_parents_first()
    {
        SceneObject root = Tree("Root", "Root/A", "Root/A/B", "Root/C");
        List<string> names = [];
        CommonHelper.ForEachChildren(root, "url", (go, url) => names.Add(go.Name + url), false);
        Assert.Equal(["Aurl", "Burl", "Curl"], names);

        root.Tag = "Enemy";
        root.Transform.Find("A/B")!.SceneObject.Tag = "Enemy";
        List<SceneObject> tagged = [new("old")];
        CommonHelper.FindGameObjectsWithTag(root, tagged, "Enemy");
        Assert.Equal(["Root", "B"], tagged.Select(go => go.Name));
    }

    [Fact]
    public void A_new_parent_keeps_the_place_in_the_world_or_in_the_tree()
    {
        Transform parent = new SceneObject("Parent").Transform, child = new SceneObject("Child").Transform;
        parent.LocalScale = new(2, 2, 2);
        parent.EulerAngles = new(0, 90, 0);
        child.Position = new(1, 2, 3);
        CommonHelper.SetParent(child, parent, SetParentStyle.KeepLocalTransform);
        Assert.Equal(new(1, 2, 3), child.LocalPosition);
        Vector3 place = child.Position;
        CommonHelper.SetParent(child, new SceneObject("Other").Transform);
        Assert.True(Vector3.Distance(place, child.Position) < 0.0001f);
        CommonHelper.ResetTransform(child);
        Assert.Equal((Vector3.Zero, Vector3.One), (child.LocalPosition, child.LocalScale));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Children_go(bool immediate)
    {
        SceneObject root = Tree("Root", "Root/A", "Root/B", "Root/C");
        CommonHelper.DestroyChildren(root.Transform, immediate);
        Assert.Equal(0, root.Transform.ChildCount);
    }

    [Fact]
    public void Classes_of_the_client_are_made_by_name()
    {
        Assert.IsType<DefalutParser>(CommonHelper.CreateInstance("DefalutParser"));
        Assert.Equal(7, ((ParamValue)CommonHelper.CreateInstance("ParamValue", [7, ParamType.Long])!).Name);
        Assert.Null(CommonHelper.CreateInstance("NoSuchClass"));
        Assert.Null(CommonHelper.CreateInstance("ParamValue", ["text"]));
        Assert.Null(CommonHelper.CreateInstance("ArithParser"));
        Assert.Null(CommonHelper.CreateInstance("ObjectPool`1"));
        Assert.Equal(3, Errors.Count);
        Assert.Contains(nameof(Classes_of_the_client_are_made_by_name), CommonHelper.GetStackTraceInfo());
    }
}

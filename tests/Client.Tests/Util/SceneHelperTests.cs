/*
 * Exercises the helpers of CommonHelper that search, change and clear a tree of scene objects, and
 * those that create objects by class name or read the stack trace. The tests of searches, layers,
 * visits and deletion build a small tree from path strings with CreateTree, call a helper on its
 * root, and compare names, layers or counts. The names are chosen so that a different search or
 * visiting order would mostly show up in the result. WorldTest supplies the list of logged errors
 * that the creation test reads.
 */
using System.Numerics;
using Engine;
using Xunit;

namespace Kestrun.Tests.Util;

public class SceneHelperTests : WorldTest
{
    /// <summary>
    /// Creates a tree of objects and returns its root. Each path consists of the names from the root to one object, and
    /// must follow the path of its parent.
    /// </summary>
    private static SceneObject CreateTree(params string[] paths)
    {
        var objectsByPath = new Dictionary<string, SceneObject>();
        foreach (string path in paths)
        {
            // Without a slash, LastIndexOf returns -1, so the name starts at index 0 and is the
            // whole path. For "Root/A/Hand" the slash is at 6, the name is "Hand" and the key of
            // the parent is "Root/A".
            int slash = path.LastIndexOf('/');
            var go = new SceneObject(path[(slash + 1)..]);
            // A parent that hasn't been listed yet makes this lookup throw a KeyNotFoundException.
            if (slash > 0)
                go.Transform.SetParent(objectsByPath[path[..slash]].Transform);
            // The key is the full path, so two objects may share a name under different parents,
            // but a repeated path throws.
            objectsByPath.Add(path, go);
        }
        return objectsByPath[paths[0]];
    }

    [Fact]
    public void Nodes_are_found_at_any_depth()
    {
        SceneObject root = CreateTree("Root", "Root/A", "Root/A/Hand", "Root/B", "Root/B/C", "Root/B/C/Hand");

        // Two objects match. The one below A comes first in the order of children and is also less
        // deep, so this result fits a depth-first and a breadth-first search.
        Assert.Equal("A", CommonHelper.FindChild(root.Transform, "Hand")!.Parent!.Name);
        // The path may start at any depth: C is a grandchild of the root.
        Assert.Equal("C", CommonHelper.FindChild(root.Transform, "C/Hand")!.Parent!.Name);
        Assert.Null(CommonHelper.FindChild(root.Transform, "Foot"));
        Assert.Equal(2, CommonHelper.FindChildList(root.Transform, "Hand")!.Count);
    }

    [Fact]
    public void TransformFind_expects_a_path_that_begins_with_the_root()
    {
        SceneObject root = CreateTree("Root", "Root/A", "Root/A/Hand");

        Assert.Equal("A", CommonHelper.TransformFind(root, "Root/A/Hand")!.Transform.Parent!.Name);
        Assert.Same(root, CommonHelper.TransformFind(root, "Root"));
        // The root does have a child A, but the first part of the path isn't the name of the root.
        Assert.Null(CommonHelper.TransformFind(root, "Other/A"));
    }

    [Fact]
    public void SetGOLayer_skips_the_children_of_an_object_that_is_already_on_the_layer()
    {
        const int LAYER = 5;
        SceneObject root = CreateTree("Root", "Root/A", "Root/A/B", "Root/C");
        root.Transform.Find("A")!.SceneObject.Layer = LAYER;

        // The root changes from 0 to 5 and its children are visited. A already has layer 5, so the
        // walk stops there and B keeps 0, while C is still reached.
        CommonHelper.SetGOLayer(root.Transform, LAYER);

        Assert.Equal(LAYER, root.Layer);
        Assert.Equal(LAYER, root.Transform.Find("C")!.SceneObject.Layer);
        Assert.Equal(0, root.Transform.Find("A/B")!.SceneObject.Layer);
    }

    [Fact]
    public void ForEachChildren_visits_parents_before_their_children()
    {
        SceneObject root = CreateTree("Root", "Root/A", "Root/A/B", "Root/C");
        List<string> visited = [];

        // The action receives this text for each object.
        CommonHelper.ForEachChildren(root, "url", (go, url) => visited.Add($"{go.Name} {url}"), includeRoot: false);

        // The visit goes depth first. Going level by level would give A, C, B.
        Assert.Equal(["A url", "B url", "C url"], visited);
    }

    [Fact]
    public void Objects_are_found_by_their_tag()
    {
        SceneObject root = CreateTree("Root", "Root/A", "Root/A/B", "Root/C");
        root.Tag = "Enemy";
        root.Transform.Find("A/B")!.SceneObject.Tag = "Enemy";

        // The entry from before must be gone afterwards, so the helper has to empty the list that
        // it is given.
        List<SceneObject> found = [new("left from an earlier search")];
        CommonHelper.FindGameObjectsWithTag(root, found, "Enemy");

        Assert.Equal(["Root", "B"], found.Select(go => go.Name));
    }

    [Fact]
    public void An_object_keeps_its_local_or_its_world_position_when_its_parent_changes()
    {
        Transform child = new SceneObject("Child").Transform;
        child.Position = new(1, 2, 3);
        Transform parent = new SceneObject("Parent").Transform;
        // The scale and the rotation make local and world positions differ. Otherwise both ways of
        // changing the parent would give the same numbers.
        parent.LocalScale = new(2, 2, 2);
        parent.EulerAngles = new(0, 90, 0);

        CommonHelper.SetParent(child, parent, SetParentStyle.KeepLocalTransform);
        Assert.Equal(new(1, 2, 3), child.LocalPosition);

        Vector3 worldPosition = child.Position;
        // Without a style, the world position is kept. The comparison allows for rounding, because
        // the position has gone through a rotation.
        CommonHelper.SetParent(child, new SceneObject("Other").Transform);
        Assert.True(Vector3.Distance(worldPosition, child.Position) < 0.0001f);

        CommonHelper.ResetTransform(child);
        Assert.Equal(Vector3.Zero, child.LocalPosition);
        Assert.Equal(Vector3.One, child.LocalScale);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void DestroyChildren_removes_all_children(bool immediate)
    {
        SceneObject root = CreateTree("Root", "Root/A", "Root/B", "Root/C");

        CommonHelper.DestroyChildren(root.Transform, immediate);

        // No frame runs before this check, so even the deferred variant has to detach the children
        // at once.
        Assert.Equal(0, root.Transform.ChildCount);
    }

    [Fact]
    public void Objects_are_created_by_the_name_of_their_class()
    {
        Assert.IsType<DefalutParser>(CommonHelper.CreateInstance("DefalutParser"));
        // The elements of the array become the arguments of the constructor.
        Assert.Equal(7, ((ParamValue)CommonHelper.CreateInstance("ParamValue", [7, ParamType.Long])!).Name);
        Assert.Null(CommonHelper.CreateInstance("NoSuchClass"));
        // An unknown class name only returns null, unlike the three failures below, which log one
        // error each.
        Assert.Empty(Errors);

        // Wrong arguments, an abstract class and a generic class are logged as errors.
        Assert.Null(CommonHelper.CreateInstance("ParamValue", ["text"]));
        Assert.Null(CommonHelper.CreateInstance("ArithParser"));
        Assert.Null(CommonHelper.CreateInstance("ObjectPool`1"));
        Assert.Equal(3, Errors.Count);
    }

    [Fact]
    public void The_stack_trace_contains_the_calling_method() =>
        Assert.Contains(nameof(The_stack_trace_contains_the_calling_method), CommonHelper.GetStackTraceInfo());
}

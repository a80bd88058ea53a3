using Xunit;

namespace Engine.Tests.Objects;

public sealed class TransformTests : WorldTest
{
    [Fact]
    public void World_places_follow_from_parents_scaled_turned_and_moved_in_this_order()
    {
        Transform parent = new SceneObject("parent").Transform, child = new SceneObject("child").Transform;
        child.SetParent(parent);
        child.LocalPosition = new(1, 0, 0);
        parent.LocalScale = new(2, 2, 2);
        parent.EulerAngles = new(0, 90, 0);
        parent.Position = new(10, 0, 0);
        // Turned by 90° about y, right looks back and forward looks right.
        AssertNear(new(10, 0, -2), child.Position);
        AssertNear(new(1, 0, 0), child.Forward);
        AssertNear(new(0, 0, -1), child.Right);
        AssertNear(new(2, 2, 2), child.LossyScale);
        AssertNear(new(10, 0, -4), child.TransformPoint(Vector3.UnitX));
        AssertNear(new(0, 0, -1), child.TransformDirection(Vector3.UnitX));
        AssertNear(new(0, 0, -2), child.TransformVector(Vector3.UnitX));
        AssertNear(Vector3.UnitX, child.InverseTransformPoint(new(10, 0, -4)));

        child.Position = new(0, 5, 0);
        AssertNear(new(0, 5, 0), child.Position);
        AssertNear(new(0, 2.5f, -5), child.LocalPosition);
        child.LookAt(new(0, 5, -3));
        AssertNear(-Vector3.UnitZ, child.Forward);
    }

    [Fact]
    public void A_new_parent_keeps_the_place_in_the_world_or_the_local_values()
    {
        Transform parent = new SceneObject("parent").Transform, child = new SceneObject("child").Transform;
        parent.Position = new(3, 1, -2);
        parent.EulerAngles = new(20, 130, 5);
        parent.LocalScale = new(2, 2, 2);
        child.Position = new(1, 2, 3);
        child.EulerAngles = new(0, 45, 0);
        Vector3 forward = child.Forward;

        child.SetParent(parent);
        AssertNear(new(1, 2, 3), child.Position);
        AssertNear(forward, child.Forward);
        AssertNear(Vector3.One, child.LossyScale);
        AssertNear(new(0.5f, 0.5f, 0.5f), child.LocalScale);
        child.SetParent(null);
        Assert.Equal(Vector3.One, Round(child.LocalScale));

        child.LocalPosition = new(0, 0, 1);
        child.SetParent(parent, keepWorld: false);
        Assert.Equal(new(0, 0, 1), child.LocalPosition);
        Assert.Throws<ArgumentException>(() => parent.SetParent(child));
    }

    [Fact]
    public void A_parent_scaled_to_nothing_spoils_no_child()
    {
        Transform parent = new SceneObject("parent").Transform, child = new SceneObject("child").Transform;
        parent.Position = new(5, 0, 0);
        child.SetParent(parent);
        parent.LocalScale = Vector3.Zero;
        child.Position = new(7, 0, 0);
        parent.LocalScale = Vector3.One;
        Assert.Equal(new(7, 0, 0), child.Position);
        parent.LocalScale = Vector3.Zero;
        child.SetParent(null);
        Assert.Equal(Vector3.One, child.LocalScale);
    }

    [Fact]
    public void The_zero_quaternion_counts_as_identity()
    {
        Transform t = new SceneObject("x").Transform;
        t.EulerAngles = new(10, 20, 30);
        t.Rotation = default;
        Assert.Equal(Quaternion.Identity, t.Rotation);
        t.LocalRotation = default;
        Assert.Equal(Quaternion.Identity, t.LocalRotation);
    }

    [Fact]
    public void Cached_matrices_are_right_after_any_change_and_the_version_tells_of_it()
    {
        var random = new Random(7);
        Transform[] all = [.. Enumerable.Range(0, 30).Select(i => new SceneObject($"{i}").Transform)];
        var seen = new (int Version, Matrix4x4 Matrix)[all.Length];
        for (int round = 0; round < 3000; round++)
        {
            Transform a = all[random.Next(all.Length)], b = all[random.Next(all.Length)];
            var vector = new Vector3(random.NextSingle(), random.NextSingle(), random.NextSingle());
            switch (random.Next(5))
            {
                case 0: a.LocalPosition = vector; break;
                case 1: a.LocalEulerAngles = vector * 360; break;
                case 2: a.LocalScale = vector + Vector3.One; break;
                case 3 when !b.IsChildOf(a): a.SetParent(b, keepWorld: false); break;
                default: a.SetParent(null, keepWorld: false); break;
            }
            int i = random.Next(all.Length);
            Matrix4x4 matrix = WorldMatrix(all[i]);
            if (seen[i].Version == all[i].Version)
                Assert.Equal(seen[i].Matrix, all[i].LocalToWorld);
            AssertNear(Vector3.Transform(Vector3.One, matrix), all[i].TransformPoint(Vector3.One));
            seen[i] = (all[i].Version, all[i].LocalToWorld);
        }
    }

    [Fact]
    public void Moving_allocates_nothing()
    {
        Transform root = new SceneObject("root").Transform, leaf = new SceneObject("leaf").Transform;
        leaf.SetParent(root);
        Vector3 sum = default;
        Allocations.AssertNone(() =>
        {
            root.Position += Vector3.UnitX;
            root.Rotate(Vector3.UnitY, 1);
            sum += leaf.Position + leaf.InverseTransformPoint(root.Position) + leaf.Find("x").OrNull()?.Position ?? default;
        });
    }

    [Fact]
    public void Children_are_found_by_name_and_by_path_past_others_of_the_same_name()
    {
        Transform root = new SceneObject("root").Transform;
        string[] paths = ["a", "a/b", "a", "a/c", "a/c/d"];
        Transform at = root;
        foreach (string path in paths)
        {
            int slash = path.LastIndexOf('/');
            Transform parent = slash < 0 ? root : at.Name == path[..slash].Split('/')[^1] ? at : at.Parent!;
            at = new SceneObject(path[(slash + 1)..]).Transform;
            at.SetParent(parent);
        }
        at.SceneObject.SetActive(false);
        Assert.Same(at, root.Find("a/c/d"));
        Assert.Same(at, SceneObject.Find("root/a/c/d")!.Transform);
        Assert.Same(at, SceneObject.Find("d")!.Transform);
        Assert.Same(root, root.Find(""));
        Assert.Null(root.Find("c"));
        Assert.Null(root.Find("a/b/d"));
        Assert.Null(SceneObject.Find("a/c"));
    }

    [Fact]
    public void A_search_prefers_active_objects()
    {
        new SceneObject("x").SetActive(false);
        var active = new SceneObject("x");
        Assert.Same(active, SceneObject.Find("x"));
        active.SetActive(false);
        Assert.NotSame(active, SceneObject.Find("x"));
    }

    [Fact]
    public void A_rectangle_takes_over_the_place_of_the_plain_transform()
    {
        Transform parent = new SceneObject("parent").Transform;
        var thing = new SceneObject("x");
        new SceneObject("first").Transform.SetParent(parent);
        thing.Transform.SetParent(parent);
        new SceneObject("last").Transform.SetParent(parent);
        Transform child = new SceneObject("child").Transform, before = thing.Transform;
        child.SetParent(before);

        var rect = thing.AddComponent<RectTransform>();
        Assert.Same(rect, thing.Transform);
        Assert.Same(rect, thing.AddComponent<RectTransform>());
        Assert.Same(rect, thing.GetComponent<Transform>());
        Assert.Same(rect, parent.GetChild(1));
        Assert.Same(rect, child.Parent);
        Assert.True(before == null);
        Assert.IsType<RectTransform>(new SceneObject("y", typeof(RectTransform), typeof(Behaviour)).Transform);
    }

    private static Matrix4x4 WorldMatrix(Transform t) =>
        Matrix4x4.CreateScale(t.LocalScale) * Matrix4x4.CreateFromQuaternion(t.LocalRotation)
        * Matrix4x4.CreateTranslation(t.LocalPosition) * (t.Parent.OrNull() is { } parent ? WorldMatrix(parent) : Matrix4x4.Identity);

    private static void AssertNear(Vector3 expected, Vector3 actual) =>
        Assert.True(Vector3.Distance(expected, actual) <= 1e-4f * (1 + expected.Length()), $"{expected} expected, {actual} found");

    private static Vector3 Round(Vector3 v) => new(MathF.Round(v.X, 5), MathF.Round(v.Y, 5), MathF.Round(v.Z, 5));
}

/*
 * Checks the tree of transforms: conversion between local and world coordinates, changes of the
 * parent, cached matrices, searches by name or path, and the replacement of a plain transform by a
 * RectTransform. Most tests join a parent and a child, change one of them, and read the result
 * from the other without a Step, so changes must be visible at once. Computed vectors are compared
 * by AssertNear, which allows for rounding errors. The random test uses CalculateWorldMatrix,
 * which works from local values alone, as a reference for the cached results.
 */
using Xunit;

namespace Engine.Tests.Objects;

public sealed class TransformTests : WorldTest
{
    [Fact]
    public void World_coordinates_include_the_scale_rotation_and_position_of_the_parent()
    {
        Transform parent = new SceneObject("parent").Transform, child = new SceneObject("child").Transform;
        // Both transforms are still unchanged here, so it makes no difference whether SetParent
        // keeps the world or the local values.
        child.SetParent(parent);
        child.LocalPosition = new(1, 0, 0);
        parent.LocalScale = new(2, 2, 2);
        parent.EulerAngles = new(0, 90, 0);
        parent.Position = new(10, 0, 0);

        // After the rotation by 90° around the y axis, the x axis points back and the z axis to the right.
        AssertNear(new(10, 0, -2), child.Position);
        AssertNear(new(1, 0, 0), child.Forward);
        AssertNear(new(0, 0, -1), child.Right);
        AssertNear(new(2, 2, 2), child.LossyScale);
        // The point is at (1, 0, 0) + (1, 0, 0) = (2, 0, 0) in the parent's space. The scale makes
        // this (4, 0, 0), the rotation (0, 0, -4), and the parent's position adds 10 to x.
        AssertNear(new(10, 0, -4), child.TransformPoint(Vector3.UnitX));
        // A direction is only rotated, so its length stays 1. A vector is also scaled, which gives
        // 2 in the next line. Neither is moved by the position.
        AssertNear(new(0, 0, -1), child.TransformDirection(Vector3.UnitX));
        AssertNear(new(0, 0, -2), child.TransformVector(Vector3.UnitX));
        AssertNear(Vector3.UnitX, child.InverseTransformPoint(new(10, 0, -4)));
    }

    [Fact]
    public void A_child_can_be_placed_and_turned_in_world_coordinates()
    {
        Transform parent = new SceneObject("parent").Transform, child = new SceneObject("child").Transform;
        child.SetParent(parent);
        parent.LocalScale = new(2, 2, 2);
        parent.EulerAngles = new(0, 90, 0);
        parent.Position = new(10, 0, 0);

        // After its rotation, the parent looks along the x axis of the world. So the child is 10 metres behind the parent and 5
        // metres above it. One of the parent's units has 2 metres.
        child.Position = new(0, 5, 0);
        AssertNear(new(0, 5, 0), child.Position);
        // The division undoes the parent's scale, so the local position is (0, 2.5, -5).
        AssertNear(new Vector3(0, 5, -10) / 2, child.LocalPosition);

        // The target is 2 metres... along -z from the child in world space; the parent's rotation
        // must not turn this direction.
        child.LookAt(new(0, 5, -3));
        AssertNear(-Vector3.UnitZ, child.Forward);
    }

    [Fact]
    public void SetParent_keeps_either_the_world_transform_or_the_local_one()
    {
        Transform parent = new SceneObject("parent").Transform, child = new SceneObject("child").Transform;
        parent.Position = new(3, 1, -2);
        parent.EulerAngles = new(20, 130, 5);
        // The scale is the same on each axis. Under an uneven scale, a rotated child would be
        // sheared, which a position, a rotation and a scale can't express.
        parent.LocalScale = new(2, 2, 2);
        child.Position = new(1, 2, 3);
        child.EulerAngles = new(0, 45, 0);
        Vector3 forward = child.Forward;

        child.SetParent(parent, keepWorld: true);
        AssertNear(new(1, 2, 3), child.Position);
        AssertNear(forward, child.Forward);
        AssertNear(Vector3.One, child.LossyScale);
        // The parent's scale of 2 is divided out: 0.5 × 2 gives the world scale of 1 that the
        // child had before.
        AssertNear(new(0.5f, 0.5f, 0.5f), child.LocalScale);
        child.SetParent(null, keepWorld: true);
        // The scale has been divided and multiplied again, so it is rounded before the exact
        // comparison.
        Assert.Equal(Vector3.One, Round(child.LocalScale));

        child.LocalPosition = new(0, 0, 1);
        // Nothing is converted in this case, so the local position must be exactly the same as
        // before.
        child.SetParent(parent, keepWorld: false);
        Assert.Equal(new(0, 0, 1), child.LocalPosition);
    }

    [Fact]
    public void An_object_cannot_become_a_child_of_its_own_child()
    {
        Transform parent = new SceneObject("parent").Transform, child = new SceneObject("child").Transform;
        child.SetParent(parent);

        // Such a cycle would have no root, and a walk up the parents, as in CalculateWorldMatrix,
        // would never end.
        Assert.Throws<ArgumentException>(() => parent.SetParent(child));
    }

    [Fact]
    public void A_child_that_is_moved_while_its_parent_is_scaled_to_zero_is_there_when_the_parent_has_its_size_again()
    {
        Transform parent = new SceneObject("parent").Transform, child = new SceneObject("child").Transform;
        parent.Position = new(5, 0, 0);
        child.SetParent(parent);

        parent.LocalScale = Vector3.Zero;
        // While the scale is zero, any local position leads to the parent's own point (5, 0, 0),
        // and the scale can't be inverted. The requested place must still be remembered: at scale
        // 1 it needs the local position (2, 0, 0).
        child.Position = new(7, 0, 0);
        parent.LocalScale = Vector3.One;

        Assert.Equal(new(7, 0, 0), child.Position);
    }

    [Fact]
    public void A_child_that_leaves_a_parent_scaled_to_zero_keeps_its_own_scale()
    {
        Transform parent = new SceneObject("parent").Transform, child = new SceneObject("child").Transform;
        child.SetParent(parent);
        parent.LocalScale = Vector3.Zero;

        // The world scale of the child is zero at this moment. If it became the local scale, the
        // child would keep no size even without this parent.
        child.SetParent(null);

        Assert.Equal(Vector3.One, child.LocalScale);
    }

    [Fact]
    public void A_quaternion_of_zeros_counts_as_no_rotation()
    {
        Transform transform = new SceneObject("x").Transform;
        transform.EulerAngles = new(10, 20, 30);
        // The default quaternion has the length zero, so it is no rotation and can't be
        // normalized. The angles set before ensure that the identity found afterwards isn't just
        // the initial value.
        transform.Rotation = default;
        Assert.Equal(Quaternion.Identity, transform.Rotation);

        transform.EulerAngles = new(10, 20, 30);
        transform.LocalRotation = default;
        Assert.Equal(Quaternion.Identity, transform.LocalRotation);
    }

    [Fact]
    public void Every_change_updates_the_cached_matrices_and_their_versions()
    {
        const int OBJECTS = 30, ROUNDS = 3000;
        // The fixed seed repeats the same changes in each run, so a failure can be reproduced.
        var random = new Random(7);
        Transform[] all = [.. Enumerable.Range(0, OBJECTS).Select(i => new SceneObject($"{i}").Transform)];
        // The version and the matrix that each object had when it was last checked; null if it hasn't been checked yet.
        var lastChecks = new (int Version, Matrix4x4 Matrix)?[OBJECTS];
        for (int round = 0; round < ROUNDS; round++)
        {
            // Change an object at random.
            Transform changed = all[random.Next(OBJECTS)], other = all[random.Next(OBJECTS)];
            var vector = new Vector3(random.NextSingle(), random.NextSingle(), random.NextSingle());
            switch (random.Next(5))
            {
                case 0: changed.LocalPosition = vector; break;
                case 1: changed.LocalEulerAngles = vector * 360; break;
                // Each scale is between 1 and 2, so none is zero. They multiply along a chain of
                // parents and can make coordinates large, which is why AssertNear uses a relative
                // tolerance.
                case 2: changed.LocalScale = vector + Vector3.One; break;
                // If the other object is below the changed one, the guard fails and the default
                // case detaches the changed object instead. So the random parents never form a
                // cycle.
                case 3 when !other.IsChildOf(changed): changed.SetParent(other, keepWorld: false); break;
                default: changed.SetParent(null, keepWorld: false); break;
            }

            // Check any object, whose parents may have changed. While its version is the same, so must be its matrix.
            int i = random.Next(OBJECTS);
            Transform transform = all[i];
            // For an object without an earlier check, the left side is null and the comparison is
            // false, so no matrix is compared.
            if (lastChecks[i]?.Version == transform.Version)
                Assert.Equal(lastChecks[i]?.Matrix, transform.LocalToWorld);
            // The reference is built anew from the local values of the whole chain of parents, so
            // a stale cached matrix shows up as a difference.
            Matrix4x4 expected = CalculateWorldMatrix(transform);
            AssertNear(Vector3.Transform(Vector3.One, expected), transform.TransformPoint(Vector3.One));
            lastChecks[i] = (transform.Version, transform.LocalToWorld);
        }
    }

    [Fact]
    public void Moving_an_object_allocates_nothing()
    {
        Transform root = new SceneObject("root").Transform, leaf = new SceneObject("leaf").Transform;
        leaf.SetParent(root);
        Vector3 sum = default;
        Allocations.AssertNone(() =>
        {
            // Moving and turning the root makes the world values of the leaf outdated. Reading
            // them below includes the cost of bringing them up to date.
            root.Position += Vector3.UnitX;
            root.Rotate(Vector3.UnitY, 1);
            sum += leaf.Position + leaf.InverseTransformPoint(root.Position);
            Assert.Null(leaf.Find("x"));
        });
    }

    [Fact]
    public void Objects_are_found_by_name_or_path_even_if_another_object_has_the_same_name()
    {
        // Both children of the root have the name "a". Only the second one contains "c/d".
        Transform root = new SceneObject("root").Transform;
        Transform first = AddChild(root, "a");
        AddChild(first, "b");
        Transform second = AddChild(root, "a");
        Transform target = AddChild(AddChild(second, "c"), "d");
        target.SceneObject.SetActive(false);

        // The first "a" matches the start of the path but has no "c". The search must go on with
        // the next child of the same name instead of giving up.
        Assert.Same(target, root.Find("a/c/d"));
        Assert.Same(target, SceneObject.Find("root/a/c/d")!.Transform);
        // The target is inactive, but is found because no active object has this name.
        Assert.Same(target, SceneObject.Find("d")!.Transform);
        Assert.Same(root, root.Find(""));

        // Transform.Find only searches the children, and SceneObject.Find only accepts paths from a root.
        Assert.Null(root.Find("c"));
        // Each part of the path exists somewhere below the root, but "b" and "d" are in different
        // branches.
        Assert.Null(root.Find("a/b/d"));
        Assert.Null(SceneObject.Find("a/c"));

        static Transform AddChild(Transform parent, string name)
        {
            Transform child = new SceneObject(name).Transform;
            child.SetParent(parent);
            return child;
        }
    }

    [Fact]
    public void Find_prefers_active_objects()
    {
        var first = new SceneObject("x");
        first.SetActive(false);
        var second = new SceneObject("x");
        Assert.Same(second, SceneObject.Find("x"));

        // With both objects inactive, none is preferred for being active, and the older one is
        // found.
        second.SetActive(false);
        Assert.Same(first, SceneObject.Find("x"));
    }

    [Fact]
    public void A_rect_transform_replaces_the_plain_transform_in_the_tree()
    {
        Transform parent = new SceneObject("parent").Transform;
        new SceneObject("first").Transform.SetParent(parent);
        var owner = new SceneObject("second");
        // The order of these calls puts the object at index 1, between two others, so that a
        // replacement added at the end of the list would be noticed.
        owner.Transform.SetParent(parent);
        new SceneObject("third").Transform.SetParent(parent);
        Transform plain = owner.Transform;
        Transform child = new SceneObject("child").Transform;
        child.SetParent(plain);

        // The new transform must take over the place among the siblings as well as the children,
        // and the old one is destroyed.
        var rect = owner.AddComponent<RectTransform>();

        Assert.Same(rect, owner.Transform);
        Assert.Same(rect, owner.GetComponent<Transform>());
        Assert.Same(rect, parent.GetChild(1));
        Assert.Same(rect, child.Parent);
        Assert.True(plain == null);
        // Adding another one returns the existing one.
        Assert.Same(rect, owner.AddComponent<RectTransform>());
    }

    [Fact]
    public void An_object_can_be_created_with_a_rect_transform()
    {
        var owner = new SceneObject("x", typeof(RectTransform), typeof(Behaviour));
        Assert.IsType<RectTransform>(owner.Transform);
    }

    private static Matrix4x4 CalculateWorldMatrix(Transform transform)
    {
        // System.Numerics multiplies row vectors from the left, so the factors apply from left to
        // right: scale, rotation, translation, and then the matrix of the parent. The recursion
        // ends at a root.
        Matrix4x4 local = Matrix4x4.CreateScale(transform.LocalScale)
            * Matrix4x4.CreateFromQuaternion(transform.LocalRotation)
            * Matrix4x4.CreateTranslation(transform.LocalPosition);
        return transform.Parent == null ? local : local * CalculateWorldMatrix(transform.Parent);
    }

    /// <summary>
    /// The tolerance grows with the expected vector: 0.0001 at length 0, and 0.001 at length 9.
    /// </summary>
    private static void AssertNear(Vector3 expected, Vector3 actual) =>
        Assert.True(Vector3.Distance(expected, actual) <= 1e-4f * (1 + expected.Length()), $"{expected} expected, {actual} found");

    private static Vector3 Round(Vector3 v) => new(MathF.Round(v.X, 5), MathF.Round(v.Y, 5), MathF.Round(v.Z, 5));
}

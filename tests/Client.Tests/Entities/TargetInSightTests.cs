using System.Numerics;
using Engine;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Objects between the camera and the hero become transparent. Scripts can request the same for other entities.</summary>
public sealed class TargetInSightTests : EntityTest
{
    [Fact]
    public void Objects_in_front_of_an_entity_are_transparent_as_long_as_scripts_keep_it_in_sight()
    {
        // The trees are halfway between the camera and the trader. One is on the line between them.
        Camera camera = new SceneObject("camera") { Tag = "MainCamera" }.AddComponent<Camera>();
        camera.Transform.Position = new Vector3(0, 3, -10);
        NpcEntity trader = AddTrader(position: new Vector3(6, 0, 0));
        Until(() => trader.isActive, "the trader's model");
        MeshRenderer treeInFront = AddTree(x: 2.4f);
        MeshRenderer treeBeside = AddTree(x: 8);
        StepFor(0.5);
        Assert.False(IsTransparent(treeInFront));

        KxLuaWrapper.KeepInSight([trader.id]);
        StepFor(0.5);
        Assert.True(IsTransparent(treeInFront));
        Assert.False(IsTransparent(treeBeside));

        KxLuaWrapper.KeepInSight([]);
        StepFor(0.5);
        Assert.False(IsTransparent(treeInFront));
    }

    /// <summary>Adds a low trunk, which hides the middle of the trader, but neither feet nor head.</summary>
    private static MeshRenderer AddTree(float x)
    {
        var tree = new SceneObject("tree");
        tree.Transform.Position = new Vector3(x, 1.8f, -5);
        tree.AddComponent<BoxCollider>();
        MeshRenderer renderer = tree.AddComponent<MeshRenderer>();
        renderer.SharedMaterial = new Material(Shader.Find("Engine/Lit"));
        return renderer;
    }

    private static bool IsTransparent(MeshRenderer tree) => SceneMgr.IsTransparent(tree.GetComponent<Collider>()!);
}

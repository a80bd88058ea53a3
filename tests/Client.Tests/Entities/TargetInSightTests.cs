using System.Numerics;
using Engine;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Somebody besides the hero is kept in sight, too.</summary>
public sealed class TargetInSightTests : EntityTest
{
    [Fact]
    public void What_stands_before_the_heros_foe_is_glassy_as_long_as_he_is_meant()
    {
        Camera eye = new SceneObject("eye") { Tag = "MainCamera" }.AddComponent<Camera>();
        eye.Transform.Position = new Vector3(0, 3, -10);
        NpcEntity foe = AddTrader(position: new Vector3(6, 0, 0));
        Until(() => foe.isActive, "his model");
        MeshRenderer before = AddTree(2.4f), beside = AddTree(8);
        StepFor(0.5);
        Assert.False(IsGlassy(before));

        KxLuaWrapper.KeepInSight([foe.id]);
        StepFor(0.5);
        Assert.True(IsGlassy(before) && !IsGlassy(beside));
        KxLuaWrapper.KeepInSight([]);
        StepFor(0.5);
        Assert.False(IsGlassy(before));
    }

    /// <summary>Halfway to him, and as high as a trunk, which leaves his feet and head free.</summary>
    private static MeshRenderer AddTree(float x)
    {
        var tree = new SceneObject("tree");
        tree.Transform.Position = new Vector3(x, 1.8f, -5);
        tree.AddComponent<BoxCollider>();
        MeshRenderer look = tree.AddComponent<MeshRenderer>();
        look.SharedMaterial = new Material(Shader.Find("Engine/Lit"));
        return look;
    }

    private static bool IsGlassy(MeshRenderer tree) => SceneMgr.IsTransparent(tree.GetComponent<Collider>()!);
}

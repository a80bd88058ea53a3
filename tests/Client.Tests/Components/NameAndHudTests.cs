using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

/// <summary>What hangs above entities.</summary>
public sealed class NameAndHudTests : StageTest
{
    [Fact]
    public void A_plate_follows_its_entity_and_comes_back_after_it_was_hidden()
    {
        WindowHelper.InitSceen();
        var eye = new SceneObject("eye", typeof(Camera)) { Tag = "MainCamera" };
        GlobalContext.nameParent = new SceneObject("plates", typeof(RectTransform));
        KxName name = CreateComponent(new KxName(), new KxListener());
        name.Loop();
        name.UpdatePos(new(0, 1, 10));
        var plate = new SceneObject(name.id.ToString(CultureInfo.InvariantCulture), typeof(RectTransform));
        plate.Transform.SetParent(GlobalContext.nameParent.Transform, keepWorld: false);
        var place = (RectTransform)plate.Transform;
        name.Loop();
        name.UpdatePos(new(0, 1, 10));
        Vector2 above = place.AnchoredPosition;
        Assert.Equal(0, above.X, 2);
        Assert.InRange(above.Y, 10, 300);

        name.SetVisible(false);
        Assert.Equal((new Vector2(9999, 9999), true), (place.AnchoredPosition, plate.ActiveSelf));
        name.UpdatePos(new(0, 1, 10));
        name.SetVisible(true);
        Assert.Equal(above, place.AnchoredPosition);

        // The interface makes another one, and nobody has moved meanwhile.
        EngineObject.DestroyNow(plate);
        plate = new SceneObject(name.id.ToString(CultureInfo.InvariantCulture), typeof(RectTransform));
        plate.Transform.SetParent(GlobalContext.nameParent.Transform, keepWorld: false);
        place = (RectTransform)plate.Transform;
        name.Loop();
        name.UpdatePos(new(0, 1, 10));
        Assert.Equal(above, place.AnchoredPosition);
        EngineObject.Destroy(eye);
        name.Destroy();
        Assert.Equal(new(9999, 9999), place.AnchoredPosition);
    }

    [Fact]
    public void Texts_move_with_their_entity_until_they_are_gone()
    {
        var meshes = new Meshes { [3] = default, [5] = default };
        Scene.hudMgr = meshes;
        KxHud hud = CreateComponent(new KxHud(), new KxListener());
        foreach (int id in (int[])[3, 4, 5])
            hud.AddRelation(id);
        hud.UpdatePos(new(1, 2, 3));
        Assert.All(meshes.Values, place => Assert.Equal(new(1, 2, 3), place));
        hud.SetVisible(true);
        Assert.Empty(meshes.Hidden);
        hud.SetVisible(false);
        Assert.Equal([3, 5], meshes.Hidden);
    }

    [Fact]
    public void What_is_hung_above_somebody_shows_with_his_body_and_not_before()
    {
        var meshes = new Meshes { [3] = default, [5] = default };
        Scene.hudMgr = meshes;
        KxHud hud = CreateComponent(new KxHud(), new KxListener());
        hud.AddRelation(3);
        Assert.Equal([3], meshes.Hidden);
        hud.SetVisible(true);
        hud.AddRelation(5);
        Assert.Empty(meshes.Hidden);
        hud.SetVisible(false);
        hud.Destroy();
        hud = CreateComponent(hud, new KxListener());
        hud.AddRelation(5);
        Assert.Contains(5, meshes.Hidden);
    }

    private sealed class Meshes : Dictionary<int, Vector3>, IHudMeshes
    {
        public SortedSet<int> Hidden { get; } = [];

        public bool TryMoveHudMesh(int instanceId, Vector3 anchor)
        {
            bool isThere = ContainsKey(instanceId);
            if (isThere)
                this[instanceId] = anchor;
            return isThere;
        }

        public void SetHudMeshActive(int instanceId, bool isActive)
        {
            if (isActive)
                Hidden.Remove(instanceId);
            else if (ContainsKey(instanceId))
                Hidden.Add(instanceId);
        }
    }
}

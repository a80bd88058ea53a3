using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

/// <summary>The name plate above an entity, and the texts and images that scripts show there.</summary>
public sealed class NameAndHudTests : StageTest
{
    /// <summary>A hidden plate is moved here, which is outside of every screen.</summary>
    private static readonly Vector2 mHiddenPosition = new(9999, 9999);

    [Fact]
    public void A_name_plate_follows_its_entity_and_returns_after_it_was_hidden()
    {
        WindowHelper.InitSceen();
        var camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" };
        GlobalContext.nameParent = new SceneObject("plates", typeof(RectTransform));
        KxName name = CreateComponent(new KxName(), new KxListener());
        Vector3 entityPosition = new(0, 1, 10);
        // The first updates come before the plate exists.
        name.Loop();
        name.UpdatePos(entityPosition);

        RectTransform plate = AddPlate(name.id);
        name.Loop();
        name.UpdatePos(entityPosition);
        // The entity is in the middle of the window and a bit above the camera.
        Vector2 shownPosition = plate.AnchoredPosition;
        Assert.Equal(0, shownPosition.X, 2);
        Assert.InRange(shownPosition.Y, 10, 300);

        name.SetVisible(false);
        Assert.Equal(mHiddenPosition, plate.AnchoredPosition);
        Assert.True(plate.SceneObject.ActiveSelf);

        name.UpdatePos(entityPosition);
        name.SetVisible(true);
        Assert.Equal(shownPosition, plate.AnchoredPosition);

        // The scripts replace the plate. The new one is moved, although the entity hasn't moved in the meantime.
        EngineObject.DestroyNow(plate.SceneObject);
        plate = AddPlate(name.id);
        name.Loop();
        name.UpdatePos(entityPosition);
        Assert.Equal(shownPosition, plate.AnchoredPosition);

        EngineObject.Destroy(camera);
        name.Destroy();
        Assert.Equal(mHiddenPosition, plate.AnchoredPosition);
    }

    /// <summary>Adds a plate as the scripts do: it is named after the ID of its entity.</summary>
    private static RectTransform AddPlate(long id)
    {
        var plate = new SceneObject(id.ToString(CultureInfo.InvariantCulture), typeof(RectTransform));
        plate.Transform.SetParent(GlobalContext.nameParent!.Transform, keepWorld: false);
        return (RectTransform)plate.Transform;
    }

    [Fact]
    public void Texts_move_with_their_entity_until_they_are_removed()
    {
        const int TEXT = 3, REMOVED_TEXT = 4, OTHER_TEXT = 5;
        var meshes = new FakeHudMeshes { [TEXT] = default, [OTHER_TEXT] = default };
        Scene.hudMgr = meshes;
        KxHud hud = CreateComponent(new KxHud(), new KxListener());
        foreach (int id in (int[])[TEXT, REMOVED_TEXT, OTHER_TEXT])
            hud.AddRelation(id);

        Vector3 entityPosition = new(1, 2, 3);
        hud.UpdatePos(entityPosition);
        Assert.All(meshes.Values, position => Assert.Equal(entityPosition, position));

        hud.SetVisible(true);
        Assert.Empty(meshes.HiddenIds);

        hud.SetVisible(false);
        Assert.Equal([TEXT, OTHER_TEXT], meshes.HiddenIds);
    }

    [Fact]
    public void Texts_above_a_hidden_entity_are_hidden()
    {
        const int TEXT = 3, OTHER_TEXT = 5;
        var meshes = new FakeHudMeshes { [TEXT] = default, [OTHER_TEXT] = default };
        Scene.hudMgr = meshes;
        KxHud hud = CreateComponent(new KxHud(), new KxListener());

        // An entity is hidden at first.
        hud.AddRelation(TEXT);
        Assert.Equal([TEXT], meshes.HiddenIds);

        hud.SetVisible(true);
        hud.AddRelation(OTHER_TEXT);
        Assert.Empty(meshes.HiddenIds);

        // After the pool, the entity is hidden again.
        hud.SetVisible(false);
        hud.Destroy();
        hud = CreateComponent(hud, new KxListener());
        hud.AddRelation(OTHER_TEXT);
        Assert.Contains(OTHER_TEXT, meshes.HiddenIds);
    }

    /// <summary>The position of each text by its ID.</summary>
    private sealed class FakeHudMeshes : Dictionary<int, Vector3>, IHudMeshes
    {
        public SortedSet<int> HiddenIds { get; } = [];

        public bool TryMoveHudMesh(int instanceId, Vector3 anchor)
        {
            if (!ContainsKey(instanceId))
                return false;
            this[instanceId] = anchor;
            return true;
        }

        public void SetHudMeshActive(int instanceId, bool isActive)
        {
            if (isActive)
                HiddenIds.Remove(instanceId);
            else if (ContainsKey(instanceId))
                HiddenIds.Add(instanceId);
        }
    }
}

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

    /// <summary>This position is in front of the camera and a bit above it.</summary>
    private static readonly Vector3 mEntityPosition = new(0, 1, 10);

    [Fact]
    public void A_name_plate_is_moved_to_its_entity_as_soon_as_the_scripts_have_created_it()
    {
        KxName name = CreateName();
        // The first updates come before the plate exists.
        UpdateName(name);

        RectTransform plate = AddPlate(name.id);
        UpdateName(name);

        // The position is measured from the middle of the window. The entity is a bit above it, but still in view.
        Assert.Equal(0, plate.AnchoredPosition.X, 2);
        Assert.InRange(plate.AnchoredPosition.Y, 10, 300);
    }

    [Fact]
    public void A_hidden_name_plate_is_outside_of_the_screen_until_it_is_shown_again()
    {
        KxName name = CreateName();
        RectTransform plate = AddPlate(name.id);
        UpdateName(name);
        Vector2 shownPosition = plate.AnchoredPosition;

        name.SetVisible(false);
        Assert.Equal(mHiddenPosition, plate.AnchoredPosition);
        // Plates are only moved, because it would be slow to deactivate and activate them.
        Assert.True(plate.SceneObject.ActiveSelf);

        name.UpdatePos(mEntityPosition);
        name.SetVisible(true);
        Assert.Equal(shownPosition, plate.AnchoredPosition);
    }

    [Fact]
    public void A_new_name_plate_gets_the_position_of_the_old_one_even_if_the_entity_stands_still()
    {
        KxName name = CreateName();
        RectTransform plate = AddPlate(name.id);
        UpdateName(name);
        Vector2 shownPosition = plate.AnchoredPosition;

        EngineObject.DestroyNow(plate.SceneObject);
        plate = AddPlate(name.id);
        UpdateName(name);

        Assert.Equal(shownPosition, plate.AnchoredPosition);
    }

    [Fact]
    public void The_name_plate_of_a_removed_entity_is_hidden()
    {
        KxName name = CreateName();
        RectTransform plate = AddPlate(name.id);
        UpdateName(name);

        name.Destroy();

        Assert.Equal(mHiddenPosition, plate.AnchoredPosition);
    }

    /// <summary>Creates a camera, the parent for name plates, and the component that moves the plate of an entity.</summary>
    private KxName CreateName()
    {
        WindowHelper.InitSceen();
        _ = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" };
        GlobalContext.nameParent = new SceneObject("plates", typeof(RectTransform));
        return CreateComponent(new KxName(), new KxListener());
    }

    /// <summary>Does what the entity does in each frame.</summary>
    private static void UpdateName(KxName name)
    {
        name.Loop();
        name.UpdatePos(mEntityPosition);
    }

    /// <summary>Adds a plate as the scripts do: it is named after the ID of its entity.</summary>
    private static RectTransform AddPlate(long id)
    {
        var plate = new SceneObject(id.ToString(CultureInfo.InvariantCulture), typeof(RectTransform));
        plate.Transform.SetParent(GlobalContext.nameParent!.Transform, keepWorld: false);
        return (RectTransform)plate.Transform;
    }

    [Fact]
    public void Texts_move_and_disappear_with_their_entity()
    {
        // The entity has three texts. One of them was removed, so it has no mesh any more.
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

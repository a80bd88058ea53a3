using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Tests.Components;

/// <summary>Characters with worn parts, mounts and passengers.</summary>
public sealed class AvatarTests : StageTest
{
    private const string DANCER = "Prefab/Role/Dancer/dancer.prefab";
    /// <summary>A head for the dancer.</summary>
    private const string HEAD = "Prefab/Role/Dancer/head_traveller.glb";
    /// <summary>A weapon for the dancer's right hand.</summary>
    private const string CRESCENT = "Prefab/Role/Dancer/weapon_crescent.glb";
    /// <summary>A body that the dancer can wear, too.</summary>
    private const string ARCHER = "Prefab/Role/Archer/archer.glb";
    private const string PONY = "Prefab/Role/mount/Pony/pony.prefab";
    /// <summary>The model of an archer who rides as a passenger.</summary>
    private const int PASSENGER = 53;

    /// <summary>The radius of the dancer's collider in metres.</summary>
    private const float DANCER_RADIUS = 0.35f;
    /// <summary>The radius of the pony's collider in metres.</summary>
    private const float PONY_RADIUS = 0.6f;

    private static readonly string[] mTemplates =
        [DANCER, HEAD, CRESCENT, ARCHER, PONY, "Prefab/Role/mount/Pony/passenger_archer.prefab"];

    private readonly KxListener mListener = new();
    private readonly PlayerModel mModel;
    /// <summary>The number of events that report a new mesh.</summary>
    private int mMeshEvents;

    public AvatarTests()
    {
        mModel = CreateComponent(new PlayerModel(), mListener);
        mListener.AddEvent(ComEvent.MODEL_RENDER_EVENT, (long _) => mMeshEvents++);
    }

    private SceneObject ModelObject => mModel.modelObject!;
    private SkinnedMeshRenderer Body => ModelObject.GetComponent<SkinnedMeshRenderer>()!;
    private CapsuleCollider Collider => ModelObject.GetComponent<CapsuleCollider>()!;

    [Fact]
    public void All_visible_parts_of_a_character_are_one_mesh()
    {
        LoadTemplates();
        mModel.ChangeModelByPath(DANCER);
        int ownVertices = Body.Mesh!.VertexCount;
        Assert.Equal(
            CountVertices(DANCER, "head") + CountVertices(DANCER, "body") +
            CountVertices(DANCER, "weaponLeft") + CountVertices(DANCER, "weaponRight"), ownVertices);
        Assert.Equal(4, Body.Mesh.SubmeshCount);
        Assert.Equal(Body.Mesh.BindPoses.Length, Body.Bones.Length);
        Assert.All(Body.Bones, bone => Assert.True(bone!.IsChildOf(ModelObject.Transform)));

        // Worn parts replace the dancer's own.
        ChangePart(Part.HEAD, HEAD);
        ChangePart(Part.R_WEAPON, CRESCENT);
        int headDifference = CountVertices(HEAD, "head") - CountVertices(DANCER, "head");
        int weaponDifference = CountVertices(CRESCENT, "weaponRight") - CountVertices(DANCER, "weaponRight");
        Assert.Equal(ownVertices + headDifference + weaponDifference, Body.Mesh.VertexCount);
        Assert.All(Body.Bones, bone => Assert.True(bone!.IsChildOf(ModelObject.Transform)));
    }

    [Fact]
    public void Several_parts_that_are_taken_off_in_one_frame_create_the_mesh_only_once()
    {
        LoadTemplates();
        mModel.ChangeModelByPath(DANCER);
        int ownVertices = Body.Mesh!.VertexCount;
        ChangePart(Part.HEAD, HEAD);
        ChangePart(Part.R_WEAPON, CRESCENT);
        mMeshEvents = 0;

        mModel.RevertPart(Part.HEAD);
        mModel.RevertPart(Part.R_WEAPON);
        mModel.RevertPart(Part.BODY);
        mModel.Loop();

        Assert.Equal(ownVertices, Body.Mesh.VertexCount);
        Assert.Equal(1, mMeshEvents);
    }

    [Fact]
    public void Parts_can_be_changed_before_the_model_is_loaded_and_the_last_change_counts()
    {
        mModel.ChangeModelByPath(DANCER);
        mModel.ChangePart(Part.HEAD, HEAD);
        // The second left weapon replaces the first one.
        mModel.ChangePart(Part.L_WEAPON, HEAD);
        mModel.ChangePart(Part.L_WEAPON, CRESCENT);
        // After this, the dancer has its own right weapon again.
        mModel.ChangePart(Part.R_WEAPON, CRESCENT);
        mModel.RevertPart(Part.R_WEAPON);

        OpenBundles("resources_prefab_role*");
        mListener.Post(ComEvent.LOAD_COMPLETE, DANCER);

        // The file of the crescent contains a right weapon, but the dancer has it in the left hand.
        int head = CountVertices(HEAD, "head");
        int leftWeapon = CountVertices(CRESCENT, "weaponRight");
        int ownParts = CountVertices(DANCER, "body") + CountVertices(DANCER, "weaponRight");
        int expected = head + leftWeapon + ownParts;
        Until(() =>
        {
            mModel.Loop();
            return Body.Mesh!.VertexCount == expected;
        }, "the worn parts");
    }

    [Fact]
    public void A_part_that_is_taken_off_while_it_is_loading_does_not_appear_later()
    {
        OpenBundles("resources_prefab_role*");
        mModel.ChangeModelByPath(DANCER);
        int ownVertices = Body.Mesh!.VertexCount;

        mModel.ChangePart(Part.BODY, ARCHER);
        mModel.RevertPart(Part.BODY);
        Until(() => ResourceHelper.IsResourceLoaded(ARCHER), "the archer");
        Step(2);
        mModel.Loop();

        Assert.Equal(ownVertices, Body.Mesh!.VertexCount);
    }

    /// <summary>The dancer's head has a braid with its own bones. The ram's skeleton doesn't have them.</summary>
    [Fact]
    public void Bones_that_only_a_worn_part_has_are_added_to_the_model()
    {
        LoadTemplates();
        mModel.ChangeModelByPath("Prefab/Role/monster/Mossram/mossram.prefab");
        Transform ramHead = CommonHelper.FindChild(mModel.transform, "Bip001 Head")!;

        ChangePart(Part.HEAD, HEAD);

        Transform braid = Body.Bones.First(bone => bone!.Name == "Bip001 L Hair")!;
        Assert.Equal(ramHead, braid.Parent);
    }

    [Fact]
    public void A_mount_is_part_of_its_riders_model_until_the_rider_dismounts()
    {
        int mountEvents = 0;
        int colliderEvents = 0;
        mListener.AddEvent(ComEvent.LOAD_RIDE_COMPLETE, (long _) => mountEvents++);
        mListener.AddEvent(ComEvent.BEHIT_BOX_UPDATE_EVENT, (long _) => colliderEvents++);
        LoadTemplates();

        // The mount can be set before there is a model.
        mModel.Ride(PONY);
        mModel.ChangeModelByPath(DANCER);
        mModel.SetVisible(true);
        int ownVertices = Body.Mesh!.VertexCount;
        mModel.Loop();
        Assert.Equal(1, mountEvents);
        Assert.Equal(1, colliderEvents);
        Assert.Equal(ownVertices + CountVertices(PONY, "body"), Body.Mesh.VertexCount);
        Assert.Equal(PONY_RADIUS, Collider.Radius);
        Assert.NotNull(ModelObject.Transform.Find(KxAnimation.MOUNT_BONE));

        mModel.UnRide();
        mModel.Loop();
        Assert.Equal(ownVertices, Body.Mesh.VertexCount);
        Assert.Equal(DANCER_RADIUS, Collider.Radius);
        Assert.Equal(2, colliderEvents);
        Assert.Null(ModelObject.Transform.Find(KxAnimation.MOUNT_BONE));
    }

    [Fact]
    public void A_passenger_sits_on_the_riders_mount_until_the_rider_dismounts()
    {
        LoadTemplates();
        mModel.Ride(PONY);
        mModel.ChangeModelByPath(DANCER);
        mModel.SetVisible(true);
        mModel.Loop();

        // The pony has one seat for passengers, with the index 0. Other indices are ignored.
        mModel.MoreRideMount(PASSENGER, index: 0);
        foreach (int missingSeat in (int[])[-1, 1, 99])
            mModel.MoreRideMount(PASSENGER, missingSeat);
        mModel.Loop();
        Transform passenger = CommonHelper.FindChild(mModel.transform, "passenger_archer")!;
        // This bone of the pony is the seat for a passenger.
        Assert.Equal("multi_mount_1", passenger.Parent!.Parent!.Name);
        Assert.Equal(passenger.Parent.Position, passenger.Position);

        mModel.UnRide();
        mModel.Loop();
        Assert.False(passenger.IsChildOf(ModelObject.Transform));
        Assert.False(passenger.SceneObject.ActiveSelf);
    }

    [Fact]
    public void Characters_and_mounts_return_to_the_pool_unchanged()
    {
        // All of this changes the dancer's object: its renderer, its tag, its collider and the nodes below it.
        LoadTemplates();
        mModel.SetShadow(ShadowType.Image);
        mModel.ChangeModelByPath(DANCER);
        ChangePart(Part.BODY, ARCHER);
        mModel.Ride(PONY);
        mModel.Loop();
        mModel.MoreRideMount(PASSENGER, index: 0);
        mModel.Loop();
        SceneObject dancer = ModelObject;
        mModel.Destroy();

        // A model without worn parts gets the same object from the pool.
        var plainModel = CreateComponent(new KxModel(), new KxListener());
        plainModel.ChangeModelByPath(DANCER);
        Assert.Equal(dancer, plainModel.modelObject);
        Assert.Null(dancer.GetComponent<SkinnedMeshRenderer>());
        Assert.Equal("", dancer.Tag);
        Assert.Equal(DANCER_RADIUS, dancer.GetComponent<CapsuleCollider>()!.Radius);
        Assert.Equal(GetNodeNames(CreateNewObject(DANCER)), GetNodeNames(dancer));

        var ponyModel = CreateComponent(new KxModel(), new KxListener());
        ponyModel.ChangeModelByPath(PONY);
        Assert.Equal(GetNodeNames(CreateNewObject(PONY)), GetNodeNames(ponyModel.modelObject!));
    }

    /// <summary>After some rounds, all objects come from the pool, so their number must not increase any more.</summary>
    [Fact]
    public void Models_that_are_created_and_destroyed_again_and_again_leave_no_objects_behind()
    {
        const int MODELS = 10, ROUNDS = 12, WARM_UP_ROUNDS = 8;
        LoadTemplates();
        PlayerModel[] models =
            [.. Enumerable.Range(0, MODELS).Select(_ => CreateComponent(new PlayerModel(), new KxListener()))];
        int previousCount = 0;
        for (int round = 0; round < ROUNDS; round++)
        {
            for (int i = 0; i < MODELS; i++)
                UseAndDestroy(models[i], variant: round * 7 + i * 3);

            int count = CountNodes();
            if (round >= WARM_UP_ROUNDS)
                Assert.Equal(previousCount, count);
            previousCount = count;
        }
    }

    /// <param name="variant">Decides what the character wears, whether it rides, and so on.</param>
    private static void UseAndDestroy(PlayerModel model, int variant)
    {
        model.SetShadow(ShadowType.Image);
        model.ChangeModelByPath(DANCER);
        if (variant % 2 == 0)
            model.ChangePart(Part.BODY, ARCHER);
        model.Loop();
        if (variant % 3 > 0)
            model.Ride(PONY);
        model.Loop();
        model.MoreRideMount(PASSENGER, index: 0);
        if (variant % 5 == 0)
            model.UnRide();
        if (variant % 7 == 0)
            model.ChangeModelByPath(DANCER);
        model.Loop();
        model.Destroy();
        model.Create();
    }

    private static int CountNodes()
    {
        List<Transform> nodes = [];
        int count = 0;
        foreach (SceneObject root in (SceneObject[])[GlobalContext.modelParent, GlobalContext.poolParent])
        {
            root.GetInChildren(nodes, inactive: true);
            count += nodes.Count;
        }
        return count;
    }

    private static SceneObject CreateNewObject(string path) => ResourceHelper.LoadResource<Template>(path)!.Instantiate();

    /// <summary>
    /// Returns the names of all active nodes, without those that are added for effects and passengers and stay there.
    /// </summary>
    private static string[] GetNodeNames(SceneObject root)
    {
        List<Transform> nodes = [];
        root.GetInChildren(nodes);
        return [.. nodes.Select(node => node.Name).Where(name => !name.EndsWith("Bone") && !name.StartsWith("back_")).Order()];
    }

    /// <summary>Loads all templates, so that models are complete after the next update.</summary>
    private void LoadTemplates()
    {
        OpenBundles("resources_prefab_role*");
        foreach (string path in mTemplates)
            Assert.NotNull(ResourceHelper.LoadResource<Template>(path));
    }

    private void ChangePart(string part, string path)
    {
        mModel.ChangePart(part, path);
        mModel.Loop();
    }

    private static int CountVertices(string path, string part)
    {
        SceneObject root = ResourceHelper.LoadResource<Template>(path)!.Root;
        return root.Transform.Find(part)!.GetComponent<SkinnedMeshRenderer>()!.Mesh!.VertexCount;
    }
}

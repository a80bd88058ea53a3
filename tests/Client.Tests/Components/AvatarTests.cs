using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Tests.Components;

public sealed class AvatarTests : StageTest
{
    private const string DANCER = "Prefab/Role/Dancer/dancer.prefab";
    private const string HEAD = "Prefab/Role/Dancer/head_traveller.glb";
    private const string CRESCENT = "Prefab/Role/Dancer/weapon_crescent.glb";
    private const string ARCHER = "Prefab/Role/Archer/archer.glb";
    private const string PONY = "Prefab/Role/mount/Pony/pony.prefab";
    private const int PASSENGER = 53;

    private static readonly string[] mTemplates =
        [DANCER, HEAD, CRESCENT, ARCHER, PONY, "Prefab/Role/mount/Pony/passenger_archer.prefab"];

    private readonly KxListener mListener = new();
    private readonly PlayerModel mModel;
    private int mRenders;

    public AvatarTests()
    {
        mModel = CreateComponent(new PlayerModel(), mListener);
        mListener.AddEvent(ComEvent.MODEL_RENDER_EVENT, (long _) => mRenders++);
    }

    private SceneObject Thing => mModel.modelObject!;
    private SkinnedMeshRenderer Body => Thing.GetComponent<SkinnedMeshRenderer>()!;
    private CapsuleCollider Capsule => Thing.GetComponent<CapsuleCollider>()!;

    [Fact]
    public void All_that_he_wears_is_one_mesh()
    {
        Enter();
        mModel.ChangeModelByPath(DANCER);
        int own = Body.Mesh!.VertexCount;
        Assert.Equal(SizeOf(DANCER, "head") + SizeOf(DANCER, "body") + SizeOf(DANCER, "weaponLeft") +
            SizeOf(DANCER, "weaponRight"), own);
        Assert.Equal(4, Body.Mesh.SubmeshCount);
        Assert.Equal(Body.Mesh.BindPoses.Length, Body.Bones.Length);
        Assert.All(Body.Bones, bone => Assert.True(bone!.IsChildOf(Thing.Transform)));

        Change(Part.HEAD, HEAD);
        Change(Part.R_WEAPON, CRESCENT);
        Assert.Equal(own + SizeOf(HEAD, "head") - SizeOf(DANCER, "head") + SizeOf(CRESCENT, "weaponRight") -
            SizeOf(DANCER, "weaponRight"), Body.Mesh.VertexCount);
        Assert.All(Body.Bones, bone => Assert.True(bone!.IsChildOf(Thing.Transform)));

        mRenders = 0;
        mModel.RevertPart(Part.HEAD);
        mModel.RevertPart(Part.R_WEAPON);
        mModel.RevertPart(Part.BODY);
        mModel.Loop();
        Assert.Equal((own, 1), (Body.Mesh.VertexCount, mRenders));
    }

    [Fact]
    public void Only_the_last_wish_counts_and_wishes_wait_for_their_wearer()
    {
        mModel.ChangeModelByPath(DANCER);
        mModel.ChangePart(Part.HEAD, HEAD);
        mModel.ChangePart(Part.L_WEAPON, HEAD);
        mModel.ChangePart(Part.L_WEAPON, CRESCENT);
        mModel.ChangePart(Part.R_WEAPON, CRESCENT);
        mModel.RevertPart(Part.R_WEAPON);
        OpenBundles("resources_prefab_role*");
        mListener.Post(ComEvent.LOAD_COMPLETE, DANCER);
        int wished = SizeOf(DANCER, "body") + SizeOf(DANCER, "weaponRight") + SizeOf(HEAD, "head") +
            SizeOf(CRESCENT, "weaponRight");
        Until(() =>
        {
            mModel.Loop();
            return Body.Mesh!.VertexCount == wished;
        }, "what was wished for");

        // What is taken off before it came isn't put on when it comes.
        mModel.ChangePart(Part.BODY, ARCHER);
        mModel.RevertPart(Part.BODY);
        Until(() => ResourceHelper.IsResourceLoaded(ARCHER), "the archer");
        Step(2);
        mModel.Loop();
        Assert.Equal(wished, Body.Mesh!.VertexCount);
    }

    /// <summary>A part may have bones that no other model has, such as those of a braid.</summary>
    [Fact]
    public void Bones_that_only_a_part_has_grow_out_of_the_wearers_own()
    {
        Enter();
        mModel.ChangeModelByPath("Prefab/Role/monster/Mossram/mossram.prefab");
        Change(Part.HEAD, HEAD);
        Transform braid = Body.Bones.First(bone => bone!.Name == "Bip001 L Hair")!;
        Assert.Equal("Bip001 Head", braid.Parent!.Name);
        Assert.Equal(mModel.GetBone(EffectLocType.Head)!.Parent, braid.Parent);
    }

    [Fact]
    public void A_rider_is_one_with_his_mount_until_he_dismounts()
    {
        int mounted = 0, bodies = 0;
        mListener.AddEvent(ComEvent.LOAD_RIDE_COMPLETE, (long _) => mounted++);
        mListener.AddEvent(ComEvent.BEHIT_BOX_UPDATE_EVENT, (long _) => bodies++);
        Enter();
        // Whoever is to ride mounts as soon as he is there.
        mModel.Ride(PONY);
        mModel.ChangeModelByPath(DANCER);
        mModel.SetVisible(true);
        int own = Body.Mesh!.VertexCount;
        mModel.Loop();
        Assert.Equal((1, 1), (mounted, bodies));
        Assert.Equal(own + SizeOf(PONY, "body"), Body.Mesh.VertexCount);
        Assert.Equal(0.6f, Capsule.Radius);
        Assert.NotNull(Thing.Transform.Find("Bip002"));

        mModel.MoreRideMount(PASSENGER, 0);
        foreach (int seat in (int[])[-1, 1, 99])
            mModel.MoreRideMount(PASSENGER, seat);
        mModel.Loop();
        Transform passenger = CommonHelper.FindChild(mModel.transform, "passenger_archer")!;
        Assert.Equal("multi_mount_1", passenger.Parent!.Parent!.Name);
        Assert.Equal(passenger.Parent.Position, passenger.Position);

        mModel.UnRide();
        mModel.Loop();
        Assert.Equal((own, 0.35f, 2), (Body.Mesh.VertexCount, Capsule.Radius, bodies));
        Assert.Null(Thing.Transform.Find("Bip002"));
        Assert.False(passenger.IsChildOf(Thing.Transform));
        Assert.False(passenger.SceneObject.ActiveSelf);
    }

    [Fact]
    public void What_goes_to_the_pool_is_as_if_nobody_had_worn_or_ridden_anything()
    {
        Enter();
        mModel.SetShadow(ShadowType.Image);
        mModel.ChangeModelByPath(DANCER);
        Change(Part.BODY, ARCHER);
        mModel.Ride(PONY);
        mModel.Loop();
        mModel.MoreRideMount(PASSENGER, 0);
        mModel.Loop();
        SceneObject dancer = Thing;
        mModel.Destroy();

        var plain = CreateComponent(new KxModel(), new KxListener());
        plain.ChangeModelByPath(DANCER);
        Assert.Equal(dancer, plain.modelObject);
        Assert.Null(dancer.GetComponent<SkinnedMeshRenderer>());
        Assert.Equal(("", 0.35f), (dancer.Tag, dancer.GetComponent<CapsuleCollider>()!.Radius));
        SceneObject untouched = ResourceHelper.LoadResource<Template>(DANCER)!.Instantiate();
        Assert.Equal(Describe(untouched), Describe(dancer));

        // The same for the mount, which others may use in their own way.
        var pony = CreateComponent(new KxModel(), new KxListener());
        pony.ChangeModelByPath(PONY);
        untouched = ResourceHelper.LoadResource<Template>(PONY)!.Instantiate();
        Assert.Equal(Describe(untouched), Describe(pony.modelObject!));
    }

    [Fact]
    public void A_crowd_that_comes_and_goes_leaves_no_more_behind_each_time()
    {
        Enter();
        PlayerModel[] crowd = [.. Enumerable.Range(0, 10).Select(_ => CreateComponent(new PlayerModel(), new KxListener()))];
        int left = 0;
        for (int round = 0; round < 12; round++)
        {
            for (int i = 0; i < crowd.Length; i++)
                LiveOnce(crowd[i], round * 7 + i * 3);
            int now = CountNodes();
            Assert.True(round < 8 || now == left, $"{now} objects in place of {left}");
            left = now;
        }
    }

    private static void LiveOnce(PlayerModel model, int choice)
    {
        model.SetShadow(ShadowType.Image);
        model.ChangeModelByPath(DANCER);
        if (choice % 2 == 0)
            model.ChangePart(Part.BODY, ARCHER);
        model.Loop();
        if (choice % 3 > 0)
            model.Ride(PONY);
        model.Loop();
        model.MoreRideMount(PASSENGER, 0);
        if (choice % 5 == 0)
            model.UnRide();
        if (choice % 7 == 0)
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

    /// <summary>The names of all that is in use, but for the places where effects are attached.</summary>
    private static string[] Describe(SceneObject thing)
    {
        List<Transform> nodes = [];
        thing.GetInChildren(nodes);
        return [.. nodes.Select(node => node.Name).Where(name => !name.EndsWith("Bone") && !name.StartsWith("back_")).Order()];
    }

    /// <summary>Opens the beings' bundles and reads the templates, so that all that is asked for comes with the next step.</summary>
    private void Enter()
    {
        OpenBundles("resources_prefab_role*");
        foreach (string path in mTemplates)
            Assert.NotNull(ResourceHelper.LoadResource<Template>(path));
    }

    private void Change(string part, string path)
    {
        mModel.ChangePart(part, path);
        mModel.Loop();
    }

    private static int SizeOf(string path, string part)
    {
        SceneObject root = ResourceHelper.LoadResource<Template>(path)!.Root;
        return root.Transform.Find(part)!.GetComponent<SkinnedMeshRenderer>()!.Mesh!.VertexCount;
    }
}

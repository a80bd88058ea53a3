using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Com;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of a crowd of avatars that run on their ponies or on foot before a camera, which must allocate nothing, and a
/// change of clothes.
/// </summary>
[MemoryDiagnoser]
public class AvatarBenchmarks
{
    private const string DANCER = "Prefab/Role/Dancer/", PONY = "Prefab/Role/mount/Pony/";

    private static readonly string[] mHeads = [DANCER + "head_traveller.glb", "Prefab/Role/Archer/archer.glb"];

    private readonly List<IComponent> mComponents = [];
    private readonly List<PlayerModel> mModels = [];
    private Host mHost = null!;
    private Stage mStage = null!;
    private int mTurn;

    [Params(100, 400)]
    public int Avatars { get; set; }

    [GlobalSetup]
    public void Gather()
    {
        mHost = new Host(new() { PackagePath = Stage.Package });
        mStage = new Stage(Until);
        mStage.OpenBundles("resources_prefab_role*");
        foreach (string path in (string[])[.. mHeads, PONY + "pony.prefab"])
            ResourceHelper.LoadResource<Template>(path);
        new SceneObject("camera", typeof(Camera)).Transform.Position = new(0, 5, -30);
        for (int i = 0; i < Avatars; i++)
            Add(new(i % 20 * 2 - 19, 0, i / 20 * 2), isRiding: i % 2 == 0);
        for (int i = 0; i < 60; i++)
            Frame();
    }

    [GlobalCleanup]
    public void End() => mHost.Dispose();

    [Benchmark]
    public void Frame()
    {
        foreach (IComponent component in mComponents)
            component.Loop();
        mHost.Step(1 / 30f);
    }

    [Benchmark]
    public void ChangeClothes()
    {
        PlayerModel model = mModels[mTurn++ % mModels.Count];
        model.ChangePart(Part.HEAD, mHeads[mTurn / mModels.Count % mHeads.Length]);
        model.Loop();
    }

    private void Add(Vector3 place, bool isRiding)
    {
        var listener = new KxListener();
        KxAnimation motions = mStage.CreateComponent(new KxAnimation(), listener);
        PlayerModel model = mStage.CreateComponent(new PlayerModel(), listener);
        mComponents.AddRange([motions, model]);
        mModels.Add(model);
        listener.AddEvent(ComEvent.MODEL_CHANGE_EVENT, (object?[] args) => motions.UpdateComponent((SceneObject)args[0]!));
        model.SetShadow(ShadowType.Image);
        model.SetIntialTransform(place, Quaternion.Identity);
        motions.UpdateMotionData(DANCER + "dancer.glb", true);
        motions.PlayMotion("run", false, 1);
        model.ChangeModelByPath(DANCER + "dancer.prefab");
        model.SetVisible(true);
        if (!isRiding)
            return;
        model.Ride(PONY + "pony.prefab");
        motions.AddMixMotionFile(PONY + "pony.glb");
        motions.AddMixMotionFile(PONY + "dancer_pony.glb");
        motions.AppendMixMotion("mount_run");
        motions.PlayMotion("ride_run", false, 1);
    }

    private void Until(Func<bool> isDone)
    {
        while (!isDone())
            mHost.Step();
    }
}

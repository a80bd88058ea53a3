/*
 * Sets up avatars that each consist of a KxAnimation and a PlayerModel joined by a listener, and
 * measures them in a host that is stepped by hand. The setup also runs Frame, so that the
 * benchmarks start with finished models. Frame loops over all components and then steps the host,
 * while ChangeClothes treats a single avatar per call and steps nothing.
 */
using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Com;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of a crowd of avatars in view of a camera, which must allocate nothing, and the change of an avatar's head.
/// Half of the avatars ride, the others run.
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
    private int mHeadChanges;

    [Params(100, 400)]
    public int Avatars { get; set; }

    [GlobalSetup]
    public void CreateAvatars()
    {
        mHost = new Host(new() { PackagePath = Stage.Package });
        // The stage waits through Until, which steps mHost, so the host has to exist first.
        mStage = new Stage(Until);
        mStage.OpenBundles("resources_prefab_role*");
        foreach (string path in (string[])[.. mHeads, PONY + "pony.prefab"])
            ResourceHelper.LoadResource<Template>(path);
        new SceneObject("camera", typeof(Camera)).Transform.Position = new(0, 5, -30);
        // Rows of 20, two units apart: avatar 45 stands at x = -9 and z = 4, and runs because 45
        // is odd.
        for (int i = 0; i < Avatars; i++)
            AddAvatar(new(i % 20 * 2 - 19, 0, i / 20 * 2), isRiding: i % 2 == 0);
        // The models are complete after some frames.
        for (int i = 0; i < 60; i++)
            Frame();
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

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
        // Two visits to the same avatar are mModels.Count calls apart, so the quotient below grows
        // by one between them and the avatar gets the other head each time.
        PlayerModel model = mModels[mHeadChanges % mModels.Count];
        mHeadChanges++;
        // All avatars get the first head, then all get the second one.
        model.ChangePart(Part.HEAD, mHeads[mHeadChanges / mModels.Count % mHeads.Length]);
        model.Loop();
    }

    private void AddAvatar(Vector3 position, bool isRiding)
    {
        var listener = new KxListener();
        KxAnimation motions = mStage.CreateComponent(new KxAnimation(), listener);
        PlayerModel model = mStage.CreateComponent(new PlayerModel(), listener);
        mComponents.AddRange([motions, model]);
        mModels.Add(model);
        // Added before the model is changed below, so that an event raised by that change reaches
        // the motions. The first argument has to be a SceneObject, or the cast throws.
        listener.AddEvent(ComEvent.MODEL_CHANGE_EVENT, (object?[] args) => motions.UpdateComponent((SceneObject)args[0]!));
        model.SetShadow(ShadowType.Image);
        model.SetIntialTransform(position, Quaternion.Identity);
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

    /// <summary>
    /// The condition has to come true by steps of the host alone, since the loops of mComponents
    /// don't run here.
    /// </summary>
    private void Until(Func<bool> isDone)
    {
        while (!isDone())
            mHost.Step();
    }
}

using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// One frame of 100 spear dancers of 50 bones: half of them play a clip, half go over from one to another. Then the
/// same with a camera that sees them, which asks for the bounds of their skinned parts. It must allocate nothing.
/// </summary>
[MemoryDiagnoser]
public class AnimationBenchmarks
{
    private const int DANCERS = 100;
    private const string MODEL = Bundle.RESOURCES_ROOT + "Prefab/Role/Dancer/dancer.glb";

    private readonly string mFile = Path.GetTempFileName();
    private Host mHost = null!;
    private SceneObject mCamera = null!;

    [GlobalSetup]
    public void Gather()
    {
        mHost = new Host(new());
        mCamera = new SceneObject("camera", typeof(Camera));
        mCamera.Transform.Position = new(0, 5, -15);
        byte[] model = File.ReadAllBytes(Path.Combine(SampleContent.Folder, "resources/Prefab/Role/Dancer/dancer.glb"));
        var info = new BundleInfo { Name = "dancer", Assets = new() { [MODEL] = [] } };
        BundleWriter.Write(mFile, info, [(MODEL, model)]);
        var dancer = (Template)Bundle.Open(mFile)!.Read(MODEL, typeof(Template))!;
        string[] clips = ["stand", "run", "stun", "collect"];
        for (int i = 0; i < DANCERS; i++)
        {
            SceneObject thing = dancer.Instantiate();
            thing.Transform.Position = new(i % 10 * 2 - 9, 0, i / 10 * 2);
            AnimationPlayer player = thing.GetComponent<AnimationPlayer>()!;
            player.PlayClip(clips[i % clips.Length]);
            if (i % 2 == 0)
                player.CrossFade(clips[(i + 1) % clips.Length], 1e6f);
        }
    }

    [GlobalCleanup]
    public void End()
    {
        mHost.Dispose();
        File.Delete(mFile);
    }

    [IterationSetup(Target = nameof(Pose))]
    public void Leave() => mCamera.SetActive(false);

    [IterationSetup(Target = nameof(PoseInView))]
    public void Come() => mCamera.SetActive(true);

    [Benchmark(OperationsPerInvoke = 100)]
    public void Pose()
    {
        for (int i = 0; i < 100; i++)
            mHost.Step();
    }

    [Benchmark(OperationsPerInvoke = 100)]
    public void PoseInView()
    {
        for (int i = 0; i < 100; i++)
            mHost.Step();
    }
}

using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of 100 spear dancers with 50 bones each. Half of them play a clip, the others fade from one clip to another.
/// In the second benchmark a camera sees them, so the bounds of their skinned parts are also calculated. Neither may
/// allocate.
/// </summary>
[MemoryDiagnoser]
public class AnimationBenchmarks
{
    private const int DANCERS = 100;
    private const int FRAMES = 100;
    /// <summary>Seconds. The fades never end during a measurement.</summary>
    private const float FADE_TIME = 1e6f;
    private const string MODEL = Bundle.RESOURCES_ROOT + "Prefab/Role/Dancer/dancer.glb";

    private readonly string mFile = Path.GetTempFileName();
    private Host mHost = null!;
    private SceneObject mCamera = null!;

    [GlobalSetup]
    public void CreateDancers()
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
            SceneObject copy = dancer.Instantiate();
            copy.Transform.Position = new(i % 10 * 2 - 9, 0, i / 10 * 2);
            AnimationPlayer player = copy.GetComponent<AnimationPlayer>()!;
            player.PlayClip(clips[i % clips.Length]);
            if (i % 2 == 0)
                player.CrossFade(clips[(i + 1) % clips.Length], FADE_TIME);
        }
    }

    [GlobalCleanup]
    public void Dispose()
    {
        mHost.Dispose();
        File.Delete(mFile);
    }

    [IterationSetup(Target = nameof(Pose))]
    public void DisableCamera() => mCamera.SetActive(false);

    [IterationSetup(Target = nameof(PoseInView))]
    public void EnableCamera() => mCamera.SetActive(true);

    [Benchmark(OperationsPerInvoke = FRAMES)]
    public void Pose() => RunFrames();

    [Benchmark(OperationsPerInvoke = FRAMES)]
    public void PoseInView() => RunFrames();

    private void RunFrames()
    {
        for (int i = 0; i < FRAMES; i++)
            mHost.Step();
    }
}

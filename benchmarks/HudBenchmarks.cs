using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Tests.Presentation;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame with a screen full of names, health bars and numbers. All of them change, so their meshes are created again,
/// positioned, and added to the camera's list.
/// </summary>
[MemoryDiagnoser]
public class HudBenchmarks
{
    /// <summary>100 names with bars, and 50 numbers. A name and its bar are separate parts.</summary>
    private const int PARTS = 250;

    private readonly DrawList mList = new();
    private FighterScene mScene = null!;
    private Camera mCamera = null!;
    private HudCrowd mCrowd = null!;

    [GlobalSetup]
    public void CreateHud()
    {
        mScene = new FighterScene(new Dictionary<string, string>());
        new SceneObject("eye", typeof(Camera)).Tag = "MainCamera";
        mScene.Scene.DoChangeAfter();
        mCrowd = new HudCrowd((HudMgr)mScene.Scene.hudMgr!);
        mCamera = SceneObject.Find("HudCamera")!.GetComponent<Camera>()!;
        Frame();
        if (mList.Count != PARTS)
            throw new InvalidOperationException($"{mList.Count} of {PARTS} parts are in view.");
    }

    [GlobalCleanup]
    public void Dispose() => mScene.Dispose();

    [Benchmark]
    public void Frame()
    {
        mCrowd.Change();
        mCamera.Render();
        CameraRenderer.MarkAndCollectVisible(mCamera, mCamera.View, mCamera.Projection, mList);
    }
}

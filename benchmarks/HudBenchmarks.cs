using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Tests.Presentation;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of a full screen of names, bars and numbers: all are changed, built anew, placed, and put into the camera's list.
/// </summary>
[MemoryDiagnoser]
public class HudBenchmarks
{
    private readonly DrawList mList = new();
    private FighterScene mScene = null!;
    private Camera mCamera = null!;
    private HudCrowd mCrowd = null!;

    [GlobalSetup]
    public void Gather()
    {
        mScene = new FighterScene(new Dictionary<string, string>());
        new SceneObject("eye", typeof(Camera)).Tag = "MainCamera";
        mScene.Scene.DoChangeAfter();
        mCrowd = new HudCrowd((HudMgr)mScene.Scene.hudMgr!);
        mCamera = SceneObject.Find("HudCamera")!.GetComponent<Camera>()!;
        Frame();
        if (mList.Count != 250)
            throw new InvalidOperationException($"{mList.Count} of 250 are in view.");
    }

    [GlobalCleanup]
    public void End() => mScene.Dispose();

    [Benchmark]
    public void Frame()
    {
        mCrowd.Change();
        mCamera.Render();
        CameraRenderer.FindVisible(mCamera, mCamera.View, mCamera.Projection, mList);
    }
}

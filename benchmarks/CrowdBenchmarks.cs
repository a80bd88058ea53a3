using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// What drawing 100 bodies of 50 moving bones costs the processor: their bounds, whether the camera sees them, and where
/// each bone takes its vertices.
/// </summary>
[MemoryDiagnoser]
public class CrowdBenchmarks
{
    private const int BODIES = 100, BONES = 50;

    private readonly DrawList mList = new();
    private readonly List<Transform> mBones = [];
    private Host mHost = null!;
    private Camera mCamera = null!;
    private float mTurn;

    [GlobalSetup]
    public void Gather()
    {
        mHost = new Host(new HostOptions());
        mCamera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        Mesh mesh = Body();
        var material = new Material(Shader.Find("Engine/Lit"));
        for (int i = 0; i < BODIES; i++)
        {
            var body = new SceneObject("body", typeof(SkinnedMeshRenderer));
            body.Transform.Position = new(i % 10 - 5, i / 10 - 5, 20);
            var renderer = body.GetComponent<SkinnedMeshRenderer>()!;
            (renderer.Mesh, renderer.SharedMaterial) = (mesh, material);
            renderer.Bones = [.. Enumerable.Range(0, BONES).Select(_ => AddBone(body.Transform))];
        }
        if (Look() != BODIES)
            throw new InvalidOperationException("Some bodies are out of view.");
    }

    [GlobalCleanup]
    public void End() => mHost.Dispose();

    [Benchmark]
    public int Look()
    {
        mTurn++;
        foreach (Transform bone in mBones)
            bone.LocalEulerAngles = new(0, mTurn, 0);
        CameraRenderer.FindVisible(mCamera, mCamera.View, mCamera.Projection, mList);
        return mList.Count;
    }

    private Transform AddBone(Transform body)
    {
        Transform bone = new SceneObject("bone").Transform;
        // Every fifth bone begins a limb.
        bone.SetParent(mBones.Count % 5 == 0 ? body : mBones[^1], keepWorld: false);
        mBones.Add(bone);
        return bone;
    }

    private static Mesh Body()
    {
        var mesh = new Mesh
        {
            Positions = [.. Enumerable.Range(0, BONES * 3).Select(i => new Vector3(i % 3, i % 2, 0) * 0.1f)],
            BoneWeights = [.. Enumerable.Range(0, BONES * 3).Select(i => new BoneWeight(i / 3, 0, 0, 0, 1, 0, 0, 0))],
            BindPoses = [.. Enumerable.Repeat(Matrix4x4.Identity, BONES)],
        };
        mesh.SetTriangles(0, [.. Enumerable.Range(0, BONES * 3)]);
        return mesh;
    }
}

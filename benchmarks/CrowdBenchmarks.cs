/*
 * Builds bodies that share one mesh and one material but have bones of their own, and measures how
 * the visible ones are collected for drawing. The setup calls FindVisible once itself, to make
 * sure that the camera sees all of them. Each call turns the bones first, so that no call meets
 * the pose of the one before.
 */
using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// The work of the processor to draw 100 bodies with 50 moving bones each: it calculates their bounds, checks whether
/// the camera sees them, and calculates how each bone moves its vertices.
/// </summary>
[MemoryDiagnoser]
public class CrowdBenchmarks
{
    private const int BODIES = 100, BONES = 50;

    private readonly DrawList mList = new();
    private readonly List<Transform> mBones = [];
    private Host mHost = null!;
    private Camera mCamera = null!;
    private float mBoneAngle;

    [GlobalSetup]
    public void CreateBodies()
    {
        mHost = new Host(new HostOptions());
        mCamera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        Mesh mesh = CreateBodyMesh();
        var material = new Material(Shader.Find("Engine/Lit"));
        for (int i = 0; i < BODIES; i++)
        {
            var body = new SceneObject("body", typeof(SkinnedMeshRenderer));
            // A grid of ten by ten, 20 units along z: body 37 is at x = 2 and y = -2.
            body.Transform.Position = new(i % 10 - 5, i / 10 - 5, 20);
            var renderer = body.GetComponent<SkinnedMeshRenderer>()!;
            renderer.Mesh = mesh;
            renderer.SharedMaterial = material;
            renderer.Bones = [.. Enumerable.Range(0, BONES).Select(_ => AddBone(body.Transform))];
        }
        int visibleBodies = FindVisible();
        // With bodies out of view the benchmark would measure less work than it claims, so the
        // setup fails instead.
        if (visibleBodies != BODIES)
            throw new InvalidOperationException("Some bodies are out of view.");
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark]
    public int FindVisible()
    {
        // Turns add up along a limb: at an angle of 10 its fifth bone is turned by 50 degrees.
        mBoneAngle++;
        foreach (Transform bone in mBones)
            bone.LocalEulerAngles = new(0, mBoneAngle, 0);
        CameraRenderer.MarkAndCollectVisible(mCamera, mCamera.View, mCamera.Projection, mList);
        return mList.Count;
    }

    /// <summary>
    /// Counts bones across all bodies, which works because BONES is a multiple of five. With 52,
    /// the second body's first bone would hang from the first body's last one.
    /// </summary>
    private Transform AddBone(Transform body)
    {
        Transform bone = new SceneObject("bone").Transform;
        // Each limb has five bones.
        bone.SetParent(mBones.Count % 5 == 0 ? body : mBones[^1], keepWorld: false);
        mBones.Add(bone);
        return bone;
    }

    /// <summary>Creates a mesh with one triangle for each bone.</summary>
    private static Mesh CreateBodyMesh()
    {
        // Vertex i follows bone i / 3 alone, so vertices 147 to 149 belong to bone 49. There has
        // to be a bind pose for each bone.
        var mesh = new Mesh
        {
            Positions = [.. Enumerable.Range(0, BONES * 3).Select(i => new Vector3(i % 3, i % 2, 0) * 0.1f)],
            BoneWeights = [.. Enumerable.Range(0, BONES * 3).Select(i => new BoneWeight(i / 3, 0, 0, 0, 1, 0, 0, 0))],
            BindPoses = [.. Enumerable.Repeat(Matrix4x4.Identity, BONES)],
        };
        // No triangles share a vertex, so the indices simply count up.
        mesh.SetTriangles(0, [.. Enumerable.Range(0, BONES * 3)]);
        return mesh;
    }
}

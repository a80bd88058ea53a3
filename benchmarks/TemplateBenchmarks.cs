/*
 * Builds the template once in the setup, and then times one copy together with its immediate
 * destruction, so copies don't pile up from run to run and the host needn't step.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// Copies a character from its template, and destroys the copy. It has 60 bones, a renderer, a collider and a behaviour.
/// </summary>
[MemoryDiagnoser]
public class TemplateBenchmarks
{
    private const int BONES = 60;

    private Host mHost = null!;
    private Template mTemplate = null!;

    [GlobalSetup]
    public void BuildTemplate()
    {
        mHost = new Host(new());
        mTemplate = Template.Build("character", () =>
        {
            var root = new SceneObject("character", typeof(SkinnedMeshRenderer), typeof(CapsuleCollider), typeof(Walk));
            var bones = new Transform[BONES];
            for (int i = 0; i < BONES; i++)
            {
                bones[i] = new SceneObject($"bone {i}").Transform;
                // Halving the index gives a branching tree: bones 2 and 3 hang on bone 1, and bone
                // 59 on bone 29. The parent has a lower index, so it exists already.
                bones[i].SetParent(i == 0 ? root.Transform : bones[i / 2], keepWorld: false);
            }
            root.GetComponent<SkinnedMeshRenderer>()!.Bones = bones;
            return root;
        });
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark]
    public void CopyAndDestroy() => EngineObject.DestroyNow(mTemplate.Instantiate());

    private sealed class Walk : Behaviour
    {
        public float Speed { get; set; }
        protected internal override void OnFrame() => Speed++;
    }
}

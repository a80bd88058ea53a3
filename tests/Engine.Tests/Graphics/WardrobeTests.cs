/*
 * Dresses a grid of figures in several rounds and checks that the screen shows the expected
 * colours and that memory and GPU resources don't grow. In each round, Dress first records the
 * garments of all figures, then joins them into one mesh per figure, takes a step and reads the
 * screen. ColorOf decides the colour both for dressing and for checking. The garments come from
 * mPool, which has one stack for each colour.
 */
using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>
/// A thousand figures take their clothes from a pool and exchange them: what they wear is drawn as one mesh, as a game
/// does it with its heroes.
/// </summary>
public sealed class WardrobeTests : WorldTest
{
    private const int COLUMNS = 40, ROWS = 25, CELL = 8;
    private const long MEGABYTE = 1 << 20;

    private static readonly Color32[] mColors = [new(255, 0, 0), new(0, 255, 0), new(0, 0, 255), new(255, 255, 0)];

    private readonly Stack<SkinnedMeshRenderer>[] mPool = [.. mColors.Select(_ => new Stack<SkinnedMeshRenderer>())];
    private readonly Figure[] mFigures;

    public WardrobeTests()
    {
        var camera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        (camera.Orthographic, camera.OrthographicSize) = (true, ROWS / 2f);
        // The view is 25 units high on 200 pixels, which makes 8 pixels per unit, so each figure
        // fills exactly one cell.
        camera.Transform.Position = new(COLUMNS / 2f, ROWS / 2f, -5);
        mFigures = [.. Enumerable.Range(0, COLUMNS * ROWS).Select(i => new Figure(new(i % COLUMNS, i / COLUMNS, 0)))];
    }

    protected override HostOptions Options => new() { Window = true, Width = COLUMNS * CELL, Height = ROWS * CELL };

    [WindowFact]
    public void A_thousand_figures_that_exchange_their_clothes_are_all_seen_and_leave_nothing_behind()
    {
        // The first round sews the garments and builds the first meshes, so it has to come before
        // the measurement that later rounds are compared with.
        Dress(0);
        (long memory, int gpu) = Measure();
        for (int round = 1; round <= 6; round++)
            Dress(round);
        (long memoryAfter, int gpuAfter) = Measure();
        // The number of GPU resources must be exactly the same, whereas the managed heap may vary
        // by less than a megabyte.
        Assert.Equal(gpu, gpuAfter);
        Assert.True(memoryAfter < memory + MEGABYTE, $"{(memoryAfter - memory) / MEGABYTE} MB more");
    }

    private void Dress(int round)
    {
        for (int i = 0; i < mFigures.Length; i++)
            for (int side = 0; side < Figure.SIDES; side++)
                Wear(mFigures[i], side, ColorOf(i, side, round));
        foreach (Figure figure in mFigures)
            figure.Join();
        Step();
        Color32[] seen = Screen.ReadPixels();
        for (int i = 0; i < mFigures.Length; i++)
        {
            Assert.True(mFigures[i].Body.IsVisible);
            for (int side = 0; side < Figure.SIDES; side++)
            {
                // This is the middle of one half of a cell. For figure 41 and side 1, x = 8 + 3 *
                // 8 / 4 = 14 and y = 8 + 4 = 12.
                int x = i % COLUMNS * CELL + (side * 2 + 1) * CELL / 4, y = i / COLUMNS * CELL + CELL / 2;
                Assert.Equal(mColors[ColorOf(i, side, round)], seen[y * Screen.Width + x]);
            }
        }
    }

    /// <summary>
    /// Adding the row shifts the pattern, since 40 columns are a multiple of the 4 colours and the
    /// rows would otherwise look alike. Each round changes every half: figure 41, side 1 has 43 % 4
    /// = 3 in round 0 and 0 in round 1.
    /// </summary>
    private static int ColorOf(int figure, int side, int round) => (figure + figure / COLUMNS + side + round) % mColors.Length;

    private void Wear(Figure figure, int side, int color)
    {
        if (!mPool[color].TryPop(out SkinnedMeshRenderer? garment))
            garment = Sew(color);
        garment.SceneObject.SetActive(true);
        figure.Wear(side, garment);
        garment.SceneObject.SetActive(false);
        // The garment goes back at once, because the figure has only noted its mesh and materials.
        // One garment per colour is therefore enough for all figures.
        mPool[color].Push(garment);
    }

    private static SkinnedMeshRenderer Sew(int color)
    {
        const float WIDTH = 1f / Figure.SIDES;
        var mesh = new Mesh
        {
            Positions = [new(0, 0, 0), new(0, 1, 0), new(WIDTH, 1, 0), new(WIDTH, 0, 0)],
            BoneWeights = [.. Enumerable.Repeat(new BoneWeight(0, 0, 0, 0, 1, 0, 0, 0), 4)],
            BindPoses = [Matrix4x4.Identity],
        };
        mesh.SetTriangles(0, [0, 1, 2, 0, 2, 3]);
        var garment = new SceneObject("garment").AddComponent<SkinnedMeshRenderer>();
        (garment.Mesh, garment.SharedMaterial) = (mesh, new Material(Shader.Find("Engine/Unlit")) { Color = mColors[color] });
        return garment;
    }

    private (long Memory, int Gpu) Measure()
    {
        // Objects with finalizers survive the first collection, so a second pass is needed to free
        // them. The step lets the engine run between the two.
        for (int i = 0; i < 2; i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
            Step();
        }
        return (GC.GetTotalMemory(forceFullCollection: true), GpuResource.AliveCount);
    }

    private sealed class Figure
    {
        public const int SIDES = 2;

        private readonly Transform[] mBones = new Transform[SIDES];
        private readonly (Mesh Mesh, Material?[] Materials)[] mWorn = new (Mesh, Material?[])[SIDES];

        public Figure(Vector3 place)
        {
            var thing = new SceneObject("figure");
            thing.Transform.Position = place;
            for (int i = 0; i < SIDES; i++)
            {
                mBones[i] = new SceneObject("bone").Transform;
                mBones[i].SetParent(thing.Transform, keepWorld: false);
                // The cast prevents an integer division, which would put both bones at 0 instead
                // of 0 and 0.5. The garments all start at x = 0, so only the bone moves them to
                // their side.
                mBones[i].LocalPosition = new((float)i / SIDES, 0, 0);
            }
            Body = thing.AddComponent<SkinnedMeshRenderer>();
        }

        public SkinnedMeshRenderer Body { get; }

        public void Wear(int side, SkinnedMeshRenderer garment) => mWorn[side] = (garment.Mesh!, garment.Materials);

        /// <summary>Throws away what it was drawn with, its own materials included, and draws what it wears now.</summary>
        public void Join()
        {
            // The old mesh and materials have to be destroyed before they are replaced below, or
            // the resources would pile up from round to round.
            EngineObject.Destroy(Body.Mesh);
            foreach (Material? own in Body.Materials)
                EngineObject.Destroy(own);
            Body.Mesh = new Mesh();
            // Each part stays a submesh of its own, so that it keeps its own material. The
            // entries' transforms are left at default because they aren't used.
            Body.Mesh.Combine(
                [.. mWorn.Select(part => new CombineEntry(part.Mesh, 0, default))],
                mergeSubmeshes: false,
                useTransforms: false);
            // Bones and materials follow the order of the sides, like the combined parts, so each
            // half gets its own bone and colour.
            Body.Bones = mBones;
            Body.Materials = [.. mWorn.SelectMany(part => part.Materials)];
        }
    }
}

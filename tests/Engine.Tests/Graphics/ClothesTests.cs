using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>
/// A thousand characters exchange their clothes again and again. The clothes come from a pool, and all clothes of a
/// character are combined to one mesh, as games do it with their heroes.
/// </summary>
public sealed class ClothesTests : WorldTest
{
    private const int COLUMNS = 40, ROWS = 25;
    /// <summary>The width and height of a character in pixels.</summary>
    private const int CHARACTER_SIZE = 8;
    private const long MEGABYTE = 1 << 20;

    private static readonly Color32[] mColors = [new(255, 0, 0), new(0, 255, 0), new(0, 0, 255), new(255, 255, 0)];

    /// <summary>The clothes that aren't in use, by the index of their colour.</summary>
    private readonly Stack<SkinnedMeshRenderer>[] mPool = [.. mColors.Select(_ => new Stack<SkinnedMeshRenderer>())];
    private readonly Character[] mCharacters;

    public ClothesTests()
    {
        // The camera sees one square metre for each character.
        var camera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        camera.Orthographic = true;
        camera.OrthographicSize = ROWS / 2f;
        camera.Transform.Position = new(COLUMNS / 2f, ROWS / 2f, -5);
        mCharacters = [.. Enumerable.Range(0, COLUMNS * ROWS).Select(i => new Character(new(i % COLUMNS, i / COLUMNS, 0)))];
    }

    protected override HostOptions Options =>
        new() { Window = true, Width = COLUMNS * CHARACTER_SIZE, Height = ROWS * CHARACTER_SIZE };

    [WindowFact]
    public void A_thousand_characters_can_exchange_their_clothes_without_losing_memory()
    {
        ChangeClothesAndCheckImage(round: 0);
        (long memoryBefore, int gpuResourcesBefore) = MeasureMemory();

        for (int round = 1; round <= 6; round++)
            ChangeClothesAndCheckImage(round);

        (long memoryAfter, int gpuResourcesAfter) = MeasureMemory();
        Assert.Equal(gpuResourcesBefore, gpuResourcesAfter);
        Assert.True(memoryAfter < memoryBefore + MEGABYTE, $"{(memoryAfter - memoryBefore) / MEGABYTE} MB more");
    }

    private void ChangeClothesAndCheckImage(int round)
    {
        for (int i = 0; i < mCharacters.Length; i++)
            for (int side = 0; side < Character.SIDES; side++)
                PutOn(mCharacters[i], side, GetColorIndex(i, side, round));
        foreach (Character character in mCharacters)
            character.CombineClothes();
        Step();

        Color32[] pixels = Screen.ReadPixels();
        for (int i = 0; i < mCharacters.Length; i++)
        {
            Assert.True(mCharacters[i].Renderer.IsVisible);
            for (int side = 0; side < Character.SIDES; side++)
            {
                // The middle of the left or right half of the character.
                int x = i % COLUMNS * CHARACTER_SIZE + (side * 2 + 1) * CHARACTER_SIZE / 4;
                int y = i / COLUMNS * CHARACTER_SIZE + CHARACTER_SIZE / 2;
                Assert.Equal(mColors[GetColorIndex(i, side, round)], pixels[y * Screen.Width + x]);
            }
        }
    }

    /// <summary>Returns a colour that differs from that of the neighbours and from that in the round before.</summary>
    private static int GetColorIndex(int character, int side, int round) =>
        (character + character / COLUMNS + side + round) % mColors.Length;

    /// <summary>Takes a garment from the pool, and gives it back when its mesh and materials are known.</summary>
    private void PutOn(Character character, int side, int color)
    {
        if (!mPool[color].TryPop(out SkinnedMeshRenderer? garment))
            garment = CreateGarment(color);
        garment.SceneObject.SetActive(true);
        character.PutOn(side, garment);
        garment.SceneObject.SetActive(false);
        mPool[color].Push(garment);
    }

    private static SkinnedMeshRenderer CreateGarment(int color)
    {
        const float WIDTH = 1f / Character.SIDES;
        var mesh = new Mesh
        {
            Positions = [new(0, 0, 0), new(0, 1, 0), new(WIDTH, 1, 0), new(WIDTH, 0, 0)],
            BoneWeights = [.. Enumerable.Repeat(new BoneWeight { Weight0 = 1 }, 4)],
            BindPoses = [Matrix4x4.Identity],
        };
        mesh.SetTriangles(0, [0, 1, 2, 0, 2, 3]);
        var garment = new SceneObject("garment").AddComponent<SkinnedMeshRenderer>();
        garment.Mesh = mesh;
        garment.SharedMaterial = new Material(Shader.Find("Engine/Unlit")) { Color = mColors[color] };
        return garment;
    }

    private (long Memory, int GpuResources) MeasureMemory()
    {
        // GPU resources are only deleted in the frame after their owners were collected.
        for (int i = 0; i < 2; i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
            Step();
        }
        return (GC.GetTotalMemory(forceFullCollection: true), GpuResource.AliveCount);
    }

    /// <summary>A character with a garment on the left and another one on the right, each on a bone of its own.</summary>
    private sealed class Character
    {
        public const int SIDES = 2;

        private readonly Transform[] mBones = new Transform[SIDES];
        private readonly (Mesh Mesh, Material?[] Materials)[] mClothes = new (Mesh, Material?[])[SIDES];

        public Character(Vector3 position)
        {
            var character = new SceneObject("character");
            character.Transform.Position = position;
            for (int i = 0; i < SIDES; i++)
            {
                mBones[i] = new SceneObject("bone").Transform;
                mBones[i].SetParent(character.Transform, keepWorld: false);
                mBones[i].LocalPosition = new((float)i / SIDES, 0, 0);
            }
            Renderer = character.AddComponent<SkinnedMeshRenderer>();
        }

        public SkinnedMeshRenderer Renderer { get; }

        public void PutOn(int side, SkinnedMeshRenderer garment) => mClothes[side] = (garment.Mesh!, garment.Materials);

        /// <summary>Destroys the old mesh and the renderer's own materials, and shows the current clothes.</summary>
        public void CombineClothes()
        {
            EngineObject.Destroy(Renderer.Mesh);
            foreach (Material? own in Renderer.Materials)
                EngineObject.Destroy(own);
            Renderer.Mesh = new Mesh();
            Renderer.Mesh.Combine(
                [.. mClothes.Select(garment => new CombineEntry(garment.Mesh, 0, default))],
                mergeSubmeshes: false,
                useTransforms: false);
            Renderer.Bones = mBones;
            Renderer.Materials = [.. mClothes.SelectMany(garment => garment.Materials)];
        }
    }
}

using System.Numerics;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>The walkable ground of the valley, which is read directly from the content.</summary>
internal sealed class Meadow : AssetSource
{
    /// <summary>The length of each side, in metres.</summary>
    public const int SIZE = 60;

    private const string FILE = "resources/Scene/Valley/walkable.glb";

    private readonly List<EngineObject> mAssets = [];

    private Meadow()
    {
        Bytes = File.ReadAllBytes(System.IO.Path.Combine(SampleContent.Folder, FILE));
        Prepared = AssetReader.FindByExtension(".glb")!.Prepare(FILE, Bytes);
    }

    public override string Path => FILE;
    public override byte[] Bytes { get; }

    /// <summary>Returns the corners of all triangles.</summary>
    public static List<Vector3> ReadGround()
    {
        var meadow = new Meadow();
        AssetReader.FindByExtension(".glb")!.Read(meadow);
        Engine.Mesh mesh = meadow.mAssets.OfType<Engine.Mesh>().Single();
        return [.. mesh.GetTriangles(0).Select(corner => mesh.Positions[corner])];
    }

    public override byte[]? ReadSiblingFile(string suffix) => null;
    public override EngineObject? Find(string path, Type type) => null;
    public override void Report(string place, string problem) => throw new AssetException(FILE, place, problem);
    public override void Add(EngineObject asset) => mAssets.Add(asset);
}

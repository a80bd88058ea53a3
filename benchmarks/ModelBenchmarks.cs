using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// What it takes to unpack a model, which may happen on any thread, and to put a copy of one into the scene.
/// </summary>
[MemoryDiagnoser]
public class ModelBenchmarks
{
    private static readonly AssetReader mReader = AssetReader.FindByExtension(".glb")!;

    private Host mHost = null!;
    private byte[] mBytes = [];
    private Template mTemplate = null!;

    [Params("Prefab/Role/Dancer/dancer.glb", "Scene/Valley/meadow.glb", "Scene/Valley/backdrop.glb")]
    public string File { get; set; } = "";

    [GlobalSetup]
    public void Open()
    {
        mHost = new Host(new());
        mBytes = BytesOf(File);
        mTemplate = Read(File);
    }

    [GlobalCleanup]
    public void Close() => mHost.Dispose();

    [Benchmark]
    public object? Unpack() => mReader.Prepare(File, mBytes);

    [Benchmark]
    public void CopyIntoScene() => EngineObject.DestroyNow(mTemplate.Instantiate());

    internal static Template Read(string file)
    {
        byte[] bytes = BytesOf(file);
        var source = new Source(file, bytes) { Prepared = mReader.Prepare(file, bytes) };
        mReader.Read(source);
        return source.Template!;
    }

    private static byte[] BytesOf(string file) =>
        System.IO.File.ReadAllBytes(Path.Combine(SampleContent.Folder, "resources", file));

    private sealed class Source(string path, byte[] bytes) : AssetSource
    {
        public Template? Template { get; private set; }
        public override string Path => path;
        public override byte[] Bytes => bytes;
        public override byte[]? ReadSiblingFile(string suffix) => null;
        public override EngineObject? Find(string path, Type type) => null;
        public override void Report(string place, string problem) => throw new AssetException(path, place, problem);
        public override void Add(EngineObject asset) => Template = Template.OrNull() ?? asset as Template;
    }
}

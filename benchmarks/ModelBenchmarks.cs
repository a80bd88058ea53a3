/*
 * Measures two separate costs of a model: decoding its bytes, and copying an already loaded
 * template into the scene. The setup runs for each value of `File` and keeps both the bytes and
 * the template, so neither benchmark reads the disk. `Read` passes the prepared result to the
 * reader through a `Source`, which collects the template.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// Decodes a model file, which the game does on any thread, and puts a copy of a loaded model into the scene.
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
    public void ReadModel()
    {
        mHost = new Host(new());
        mBytes = ReadBytes(File);
        mTemplate = Read(File);
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark]
    public object? Decode() => mReader.Prepare(File, mBytes);

    /// <summary>
    /// The time includes destroying the copy, which keeps copies from piling up over the
    /// iterations.
    /// </summary>
    [Benchmark]
    public void CopyIntoScene() => EngineObject.DestroyNow(mTemplate.Instantiate());

    /// <summary>Reads a model directly from the content.</summary>
    internal static Template Read(string file)
    {
        byte[] bytes = ReadBytes(file);
        var source = new Source(file, bytes) { Prepared = mReader.Prepare(file, bytes) };
        mReader.Read(source);
        // The reader has called `Add` by now; the file must contain a template.
        return source.Template!;
    }

    /// <summary>
    /// `System.IO` is needed because the property `File` hides the class here.
    /// </summary>
    private static byte[] ReadBytes(string file) =>
        System.IO.File.ReadAllBytes(Path.Combine(SampleContent.Folder, "resources", file));

    /// <summary>Keeps the first template in the file.</summary>
    private sealed class Source(string path, byte[] bytes) : AssetSource
    {
        public Template? Template { get; private set; }
        public override string Path => path;
        public override byte[] Bytes => bytes;
        public override byte[]? ReadSiblingFile(string suffix) => null;
        public override EngineObject? Find(string path, Type type) => null;
        public override void Report(string place, string problem) => throw new AssetException(path, place, problem);
        /// <summary>
        /// Assets of other types leave it null, so a later template can still be taken.
        /// </summary>
        public override void Add(EngineObject asset) => Template = Template.OrNull() ?? asset as Template;
    }
}

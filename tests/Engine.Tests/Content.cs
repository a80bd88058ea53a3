using System.Text;

namespace Engine.Tests;

/// <summary>The sample game's files, read as the game reads them, each once.</summary>
internal sealed class Content
{
    private readonly Dictionary<string, List<EngineObject>> mRead = [];

    /// <summary>All that a file becomes, by its path below "content/resources" or "content".</summary>
    public List<EngineObject> Read(string path)
    {
        return mRead.TryGetValue(path, out List<EngineObject>? assets) ? assets : Read(path, File.ReadAllBytes(FullName(path)));
    }

    public T Read<T>(string path) where T : EngineObject => Read(path).OfType<T>().First();

    /// <summary>A file that a test writes itself.</summary>
    public T Parse<T>(string path, string text) where T : EngineObject => Read<T>(path, Encoding.UTF8.GetBytes(text));
    public T Read<T>(string path, byte[] bytes) where T : EngineObject => Read(path, bytes).OfType<T>().First();

    private List<EngineObject> Read(string path, byte[] bytes)
    {
        AssetReader reader = AssetReader.FindByExtension(Path.GetExtension(path))!;
        var source = new Source(this, path, bytes) { Prepared = reader.Prepare(path, bytes) };
        reader.Read(source);
        return mRead[path] = source.Assets;
    }

    private static string FullName(string path) => Path.Combine(AppContext.BaseDirectory, "Content", path);

    private sealed class Source(Content content, string path, byte[] bytes) : AssetSource
    {
        public List<EngineObject> Assets { get; } = [];
        public override string Path => path;
        public override byte[] Bytes => bytes;

        public override byte[]? ReadSiblingFile(string suffix) =>
            FullName(System.IO.Path.ChangeExtension(path, null) + suffix) is var file && File.Exists(file) ? File.ReadAllBytes(file) : null;

        public override EngineObject? Find(string path, Type type)
        {
            // Those are baked when the game is packed.
            if (type == typeof(NavMesh))
                return null;
            string[] parts = path.Split('#');
            return content.Read(parts[0]).Find(asset => type.IsInstanceOfType(asset) && (parts.Length == 1 || asset.Name == parts[1]));
        }

        public override void Report(string place, string problem) => throw new AssetException(path, place, problem);

        public override void Add(EngineObject asset)
        {
            if (asset.Name == "")
                asset.Name = Name;
            Assets.Add(asset);
        }
    }
}

using System.Text;

namespace Engine.Tests;

/// <summary>Reads the files of the sample game in the same way as the game. Each file is read only once.</summary>
internal sealed class Content
{
    private readonly Dictionary<string, List<EngineObject>> mAssetsByPath = [];

    /// <summary>Returns all assets of a file. The path is relative to "content/resources" or "content".</summary>
    public List<EngineObject> Read(string path)
    {
        if (mAssetsByPath.TryGetValue(path, out List<EngineObject>? assets))
            return assets;
        return Read(path, File.ReadAllBytes(GetFullPath(path)));
    }

    public T Read<T>(string path) where T : EngineObject => Read(path).OfType<T>().First();

    /// <summary>Reads a text as if it were the content of a file.</summary>
    public T Parse<T>(string path, string text) where T : EngineObject => Read<T>(path, Encoding.UTF8.GetBytes(text));
    public T Read<T>(string path, byte[] bytes) where T : EngineObject => Read(path, bytes).OfType<T>().First();

    private List<EngineObject> Read(string path, byte[] bytes)
    {
        AssetReader reader = AssetReader.FindByExtension(Path.GetExtension(path))!;
        var source = new Source(this, path, bytes) { Prepared = reader.Prepare(path, bytes) };
        reader.Read(source);
        mAssetsByPath[path] = source.Assets;
        return source.Assets;
    }

    private static string GetFullPath(string path) => Path.Combine(AppContext.BaseDirectory, "Content", path);

    private sealed class Source(Content content, string path, byte[] bytes) : AssetSource
    {
        public List<EngineObject> Assets { get; } = [];
        public override string Path => path;
        public override byte[] Bytes => bytes;

        public override byte[]? ReadSiblingFile(string suffix)
        {
            string file = GetFullPath(System.IO.Path.ChangeExtension(path, null) + suffix);
            return File.Exists(file) ? File.ReadAllBytes(file) : null;
        }

        public override EngineObject? Find(string path, Type type)
        {
            // Navigation meshes don't exist yet. The packer creates them.
            if (type == typeof(NavMesh))
                return null;
            // The path of an asset inside a file is "FILE#NAME".
            string[] parts = path.Split('#');
            List<EngineObject> assets = content.Read(parts[0]);
            return assets.Find(asset => type.IsInstanceOfType(asset) && (parts.Length == 1 || asset.Name == parts[1]));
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

/*
 * Collects the assets that a reader creates from one file, and looks up what the file refers to:
 * siblings in the same bundle, other assets in the open bundle that contains them and was opened
 * last.
 */
namespace Engine;

/// <summary>A file of a bundle from which assets are created. It can refer to assets in any open bundle.</summary>
internal sealed class BundleSource(Bundle bundle, string name, byte[] bytes) : AssetSource
{
    public override string Path { get; } = Bundle.GetResourcePath(name);
    public override byte[] Bytes { get; } = bytes;
    public List<EngineObject> Assets { get; } = [];

    /// <summary>
    /// Only the last extension is cut, so "A.b.png" with ".json" gives "A.b.json".
    /// </summary>
    public override byte[]? ReadSiblingFile(string suffix) =>
        bundle.ReadBytes(System.IO.Path.ChangeExtension(name, null) + suffix);

    public override EngineObject? Find(string path, Type type)
    {
        // Needs the qualifier, because the property of the same name hides the class here.
        if (Engine.Assets.Find(path, type) is { } asset)
            return asset;
        Report("", $"refers to the {type.Name} \"{path}\", which isn't in any open bundle");
        return null;
    }

    public override void Report(string place, string problem) =>
        Log.Error(AssetException.Describe(Path, place, problem));

    public override void Add(EngineObject asset)
    {
        if (asset.Name == "")
            asset.Name = Name;
        Assets.Add(asset);
    }
}

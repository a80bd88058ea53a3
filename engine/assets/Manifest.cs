using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>Which bundle needs which; itself an asset, written by the packer.</summary>
public sealed class Manifest : EngineObject
{
    /// <summary>The name under which the manifest lies in its bundle.</summary>
    public const string ASSET_NAME = "manifest";

    private readonly Dictionary<string, string[]> mDirect;
    private readonly Dictionary<string, string[]> mAll = [];

    internal Manifest(Dictionary<string, string[]> direct)
    {
        mDirect = direct;
        Bundles = [.. direct.Keys];
    }

    public IReadOnlyList<string> Bundles { get; }
    public IReadOnlyList<string> Direct(string bundle) => mDirect.GetValueOrDefault(bundle, []);

    /// <summary>The direct ones and whatever these need, each once, nearer ones first; not the bundle itself.</summary>
    public IReadOnlyList<string> All(string bundle)
    {
        if (mAll.TryGetValue(bundle, out string[]? known))
            return known;
        var found = new List<string> { bundle };
        for (int i = 0; i < found.Count; i++)
            foreach (string name in Direct(found[i]))
                if (!found.Contains(name))
                    found.Add(name);
        return mAll[bundle] = [.. found.Skip(1)];
    }
}

/// <summary>The manifest as a file: an object of lists of names.</summary>
internal sealed class ManifestReader : AssetReader
{
    public override void Read(AssetSource source)
    {
        JObject json = JsonAsset.Parse(source.Path, source.Bytes);
        source.Add(new Manifest(json.ToObject<Dictionary<string, string[]>>()!));
    }
}

using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>The asset that lists, for each bundle, the other bundles that it needs. The packer creates it.</summary>
public sealed class Manifest : EngineObject
{
    /// <summary>The name of the manifest in its bundle.</summary>
    public const string ASSET_NAME = "manifest";

    private readonly Dictionary<string, string[]> mDirectDependencies;
    private readonly Dictionary<string, string[]> mAllDependencies = [];

    internal Manifest(Dictionary<string, string[]> direct)
    {
        mDirectDependencies = direct;
        Bundles = [.. direct.Keys];
    }

    public IReadOnlyList<string> Bundles { get; }
    public IReadOnlyList<string> GetDirectDependencies(string bundle) => mDirectDependencies.GetValueOrDefault(bundle, []);

    /// <summary>
    /// Returns all bundles that a bundle needs, directly or indirectly, the direct ones first. The bundle itself isn't
    /// included.
    /// </summary>
    public IReadOnlyList<string> GetAllDependencies(string bundle)
    {
        if (mAllDependencies.TryGetValue(bundle, out string[]? known))
            return known;
        // The list grows while the loop runs, so the loop also finds the dependencies of the dependencies.
        var found = new List<string> { bundle };
        for (int i = 0; i < found.Count; i++)
            foreach (string name in GetDirectDependencies(found[i]))
                if (!found.Contains(name))
                    found.Add(name);
        string[] dependencies = [.. found.Skip(1)];
        mAllDependencies[bundle] = dependencies;
        return dependencies;
    }
}

/// <summary>
/// Reads the file of the manifest. It is a JSON object that contains, for each bundle, a list of the names of other
/// bundles.
/// </summary>
internal sealed class ManifestReader : AssetReader
{
    public override void Read(AssetSource source)
    {
        JObject json = JsonAsset.Parse(source.Path, source.Bytes);
        source.Add(new Manifest(json.ToObject<Dictionary<string, string[]>>()!));
    }
}

using System.Text;
using Engine;

namespace Kestrun.Packer;

/// <summary>
/// A file on its way through the reader that the game will use, which tells whether the game could use it, what it
/// becomes, and what else it needs.
/// </summary>
internal sealed class CheckedAsset : AssetSource
{
    private readonly AssetChecker mChecker;
    private readonly byte[] mBytes;
    private readonly List<EngineObject> mAssets = [];

    public CheckedAsset(AssetChecker checker, PackFile file, byte[] bytes, object? prepared)
    {
        mChecker = checker;
        mBytes = bytes;
        File = file;
        Prepared = prepared;
    }

    public PackFile File { get; }
    public override string Path => AssetChecker.PathOf(File.Name);
    public override byte[] Bytes => mBytes;
    public IReadOnlyList<EngineObject> Assets => mAssets;
    /// <summary>The full names of the assets that it names.</summary>
    public HashSet<string> Needs { get; } = [];
    /// <summary>The full names of assets that must be there, though this one doesn't load them.</summary>
    public HashSet<string> Mentions { get; } = [];
    /// <summary>Files that are part of this asset, not assets themselves; those that may come yet included.</summary>
    public HashSet<string> Parts { get; } = [];
    public List<PackProblem> Problems { get; } = [];
    public List<PackProblem> Warnings { get; } = [];

    public override byte[]? Beside(string suffix)
    {
        string name = System.IO.Path.ChangeExtension(File.Name, null) + suffix;
        PackFile? part = mChecker.Find(name);
        Parts.Add(part?.Name ?? name);
        return part?.Load();
    }

    public override EngineObject? Find(string path, Type type)
    {
        int mark = path.IndexOf('#');
        string name = mark < 0 ? path : path[..mark];
        if (mChecker.Find(Bundle.RESOURCES_ROOT + name.Replace('\\', '/')) is not { } file)
        {
            Report(PlaceOf(path), $"names \"{path}\", which doesn't exist{mChecker.Meant(name, this)}");
            return null;
        }
        Needs.Add(file.Name);
        CheckedAsset? other = mChecker.Read(file);
        if (other is null)
            Report(PlaceOf(path), $"names \"{path}\", which needs this file in turn");
        // The problems of the other file are its own.
        if (other is null or { Problems.Count: > 0 })
            return null;
        EngineObject? asset = other.Assets.FirstOrDefault(
            asset => type.IsInstanceOfType(asset) && (mark < 0 || asset.Name == path[(mark + 1)..]));
        if (asset == null)
        {
            IEnumerable<string> known = other.Assets.Where(type.IsInstanceOfType).Select(asset => asset.Name);
            string meant = mark < 0 ? "" : Advice.Meant(path[(mark + 1)..], known);
            Report(PlaceOf(path), $"names \"{path}\", which has no such {type.Name}{meant}");
        }
        return asset;
    }

    /// <summary>Notes a file that must be there by its full name. This one is looked at anew when that changes.</summary>
    /// <returns>False when there is no such file.</returns>
    public bool Mention(string name)
    {
        Mentions.Add(name);
        return mChecker.Find(name) is not null;
    }

    public override void Report(string place, string problem) => Problems.Add(new(File.Path, place, problem));

    /// <summary>Of what can be packed all the same.</summary>
    public void Warn(string place, string problem) => Warnings.Add(new(File.Path, place, problem));

    public override void Add(EngineObject asset)
    {
        if (asset.Name == "")
            asset.Name = Name;
        mAssets.Add(asset);
    }

    /// <summary>The line that names something, for readers say only what they look for.</summary>
    private string PlaceOf(string text)
    {
        int at = mBytes.AsSpan().IndexOf(Encoding.UTF8.GetBytes(text));
        return at < 0 ? "" : $"line {mBytes.AsSpan(0, at).Count((byte)'\n') + 1}";
    }
}

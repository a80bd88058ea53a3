using System.Text;
using Engine;

namespace Kestrun.Packer;

/// <summary>
/// A file of the content that is being checked with the reader that the game uses. It collects the assets that the file
/// contains, the files that it needs, and its problems.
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
    public override string Path => AssetChecker.GetAssetPath(File.Name);
    public override byte[] Bytes => mBytes;
    public IReadOnlyList<EngineObject> Assets => mAssets;
    /// <summary>The full names of the assets that this file refers to.</summary>
    public HashSet<string> Needs { get; } = [];
    /// <summary>
    /// The full names of other files on which the check of this one depends. If one of them changes, this file is
    /// checked again.
    /// </summary>
    public HashSet<string> WatchedFiles { get; } = [];
    /// <summary>
    /// The full names of files that are part of this asset and aren't assets themselves. They include optional files
    /// that don't exist yet.
    /// </summary>
    public HashSet<string> Parts { get; } = [];
    public List<PackProblem> Problems { get; } = [];
    public List<PackProblem> Warnings { get; } = [];

    public override byte[]? ReadSiblingFile(string suffix)
    {
        string name = System.IO.Path.ChangeExtension(File.Name, null) + suffix;
        PackFile? part = mChecker.FindFile(name);
        Parts.Add(part?.Name ?? name);
        return part?.Load();
    }

    public override EngineObject? Find(string path, Type type)
    {
        // The path can name one of several assets in a file: "UI/icons.png#gem".
        int mark = path.IndexOf('#');
        string fileName = mark < 0 ? path : path[..mark];
        string? assetName = mark < 0 ? null : path[(mark + 1)..];
        PackFile? file = mChecker.FindFile(Bundle.RESOURCES_ROOT + fileName.Replace('\\', '/'));
        if (file is null)
        {
            Report(GetPlace(path), $"refers to \"{path}\", which doesn't exist{mChecker.SuggestClosest(fileName, this)}");
            return null;
        }
        Needs.Add(file.Name);
        CheckedAsset? other = mChecker.CheckOnce(file);
        if (other is null)
        {
            Report(GetPlace(path), $"refers to \"{path}\", which itself depends on this file");
            return null;
        }
        // Problems of the other file are reported by its own check.
        if (other.Problems.Count > 0)
            return null;

        EngineObject[] candidates = [.. other.Assets.Where(type.IsInstanceOfType)];
        EngineObject? asset = Array.Find(candidates, asset => assetName is null || asset.Name == assetName);
        if (asset != null)
            return asset;
        if (assetName is null)
            Report(GetPlace(path), $"\"{fileName}\" contains no {type.Name}");
        else
            Report(GetPlace(path), $"\"{fileName}\" contains no {type.Name} \"{assetName}\"" +
                Advice.SuggestClosest(assetName, candidates.Select(asset => asset.Name)));
        return null;
    }

    /// <summary>
    /// Records that the check of this file depends on another file. If the other file changes or is added, this file is
    /// checked again.
    /// </summary>
    public void WatchFile(string name) => WatchedFiles.Add(name);

    /// <summary>Returns another file, and records that the check of this one depends on it.</summary>
    /// <returns>The other file; null if it doesn't exist.</returns>
    public PackFile? FindAndWatchFile(string name)
    {
        WatchFile(name);
        return mChecker.FindFile(name);
    }

    public override void Report(string place, string problem) => Problems.Add(new(File.Path, place, problem));

    /// <summary>Reports something that doesn't prevent packing.</summary>
    public void Warn(string place, string problem) => Warnings.Add(new(File.Path, place, problem));

    public override void Add(EngineObject asset)
    {
        if (asset.Name == "")
            asset.Name = Name;
        mAssets.Add(asset);
    }

    /// <summary>
    /// Returns the first line that contains a text. The asset readers report only the text that they have searched for,
    /// and not its line.
    /// </summary>
    private string GetPlace(string text)
    {
        int index = mBytes.AsSpan().IndexOf(Encoding.UTF8.GetBytes(text));
        return index < 0 ? "" : $"line {mBytes.AsSpan(0, index).Count((byte)'\n') + 1}";
    }
}

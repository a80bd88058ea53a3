using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Tests.Assets;

/// <summary>The base of tests that read bundles. Each test writes its bundles into a folder of its own.</summary>
public abstract partial class BundleTest : WorldTest
{
    /// <summary>
    /// Writes a bundle that contains text files, and returns its path. If a text contains the path of an asset in
    /// quotes, the bundle lists that asset as one that the file needs.
    /// </summary>
    /// <param name="files">The names can be paths below <see cref="Bundle.RESOURCES_ROOT"/>, or full names.</param>
    internal string WriteBundle(string bundle, params (string Path, string Text)[] files)
    {
        string file = Path.Combine(Folder, bundle);
        (string Name, byte[] Bytes)[] contents = [.. files.Select(f => (GetFullName(f.Path), Encoding.UTF8.GetBytes(f.Text)))];
        var info = new BundleInfo
        {
            Name = bundle,
            Assets = contents.ToDictionary(f => f.Name, _ => Array.Empty<string>()),
            Needs = files.ToDictionary(f => GetFullName(f.Path), f => FindNeededAssets(f.Text)),
        };
        BundleWriter.Write(file, info, contents);
        return file;
    }

    internal Bundle OpenBundle(string bundle, params (string Path, string Text)[] files) =>
        Bundle.Open(WriteBundle(bundle, files))!;

    internal static string GetFullName(string path)
    {
        bool isFullName = path.StartsWith("Assets/", StringComparison.Ordinal) || path == Manifest.ASSET_NAME;
        return isFullName ? path : Bundle.RESOURCES_ROOT + path;
    }

    internal static T ReadAsset<T>(Bundle bundle, string path) where T : EngineObject =>
        (T)bundle.Read(GetFullName(path), typeof(T))!;

    /// <summary>Runs frames until the request is done.</summary>
    protected void WaitFor(AsyncRequest request) => Until(() => request.IsDone, "the end of the request");

    private static string[] FindNeededAssets(string text) =>
        [.. PathInQuotes().Matches(text).Select(match => GetFullName(match.Groups[1].Value))];

    [GeneratedRegex("\"([A-Za-z/]+\\.[a-z]+)\"")]
    private static partial Regex PathInQuotes();
}

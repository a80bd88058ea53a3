using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Tests.Assets;

/// <summary>The base of tests that read bundles, which they write into a folder of their own.</summary>
public abstract partial class BundleTest : WorldTest
{
    /// <param name="files">By path below the resources root, or by full name.</param>
    internal string Write(string bundle, params (string Path, string Text)[] files)
    {
        string file = Path.Combine(Folder, bundle);
        (string Name, byte[] Bytes)[] contents = [.. files.Select(f => (FullName(f.Path), Encoding.UTF8.GetBytes(f.Text)))];
        var info = new BundleInfo
        {
            Name = bundle,
            Assets = contents.ToDictionary(f => f.Name, _ => Array.Empty<string>()),
            Needs = files.ToDictionary(
                f => FullName(f.Path),
                f => Paths().Matches(f.Text).Select(m => FullName(m.Groups[1].Value)).ToArray()),
        };
        BundleWriter.Write(file, info, contents);
        return file;
    }

    internal Bundle Open(string bundle, params (string Path, string Text)[] files) => Bundle.Open(Write(bundle, files))!;

    internal static string FullName(string path) =>
        path.StartsWith("Assets/", StringComparison.Ordinal) || path == Manifest.ASSET_NAME ? path : Bundle.RESOURCES_ROOT + path;

    internal static T Read<T>(Bundle bundle, string path) where T : EngineObject => (T)bundle.Read(FullName(path), typeof(T))!;

    [GeneratedRegex("\"([A-Za-z/]+\\.[a-z]+)\"")]
    private static partial Regex Paths();

    /// <summary>Runs frames until the request is done.</summary>
    protected void Finish(AsyncRequest request) => Until(() => request.IsDone, "the end of the request");
}

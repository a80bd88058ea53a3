using Engine;

namespace Kestrun.Tests.Util;

/// <summary>
/// The sample game's loading screen assets, with skin and fonts, open and found by the client while this lives.
/// </summary>
internal sealed class LoadingBundle : IDisposable
{
    private static readonly string[] mFolders = ["Loading", "UI/Skin", "UI/Parts", "UI/Windows", "Fonts"];

    private readonly string mFile = Path.GetTempFileName();
    private readonly Bundle mBundle;

    public LoadingBundle()
    {
        string root = Path.Combine(SampleContent.Folder, "resources");
        string FullName(string file) => Bundle.RESOURCES_ROOT + Path.GetRelativePath(root, file).Replace('\\', '/');

        string[] files = [.. mFolders.SelectMany(folder => Directory.GetFiles(Path.Combine(root, folder)))];
        var assets = files.Where(IsAsset).ToDictionary(FullName, _ => Array.Empty<string>());
        BundleWriter.Write(mFile, new BundleInfo { Name = "loading", Assets = assets },
            files.Select(file => (FullName(file), File.ReadAllBytes(file))));
        mBundle = Bundle.Open(mFile)!;
        ResourceHelper.Loader = (path, type, _) => mBundle.Read(Bundle.RESOURCES_ROOT + path, type);
    }

    private static bool IsAsset(string file) => !file.EndsWith(".sprites.json", StringComparison.Ordinal);

    public void Dispose()
    {
        ResourceHelper.Loader = null;
        mBundle.Close(true);
        File.Delete(mFile);
    }
}

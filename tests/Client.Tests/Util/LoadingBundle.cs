/*
 * Packs the files of a few sample folders into a temporary bundle and sends resource requests to
 * it through the static ResourceHelper.Loader. As that loader is shared, a second instance would
 * replace the first one's, and disposing either clears it.
 */
using Engine;

namespace Kestrun.Tests.Util;

/// <summary>
/// The sample game's assets for the loading screen, with skin and fonts. The client loads all its resources from them
/// until this object is disposed.
/// </summary>
internal sealed class LoadingBundle : IDisposable
{
    private static readonly string[] mFolders = ["Loading", "UI/Skin", "UI/Parts", "UI/Windows", "Fonts"];

    private readonly string mBundlePath = Path.GetTempFileName();
    private readonly Bundle mBundle;

    public LoadingBundle()
    {
        string root = Path.Combine(SampleContent.Folder, "resources");
        string[] files = [.. mFolders.SelectMany(folder => Directory.GetFiles(Path.Combine(root, folder)))];

        // Sprite descriptions are left out of the list of assets, but their contents are still
        // written to the bundle below.
        var assets = files.Where(IsAsset).ToDictionary(GetAssetName, _ => Array.Empty<string>());
        var info = new BundleInfo { Name = "loading", Assets = assets };
        BundleWriter.Write(mBundlePath, info, files.Select(file => (GetAssetName(file), File.ReadAllBytes(file))));

        mBundle = Bundle.Open(mBundlePath)!;
        ResourceHelper.Loader = (path, type, _) => mBundle.Read(Bundle.RESOURCES_ROOT + path, type);

        // Names need forward slashes on Windows too, to match the paths that the loader looks up.
        string GetAssetName(string file) =>
            Bundle.RESOURCES_ROOT + Path.GetRelativePath(root, file).Replace('\\', '/');
    }

    private static bool IsAsset(string file) => !file.EndsWith(".sprites.json", StringComparison.Ordinal);

    public void Dispose()
    {
        // The loader goes first, so that nothing reads from a closed bundle, and the file is
        // deleted only once the bundle is closed.
        ResourceHelper.Loader = null;
        mBundle.Close(withObjects: true);
        File.Delete(mBundlePath);
    }
}

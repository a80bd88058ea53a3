using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>Opens the bundles of the package.</content>
public partial class ResMgr
{
    private Manifest? mManifest;

    /// <summary>Below the package, next to what the platform needs besides.</summary>
    private static string PackageFolder =>
        Path.Combine(App.PackagePath, ResourceHelper.GetPlatformFolderName(App.Platform), "Resources");

    private Manifest Needs
    {
        get
        {
            if (mManifest == null)
                mManifest = (Manifest)Bundle.Open(Path.Combine(PackageFolder, "Resources"))!.Read(Manifest.ASSET_NAME)!;
            return mManifest;
        }
    }

    public override void Init() => ResourceHelper.Loader ??= LoadAsset;

    public override void Uninit()
    {
        if (ResourceHelper.Loader == LoadAsset)
            ResourceHelper.Loader = null;
    }

    /// <summary>The names of all that aren't open yet.</summary>
    public List<string> GetPackageBundles()
    {
        if (!Directory.Exists(PackageFolder))
            return [];
        IEnumerable<string> names = Directory.EnumerateFiles(PackageFolder, "*" + ABNAME_SUFFIX).Select(f =>
            Path.GetFileName(f));
        return [.. names.Where(name => GetABByName(name) == null).Order(StringComparer.Ordinal)];
    }

    /// <summary>Opens bundles one after another, each after those that it needs.</summary>
    /// <param name="progressed">Hears before each how far all will be after it, from 0 to 1.</param>
    public IEnumerator LoadBundles(IEnumerable<string> names, Action<float> progressed)
    {
        string[] all = [.. names.SelectMany(name => Needs.All(name).Reverse().Append(name)).Distinct()];
        for (int i = 0; i < all.Length; i++)
        {
            progressed((i + 1f) / all.Length);
            BundleRequest request = Bundle.OpenAsync(Path.Combine(PackageFolder, all[i]));
            yield return request;
            OnABLoaded(request.Error, request.Bundle, all[i]);
        }
    }

    private EngineObject? LoadAsset(string path, Type type, bool needCache)
    {
        Bundle? bundle = GetABByName(GetABCacheKeyByAssetPath(path));
        return bundle == null ? null : bundle.Read(GetAssetFullPathInsideAssetBundle(path), type);
    }
}

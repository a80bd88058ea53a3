/*
 * Keeps configuration text assets by name: LoadAll fills the cache, Get falls back to loading a
 * single asset for a name that isn't in it, and Unload releases a cached one.
 */
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>The raw texts of configuration files, for scripts that parse them themselves.</summary>
internal sealed class ConfigTexts
{
    private readonly Dictionary<string, TextAsset> mAssets = [];

    private static ResMgr? Bundles => GlobalContext.resMgr.OrNull();

    public void LoadAll()
    {
        mAssets.Clear();
        foreach (var asset in Bundles?.LoadAllTextAssets($"Config/{ResourceDefine.ConfigCfg}.txt") ?? [])
            mAssets[asset.Name] = asset;
    }

    public TextAsset? Get(string fileName)
    {
        if (string.IsNullOrEmpty(fileName))
            return null;
        // An asset from the fallback isn't added to mAssets, so Unload won't release it.
        return mAssets.GetValueOrDefault(fileName).OrNull() ?? Bundles?.LoadConfigTextAsset(fileName);
    }

    public void Unload(string fileName)
    {
        if (mAssets.Remove(fileName, out var asset))
            Assets.Release(asset);
    }
}

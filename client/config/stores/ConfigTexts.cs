using Engine;

namespace Kestrun;

/// <summary>The plain texts of configuration files, for scripts that read them in their own way.</summary>
internal sealed class ConfigTexts
{
    private readonly Dictionary<string, TextAsset> mAssets = [];

    public void LoadAll()
    {
        mAssets.Clear();
        foreach (var asset in GlobalContext.resMgr.LoadAllTextAssets($"Config/{ResourceDefine.ConfigCfg}.txt") ?? [])
            mAssets[asset.Name] = asset;
    }

    public TextAsset? Get(string fileName)
    {
        if (string.IsNullOrEmpty(fileName))
            return null;
        return mAssets.GetValueOrDefault(fileName).OrNull() ?? GlobalContext.resMgr.LoadConfigTextAsset(fileName);
    }

    public void Unload(string fileName)
    {
        if (mAssets.Remove(fileName, out var asset))
            Assets.Release(asset);
    }
}

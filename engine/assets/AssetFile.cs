using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// All assets that were created from one file of a bundle. As long as one of them is in use, all of them stay in
/// memory.
/// </summary>
internal sealed class AssetFile
{
    /// <summary>Stands for a file that can't be used or doesn't exist.</summary>
    public static readonly AssetFile None = new([]);

    /// <summary>
    /// Nothing reads this table. Its entries keep the file, and with it all of its assets, in memory as long as one of
    /// the assets is in use.
    /// </summary>
    private static readonly ConditionalWeakTable<EngineObject, AssetFile> mByAsset = [];

    /// <summary>The assets of the file, the main one first. Empty if the file can't be used.</summary>
    public EngineObject[] All { get; }

    /// <summary>False if any of the assets has been released. The file must then be read again.</summary>
    public bool IsComplete => !Array.Exists(All, asset => asset.IsDestroyed);

    public AssetFile(EngineObject[] all)
    {
        All = all;
        foreach (EngineObject asset in all)
            mByAsset.AddOrUpdate(asset, this);
    }

    public EngineObject? Get(Type? type) => Array.Find(All, asset => type is null || type.IsInstanceOfType(asset));

    public EngineObject? Get(Type type, string name) =>
        Array.Find(All, asset => type.IsInstanceOfType(asset) && asset.Name == name);
}

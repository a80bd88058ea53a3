using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// One file of a bundle that was read, with all that it became. They belong together: while anybody holds one of them,
/// all of them stay.
/// </summary>
internal sealed class AssetFile
{
    /// <summary>A file that can't be used, or doesn't exist.</summary>
    public static readonly AssetFile None = new([]);

    private static readonly ConditionalWeakTable<EngineObject, AssetFile> mByAsset = [];

    /// <summary>The main asset first; none when the file can't be used.</summary>
    public EngineObject[] All { get; }

    /// <summary>False once one of them was released: then the file has to be read anew.</summary>
    public bool IsWhole => !Array.Exists(All, asset => asset.IsDestroyed);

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

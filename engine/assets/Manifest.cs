namespace Engine;

/// <summary>Which bundle needs which; itself an asset, written by the packer.</summary>
public sealed class Manifest : EngineObject
{
    /// <summary>The name under which the manifest lies in its bundle.</summary>
    public const string ASSET_NAME = "manifest";

    public IReadOnlyList<string> Bundles => throw new NotImplementedException();
    public IReadOnlyList<string> Direct(string bundle) => throw new NotImplementedException();
    public IReadOnlyList<string> All(string bundle) => throw new NotImplementedException();
}

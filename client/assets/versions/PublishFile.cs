namespace Kestrun;

/// <summary>The content of "publish.txt" in the package: the published versions and the date.</summary>
public sealed class PublishFile
{
    public string date = "";
    public ulong appVersion;
    public ulong resVersion;
    [Given] public bool isDebug;
    public bool isAllResPacked;
}

namespace Kestrun;

/// <summary>"publish.txt" of the package: what was published, and when.</summary>
public sealed class PublishFile
{
    public string date = "";
    public ulong appVersion;
    public ulong resVersion;
    [Given] public bool isDebug;
    public bool isAllResPacked;
}

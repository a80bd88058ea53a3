namespace Kestrun;

/// <summary>Keeps the values of messages for reuse.</summary>
public sealed class SpCache : Singleton<SpCache>
{
    public void DoClean() { }
}

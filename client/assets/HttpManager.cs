namespace Kestrun.Game;

/// <summary>Sends requests over HTTP one after the other, and tells of the replies as events.</summary>
public sealed class HttpManager : KxSingleton<HttpManager>
{
    public void Post(int id, string url, Dictionary<string, string> fields) { }
}

using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <summary>
/// Sends the small HTTP requests of scripts and reports, and passes on the replies. In each frame it handles at most
/// one request and one reply, so that many at once don't slow down the game.
/// </summary>
public sealed class HttpManager : KxSingleton<HttpManager>
{
    private readonly Queue<HttpRequest> mRequestQuene = [];
    private readonly Queue<HttpResponse> mResponseQuene = [];

    public delegate void HttpCallback(string response);

    /// <param name="param">The fields of a form to post; null for a GET request.</param>
    /// <param name="callbackFunc">Receives the reply; null if an event is raised instead.</param>
    /// <param name="callbackId">The ID in that event; 0 if no event is needed.</param>
    private readonly record struct HttpRequest(
        string url, IReadOnlyDictionary<string, string>? param, HttpCallback? callbackFunc, int callbackId);

    private readonly record struct HttpResponse(int id, string response);

    /// <summary>
    /// Sends a GET request. The event <see cref="KxEventType.OnHttpResponse"/> with this ID brings the reply.
    /// </summary>
    public void Get(int id, string url) => mRequestQuene.Enqueue(new(url, param: null, callbackFunc: null, id));
    public void Get(string url, HttpCallback callback) => mRequestQuene.Enqueue(new(url, param: null, callback, callbackId: 0));

    public void Post(int id, string url, IReadOnlyDictionary<string, string>? param) =>
        mRequestQuene.Enqueue(new(url, param ?? new Dictionary<string, string>(), callbackFunc: null, id));
    public void Post(string url, IReadOnlyDictionary<string, string>? param, HttpCallback callback) =>
        mRequestQuene.Enqueue(new(url, param ?? new Dictionary<string, string>(), callback, callbackId: 0));

    public override void Loop()
    {
        if (mRequestQuene.TryDequeue(out HttpRequest request))
            StartRoutine(Send(request));
        if (mResponseQuene.TryDequeue(out HttpResponse reply))
            GlobalContext.eventDispatcher.Execute(KxEventType.OnHttpResponse, reply.id, reply.response);
    }

    public void AddResponseData(int id, string str)
    {
        if (id != 0)
            mResponseQuene.Enqueue(new(id, str));
    }

    /// <summary>Removes the waiting requests and replies. Requests that were already sent continue.</summary>
    public override void DoClean()
    {
        base.DoClean();
        mRequestQuene.Clear();
        mResponseQuene.Clear();
    }

    private IEnumerator Send(HttpRequest request)
    {
        using WebRequest web = request.param is null
            ? WebRequest.Get(request.url)
            : WebRequest.Post(request.url, request.param);
        object senderScripts = GlobalContext.luaManager;
        yield return web.Send();

        if (web.Error is not null)
            LogHelper.Warning(request.param is null ? $"{request.url}      {web.Error}" : web.Error);
        else if (request.callbackFunc is not null)
            request.callbackFunc(web.Text);
        // Another login loads the scripts again. The new scripts haven't sent this request, but may use the same ID.
        else if (ReferenceEquals(senderScripts, GlobalContext.luaManager))
            AddResponseData(request.callbackId, web.Text);
    }
}

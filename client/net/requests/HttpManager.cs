using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <summary>
/// Sends the small requests of scripts and reports, and tells of the replies: at most one of each in a frame, so that a
/// burst doesn't hold up the game.
/// </summary>
public sealed class HttpManager : KxSingleton<HttpManager>
{
    private readonly Queue<HttpRequest> mRequestQuene = [];
    private readonly Queue<HttpResponse> mResponseQuene = [];

    public delegate void HttpCallback(string response);

    /// <param name="param">The fields of a form to post; null to get the address.</param>
    /// <param name="callbackFunc">Takes the reply. Without one, it is raised as an event.</param>
    /// <param name="callbackId">The event's id; 0 for none.</param>
    private readonly record struct HttpRequest(
        string url, IReadOnlyDictionary<string, string>? param, HttpCallback? callbackFunc, int callbackId);

    private readonly record struct HttpResponse(int id, string response);

    /// <summary>The reply comes as <see cref="KxEventType.OnHttpResponse"/> with this id.</summary>
    public void Get(int id, string url) => mRequestQuene.Enqueue(new(url, null, null, id));
    public void Get(string url, HttpCallback callback) => mRequestQuene.Enqueue(new(url, null, callback, 0));

    public void Post(int id, string url, IReadOnlyDictionary<string, string>? param) =>
        mRequestQuene.Enqueue(new(url, param ?? new Dictionary<string, string>(), null, id));
    public void Post(string url, IReadOnlyDictionary<string, string>? param, HttpCallback callback) =>
        mRequestQuene.Enqueue(new(url, param ?? new Dictionary<string, string>(), callback, 0));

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

    /// <summary>Requests that are under way go on.</summary>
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
        object scripts = GlobalContext.luaManager;
        yield return web.Send();
        if (web.Error is not null)
            LogHelper.Warning(request.param is null ? $"{request.url}      {web.Error}" : web.Error);
        else if (request.callbackFunc is not null)
            request.callbackFunc(web.Text);
        // Those that another login has started have asked for nothing, but may use the same numbers.
        else if (ReferenceEquals(scripts, GlobalContext.luaManager))
            AddResponseData(request.callbackId, web.Text);
    }
}

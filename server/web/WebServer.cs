using System.Collections.Concurrent;
using System.Net;
using System.Security.Cryptography;
using System.Text;
using Microsoft.AspNetCore.Builder;
using Microsoft.AspNetCore.Hosting;
using Microsoft.AspNetCore.Hosting.Server;
using Microsoft.AspNetCore.Hosting.Server.Features;
using Microsoft.AspNetCore.Http;
using Microsoft.AspNetCore.Server.Kestrel.Core;
using Microsoft.Extensions.DependencyInjection;
using Microsoft.Extensions.FileProviders;
using Microsoft.Extensions.Hosting;
using Microsoft.Extensions.Logging;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>
/// The game's web server on the loopback interface. It sends the central files, which tell clients the newest version
/// and the list of game servers, and the files for updates.
/// </summary>
public sealed class WebServer : IDisposable
{
    private readonly WebApplication mApp;
    private readonly string mFolder;
    private readonly ConcurrentQueue<string> mRequestedPaths = new();

    /// <param name="folder">The packer's output for updates: the files of each version, and "versions.json".</param>
    /// <param name="port">0 for any free port.</param>
    public WebServer(string folder, int port = 0)
    {
        mFolder = Path.GetFullPath(folder);
        WebApplicationBuilder builder = WebApplication.CreateSlimBuilder(new WebApplicationOptions
        {
            // Don't reload changed settings. The web server would have to watch every folder below the working
            // directory.
            Args = ["--hostBuilder:reloadConfigOnChange=false"],
        });
        builder.Logging.ClearProviders();
        builder.Services.AddSingleton<IHostLifetime, EmptyLifetime>();
        builder.Services.Configure<KestrelServerOptions>(options => options.Listen(IPAddress.Loopback, port));
        mApp = builder.Build();
        mApp.Use(HandleRequest);
        mApp.UseStaticFiles(new StaticFileOptions
        {
            FileProvider = new PhysicalFileProvider(mFolder),
            ServeUnknownFileTypes = true,
        });
        mApp.MapGet("/static/md5/{channel}.json", () => CreateJsonResult(VersionInfoOverride ?? GetVersionInfo()));
        mApp.MapGet("/static/server/{channel}.json", () => CreateJsonResult(ServerList));
        mApp.MapGet("/static/notice/login/{channel}.json", () => CreateJsonResult(Notice));
        mApp.MapPost("/api/convert", () => Results.Ok());
        mApp.MapGet("/games", () => CreateJsonResult(GetServerInfo()));
        mApp.MapPost("/games/{process:int}", (int process) => AddGame(process));
        mApp.StartAsync().GetAwaiter().GetResult();
        Address = mApp.Services.GetRequiredService<IServer>().Features
            .Get<IServerAddressesFeature>()!.Addresses.First() + "/";
    }

    /// <summary>The full address of the web server, for example "http://127.0.0.1:8000/".</summary>
    public string Address { get; }

    /// <summary>The list of servers that players can choose from, as JSON for the game's scripts.</summary>
    public string ServerList { get; set; } = "[]";
    public string Notice { get; set; } = "{}";

    /// <summary>
    /// The games that use these servers. Further games on this machine add themselves by a request to this web server.
    /// </summary>
    public GameProcesses? Games { get; init; }

    /// <summary>A text that tests send to clients instead of the real version information.</summary>
    public string? VersionInfoOverride { get; set; }

    /// <summary>Errors to cause in responses from now on.</summary>
    public ConcurrentBag<WebFault> Faults { get; } = [];

    /// <summary>
    /// True if <see cref="RequestedPaths"/> is filled. Only tests need these paths, and a client could use up the
    /// memory with long ones.
    /// </summary>
    public bool RecordsPaths { get; init; }

    /// <summary>The paths of all requests, in the order in which they came.</summary>
    public IReadOnlyCollection<string> RequestedPaths => mRequestedPaths;

    /// <summary>
    /// Publishes the sample game's notice and its list of servers. All servers in the list get the addresses of the
    /// given login server and logic server.
    /// </summary>
    public void PublishServerList(LoginServer login, LogicServer logic)
    {
        JArray servers = JArray.Parse(ReadCentralFile("server.json"));
        foreach (JToken server in servers)
        {
            server["loginServer"] = server["logicServer"] = IPAddress.Loopback.ToString();
            server["loginServerPort"] = login.Port;
            server["logicServerPort"] = logic.Port;
        }
        ServerList = servers.ToString();
        Notice = ReadCentralFile("notice.json");
    }

    /// <summary>
    /// Returns the name that distinguishes this copy of the game from others; null if there is no published content.
    /// </summary>
    /// <param name="folder">The folder of the published content.</param>
    public static string? GetGameId(string? folder) => folder is null ? null : Path.GetFullPath(folder);

    public void Dispose()
    {
        // Don't wait for requests that are still running.
        using var now = new CancellationTokenSource(TimeSpan.Zero);
        mApp.StopAsync(now.Token).GetAwaiter().GetResult();
        ((IDisposable)mApp).Dispose();
    }

    private async Task HandleRequest(HttpContext context, RequestDelegate next)
    {
        if (!IsFromGame(context.Request))
        {
            context.Response.StatusCode = StatusCodes.Status403Forbidden;
            return;
        }
        string path = context.Request.Path;
        if (RecordsPaths)
            mRequestedPaths.Enqueue(path);

        WebFault? fault = Faults.FirstOrDefault(candidate => candidate.CountIfAffected(path));
        if (fault is null)
        {
            await next(context);
            return;
        }
        if (fault.Kind == WebFaultKind.NoAnswer)
            await Task.Delay(Timeout.Infinite, context.RequestAborted)
                .ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
        if (fault.Kind is WebFaultKind.ErrorCode or WebFaultKind.NoAnswer)
        {
            context.Response.StatusCode = StatusCodes.Status503ServiceUnavailable;
            return;
        }
        if (fault.Kind == WebFaultKind.WrongPage)
        {
            await context.Response.WriteAsync("<!DOCTYPE html><title>Welcome</title>");
            return;
        }
        var file = new FileInfo(mFolder + path);
        context.Response.Body = new FaultyStream(
            context.Response.Body, fault, file.Exists ? file.Length : 0, context.Abort);
        await next(context);
    }

    /// <summary>
    /// Returns whether a request comes from a game, and not from a web page in the player's browser, which could also reach
    /// this port.
    /// </summary>
    private static bool IsFromGame(HttpRequest request)
    {
        // Browsers add this header to requests that a page sends to another server. Games don't.
        if (request.Headers.ContainsKey("Origin"))
            return false;
        // If the page's own domain name points to this machine, the header is missing. But the request then names that
        // domain as its host.
        return Uri.TryCreate($"http://{request.Host}", UriKind.Absolute, out Uri? address) && address.IsLoopback;
    }

    /// <summary>
    /// Returns the newest version, and checksums that show clients whether their copies of the server list and the
    /// notice are up to date.
    /// </summary>
    private string GetVersionInfo()
    {
        var versions = JObject.Parse(File.ReadAllText(Path.Combine(mFolder, "versions.json")));
        return JsonConvert.SerializeObject(new
        {
            server = ComputeMd5(ServerList),
            notice = ComputeMd5(Notice),
            version = (ulong?)versions["appVersion"],
            resource_version = (ulong?)versions["resVersion"],
            cdn = Address,
            // Clients send their reports to this address. They append a path that begins with a slash.
            custom = Address.TrimEnd('/'),
            other = new { },
        });
    }

    /// <summary>Returns the description of these servers, by which other games decide whether to join them.</summary>
    private string GetServerInfo() => JsonConvert.SerializeObject(
        new ServerInfo(GetGameId(mFolder)!, PublishedVersion.Current.Fingerprint, Environment.ProcessId));

    /// <summary>Adds a game to those that use these servers. The answer is an error if the servers are stopping.</summary>
    private IResult AddGame(int processId)
    {
        bool isAdded = Games?.TryAdd(processId) == true;
        return isAdded ? Results.Ok() : Results.StatusCode(StatusCodes.Status410Gone);
    }

    private string ReadCentralFile(string name) => File.ReadAllText(Path.Combine(mFolder, "central", name));

    private static IResult CreateJsonResult(string text) => Results.Text(text, "application/json", Encoding.UTF8);
    private static string ComputeMd5(string text) => Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes(text)));

    /// <summary>
    /// Leaves the handling of signals to the process. The default lifetime would stop only the web server when a signal
    /// arrives.
    /// </summary>
    private sealed class EmptyLifetime : IHostLifetime
    {
        public Task WaitForStartAsync(CancellationToken cancellationToken) => Task.CompletedTask;
        public Task StopAsync(CancellationToken cancellationToken) => Task.CompletedTask;
    }
}

/// <summary>The description that running servers send to a new game.</summary>
/// <param name="Folder">The folder of the servers' published content, which distinguishes copies of the game.</param>
/// <param name="Print">The fingerprint of that content.</param>
/// <param name="Process">The ID of the servers' process.</param>
internal sealed record ServerInfo(string Folder, string Print, int Process);

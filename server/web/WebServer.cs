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
/// The game's web side on the loopback: the central files, which tell clients of versions and servers, and the content
/// that they bring themselves up to date from.
/// </summary>
public sealed class WebServer : IDisposable
{
    private readonly WebApplication mApp;
    private readonly string mFolder;
    private readonly ConcurrentQueue<string> mAsked = new();

    /// <param name="folder">Made by the packer: the content of each version, and "versions.json".</param>
    /// <param name="port">0 for one that the system chooses.</param>
    public WebServer(string folder, int port = 0)
    {
        mFolder = Path.GetFullPath(folder);
        WebApplicationBuilder builder = WebApplication.CreateSlimBuilder(new WebApplicationOptions
        {
            // Watching for new settings means watching every folder below the working directory.
            Args = ["--hostBuilder:reloadConfigOnChange=false"],
        });
        builder.Logging.ClearProviders();
        builder.Services.AddSingleton<IHostLifetime, OwnersLifetime>();
        builder.Services.Configure<KestrelServerOptions>(options => options.Listen(IPAddress.Loopback, port));
        mApp = builder.Build();
        mApp.Use(Serve);
        mApp.UseStaticFiles(new StaticFileOptions
        {
            FileProvider = new PhysicalFileProvider(mFolder),
            ServeUnknownFileTypes = true,
        });
        mApp.MapGet("/static/md5/{channel}.json", () => Json(Central ?? DescribeVersion()));
        mApp.MapGet("/static/server/{channel}.json", () => Json(ServerList));
        mApp.MapGet("/static/notice/login/{channel}.json", () => Json(Notice));
        mApp.MapPost("/api/convert", () => Results.Ok());
        mApp.MapGet("/games", () => Json(JsonConvert.SerializeObject(
            new Played(NameOf(mFolder)!, Published.Current.Print, Environment.ProcessId))));
        mApp.MapPost("/games/{process:int}", (int process) => Games?.Join(process) == true
            ? Results.Ok()
            : Results.StatusCode(StatusCodes.Status410Gone));
        mApp.StartAsync().GetAwaiter().GetResult();
        Address = mApp.Services.GetRequiredService<IServer>().Features
            .Get<IServerAddressesFeature>()!.Addresses.First() + "/";
    }

    /// <summary>"http://127.0.0.1:8000/"</summary>
    public string Address { get; }

    /// <summary>The servers that players choose from, for the scripts to read.</summary>
    public string ServerList { get; set; } = "[]";
    public string Notice { get; set; } = "{}";

    /// <summary>Who further games on this machine tell that they use these servers too.</summary>
    public Games? Games { get; init; }

    /// <summary>Said instead of the true server information.</summary>
    public string? Central { get; set; }

    /// <summary>What goes wrong from now on.</summary>
    public ConcurrentBag<WebFault> Faults { get; } = [];

    /// <summary>Whether <see cref="Asked"/> is kept. Whoever asks for long paths without end would fill the memory.</summary>
    public bool KeepsAsked { get; init; }

    /// <summary>The paths that were asked for, in turn.</summary>
    public IReadOnlyCollection<string> Asked => mAsked;

    /// <summary>Offers the sample game's notice, and its servers, which all stand behind the same two doors.</summary>
    public void ListServers(LoginServer login, LogicServer logic)
    {
        JArray servers = JArray.Parse(ReadCentral("server.json"));
        foreach (JToken server in servers)
        {
            server["loginServer"] = server["logicServer"] = IPAddress.Loopback.ToString();
            server["loginServerPort"] = login.Port;
            server["logicServerPort"] = logic.Port;
        }
        ServerList = servers.ToString();
        Notice = ReadCentral("notice.json");
    }

    /// <summary>By what servers tell one copy of the game from another; null for none.</summary>
    /// <param name="folder">That of its published content.</param>
    public static string? NameOf(string? folder) => folder is null ? null : Path.GetFullPath(folder);

    public void Dispose()
    {
        // Clients that still wait for something have no say in it.
        using var now = new CancellationTokenSource(TimeSpan.Zero);
        mApp.StopAsync(now.Token).GetAwaiter().GetResult();
        ((IDisposable)mApp).Dispose();
    }

    private async Task Serve(HttpContext context, RequestDelegate next)
    {
        if (!IsFromGame(context.Request))
        {
            context.Response.StatusCode = StatusCodes.Status403Forbidden;
            return;
        }
        string path = context.Request.Path;
        if (KeepsAsked)
            mAsked.Enqueue(path);
        if (Faults.FirstOrDefault(fault => fault.Strikes(path)) is not { } fault)
        {
            await next(context);
            return;
        }
        if (fault.Trouble == WebTrouble.Silence)
            await Task.Delay(Timeout.Infinite, context.RequestAborted)
                .ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
        if (fault.Trouble is WebTrouble.Refuse or WebTrouble.Silence)
        {
            context.Response.StatusCode = StatusCodes.Status503ServiceUnavailable;
            return;
        }
        if (fault.Trouble == WebTrouble.Page)
        {
            await context.Response.WriteAsync("<!DOCTYPE html><title>Welcome</title>");
            return;
        }
        var file = new FileInfo(mFolder + path);
        context.Response.Body = new TroubledStream(
            context.Response.Body, fault, file.Exists ? file.Length : 0, context.Abort);
        await next(context);
    }

    /// <summary>
    /// Any page in the player's browser can reach this machine's ports, also under a name of its own that leads here. Games ask for
    /// the machine itself, and name no page.
    /// </summary>
    private static bool IsFromGame(HttpRequest request) => !request.Headers.ContainsKey("Origin") &&
        Uri.TryCreate($"http://{request.Host}", UriKind.Absolute, out Uri? asked) && asked.IsLoopback;

    /// <summary>The newest version, and checksums by which clients know whether they have the two lists.</summary>
    private string DescribeVersion()
    {
        var versions = JObject.Parse(File.ReadAllText(Path.Combine(mFolder, "versions.json")));
        return JsonConvert.SerializeObject(new
        {
            server = Md5(ServerList),
            notice = Md5(Notice),
            version = (ulong?)versions["appVersion"],
            resource_version = (ulong?)versions["resVersion"],
            cdn = Address,
            custom = Address.TrimEnd('/'),
            other = new { },
        });
    }

    private string ReadCentral(string name) => File.ReadAllText(Path.Combine(mFolder, "central", name));

    private static IResult Json(string text) => Results.Text(text, "application/json", Encoding.UTF8);
    private static string Md5(string text) => Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes(text)));

    /// <summary>Leaves the signals that end a process to the process: the usual one would end only the web side.</summary>
    private sealed class OwnersLifetime : IHostLifetime
    {
        public Task WaitForStartAsync(CancellationToken cancellationToken) => Task.CompletedTask;
        public Task StopAsync(CancellationToken cancellationToken) => Task.CompletedTask;
    }
}

/// <summary>What servers play: of which copy of the game, and the print of its content.</summary>
/// <param name="Process">Runs them.</param>
internal sealed record Played(string Folder, string Print, int Process);

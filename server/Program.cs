using System.Diagnostics;
using System.Globalization;
using System.Net;
using System.Net.Sockets;
using System.Runtime.InteropServices;
using Microsoft.AspNetCore.Connections;
using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>Runs the local servers until they are stopped. "./play" starts it beside the game.</summary>
internal static class Program
{
    private const string USAGE = """
        kestrun-server --package DIR [--content DIR] [--data DIR] [--until PID]
                       [--login PORT] [--logic PORT] [--web PORT] [--crowd N]
          --package  the game's package; its platform.txt holds the signature that clients must send
          --content  what the packer made for installed games to update from; without it there is no web server
          --data     where the roles are kept; without it they are forgotten
          --until    ends together with this process. If the servers run already, they stay for it too
          --crowd    so many further players fill the valley, whom the server plays itself
        """;

    /// <summary>For other servers to end, or to come up so far that they can be asked.</summary>
    private static readonly TimeSpan mPatience = TimeSpan.FromSeconds(5);
    private static readonly TimeSpan mPause = TimeSpan.FromMilliseconds(100);

    private static async Task<int> Main(string[] args)
    {
        CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;
        var options = new Dictionary<string, string> { ["--login"] = "8001", ["--logic"] = "8888", ["--web"] = "8010", ["--crowd"] = "0" };
        for (int i = 0; i + 1 < args.Length; i += 2)
            options[args[i]] = args[i + 1];
        if (args.Length % 2 != 0 || !options.ContainsKey("--package"))
        {
            Console.Error.WriteLine(USAGE);
            return 2;
        }

        int? game = options.ContainsKey("--until") ? Number(options, "--until") : null;
        for (long start = Stopwatch.GetTimestamp(); ; await Task.Delay(mPause))
        {
            try
            {
                await Run(options, game);
                return 0;
            }
            catch (Exception e) when (e is SocketException or IOException or InvalidDataException)
            {
                bool isTaken = e is SocketException { SocketErrorCode: SocketError.AddressAlreadyInUse } ||
                    e.InnerException is AddressInUseException;
                if (isTaken && game is not null && await JoinOthers(Number(options, "--web"), game.Value))
                {
                    Console.WriteLine("The servers run already.");
                    return 0;
                }

                if (!isTaken || game is null || Stopwatch.GetElapsedTime(start) > mPatience)
                {
                    string ports = $"{options["--login"]}, {options["--logic"]} and {options["--web"]}";
                    string reason = isTaken ? $"another program has one of the ports {ports}" : e.Message;
                    Console.Error.WriteLine($"The servers can't start: {reason}");
                    return 1;
                }
            }
        }
    }

    /// <param name="game">The process for which they run; null for nobody in particular.</param>
    private static async Task Run(Dictionary<string, string> options, int? game)
    {
        string package = options["--package"];
        JObject settings = JObject.Parse(File.ReadAllText(Path.Combine(package, "platform.txt")));
        string sign = (string?)settings["defaultServerSign"] ??
            throw new InvalidDataException("platform.txt has no \"defaultServerSign\"");
        string? roles = options.TryGetValue("--data", out string? data) ? Path.Combine(data, "roles.json") : null;

        var games = new Games();
        var sessions = new Sessions();
        using var login = new LoginServer(sessions, sign, Number(options, "--login"));
        using var logic = new LogicServer(sessions, roles, Number(options, "--logic"));
        using WebServer? web = options.TryGetValue("--content", out string? content)
            ? new WebServer(content, Number(options, "--web")) { Games = games }
            : null;
        web?.ListServers(login, logic);
        logic.Invite(Number(options, "--crowd"));
        games.Join(game ?? Environment.ProcessId);
        Console.WriteLine($"Login on port {login.Port}, game on port {logic.Port}, files at {web?.Address}");

        var stop = new TaskCompletionSource();
        using PosixSignalRegistration terminate = PosixSignalRegistration.Create(PosixSignal.SIGTERM, Stop);
        // Closing the terminal of one game concerns the servers only if nobody else plays.
        Action<PosixSignalContext> leave = game is null ? Stop : signal => signal.Cancel = true;
        using PosixSignalRegistration interrupt = PosixSignalRegistration.Create(PosixSignal.SIGINT, leave);
        using PosixSignalRegistration hangUp = PosixSignalRegistration.Create(PosixSignal.SIGHUP, leave);
        await Task.WhenAny(games.End, stop.Task);

        void Stop(PosixSignalContext signal)
        {
            signal.Cancel = true;
            stop.TrySetResult();
        }
    }

    /// <summary>Asks the servers that hold the port to stay for one more game.</summary>
    private static async Task<bool> JoinOthers(int port, int game)
    {
        using var client = new HttpClient { Timeout = mPatience / 2 };
        try
        {
            using HttpResponseMessage answer =
                await client.PostAsync($"http://{IPAddress.Loopback}:{port}/games/{game}", content: null);
            return answer.IsSuccessStatusCode;
        }
        catch (Exception e) when (e is HttpRequestException or TaskCanceledException)
        {
            return false;
        }
    }

    private static int Number(Dictionary<string, string> options, string name) =>
        int.Parse(options[name], CultureInfo.InvariantCulture);
}

using System.Diagnostics;
using System.Globalization;
using System.Net.Sockets;
using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>Runs the local servers until it is stopped. "./play" starts it beside the game.</summary>
internal static class Program
{
    private const string USAGE = """
        kestrun-server --package DIR [--content DIR] [--data DIR] [--until PID]
                       [--login PORT] [--logic PORT] [--web PORT]
          --package  the game's package; its platform.txt holds the signature that clients must send
          --content  what the packer made for installed games to update from; without it there is no web server
          --data     where the roles are kept; without it they are forgotten
          --until    ends together with this process
        """;

    private static async Task<int> Main(string[] args)
    {
        CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;
        var options = new Dictionary<string, string> { ["--login"] = "8001", ["--logic"] = "8888", ["--web"] = "8010" };
        for (int i = 0; i + 1 < args.Length; i += 2)
            options[args[i]] = args[i + 1];
        if (args.Length % 2 != 0 || !options.TryGetValue("--package", out string? package))
        {
            Console.Error.WriteLine(USAGE);
            return 2;
        }

        string? data = options.GetValueOrDefault("--data");
        JObject settings = JObject.Parse(File.ReadAllText(Path.Combine(package, "platform.txt")));
        string sign = (string?)settings["defaultServerSign"] ??
            throw new InvalidDataException("platform.txt has no \"defaultServerSign\"");
        var sessions = new Sessions();
        try
        {
            using var login = new LoginServer(sessions, sign, Port("--login"));
            string? roles = data is null ? null : Path.Combine(data, "roles.json");
            using var logic = new LogicServer(sessions, roles, Port("--logic"));
            using WebServer? web = options.TryGetValue("--content", out string? content)
                ? new WebServer(content, Port("--web"))
                : null;
            web?.ListServers(login, logic);
            Console.WriteLine($"Login on port {login.Port}, game on port {logic.Port}, files at {web?.Address}");
            if (options.TryGetValue("--until", out string? process))
                await Process.GetProcessById(int.Parse(process, CultureInfo.InvariantCulture)).WaitForExitAsync();
            else
                await Task.Delay(Timeout.Infinite);
            return 0;
        }
        catch (Exception e) when (e is SocketException or IOException)
        {
            Console.Error.WriteLine($"The servers can't start, or run already: {e.Message}");
            return 1;
        }

        int Port(string option) => int.Parse(options[option], CultureInfo.InvariantCulture);
    }
}

using System.Globalization;
using System.Net;
using Engine;

namespace Kestrun.Server;

/// <summary>The command-line options of the servers.</summary>
internal sealed record Options
{
    public const string HELP = """
        Usage: kestrun-server --package DIR [OPTIONS]

        Runs the game's servers for players on this computer.

        Options:
          --package DIR  the game's package; its file platform.txt contains the signature that clients must send
          --content DIR  the packer's output for updates (default: none, and no web server)
          --data DIR     the folder for heroes and the log (default: heroes are lost when the servers stop)
          --until PID    stop when the process with this ID ends. If servers are already running with the same
                         --data folder, they keep running for this process, and no new ones are started
          --login PORT   the port of the login server (default: 8001, or another one if that is in use)
          --logic PORT   the port of the game server (default: 8888, or another one if that is in use)
          --web PORT     the port of the web server (default: 8010, or another one if that is in use)
          --crowd N      add N heroes that the server controls
        """;

    private const int MAX_CROWD = 1000;

    private static readonly string[] mNames =
        ["--package", "--content", "--data", "--until", "--login", "--logic", "--web", "--crowd", "--help"];

    public string Package { get; private init; } = "";
    public string? Content { get; private init; }
    public string? Data { get; private init; }
    /// <summary>
    /// The process ID of the game that needs the servers. If null, the servers run until somebody stops them.
    /// </summary>
    public int? GameProcessId { get; private init; }
    /// <summary>
    /// The port of the login server. If null, the server uses the usual port, or any free one if that is taken. The
    /// same applies to the other two ports.
    /// </summary>
    public int? LoginPort { get; private init; }
    public int? LogicPort { get; private init; }
    public int? WebPort { get; private init; }
    /// <summary>The number of heroes that the server controls.</summary>
    public int Crowd { get; private init; }
    public bool WantsHelp { get; private init; }

    /// <exception cref="FormatException">An option is wrong. The message explains it in one line.</exception>
    public static Options Parse(string[] args)
    {
        var options = new Options();
        for (int i = 0; i < args.Length; i++)
        {
            string name = args[i];
            if (!mNames.Contains(name))
                throw new FormatException($"unknown option {name}{Advice.SuggestClosest(name, mNames)}");
            if (name == "--help")
                return options with { WantsHelp = true };
            i++;
            if (i == args.Length)
                throw new FormatException($"{name} needs a value");
            string value = args[i];
            options = name switch
            {
                "--package" => options with { Package = value },
                "--content" => options with { Content = value },
                "--data" => options with { Data = value },
                "--until" => options with { GameProcessId = ParseNumber(name, value, "the ID of a process", int.MaxValue) },
                "--login" => options with { LoginPort = ParsePort(name, value) },
                "--logic" => options with { LogicPort = ParsePort(name, value) },
                "--web" => options with { WebPort = ParsePort(name, value) },
                _ => options with { Crowd = ParseNumber(name, value, $"a number from 0 to {MAX_CROWD}", MAX_CROWD) },
            };
        }
        if (options.Package == "")
            throw new FormatException("the option --package is missing; it names the folder of the game's package");
        return options;
    }

    private static int ParsePort(string name, string value) =>
        ParseNumber(name, value, $"a port from 0 to {IPEndPoint.MaxPort}", IPEndPoint.MaxPort);

    private static int ParseNumber(string name, string value, string expected, int max) =>
        int.TryParse(value, NumberStyles.None, CultureInfo.InvariantCulture, out int number) && number <= max
            ? number
            : throw new FormatException($"{name} needs {expected}, not \"{value}\"");
}

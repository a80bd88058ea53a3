using System.Globalization;
using System.Net;
using Engine;

namespace Kestrun.Server;

/// <summary>The command-line options of the servers.</summary>
internal sealed record Options
{
    public const string HELP = """
        kestrun-server --package DIR [--content DIR] [--data DIR] [--until PID]
                       [--login PORT] [--logic PORT] [--web PORT] [--crowd N]
          --package  the game's package; its platform.txt holds the signature that clients must send
          --content  what the packer made for installed games to update from; without it there is no web server
          --data     where heroes and the log are kept; without it both are forgotten
          --until    ends together with this process. If the folder's servers run already, they stay for it too
          --login, --logic, --web
                     the ports; without them the usual ones (8001, 8888, 8010), or others where these are taken
          --crowd    so many further players fill the valley, whom the server plays itself
        """;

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
                throw new FormatException($"there is no option \"{name}\"{Advice.SuggestClosest(name, mNames)}");
            if (name == "--help")
                return options with { WantsHelp = true };
            if (++i == args.Length)
                throw new FormatException($"{name} needs a value");
            string value = args[i];
            options = name switch
            {
                "--package" => options with { Package = value },
                "--content" => options with { Content = value },
                "--data" => options with { Data = value },
                "--until" => options with { GameProcessId = ParseNumber(name, value, "the number of a process", int.MaxValue) },
                "--login" => options with { LoginPort = ParsePort(name, value) },
                "--logic" => options with { LogicPort = ParsePort(name, value) },
                "--web" => options with { WebPort = ParsePort(name, value) },
                _ => options with { Crowd = ParseNumber(name, value, "a number of players", 1000) },
            };
        }
        return options.Package != "" ? options : throw new FormatException("--package is missing: the folder of the game's package");
    }

    private static int ParsePort(string name, string value) =>
        ParseNumber(name, value, $"a port, from 0 to {IPEndPoint.MaxPort}", IPEndPoint.MaxPort);

    private static int ParseNumber(string name, string value, string expected, int max) =>
        int.TryParse(value, NumberStyles.None, CultureInfo.InvariantCulture, out int number) && number <= max
            ? number
            : throw new FormatException($"{name} wants {expected}, not \"{value}\"");
}

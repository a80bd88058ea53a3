using System.Globalization;
using System.Net;
using Engine;

namespace Kestrun.Server;

/// <summary>What the servers are to do, by their command line.</summary>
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
    /// <summary>The process for which they run; null for nobody in particular.</summary>
    public int? Game { get; private init; }
    /// <summary>Null for any.</summary>
    public int? LoginPort { get; private init; }
    public int? LogicPort { get; private init; }
    public int? WebPort { get; private init; }
    public int Crowd { get; private init; }
    public bool WantsHelp { get; private init; }

    /// <exception cref="FormatException">Says in one line what can't be understood.</exception>
    public static Options Parse(string[] args)
    {
        var options = new Options();
        for (int i = 0; i < args.Length; i++)
        {
            string name = args[i];
            if (!mNames.Contains(name))
                throw new FormatException($"there is no option \"{name}\"{Advice.Meant(name, mNames)}");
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
                "--until" => options with { Game = Number(name, value, "the number of a process", int.MaxValue) },
                "--login" => options with { LoginPort = Port(name, value) },
                "--logic" => options with { LogicPort = Port(name, value) },
                "--web" => options with { WebPort = Port(name, value) },
                _ => options with { Crowd = Number(name, value, "a number of players", 1000) },
            };
        }
        return options.Package != "" ? options : throw new FormatException("--package is missing: the folder of the game's package");
    }

    private static int Port(string name, string value) =>
        Number(name, value, $"a port, from 0 to {IPEndPoint.MaxPort}", IPEndPoint.MaxPort);

    private static int Number(string name, string value, string wanted, int most) =>
        int.TryParse(value, NumberStyles.None, CultureInfo.InvariantCulture, out int number) && number <= most
            ? number
            : throw new FormatException($"{name} wants {wanted}, not \"{value}\"");
}

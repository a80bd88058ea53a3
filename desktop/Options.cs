using System.Globalization;
using Engine;
using Kestrun.Game;

namespace Kestrun.Desktop;

/// <summary>What the player asked for on the command line.</summary>
internal sealed record Options
{
    private const int SMALLEST = 320;
    private const int LARGEST = 16384;
    private const int WEB_PORT = 8010;
    private const string SERVER = "kestrun-server";

    public int Width { get; private init; } = 1136;
    public int Height { get; private init; } = 640;
    public bool HasSize { get; private init; }
    public string? DataPath { get; private init; }
    public string? PackagePath { get; private init; }
    public string? CapturePath { get; private init; }
    public string? WebServer { get; private init; }
    /// <summary>Starts this machine's servers; empty when they are none of the game's business.</summary>
    public string[] Servers { get; private init; } = [];
    public string Case { get; private init; } = "";
    public string Scene { get; private init; } = GlobalConstant.SCENE_LOADING;
    /// <summary>In milliseconds.</summary>
    public int? LongestFrame { get; private init; }
    public bool IsOffline { get; private init; }
    public bool IsUpdating { get; private init; }
    public bool WantsHelp { get; private init; }

    /// <summary>What "--help" prints. "./play" does so before anything is built.</summary>
    public static string Help
    {
        get
        {
            using var reader = new StreamReader(typeof(Options).Assembly.GetManifestResourceStream("help.txt")!);
            return reader.ReadToEnd().TrimEnd();
        }
    }

    /// <exception cref="FormatException">Says in one line what can't be understood.</exception>
    public static Options Parse(string[] args)
    {
        var options = new Options();
        for (int i = 0; i < args.Length; i++)
        {
            options = args[i] switch
            {
                "--help" => options with { WantsHelp = true },
                "--offline" => options with { IsOffline = true },
                "--update" => options with { IsUpdating = true },
                "--size" => WithSize(options, Value(args, ref i)),
                "--server" => options with { WebServer = ToAddress(Value(args, ref i)) },
                "--data" => options with { DataPath = MakeFolder(Value(args, ref i)) },
                "--package" => options with { PackagePath = Path.GetFullPath(Value(args, ref i)) },
                "--case" => options with { Case = ToCase(Value(args, ref i)) },
                "--scene" => options with { Scene = Value(args, ref i) },
                "--capture" => options with { CapturePath = MakeFolder(Value(args, ref i)) },
                "--slow" => options with { LongestFrame = ToMilliseconds(Value(args, ref i)) },
                "--servers" => options with { Servers = WithHeroes(TakeRest(args, ref i)) },
                _ => throw new FormatException($"unknown option {args[i]}"),
            };
        }
        if (options is { IsOffline: true, IsUpdating: true })
            throw new FormatException("--offline asks no server, so there is nothing to --update from");
        return options;
    }

    /// <summary>
    /// Whoever names no servers plays the newest version of the game, on those that lie beside the program. Where they have no
    /// folder "web", it asks those whom its package names; if only their program is gone, somebody has to say so.
    /// </summary>
    /// <param name="folder">The program's own.</param>
    public Options WithServersIn(string folder)
    {
        if (IsOffline || WebServer is not null || Servers.Length > 0 || Scene != GlobalConstant.SCENE_LOADING)
            return this;
        string server = Path.Combine(folder, OperatingSystem.IsWindows() ? SERVER + ".exe" : SERVER), web = Path.Combine(folder, "web");
        string package = PackagePath ?? Path.Combine(folder, "package");
        return this with
        {
            IsUpdating = true,
            Servers = Directory.Exists(web) ? WithHeroes([server, "--package", package, "--content", web]) : [],
        };
    }

    private static string[] WithHeroes(string[] servers) => [.. servers, "--data", App.ServerPath];

    private static string Value(string[] args, ref int i) =>
        ++i < args.Length ? args[i] : throw new FormatException($"{args[i - 1]} needs a value");

    /// <summary>A program with its own options.</summary>
    private static string[] TakeRest(string[] args, ref int i)
    {
        string[] rest = args[(i + 1)..];
        i = args.Length;
        return rest.Length > 0 ? rest : throw new FormatException("--servers needs a program to start");
    }

    private static Options WithSize(Options options, string size)
    {
        if (size.Split('x') is [var w, var h] && TryLength(w, out int width) && TryLength(h, out int height))
            return options with { Width = width, Height = height, HasSize = true };
        throw new FormatException($"--size wants something like 1280x720, not {size}");
    }

    private static int ToMilliseconds(string time) =>
        int.TryParse(time, NumberStyles.None, CultureInfo.InvariantCulture, out int milliseconds)
        ? milliseconds
        : throw new FormatException($"--slow wants milliseconds, not {time}");

    private static string ToAddress(string server)
    {
        string address = $"http://{server}/";
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) || uri.PathAndQuery != "/" || uri.UserInfo != "")
            throw new FormatException($"--server wants something like 127.0.0.1 or example.org:80, not {server}");
        return server.EndsWith($":{uri.Port}", StringComparison.Ordinal) ? address : $"http://{uri.Host}:{WEB_PORT}/";
    }

    private static string ToCase(string text) => CaseManager.Has(text.Split(':')[0])
        ? text
        : throw new FormatException($"there is no test case {text.Split(':')[0]}");

    /// <summary>Now, for the game would find out in the middle of something.</summary>
    private static string MakeFolder(string path)
    {
        try
        {
            return Directory.CreateDirectory(path).FullName;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw new FormatException($"the folder {path} can't be made");
        }
    }

    private static bool TryLength(string text, out int length) =>
        int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out length) &&
        length is >= SMALLEST and <= LARGEST;
}

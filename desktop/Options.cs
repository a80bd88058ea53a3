using System.Globalization;
using Engine;
using Kestrun.Game;

namespace Kestrun.Desktop;

/// <summary>The options that the player gave on the command line.</summary>
internal sealed record Options
{
    private const int MIN_SIZE = 320;
    private const int MAX_SIZE = 16384;
    private const int DEFAULT_PORT = 8010;
    private const string SERVER_PROGRAM = "kestrun-server";

    public int Width { get; private init; } = 1136;
    public int Height { get; private init; } = 640;
    public bool HasSize { get; private init; }
    public string? DataPath { get; private init; }
    public string? PackagePath { get; private init; }
    public string? CapturePath { get; private init; }
    public string? WebServer { get; private init; }
    /// <summary>The command line that starts the local servers; empty if the game needn't start any.</summary>
    public string[] ServerCommand { get; private init; } = [];
    public string TestCase { get; private init; } = "";
    public string Scene { get; private init; } = GlobalConstant.SCENE_LOADING;
    /// <summary>
    /// A frame that takes longer than this, in milliseconds, is reported in the log; null to report none.
    /// </summary>
    public int? SlowFrameMilliseconds { get; private init; }
    public bool IsOffline { get; private init; }
    public bool IsUpdating { get; private init; }
    public bool WantsHelp { get; private init; }

    /// <summary>
    /// The text that "--help" prints. The script "./play" prints the same file before anything is built.
    /// </summary>
    public static string Help
    {
        get
        {
            using var reader = new StreamReader(typeof(Options).Assembly.GetManifestResourceStream("help.txt")!);
            return reader.ReadToEnd().TrimEnd();
        }
    }

    /// <exception cref="FormatException">The options can't be understood. The message explains why in one
    /// line.</exception>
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
                "--size" => ParseSize(options, TakeValue(args, ref i)),
                "--server" => options with { WebServer = ParseAddress(TakeValue(args, ref i)) },
                "--data" => options with { DataPath = CreateFolder(TakeValue(args, ref i)) },
                "--package" => options with { PackagePath = Path.GetFullPath(TakeValue(args, ref i)) },
                "--case" => options with { TestCase = ParseTestCase(TakeValue(args, ref i)) },
                "--scene" => options with { Scene = TakeValue(args, ref i) },
                "--capture" => options with { CapturePath = CreateFolder(TakeValue(args, ref i)) },
                "--slow" => options with { SlowFrameMilliseconds = ParseMilliseconds(TakeValue(args, ref i)) },
                "--servers" => options with { ServerCommand = AddDataFolder(TakeRemaining(args, ref i)) },
                _ => throw new FormatException($"unknown option {args[i]}"),
            };
        }
        if (options is { IsOffline: true, IsUpdating: true })
            throw new FormatException("--offline and --update can't be used together: offline there is no server to update from");
        return options;
    }

    /// <summary>
    /// Adds the servers next to the program and turns updates on, unless the player's options make this unnecessary. If
    /// there is no folder "web" next to the program, the game connects to the servers that its package names. If the
    /// folder exists but the server program is missing, the error is reported when the servers are started.
    /// </summary>
    /// <param name="folder">The folder of the game's program.</param>
    public Options WithDefaultServers(string folder)
    {
        // Only the loading scene connects to servers. The player may have chosen servers already.
        if (IsOffline || WebServer is not null || ServerCommand.Length > 0 || Scene != GlobalConstant.SCENE_LOADING)
            return this;
        string server = Path.Combine(folder, OperatingSystem.IsWindows() ? SERVER_PROGRAM + ".exe" : SERVER_PROGRAM);
        string web = Path.Combine(folder, "web");
        string package = PackagePath ?? Path.Combine(folder, "package");
        // Without the folder "web", the game updates itself from the servers that its package names.
        return this with
        {
            IsUpdating = true,
            ServerCommand = Directory.Exists(web) ? AddDataFolder([server, "--package", package, "--content", web]) : [],
        };
    }

    private static string[] AddDataFolder(string[] servers) => [.. servers, "--data", App.ServerPath];

    /// <summary>Returns the argument after an option, and moves the index there.</summary>
    private static string TakeValue(string[] args, ref int i)
    {
        string option = args[i];
        i++;
        return i < args.Length ? args[i] : throw new FormatException($"{option} needs a value");
    }

    /// <summary>Returns all arguments after "--servers": a program and its own options.</summary>
    private static string[] TakeRemaining(string[] args, ref int i)
    {
        string[] remaining = args[(i + 1)..];
        i = args.Length;
        return remaining.Length > 0 ? remaining : throw new FormatException("--servers needs a program to start");
    }

    private static Options ParseSize(Options options, string size)
    {
        if (size.Split('x') is [var w, var h] && TryParseLength(w, out int width) && TryParseLength(h, out int height))
            return options with { Width = width, Height = height, HasSize = true };
        throw new FormatException($"--size needs a size like 1280x720, not {size}");
    }

    private static int ParseMilliseconds(string time) =>
        int.TryParse(time, NumberStyles.None, CultureInfo.InvariantCulture, out int milliseconds)
        ? milliseconds
        : throw new FormatException($"--slow needs a number of milliseconds, not {time}");

    private static string ParseAddress(string server)
    {
        string address = $"http://{server}/";
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) || uri.PathAndQuery != "/" || uri.UserInfo != "")
            throw new FormatException($"--server needs an address like 127.0.0.1 or example.org:80, not {server}");
        bool hasPort = server.EndsWith($":{uri.Port}", StringComparison.Ordinal);
        return hasPort ? address : $"http://{uri.Host}:{DEFAULT_PORT}/";
    }

    /// <param name="text">The name of a test case, which may be followed by a colon and its values.</param>
    private static string ParseTestCase(string text)
    {
        string name = text.Split(':')[0];
        return CaseManager.HasCase(name) ? text : throw new FormatException($"there is no test case {name}");
    }

    /// <summary>
    /// Creates the folder at once. Otherwise the game would notice only later that it can't be created.
    /// </summary>
    private static string CreateFolder(string path)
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

    private static bool TryParseLength(string text, out int length) =>
        int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out length) &&
        length is >= MIN_SIZE and <= MAX_SIZE;
}

using System.Diagnostics;
using System.Globalization;
using System.Net;
using System.Net.Sockets;
using System.Runtime.InteropServices;
using System.Text;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>
/// Runs the local servers, or joins those that run already. The game starts this program and reads the first line of
/// its output, which says where the servers are and which process runs them.
/// </summary>
internal static class Program
{
    private const int LOGIN_PORT = 8001, LOGIC_PORT = 8888, WEB_PORT = 8010;
    /// <summary>
    /// The lowest number of attempts to reach other servers before the program gives up. A time limit isn't enough: on
    /// a busy machine, or one that was asleep, the time can pass without any attempt.
    /// </summary>
    private const int MIN_ATTEMPTS = 5;

    /// <summary>
    /// The longest time to wait until the server that uses the folder stops or answers. Nobody can play without the
    /// heroes in the folder.
    /// </summary>
    private static readonly TimeSpan mMaxWait = TimeSpan.FromSeconds(30);
    /// <summary>
    /// The longest time to wait for servers that friends may be using. The game can also be played without these
    /// servers.
    /// </summary>
    private static readonly TimeSpan mMaxWaitForFriends = mMaxWait / 3;
    /// <summary>How long to wait for a single answer. A server that is busy is asked again.</summary>
    private static readonly TimeSpan mAnswerTimeout = TimeSpan.FromSeconds(2);
    private static readonly TimeSpan mRetryDelay = TimeSpan.FromMilliseconds(100);

    private static async Task<int> Main(string[] args)
    {
        CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;
        // The first line of output contains the path of the heroes' folder, which can have any characters.
        Console.OutputEncoding = Encoding.UTF8;
        try
        {
            Options options = Options.Parse(args);
            if (options.WantsHelp)
                Console.WriteLine(Options.HELP);
            else if (options.Data is null)
                await Run(options, null);
            else
                await RunOrJoin(options.Data, options);
            return 0;
        }
        catch (FormatException e)
        {
            Console.Error.WriteLine($"kestrun-server: {e.Message}");
            return 2;
        }
        catch (Exception e) when (
            e is IOException or SocketException or InvalidDataException or UnauthorizedAccessException or JsonException)
        {
            Console.Error.WriteLine($"The servers can't start: {e.Message}");
            return 1;
        }
    }

    /// <summary>Runs the servers with the heroes in a folder, or joins the servers that already use it.</summary>
    private static async Task RunOrJoin(string folder, Options options)
    {
        long start = Stopwatch.GetTimestamp();
        for (int attempts = 1; ; attempts++)
        {
            if (attempts > 1)
                await Task.Delay(mRetryDelay);
            TimeSpan waited = Stopwatch.GetElapsedTime(start);

            using (DataFolder? data = DataFolder.LockIfFree(folder))
            {
                if (data is not null)
                {
                    // Only a game can join servers in other folders.
                    JoinResult result = options.GameProcessId is null
                        ? JoinResult.NoMatch
                        : await JoinServersInInnerFolders(folder, options);
                    bool canWait = waited < mMaxWaitForFriends || attempts < MIN_ATTEMPTS;
                    // Other servers haven't answered yet. Release the folder until the next attempt.
                    if (result is JoinResult.NoAnswer && canWait)
                        continue;
                    if (result is not JoinResult.Joined)
                        await Run(options, data);
                    return;
                }
            }

            // Another server is using the folder.
            JoinResult answer = await Join(folder, options);
            if (answer is JoinResult.Joined)
                return;
            if (answer is JoinResult.NoMatch)
            {
                string inner = DataFolder.GetInnerFolder(folder);
                Terminal.WriteLine($"Another copy of the game, with other content, is already using the heroes in {folder}. This copy " +
                    $"starts with the same heroes, but saves them in {inner} until all of its windows are closed.");
                await RunOrJoin(inner, options);
                return;
            }
            bool hasWaitedLongEnough = waited > mMaxWait && attempts >= MIN_ATTEMPTS;
            if (options.GameProcessId is null || hasWaitedLongEnough)
                throw new IOException($"another server is already using the heroes in {folder}; stop that server first");
        }
    }

    /// <summary>
    /// Joins servers that run in the folders inside a data folder, which itself is free. They belong to this copy of
    /// the game, and were started there because another copy was using the outer folder. That copy has been closed
    /// since, but friends may still be playing on the inner servers.
    /// </summary>
    /// <returns>
    /// <see cref="JoinResult.NoAnswer"/> if some servers don't answer yet, <see cref="JoinResult.NoMatch"/> if there are none to join.
    /// </returns>
    private static async Task<JoinResult> JoinServersInInnerFolders(string folder, Options options)
    {
        // Without any servers, there is no match either.
        var result = JoinResult.NoMatch;
        for (string inner = DataFolder.GetInnerFolder(folder); Directory.Exists(inner); inner = DataFolder.GetInnerFolder(inner))
        {
            // If the folder can be locked, no servers are using it.
            using DataFolder? free = DataFolder.LockIfFree(inner);
            if (free is not null)
                continue;
            JoinResult answer = await Join(inner, options);
            if (answer is JoinResult.Joined)
                return answer;
            // These servers may answer later, so the caller has to know about them.
            if (answer is JoinResult.NoAnswer)
                result = answer;
        }
        return result;
    }

    /// <summary>
    /// Adds this game to the servers that use a folder, if they serve the same copy of the game. Without a game, there is
    /// nothing to add.
    /// </summary>
    private static async Task<JoinResult> Join(string folder, Options options)
    {
        // Only a game can join, because the servers wait for the end of its process.
        if (options.GameProcessId is null)
            return JoinResult.NoAnswer;
        string? web = DataFolder.ReadAddresses(folder)?.Web;
        if (web is null)
            return JoinResult.NoAnswer;
        string? description = await SendRequest(HttpMethod.Get, $"{web}games");
        if (description is null)
            return JoinResult.NoAnswer;
        ServerInfo? servers = JsonConvert.DeserializeObject<ServerInfo>(description);
        if (servers is null)
            return JoinResult.NoAnswer;

        bool isSameVersion = servers.Print == PublishedVersion.OpenNewest(options.Package, options.Content).Fingerprint;
        // Servers also match if they serve an older version of the content in this folder. Then the game can still join
        // them, and the player receives a hint.
        if (!isSameVersion && servers.Folder != WebServer.GetGameId(options.Content))
            return JoinResult.NoMatch;
        string? confirmation = await SendRequest(HttpMethod.Post, $"{web}games/{options.GameProcessId}");
        if (confirmation is null)
            return JoinResult.NoAnswer;
        // Take the process ID from the answer: the file in the folder may still name the previous server's process.
        PrintAddress(web, servers.Process, folder);
        if (!isSameVersion)
        {
            Terminal.WriteLine("The game is already running, and its servers use an older version. " +
                "Close all windows of the game to see your changes online.");
        }
        return JoinResult.Joined;
    }

    /// <summary>Runs the servers until all games that use them have ended, or until the process gets a signal to stop.</summary>
    /// <param name="data">The folder with the heroes; null to keep them only in memory.</param>
    private static async Task Run(Options options, DataFolder? data)
    {
        string settingsPath = Path.Combine(options.Package, "platform.txt");
        JObject settings = JObject.Parse(File.ReadAllText(settingsPath));
        string sign = (string?)settings["defaultServerSign"] ??
            throw new InvalidDataException($"{settingsPath} has no \"defaultServerSign\", the signature that clients must send");
        PublishedVersion version = PublishedVersion.OpenNewest(options.Package, options.Content);
        PublishedVersion.SetCurrent(() => version);

        // Get the newest state of heroes that were also played in other copies of the game.
        foreach (string other in data?.OtherRolesPaths ?? [])
            RoleFiles.Import(data!.RolesPath, other);

        // Use the previous server's ports if possible. Games that have lost the connection to that server look for the
        // new one there.
        ServerAddresses? last = data?.LastAddresses;
        using LogFile? log = data is null ? null : new LogFile(data.LogPath);
        var games = new GameProcesses();
        var sessions = new Sessions();
        using LoginServer login = OpenServer(
            options.LoginPort, last?.LoginPort ?? LOGIN_PORT, port => new LoginServer(sessions, sign, port));
        using LogicServer logic = OpenServer(
            options.LogicPort, last?.LogicPort ?? LOGIC_PORT, port => new LogicServer(sessions, data?.RolesPath, port));
        string? content = options.Content;
        using WebServer? web = content is null ? null : OpenServer(
            options.WebPort, last?.WebPort ?? WEB_PORT, port => new WebServer(content, port) { Games = games });

        if (log is not null)
            login.Report = logic.Report = log.Write;
        web?.PublishServerList(login, logic);
        logic.AddBots(options.Crowd);
        // If no game has started the servers, they count as a game themselves, and so run until they are stopped.
        games.TryAdd(options.GameProcessId ?? Environment.ProcessId);

        int webPort = web is null ? 0 : new Uri(web.Address).Port;
        data?.WriteAddresses(new(Environment.ProcessId, web?.Address, webPort, login.Port, logic.Port));
        log?.Write($"The servers have started: login on port {login.Port}, game on port {logic.Port}, files at {web?.Address}");
        PrintAddress(web?.Address ?? $"ports {login.Port} and {logic.Port}", Environment.ProcessId, data?.Location);
        // The first answer of a web server takes 0.2 seconds. Use the time while the game is still opening its window.
        if (web is not null)
            _ = SendRequest(HttpMethod.Get, $"{web.Address}static/md5/first.json");

        var stop = new TaskCompletionSource();
        using PosixSignalRegistration terminate = PosixSignalRegistration.Create(PosixSignal.SIGTERM, Stop);
        // If a game has started the servers, closing its terminal must not stop them: other games may be using them too.
        Action<PosixSignalContext> onTerminalSignal = options.GameProcessId is null ? Stop : Ignore;
        using PosixSignalRegistration interrupt = PosixSignalRegistration.Create(PosixSignal.SIGINT, onTerminalSignal);
        using PosixSignalRegistration hangUp = PosixSignalRegistration.Create(PosixSignal.SIGHUP, onTerminalSignal);
        await Task.WhenAny(games.AllEnded, stop.Task);
        log?.Write("The servers are stopping");

        void Stop(PosixSignalContext signal)
        {
            signal.Cancel = true;
            stop.TrySetResult();
        }

        static void Ignore(PosixSignalContext signal) => signal.Cancel = true;
    }

    /// <summary>Prints the first line of the output, which the game reads.</summary>
    private static void PrintAddress(string address, int process, string? folder)
    {
        string heroes = folder is null ? "" : $", heroes in {folder}";
        Console.WriteLine($"The servers are at {address}, process {process}{heroes}");
    }

    /// <summary>
    /// Opens a server at its usual port, or at any free one if that is taken. If the command line names a port, only
    /// that one is tried.
    /// </summary>
    /// <param name="requestedPort">The port from the command line; null if there is none.</param>
    /// <param name="open">Opens the server at a port. Port 0 stands for any free one.</param>
    private static T OpenServer<T>(int? requestedPort, int usualPort, Func<int, T> open)
    {
        try
        {
            if (requestedPort is null && !IsPortFree(usualPort))
                return open(0);
            return open(requestedPort ?? usualPort);
        }
        catch (Exception e) when (e is SocketException or IOException { InnerException.InnerException: SocketException })
        {
            if (requestedPort is not null)
                throw new IOException($"port {requestedPort} can't be used ({e.Message}); choose another one", e);
            // Another program may have taken the port since the check in IsPortFree.
            return open(0);
        }
    }

    private static bool IsPortFree(int port)
    {
        try
        {
            using var test = new TcpListener(IPAddress.Loopback, port);
            test.Start();
            return true;
        }
        catch (SocketException)
        {
            return false;
        }
    }

    /// <summary>Sends a request to other servers.</summary>
    /// <returns>The text of the answer; null if the servers are stopping or can't answer yet.</returns>
    private static async Task<string?> SendRequest(HttpMethod method, string address)
    {
        // The proxy that the player may need for the internet can't reach this machine.
        using var client = new HttpClient(new SocketsHttpHandler { UseProxy = false }) { Timeout = mAnswerTimeout };
        try
        {
            using HttpResponseMessage answer = await client.SendAsync(new HttpRequestMessage(method, address));
            return answer.IsSuccessStatusCode ? await answer.Content.ReadAsStringAsync() : null;
        }
        // If a connection is closed right after it was opened, the SocketException comes without an
        // HttpRequestException around it.
        catch (Exception e) when (e is HttpRequestException or TaskCanceledException or SocketException)
        {
            return null;
        }
    }

    /// <summary>The result of an attempt to join servers that already run.</summary>
    private enum JoinResult
    {
        /// <summary>The servers are stopping, or don't answer yet.</summary>
        NoAnswer,
        /// <summary>The servers belong to another copy of the game, or there are none.</summary>
        NoMatch,
        /// <summary>The servers now run for this game too.</summary>
        Joined,
    }
}

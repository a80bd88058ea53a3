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
/// Runs the local servers until they are stopped. The game starts it. Its first line tells where they are, and which
/// process runs them.
/// </summary>
internal static class Program
{
    private const int LOGIN_PORT = 8001, LOGIC_PORT = 8888, WEB_PORT = 8010;
    /// <summary>So often others are asked at least: on a busy machine, or one that slept, time passes without any question.</summary>
    private const int FEWEST_QUESTIONS = 5;

    /// <summary>For other servers to end, or to come up so far that they can be asked. Without their heroes nobody plays.</summary>
    private static readonly TimeSpan mPatience = TimeSpan.FromSeconds(30);
    /// <summary>For friends elsewhere, without whom one can play.</summary>
    private static readonly TimeSpan mPatienceWithFriends = mPatience / 3;
    /// <summary>For one answer. Whoever is busy is asked again.</summary>
    private static readonly TimeSpan mLongestAnswer = TimeSpan.FromSeconds(2);
    private static readonly TimeSpan mPause = TimeSpan.FromMilliseconds(100);

    private static async Task<int> Main(string[] args)
    {
        CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;
        // The game reads where the heroes are, which may lie in a folder with any letters.
        Console.OutputEncoding = Encoding.UTF8;
        try
        {
            Options options = Options.Parse(args);
            if (options.WantsHelp)
                Console.WriteLine(Options.HELP);
            else if (options.Data is null)
                await Run(options, null);
            else
                await RunIn(options.Data, options);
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

    /// <summary>Plays with the heroes of a folder, or joins the servers that do so already.</summary>
    private static async Task RunIn(string folder, Options options)
    {
        long start = Stopwatch.GetTimestamp();
        for (int questions = 1; ; questions++, await Task.Delay(mPause))
        {
            TimeSpan waited = Stopwatch.GetElapsedTime(start);
            using (DataFolder? data = DataFolder.TryTake(folder))
            {
                if (data is not null)
                {
                    Joined beside = options.Game is null ? Joined.Strangers : await JoinBeside(folder, options);
                    // Until they answer, the folder is free for others.
                    if (beside is Joined.Nobody && (waited < mPatienceWithFriends || questions < FEWEST_QUESTIONS))
                        continue;
                    if (beside is not Joined.Friends)
                        await Run(options, data);
                    return;
                }
            }
            switch (await Join(folder, options))
            {
                case Joined.Friends:
                    return;
                case Joined.Strangers:
                    string other = DataFolder.Beside(folder);
                    Terminal.Tell($"Another copy of the game, with other content, is played with the heroes in {folder}. " +
                        $"Until all windows of this one are closed, it has them once more in {other}.");
                    await RunIn(other, options);
                    return;
            }
            if (options.Game is null || waited > mPatience && questions >= FEWEST_QUESTIONS)
                throw new IOException($"another server plays with the heroes in {folder}");
        }
    }

    /// <summary>
    /// The other copy that had a folder has been closed. Who came to this one before still plays beside it, and friends are to
    /// meet him there.
    /// </summary>
    /// <returns>Nobody when there are servers that don't answer yet, strangers when there are no others.</returns>
    private static async Task<Joined> JoinBeside(string folder, Options options)
    {
        var found = Joined.Strangers;
        for (string beside = DataFolder.Beside(folder); Directory.Exists(beside); beside = DataFolder.Beside(beside))
        {
            using DataFolder? free = DataFolder.TryTake(beside);
            if (free is not null)
                continue;
            Joined answer = await Join(beside, options);
            if (answer is Joined.Friends)
                return answer;
            if (answer is Joined.Nobody)
                found = answer;
        }
        return found;
    }

    /// <summary>Asks the servers that have a folder to stay for one more game, if they play the same.</summary>
    private static async Task<Joined> Join(string folder, Options options)
    {
        if (options.Game is not { } game || DataFolder.Find(folder)?.Web is not { } web ||
            await Send(HttpMethod.Get, $"{web}games") is not { } answer || JsonConvert.DeserializeObject<Played>(answer) is not { } played)
            return Joined.Nobody;
        bool isSame = played.Print == Published.Open(options.Package, options.Content).Print;
        if (!isSame && played.Folder != WebServer.NameOf(options.Content))
            return Joined.Strangers;
        if (await Send(HttpMethod.Post, $"{web}games/{game}") is null)
            return Joined.Nobody;
        // Those that have just taken the place of others may not have written down yet that they did.
        Tell(web, played.Process, folder);
        if (!isSame)
            Terminal.Tell("Somebody plays already: changed content and servers count online once all games are closed.");
        return Joined.Friends;
    }

    private static async Task Run(Options options, DataFolder? data)
    {
        JObject settings = JObject.Parse(File.ReadAllText(Path.Combine(options.Package, "platform.txt")));
        string sign = (string?)settings["defaultServerSign"] ??
            throw new InvalidDataException("platform.txt has no \"defaultServerSign\"");
        Published version = Published.Open(options.Package, options.Content);
        Published.Choose(() => version);

        foreach (string other in data?.OtherRoles ?? [])
            RoleFiles.Learn(data!.Roles, other);

        // Games that lost their servers look for the new ones where the old ones were.
        Whereabouts? last = data?.Last;
        using Logbook? log = data is null ? null : new Logbook(data.Log);
        var games = new Games();
        var sessions = new Sessions();
        using LoginServer login = OpenAt(
            options.LoginPort, last?.LoginPort ?? LOGIN_PORT, port => new LoginServer(sessions, sign, port));
        using LogicServer logic = OpenAt(
            options.LogicPort, last?.LogicPort ?? LOGIC_PORT, port => new LogicServer(sessions, data?.Roles, port));
        using WebServer? web = options.Content is not { } content ? null : OpenAt(
            options.WebPort, last?.WebPort ?? WEB_PORT, port => new WebServer(content, port) { Games = games });
        if (log is not null)
            login.Report = logic.Report = log.Write;
        web?.ListServers(login, logic);
        logic.Invite(options.Crowd);
        games.Join(options.Game ?? Environment.ProcessId);
        int webPort = web is null ? 0 : new Uri(web.Address).Port;
        data?.Announce(new(Environment.ProcessId, web?.Address, webPort, login.Port, logic.Port));
        log?.Write($"The servers begin: login on port {login.Port}, game on port {logic.Port}, files at {web?.Address}");
        Tell(web?.Address ?? $"ports {login.Port} and {logic.Port}", Environment.ProcessId, data?.Location);
        // Its first answer takes a fifth of a second, which goes by while the game is still opening its window.
        if (web is not null)
            _ = Send(HttpMethod.Get, $"{web.Address}static/md5/first.json");

        var stop = new TaskCompletionSource();
        using PosixSignalRegistration terminate = PosixSignalRegistration.Create(PosixSignal.SIGTERM, Stop);
        // Closing the terminal of one game concerns the servers only if nobody else plays.
        Action<PosixSignalContext> leave = options.Game is null ? Stop : signal => signal.Cancel = true;
        using PosixSignalRegistration interrupt = PosixSignalRegistration.Create(PosixSignal.SIGINT, leave);
        using PosixSignalRegistration hangUp = PosixSignalRegistration.Create(PosixSignal.SIGHUP, leave);
        await Task.WhenAny(games.End, stop.Task);
        log?.Write("The servers end");

        void Stop(PosixSignalContext signal)
        {
            signal.Cancel = true;
            stop.TrySetResult();
        }
    }

    private static void Tell(string place, int process, string? folder) =>
        Console.WriteLine($"The servers are at {place}, process {process}{(folder is null ? "" : $", heroes in {folder}")}");

    /// <summary>Opens a server at its usual port, or at any where another program has that. Who names one gets that or none.</summary>
    private static T OpenAt<T>(int? named, int usual, Func<int, T> open)
    {
        try
        {
            if (named is null && !IsFree(usual))
                return open(0);
            return open(named ?? usual);
        }
        catch (Exception e) when (e is SocketException or IOException { InnerException.InnerException: SocketException })
        {
            // Somebody may have taken it just now.
            return named is null ? open(0) : throw new IOException($"port {named} can't be had ({e.Message})", e);
        }
    }

    private static bool IsFree(int port)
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

    /// <returns>Null if the servers there are about to end, or can't be asked yet.</returns>
    private static async Task<string?> Send(HttpMethod method, string address)
    {
        // Whatever proxy the player needs for the world outside knows nothing of this machine.
        using var client = new HttpClient(new SocketsHttpHandler { UseProxy = false }) { Timeout = mLongestAnswer };
        try
        {
            using HttpResponseMessage answer = await client.SendAsync(new HttpRequestMessage(method, address));
            return answer.IsSuccessStatusCode ? await answer.Content.ReadAsStringAsync() : null;
        }
        // A connection that is cut as soon as it stands fails without a wrapping.
        catch (Exception e) when (e is HttpRequestException or TaskCanceledException or SocketException)
        {
            return null;
        }
    }

    private enum Joined
    {
        /// <summary>They are about to end, or not there yet.</summary>
        Nobody,
        /// <summary>They play other content.</summary>
        Strangers,
        Friends,
    }
}

using System.Collections;
using System.Diagnostics;
using System.Text;
using System.Text.RegularExpressions;
using Engine;
using Kestrun.Game;

namespace Kestrun.Desktop;

/// <summary>
/// This machine's servers, as long as the game runs: it starts them, or joins those of another game, and does so again when
/// they have ended. Heroes outlive them, so a reconnect finds all as it was.
/// </summary>
internal sealed partial class LocalServers : Behaviour
{
    /// <summary>Those that end again at once, so often in so many seconds, are started only when somebody needs them.</summary>
    private const int MOST_ENDS = 5;
    private const float SOON = 30;

    /// <summary>Begins to look for them. They may take a moment, in which the window opens.</summary>
    /// <param name="command">Starts them, or finds those that run, and says where they are.</param>
    public static Task<Running?> Begin(string[] command) => Task.Run(() => Find(command));

    /// <summary>Looks after them from now on. Until they run, the game goes as far as it can without them.</summary>
    /// <param name="command">Starts them, or tries to.</param>
    public static void Keep(Task<Running?> servers, string[] command)
    {
        var home = new SceneObject(nameof(LocalServers));
        Persist(home);
        var keeper = home.AddComponent<LocalServers>();
        keeper.StartRoutine(Watch(servers, command));
    }

    private static IEnumerator Watch(Task<Running?> start, string[] command)
    {
        while (GlobalContext.platformManager == null)
            yield return null;
        PlatformManager platform = GlobalContext.platformManager;
        var ends = new Queue<double>();
        platform.areServersGone = true;
        while (true)
        {
            while (!start.IsCompleted)
                yield return null;
            platform.areServersWanted = false;
            bool isWorthwhile = false;
            if (start.Result is { } servers)
            {
                platform.MoveServers(GlobalContext.webServer!);
                platform.areServersGone = false;
                Task end = servers.Process.WaitForExitAsync();
                while (!end.IsCompleted)
                    yield return null;
                platform.areServersGone = true;
                servers.Process.Dispose();
                command = servers.Command;
                Log.Warning("This machine's servers have ended.");
                ends.Enqueue(Time.RealNow);
                isWorthwhile = ends.Count <= MOST_ENDS || Time.RealNow - ends.Dequeue() > SOON;
            }
            // Otherwise only when somebody needs them.
            while (!isWorthwhile && !platform.areServersWanted)
                yield return null;
            start = Begin(command);
        }
    }

    /// <returns>Whoever runs them; null when they can't start, which they explain in the terminal.</returns>
    private static async Task<Running?> Find(string[] command)
    {
        try
        {
            var start = new ProcessStartInfo(command[0], [.. command[1..], "--until", $"{Environment.ProcessId}"])
            {
                RedirectStandardOutput = true,
                StandardOutputEncoding = Encoding.UTF8,
                CreateNoWindow = true,
            };
            using Process starter = Process.Start(start)!;
            if (Place().Match(await starter.StandardOutput.ReadLineAsync() ?? "") is not { Success: true } place)
                return null;
            GlobalContext.webServer = place.Groups[1].Value;
            return new(Process.GetProcessById(int.Parse(place.Groups[2].Value)), In(place.Groups[3].Value, command));
        }
        // Whatever it is, the player can have them tried again.
        catch (Exception e)
        {
            Log.Warning($"This machine's servers can't be started: {e.Message}");
            return null;
        }
    }

    /// <summary>Other servers may have the heroes' usual folder. Those that come after these go on where they were.</summary>
    private static string[] In(string folder, string[] command)
    {
        int option = Array.IndexOf(command, "--data");
        return folder == "" || option < 0 ? command : [.. command[..(option + 1)], folder, .. command[(option + 2)..]];
    }

    [GeneratedRegex(@"(http://\S+), process (\d+)(?:, heroes in (.+))?")]
    private static partial Regex Place();

    /// <summary>Servers that run.</summary>
    /// <param name="Command">Starts such as them again.</param>
    internal sealed record Running(Process Process, string[] Command);
}

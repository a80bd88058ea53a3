using System.Collections;
using System.Diagnostics;
using System.Text;
using System.Text.RegularExpressions;
using Engine;
using Kestrun.Game;

namespace Kestrun.Desktop;

/// <summary>
/// Keeps the game's local servers running. It starts them, or uses those that another running game has started, and
/// restarts them when they have ended. The servers save the heroes, so the heroes are unchanged after a restart.
/// </summary>
internal sealed partial class LocalServers : Behaviour
{
    /// <summary>
    /// If the servers end more than this many times within <see cref="QUICK_END_SECONDS"/> seconds, they are only
    /// started again when the game requests them, for example to connect.
    /// </summary>
    private const int MAX_QUICK_ENDS = 5;
    private const float QUICK_END_SECONDS = 30;

    /// <summary>Starts the servers in the background, so that the window can open at the same time.</summary>
    /// <param name="command">The command line that starts the servers, or finds running ones, and prints their
    /// address.</param>
    public static Task<RunningServers?> StartAsync(string[] command) => Task.Run(() => StartOrJoinAsync(command));

    /// <summary>
    /// Restarts the servers whenever they have ended. Until they run, the game starts as far as it can without them.
    /// </summary>
    /// <param name="servers">The first start of the servers. It may still be running, or have failed.</param>
    /// <param name="command">The command line that starts the servers again.</param>
    public static void KeepRunning(Task<RunningServers?> servers, string[] command)
    {
        var sceneObject = new SceneObject(nameof(LocalServers));
        Persist(sceneObject);
        var component = sceneObject.AddComponent<LocalServers>();
        component.StartRoutine(RestartWhenEnded(servers, command));
    }

    private static IEnumerator RestartWhenEnded(Task<RunningServers?> start, string[] command)
    {
        while (GlobalContext.platformManager == null)
            yield return null;
        PlatformManager platform = GlobalContext.platformManager;
        // The times at which the servers have ended recently.
        var endTimes = new Queue<double>();
        platform.areLocalServersDown = true;
        while (true)
        {
            while (!start.IsCompleted)
                yield return null;
            platform.areLocalServersRequested = false;
            bool mustWaitForRequest = true;
            if (start.Result is { } servers)
            {
                platform.SetServerAddress(GlobalContext.webServer!);
                platform.areLocalServersDown = false;
                Task end = servers.Process.WaitForExitAsync();
                while (!end.IsCompleted)
                    yield return null;

                platform.areLocalServersDown = true;
                servers.Process.Dispose();
                command = servers.Command;
                Log.Warning("The local servers have ended.");
                endTimes.Enqueue(Time.RealNow);
                // Restart the servers at once, unless they have ended too often in a short time.
                mustWaitForRequest = false;
                if (endTimes.Count > MAX_QUICK_ENDS)
                {
                    double oldestEndTime = endTimes.Dequeue();
                    mustWaitForRequest = Time.RealNow - oldestEndTime <= QUICK_END_SECONDS;
                }
            }
            // After too many quick ends, or a failed start, wait until the game requests the servers.
            while (mustWaitForRequest && !platform.areLocalServersRequested)
                yield return null;
            start = StartAsync(command);
        }
    }

    /// <returns>The running servers; null if they can't be started. The server program writes the reason to the
    /// terminal.</returns>
    private static async Task<RunningServers?> StartOrJoinAsync(string[] command)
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
            string firstLine = await starter.StandardOutput.ReadLineAsync() ?? "";
            Match output = GetOutputPattern().Match(firstLine);
            if (!output.Success)
                return null;
            string address = output.Groups[1].Value, processId = output.Groups[2].Value, dataFolder = output.Groups[3].Value;
            GlobalContext.webServer = address;
            return new(Process.GetProcessById(int.Parse(processId)), WithDataFolder(dataFolder, command));
        }
        // All errors are handled in the same way, because the player can let the game try again.
        catch (Exception e)
        {
            Log.Warning($"The local servers can't be started: {e.Message}");
            return null;
        }
    }

    /// <summary>
    /// Returns the command with the data folder that the servers really use. It differs from the folder in the command
    /// if other servers were already using that one. After a restart, the servers need the same folder, because it
    /// contains the heroes.
    /// </summary>
    private static string[] WithDataFolder(string folder, string[] command)
    {
        int option = Array.IndexOf(command, "--data");
        if (folder == "" || option < 0)
            return command;
        string[] changed = [.. command];
        changed[option + 1] = folder;
        return changed;
    }

    [GeneratedRegex(@"(http://\S+), process (\d+)(?:, heroes in (.+))?")]
    private static partial Regex GetOutputPattern();

    /// <summary>Servers that are running.</summary>
    /// <param name="Command">The command line that starts servers with the same heroes again.</param>
    internal sealed record RunningServers(Process Process, string[] Command);
}

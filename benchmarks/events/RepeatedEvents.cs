using System.Diagnostics;
using System.Security.Cryptography;
using System.Text;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// Sends the client the same long series of events of a crowd again and again:
/// dotnet run -c Release --project benchmarks -- story 15 10. The first number is the duration in minutes, the second one that of
/// the repetitions. Each time the client must have the same state as the server at the end, and the memory in use must
/// not grow.
/// </summary>
internal static class RepeatedEvents
{
    private const int PLAYERS = 100;
    private const int MONSTERS = 100;

    public static int Run(int minutes, int repetitions)
    {
        TextWriter console = Console.Out;
        Console.SetOut(TextWriter.Null);
        using var scene = new EventScene();
        string? firstState = null;
        for (int i = 1; i <= repetitions; i++)
        {
            var events = new RandomEvents(seed: 7, PLAYERS, MONSTERS, scene.Server);
            long start = Stopwatch.GetTimestamp();
            events.Send(minutes * 60, scene.Step);
            scene.Until(() => scene.Scene.GetAOICacheCount() == 0);
            // The client removes one entity in each frame.
            for (int frame = 0; frame < PLAYERS + MONSTERS; frame++)
                scene.Step();
            TimeSpan elapsed = Stopwatch.GetElapsedTime(start);

            string state = events.GetClientState(scene.Scene);
            firstState ??= state;
            if (state != events.GetExpectedState() || state != firstState)
            {
                console.WriteLine($"The client has the state\n{state}\nbut the server has\n{events.GetExpectedState()}");
                return 1;
            }
            scene.ChangeScene();
            console.WriteLine($"{i,3}: {elapsed.TotalSeconds:F1} s, the state {GetShortHash(state)} is correct, " +
                $"{GC.GetTotalMemory(forceFullCollection: true) / 1024:N0} KB in use");
        }
        return 0;
    }

    private static string GetShortHash(string text) => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(text)))[..8];
}

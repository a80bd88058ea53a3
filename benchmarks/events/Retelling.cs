using System.Diagnostics;
using System.Security.Cryptography;
using System.Text;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// Tells the client the same long story of a crowd again and again. Each time it must know in the end what the server
/// does, and keep no memory: dotnet run -c Release --project benchmarks -- story 15 10
/// </summary>
internal static class Retelling
{
    private const int PLAYERS = 100;
    private const int BEASTS = 100;

    public static int Run(int minutes, int times)
    {
        TextWriter console = Console.Out;
        Console.SetOut(TextWriter.Null);
        using var place = new EventScene();
        string? end = null;
        for (int time = 1; time <= times; time++)
        {
            var events = new RandomEvents(seed: 7, PLAYERS, BEASTS, place.Server);
            long start = Stopwatch.GetTimestamp();
            events.Send(minutes * 60, place.Step);
            place.Until(() => place.Scene.GetAOICacheCount() == 0);
            // Those who were sent away go one by one.
            for (int i = 0; i < PLAYERS + BEASTS; i++)
                place.Step();
            TimeSpan taken = Stopwatch.GetElapsedTime(start);
            string news = events.GetClientState(place.Scene);
            if (news != events.GetExpectedState() || news != (end ??= news))
            {
                console.WriteLine($"The client knows\n{news}\nbut the truth is\n{events.GetExpectedState()}");
                return 1;
            }
            place.ChangeScene();
            console.WriteLine($"{time,3}: {taken.TotalSeconds:F1} s, the end {Sign(news)} is right, " +
                $"{GC.GetTotalMemory(forceFullCollection: true) / 1024:N0} KB held");
        }
        return 0;
    }

    private static string Sign(string text) => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(text)))[..8];
}

using Kestrun.Journeys;

namespace Kestrun.Benchmarks;

/// <summary>
/// What chance lets three players do at once, each with a whole client: dotnet run -c Release --project benchmarks -- friends 100.
/// Tells after how many stories all agree on where everybody is, and everybody can go on.
/// </summary>
internal static class Companions
{
    /// <summary>Then others come, so that a story that goes wrong doesn't spoil all that follow.</summary>
    private const int TOGETHER = 10;

    public static int Run(int count)
    {
        int good = 0;
        for (int first = 1; first <= count; first += TOGETHER)
        {
            using var friends = new Friends(first);
            foreach (string name in (string[])["Wren", "Anna", "Mira"])
                friends.Invite(name);
            for (int seed = first; seed < first + TOGETHER && seed <= count; seed++)
            {
                var story = new Story(friends, seed);
                string wrong = story.Play();
                good += wrong == "" ? 1 : 0;
                if (wrong != "")
                    Console.WriteLine($"{seed}: {wrong}\n  After {story.Told}.");
            }
        }
        Console.WriteLine($"{good} of {count} stories end well.");
        return good == count ? 0 : 1;
    }
}

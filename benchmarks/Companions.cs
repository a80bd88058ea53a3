using Kestrun.Journeys;

namespace Kestrun.Benchmarks;

/// <summary>
/// What chance lets three players do at once, each with a whole client: dotnet run -c Release --project benchmarks -- friends 1 25.
/// Tells after which of the stories with these numbers somebody isn't where others have him, or can't go on, as short as it can be.
/// </summary>
internal sealed class Companions : IDisposable
{
    /// <summary>Those who have come to no harm yet.</summary>
    private Friends? mFriends;

    public static int Run(int first, int last)
    {
        using var run = new Companions();
        int bad = 0;
        for (int seed = first; seed <= last; seed++)
        {
            if (run.Tell(seed) is not { } fault)
                continue;
            bad++;
            Console.WriteLine($"{seed}: {fault}");
            run.Shrink(seed);
        }
        int count = last - first + 1;
        Console.WriteLine($"{count - bad} of {count} stories end well.");
        return bad;
    }

    public void Dispose() => mFriends?.Dispose();

    /// <param name="told">Those of its deeds that happen; null for all.</param>
    /// <returns>What is wrong at its end, and what happened until then; null when all is well.</returns>
    private string? Tell(int seed, IReadOnlyCollection<int>? told = null)
    {
        var story = new Story(mFriends ??= Invite(), seed, told);
        string wrong = story.Play();
        if (wrong == "")
            return null;
        // What is wrong with these would spoil all that follow.
        mFriends.Dispose();
        mFriends = null;
        return $"{wrong}\n    After: {story}.";
    }

    /// <summary>Leaves out what has nothing to do with it.</summary>
    private void Shrink(int seed)
    {
        List<int> told = [.. Enumerable.Range(0, new Story(mFriends ??= Invite(), seed).Length)];
        string? fault = Tell(seed, told);
        for (int part = told.Count / 2; part > 0 && fault is not null; part /= 2)
        {
            for (int start = 0; start + part <= told.Count;)
            {
                List<int> shorter = [.. told[..start], .. told[(start + part)..]];
                if (Tell(seed, shorter) is { } same)
                    (told, fault) = (shorter, same);
                else
                    start += part;
            }
        }
        Console.WriteLine(fault ?? "    It ends well with others, who have done nothing before.");
    }

    private static Friends Invite()
    {
        var friends = new Friends(seed: 1);
        foreach (string name in (string[])["Wren", "Anna", "Mira"])
            friends.Invite(name);
        return friends;
    }
}

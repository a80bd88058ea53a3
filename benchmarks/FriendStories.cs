using Kestrun.Journeys;

namespace Kestrun.Benchmarks;

/// <summary>
/// Random stories of three players at the same time, each with a client of its own:
/// dotnet run -c Release --project benchmarks -- friends 1 25. The two numbers are the first and the last seed. A story fails
/// if at its end the players see each other at different positions, or one of them can't continue. The shortest version
/// of each failed story is printed.
/// </summary>
internal sealed class FriendStories : IDisposable
{
    /// <summary>The players; null after a failed story, because they could spoil the next one.</summary>
    private MultiplayerGame? mFriends;

    public static int Run(int firstSeed, int lastSeed)
    {
        using var run = new FriendStories();
        int failed = 0;
        for (int seed = firstSeed; seed <= lastSeed; seed++)
        {
            string? fault = run.Play(seed);
            if (fault is null)
                continue;
            failed++;
            Console.WriteLine($"{seed}: {fault}");
            run.PrintShortestVersion(seed);
        }
        int count = lastSeed - firstSeed + 1;
        Console.WriteLine($"{count - failed} of {count} stories succeeded.");
        return failed;
    }

    public void Dispose() => mFriends?.Dispose();

    /// <param name="actions">The numbers of the actions that are played; null for all of them.</param>
    /// <returns>What is wrong at the end, and the story; null if the story succeeded.</returns>
    private string? Play(int seed, IReadOnlyCollection<int>? actions = null)
    {
        mFriends ??= CreateFriends();
        var story = new RandomGroupStory(mFriends, seed, actions);
        string fault = story.PlayAndCheck();
        if (fault == "")
            return null;
        mFriends.Dispose();
        mFriends = null;
        return $"{fault}\n    After: {story}.";
    }

    /// <summary>
    /// Prints a story without the actions that aren't needed to make it fail. Tries to leave out half of the actions at
    /// once, then a quarter, and so on.
    /// </summary>
    private void PrintShortestVersion(int seed)
    {
        mFriends ??= CreateFriends();
        List<int> actions = [.. Enumerable.Range(0, new RandomGroupStory(mFriends, seed).ActionCount)];
        string? fault = Play(seed, actions);
        for (int count = actions.Count / 2; count > 0 && fault is not null; count /= 2)
        {
            int start = 0;
            while (start + count <= actions.Count)
            {
                List<int> fewerActions = [.. actions[..start], .. actions[(start + count)..]];
                string? newFault = Play(seed, fewerActions);
                if (newFault is null)
                {
                    // The story needs these actions to fail.
                    start += count;
                    continue;
                }
                actions = fewerActions;
                fault = newFault;
            }
        }
        Console.WriteLine(fault ?? "    The story succeeds with new players, so an earlier story has caused the fault.");
    }

    private static MultiplayerGame CreateFriends()
    {
        var friends = new MultiplayerGame(seed: 1);
        foreach (string name in (string[])["Wren", "Anna", "Mira"])
            friends.Join(name);
        return friends;
    }
}

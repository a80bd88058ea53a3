using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Journeys;
using Kestrun.Server;

namespace Kestrun.Benchmarks;

/// <summary>
/// Two clients look on while they and eight others play together: dotnet run -c Release --project benchmarks -- onlookers 5.
/// Tells how often somebody jumped, slid, ran on the spot or was missing on one of the screens in so many minutes, and how far he
/// was from where the server had him.
/// </summary>
internal sealed class Onlookers
{
    private const int GUESTS = 8;
    private const int RATE = 30;
    /// <summary>Metres in a frame that nobody goes, and that one goes who moves at all.</summary>
    private const float LEAP = 0.6f;
    private const float STEP = 0.03f;
    /// <summary>Frames for which something has to last to be seen.</summary>
    private const int NOTICED = 10;

    private readonly Friends mFriends = new(seed: 1);
    private readonly Dictionary<(Friend, long), (Vector3 Place, int Frames, string Fault)> mSeen = [];
    private readonly SortedDictionary<string, int> mFaults = [];
    private readonly List<float> mAway = [];

    public static int Run(int minutes)
    {
        var run = new Onlookers();
        using Friends friends = run.mFriends;
        friends.Invite(GUESTS);
        Friend[] all = [friends.Invite("Wren"), friends.Invite("Anna")];
        var dice = new Random(1);
        Key[] ways = [Key.W, Key.A, Key.S, Key.D];
        friends.EachFrame = () => Array.ForEach(all, run.LookOn);
        for (int second = 0; second < minutes * 60; second++)
        {
            Key[] held = [.. all.Select(_ => ways[dice.Next(ways.Length)])];
            for (int i = 0; i < all.Length; i++)
                all[i].Press(held[i], down: second % 3 == i);
            friends.Step(RATE);
            for (int i = 0; i < all.Length; i++)
                all[i].Press(held[i], down: false);
        }
        run.mAway.Sort();
        IEnumerable<string> faults = run.mFaults.Select(fault => $"{fault.Key} {fault.Value}");
        Console.WriteLine($"{minutes} minutes, {run.mAway.Count} looks; {string.Join(", ", faults)}");
        Console.WriteLine($"away from where the server had him: half of the time {run.mAway[run.mAway.Count / 2]:F2} m, " +
            $"one time in a hundred {run.mAway[^(run.mAway.Count / 100 + 1)]:F2} m, at most {run.mAway[^1]:F2} m");
        return run.mFaults.Count;
    }

    private void LookOn(Friend friend)
    {
        Dictionary<long, Vector3> real = [];
        mFriends.Touch(world =>
        {
            foreach (Hero hero in world.Home.Beings.OfType<Hero>())
                real[hero.Id] = hero.Position;
        });
        var looks = friend.Look([.. real.Keys]);
        foreach ((long id, Vector3 place, int state, bool isShown) in looks)
        {
            mAway.Add(((real[id] - place) with { Y = 0 }).Length());
            (Vector3 last, int frames, string before) = mSeen.GetValueOrDefault((friend, id), (place, 0, ""));
            float way = ((place - last) with { Y = 0 }).Length();
            string fault = !isShown ? "missing"
                : way > LEAP ? "jumps"
                : way > STEP && state is (State.STAND or State.SHOW or State.EMOJI) ? "slides"
                : way == 0 && state == State.RUN ? "runs on the spot" : "";
            frames = fault == before ? frames + 1 : 1;
            if (fault == "jumps" || fault != "" && frames == NOTICED)
                mFaults[fault] = mFaults.GetValueOrDefault(fault) + 1;
            mSeen[(friend, id)] = (place, frames, fault);
        }
        // Who isn't in the picture may be anywhere when he comes back.
        HashSet<long> now = [.. looks.Select(seen => seen.Id)];
        foreach ((Friend, long) gone in mSeen.Keys.Where(key => key.Item1 == friend && !now.Contains(key.Item2)).ToArray())
            mSeen.Remove(gone);
    }
}

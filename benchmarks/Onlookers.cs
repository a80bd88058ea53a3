using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Journeys;
using Kestrun.Server;

namespace Kestrun.Benchmarks;

/// <summary>
/// Two clients look on while they and eight others play together among the valley's beasts:
/// dotnet run -c Release --project benchmarks -- onlookers 5. Tells how often somebody jumped, slid, ran on the spot or was missing on
/// one of the screens in so many minutes, and how far he was from where the server had him.
/// </summary>
internal sealed class Onlookers : IDisposable
{
    private const int GUESTS = 8;
    private const int SECOND = 30;
    /// <summary>Metres in a frame that nobody goes, and that one goes who moves at all.</summary>
    private const float LEAP = 0.6f;
    private const float STEP = 0.03f;
    /// <summary>Frames for which something has to last to be seen. Newcomers need some for their models.</summary>
    private const int NOTICED = 10;
    private const int LONG = 2 * SECOND;

    private readonly Friends mFriends = new(seed: 1);
    private readonly Friend[] mLookers;
    private readonly Dictionary<long, Real> mReal = [];
    private readonly Dictionary<(Friend, long), Seen> mSeen = [];
    private readonly SortedDictionary<string, int> mFaults = [];
    private readonly List<float> mAway = [], mAwayAtRest = [];

    private Onlookers()
    {
        mFriends.Invite(GUESTS);
        mLookers = [mFriends.Invite("Wren"), mFriends.Invite("Anna")];
        mFriends.EachFrame = LookOn;
    }

    /// <summary>Where the server has somebody, and for how many frames.</summary>
    private readonly record struct Real(Vector3 Place, int Frames);

    /// <summary>Where he was seen last, and what has been wrong with that for how many frames.</summary>
    private readonly record struct Seen(Vector3 Place, string Fault, int Frames);

    public static int Run(int minutes)
    {
        using var run = new Onlookers();
        run.Play(minutes * 60);
        IEnumerable<string> faults = run.mFaults.Select(fault => $"{fault.Key} {fault.Value}");
        Console.WriteLine($"{minutes} minutes, {run.mAway.Count} looks; {string.Join(", ", faults)}");
        Console.WriteLine($"metres away from where the server had him: {Describe(run.mAway)}");
        Console.WriteLine($"a second after he had stopped: {Describe(run.mAwayAtRest)}");
        return run.mFaults.Count;
    }

    public void Dispose() => mFriends.Dispose();

    /// <summary>One after the other they go somewhere for a second.</summary>
    private void Play(int seconds)
    {
        var dice = new Random(1);
        Key[] ways = [Key.W, Key.A, Key.S, Key.D];
        for (int second = 0; second < seconds; second++)
        {
            Friend? walker = mLookers.ElementAtOrDefault(second % 3);
            Key way = ways[dice.Next(ways.Length)];
            walker?.Press(way, down: true);
            mFriends.Step(SECOND);
            walker?.Press(way, down: false);
        }
    }

    private void LookOn()
    {
        mFriends.Touch(world =>
        {
            // Clients lead the kestrels.
            foreach (Fighter fighter in world.Home.Beings.OfType<Fighter>().Where(being => being is not Kestrel))
            {
                Real before = mReal.GetValueOrDefault(fighter.Id);
                mReal[fighter.Id] = new(fighter.Position, before.Place == fighter.Position ? before.Frames + 1 : 0);
            }
        });
        foreach (Friend friend in mLookers)
            LookOn(friend);
    }

    private void LookOn(Friend friend)
    {
        var looks = friend.Look([.. mReal.Keys]);
        foreach ((long id, Vector3 place, int state, bool isShown) in looks)
        {
            Seen before = mSeen.GetValueOrDefault((friend, id), new(place, "", 0));
            string fault = isShown ? Judge(((place - before.Place) with { Y = 0 }).Length(), state) : "missing";
            // Who wasn't shown may be anywhere when he is.
            if (before.Fault == "missing" && isShown)
                fault = "";
            var now = new Seen(place, fault, fault == before.Fault ? before.Frames + 1 : 1);
            mSeen[(friend, id)] = now;
            if (fault != "" && now.Frames == (fault == "jumps" ? 1 : fault == "missing" ? LONG : NOTICED))
                mFaults[fault] = mFaults.GetValueOrDefault(fault) + 1;
            if (!isShown)
                continue;
            Real real = mReal[id];
            float away = ((real.Place - place) with { Y = 0 }).Length();
            mAway.Add(away);
            if (real.Frames >= SECOND)
                mAwayAtRest.Add(away);
        }
        HashSet<long> inPicture = [.. looks.Select(look => look.Id)];
        foreach ((Friend, long) gone in mSeen.Keys.Where(key => key.Item1 == friend && !inPicture.Contains(key.Item2)).ToArray())
            mSeen.Remove(gone);
    }

    private static string Judge(float way, int state) =>
        way > LEAP ? "jumps"
        : way > STEP && state is (State.STAND or State.SHOW or State.EMOJI) ? "slides"
        : way == 0 && state == State.RUN ? "runs on the spot" : "";

    private static string Describe(List<float> metres)
    {
        metres.Sort();
        return $"half of the time {metres[metres.Count / 2]:F2}, one time in a hundred {metres[^(metres.Count / 100 + 1)]:F2}, " +
            $"at most {metres[^1]:F2}";
    }
}

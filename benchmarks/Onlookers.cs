using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Journeys;
using Kestrun.Server;

namespace Kestrun.Benchmarks;

/// <summary>
/// Two clients look on while they and eight others play together among the valley's beasts:
/// dotnet run -c Release --project benchmarks -- onlookers 5 0. Tells how often somebody jumped, slid, ran on the spot or was missing on
/// one of the screens in so many minutes, and how far he was from where he really was. The second number is the milliseconds that
/// messages take.
/// </summary>
internal sealed class Onlookers : IDisposable
{
    private const int STRANGERS = 8;
    private const int SECOND = 30;
    /// <summary>Seconds.</summary>
    private const int WALK = 3;
    /// <summary>Metres in a frame that nobody goes, and that one goes who moves at all.</summary>
    private const float LEAP = 0.6f;
    private const float STEP = 0.03f;
    /// <summary>Frames for which something has to last to be seen. Newcomers need some for their models.</summary>
    private const int NOTICED = 10;
    private const int LONG = 2 * SECOND;

    private readonly Friends mFriends;
    private readonly Friend[] mLookers;
    private readonly Dictionary<long, Real> mReal = [];
    private readonly Dictionary<(Friend, long), Seen> mSeen = [];
    private readonly SortedDictionary<string, int> mFaults = [];
    /// <summary>Where each of the two was seen to walk last.</summary>
    private readonly Dictionary<Friend, Vector3> mFollowed = [];
    private readonly List<float> mAway = [], mAwayAtRest = [], mBehind = [], mPace = [];

    private Onlookers(float delay)
    {
        mFriends = new Friends(seed: 1, delay);
        mFriends.Invite(STRANGERS);
        mLookers = [mFriends.Invite("Wren"), mFriends.Invite("Anna")];
        mFriends.EachFrame = LookOn;
    }

    /// <summary>Where the server has somebody, and for how many frames.</summary>
    private readonly record struct Real(Vector3 Place, int Frames);

    /// <summary>Where he was seen last, and what has been wrong with that for how many frames.</summary>
    private readonly record struct Seen(Vector3 Place, string Fault, int Frames);

    public static int Run(int minutes, int delay)
    {
        using var run = new Onlookers(delay / 1000f);
        run.Play(minutes * 60);
        IEnumerable<string> faults = run.mFaults.Select(fault => $"{fault.Key} {fault.Value}");
        Console.WriteLine($"{minutes} minutes, {run.mAway.Count} looks; {string.Join(", ", faults)}");
        Console.WriteLine($"metres away from where the server had him: {Describe(run.mAway)}");
        Console.WriteLine($"a second after he had stopped: {Describe(run.mAwayAtRest)}");
        Console.WriteLine($"one of the two, walking on the other's screen, behind her own: {Describe(run.mBehind)}");
        int halts = run.mPace.Count(step => step < 0.5f);
        Console.WriteLine($"her steps there, by their usual length: {Describe(run.mPace)}; {halts} of {run.mPace.Count} very short");
        return run.mFaults.Count;
    }

    public void Dispose() => mFriends.Dispose();

    /// <summary>One after the other they go somewhere for a while, and then all rest for as long.</summary>
    private void Play(int seconds)
    {
        var dice = new Random(1);
        Key[] ways = [Key.W, Key.A, Key.S, Key.D];
        for (int turn = 0; turn < seconds / WALK; turn++)
        {
            Friend? walker = mLookers.ElementAtOrDefault(turn % 3);
            Key way = ways[dice.Next(ways.Length)];
            walker?.Press(way, down: true);
            mFriends.Step(WALK * SECOND);
            walker?.Press(way, down: false);
        }
    }

    private void LookOn()
    {
        mFriends.Touch(world =>
        {
            // Clients lead the kestrels.
            foreach (Fighter fighter in world.StartPlace.Entities.OfType<Fighter>().Where(being => being is not Kestrel))
            {
                Real before = mReal.GetValueOrDefault(fighter.Id);
                mReal[fighter.Id] = new(fighter.Position, before.Place == fighter.Position ? before.Frames + 1 : 0);
            }
        });
        foreach (Friend friend in mLookers)
            LookOn(friend);
        Follow(mLookers[0], mLookers[1]);
        Follow(mLookers[1], mLookers[0]);
        // Threads carry the messages, however fast frames pass.
        Thread.Sleep(1);
    }

    /// <summary>How one of them is seen to walk.</summary>
    private void Follow(Friend walker, Friend other)
    {
        var (own, seen) = (walker.See(walker.Hero), other.See(walker.Hero));
        Vector3 before = mFollowed.GetValueOrDefault(walker);
        mFollowed.Remove(walker);
        if (seen.Traits.GetValueOrDefault("does") != $"{State.RUN}")
            return;
        mFollowed[walker] = seen.Place;
        if (before != default)
            mPace.Add(((seen.Place - before) with { Y = 0 }).Length() * SECOND / mFriends.HeroOf(walker).Speed);
        if (own.Traits.GetValueOrDefault("does") == $"{State.RUN}")
            mBehind.Add(((own.Place - seen.Place) with { Y = 0 }).Length());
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
            {
                mFaults[fault] = mFaults.GetValueOrDefault(fault) + 1;
                Console.WriteLine($"{friend.Name} sees that {id} {fault}: {State.GetStateName(state)} from {before.Place} to {place}, " +
                    $"and is at {mReal[id].Place}");
            }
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

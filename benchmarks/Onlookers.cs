using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Journeys;
using Kestrun.Server;

namespace Kestrun.Benchmarks;

/// <summary>
/// Checks how smoothly other entities move on a player's screen:
/// dotnet run -c Release --project benchmarks -- onlookers 5 0. The first number is the duration in minutes, the second one the
/// delay of messages in milliseconds. Two clients watch each other, eight further players and the monsters of the valley.
/// It prints how often an entity jumped, slid, ran on the spot or was missing on one of the screens, and how far it was
/// from its position on the server.
/// </summary>
internal sealed class Onlookers : IDisposable
{
    private const int OTHER_PLAYERS = 8;
    private const int FRAMES_PER_SECOND = 30;
    private const int WALK_SECONDS = 3;
    /// <summary>An entity that moves more metres than this in a frame jumps.</summary>
    private const float MAX_STEP = 0.6f;
    /// <summary>An entity that moves more metres than this in a frame should play a motion for walking.</summary>
    private const float MIN_STEP = 0.03f;

    private const string JUMPS = "jumps", SLIDES = "slides", RUNS_ON_THE_SPOT = "runs on the spot", IS_MISSING = "missing";

    /// <summary>
    /// The number of frames after which a fault counts. Shorter ones aren't noticed, and new entities need some time until
    /// their models are loaded.
    /// </summary>
    private static readonly Dictionary<string, int> mCountedAfter = new()
    {
        [JUMPS] = 1,
        [SLIDES] = 10,
        [RUNS_ON_THE_SPOT] = 10,
        [IS_MISSING] = 2 * FRAMES_PER_SECOND,
    };

    private readonly MultiplayerGame mFriends;
    private readonly GameClient[] mOnlookers;
    private readonly Dictionary<long, ServerPosition> mServerPositions = [];
    private readonly Dictionary<(GameClient Onlooker, long Id), Observation> mLastObservations = [];
    private readonly SortedDictionary<string, int> mFaults = [];
    /// <summary>The last position of each onlooker on the other one's screen, while the onlooker walks there.</summary>
    private readonly Dictionary<GameClient, Vector3> mLastWalkPositions = [];
    /// <summary>The distances in metres between the positions on a screen and on the server.</summary>
    private readonly List<float> mDistances = [], mDistancesAtRest = [];
    /// <summary>
    /// How far a walking onlooker is behind on the other one's screen in metres, and how long its steps are there compared
    /// with its speed.
    /// </summary>
    private readonly List<float> mWalkDelays = [], mRelativeSteps = [];

    private Onlookers(float delay)
    {
        mFriends = new MultiplayerGame(seed: 1, delay);
        mFriends.AddServerPlayers(OTHER_PLAYERS);
        mOnlookers = [mFriends.Join("Wren"), mFriends.Join("Anna")];
        mFriends.OnFrame = ObserveFrame;
    }

    /// <summary>The position of an entity on the server, and the number of frames since its last move.</summary>
    private readonly record struct ServerPosition(Vector3 Position, int FramesAtRest);

    /// <summary>
    /// The position of an entity on a screen, its current fault, which may be empty, and the number of frames for which the
    /// fault has lasted.
    /// </summary>
    private readonly record struct Observation(Vector3 Position, string Fault, int Frames);

    public static int Run(int minutes, int delayMilliseconds)
    {
        using var run = new Onlookers(delayMilliseconds / 1000f);
        run.Play(minutes * 60);
        IEnumerable<string> faults = run.mFaults.Select(fault => $"{fault.Key} {fault.Value}");
        Console.WriteLine($"{minutes} minutes, {run.mDistances.Count} observations; {string.Join(", ", faults)}");
        Console.WriteLine($"metres from the position on the server: {Describe(run.mDistances)}");
        Console.WriteLine($"a second after the entity has stopped: {Describe(run.mDistancesAtRest)}");
        Console.WriteLine($"metres by which a walking onlooker is behind on the other screen: {Describe(run.mWalkDelays)}");
        int shortSteps = run.mRelativeSteps.Count(step => step < 0.5f);
        Console.WriteLine($"steps there, compared with the usual length: {Describe(run.mRelativeSteps)}; " +
            $"{shortSteps} of {run.mRelativeSteps.Count} have less than half of it");
        return run.mFaults.Count;
    }

    public void Dispose() => mFriends.Dispose();

    /// <summary>
    /// Lets the first onlooker walk for some seconds in a random direction, then the second one, and then lets both rest
    /// for the same time.
    /// </summary>
    private void Play(int seconds)
    {
        var random = new Random(1);
        Key[] directions = [Key.W, Key.A, Key.S, Key.D];
        for (int turn = 0; turn < seconds / WALK_SECONDS; turn++)
        {
            GameClient? walker = mOnlookers.ElementAtOrDefault(turn % 3);
            Key direction = directions[random.Next(directions.Length)];
            walker?.Press(direction, down: true);
            mFriends.Step(WALK_SECONDS * FRAMES_PER_SECOND);
            walker?.Press(direction, down: false);
        }
    }

    private void ObserveFrame()
    {
        mFriends.ChangeServerWorld(UpdateServerPositions);
        foreach (GameClient onlooker in mOnlookers)
            ObserveAll(onlooker);
        ObserveWalk(mOnlookers[0], mOnlookers[1]);
        ObserveWalk(mOnlookers[1], mOnlookers[0]);
        // Give the threads that transport the messages some time.
        Thread.Sleep(1);
    }

    private void UpdateServerPositions(World world)
    {
        // The clients control the kestrels, so the server doesn't know their exact positions.
        foreach (Fighter fighter in world.StartPlace.Entities.OfType<Fighter>().Where(fighter => fighter is not Kestrel))
        {
            ServerPosition last = mServerPositions.GetValueOrDefault(fighter.Id);
            int framesAtRest = last.Position == fighter.Position ? last.FramesAtRest + 1 : 0;
            mServerPositions[fighter.Id] = new(fighter.Position, framesAtRest);
        }
    }

    /// <summary>Compares a walking onlooker on its own screen and on the other one's screen.</summary>
    private void ObserveWalk(GameClient walker, GameClient other)
    {
        var own = walker.GetEntityState(walker.HeroId);
        var observed = other.GetEntityState(walker.HeroId);
        Vector3 lastPosition = mLastWalkPositions.GetValueOrDefault(walker);
        mLastWalkPositions.Remove(walker);
        if (!IsRunning(observed.Properties))
            return;
        mLastWalkPositions[walker] = observed.Position;
        if (lastPosition != default)
            mRelativeSteps.Add(
                GetGroundDistance(observed.Position, lastPosition) * FRAMES_PER_SECOND / mFriends.GetServerHero(walker).Speed);
        if (IsRunning(own.Properties))
            mWalkDelays.Add(GetGroundDistance(own.Position, observed.Position));

        static bool IsRunning(Dictionary<string, string> properties) =>
            properties.GetValueOrDefault(IsolatedClient.STATE) == $"{State.RUN}";
    }

    /// <summary>Checks all entities on an onlooker's screen.</summary>
    private void ObserveAll(GameClient onlooker)
    {
        var entities = onlooker.FindVisibleFighters([.. mServerPositions.Keys]);
        foreach ((long id, Vector3 position, int state, bool isShown) in entities)
        {
            CountFault(onlooker, id, position, state, isShown);
            if (!isShown)
                continue;
            ServerPosition server = mServerPositions[id];
            float distance = GetGroundDistance(server.Position, position);
            mDistances.Add(distance);
            if (server.FramesAtRest >= FRAMES_PER_SECOND)
                mDistancesAtRest.Add(distance);
        }
        HashSet<long> presentIds = [.. entities.Select(entity => entity.Id)];
        foreach ((GameClient, long) key in mLastObservations.Keys
            .Where(key => key.Onlooker == onlooker && !presentIds.Contains(key.Id)).ToArray())
            mLastObservations.Remove(key);
    }

    private void CountFault(GameClient onlooker, long id, Vector3 position, int state, bool isShown)
    {
        Observation last = mLastObservations.GetValueOrDefault((onlooker, id), new(position, Fault: "", Frames: 0));
        string fault = isShown ? FindFault(GetGroundDistance(position, last.Position), state) : IS_MISSING;
        // An entity that wasn't visible before can appear anywhere.
        if (last.Fault == IS_MISSING && isShown)
            fault = "";
        int frames = fault == last.Fault ? last.Frames + 1 : 1;
        mLastObservations[(onlooker, id)] = new(position, fault, frames);
        if (fault == "" || frames != mCountedAfter[fault])
            return;
        mFaults[fault] = mFaults.GetValueOrDefault(fault) + 1;
        Console.WriteLine($"Entity {id} on the screen of {onlooker.Name}: {fault}, {State.GetStateName(state)} from {last.Position} " +
            $"to {position}, on the server at {mServerPositions[id].Position}");
    }

    /// <param name="step">The distance that the entity has moved since the last frame, in metres.</param>
    private static string FindFault(float step, int state)
    {
        if (step > MAX_STEP)
            return JUMPS;
        if (step > MIN_STEP && state is (State.STAND or State.SHOW or State.EMOJI))
            return SLIDES;
        return step == 0 && state == State.RUN ? RUNS_ON_THE_SPOT : "";
    }

    /// <summary>Returns the distance between two positions, without the difference between their heights.</summary>
    private static float GetGroundDistance(Vector3 from, Vector3 to) => ((from - to) with { Y = 0 }).Length();

    private static string Describe(List<float> values)
    {
        values.Sort();
        return $"half of them {values[values.Count / 2]:F2} or more, one in a hundred {values[^(values.Count / 100 + 1)]:F2} or more, " +
            $"at most {values[^1]:F2}";
    }
}

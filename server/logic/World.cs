using System.Numerics;
using Kestrun.Config;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>
/// The sample game: all its places, with their entities and players. It uses no real clock and no connections. Time
/// passes only when <see cref="Step"/> is called.
/// </summary>
internal sealed class World
{
    /// <summary>The length of a step in seconds.</summary>
    public const float STEP_TIME = 0.1f;

    private const long FIRST_ID = 2_000_000_000;
    /// <summary>How many IDs the server uses for entities. Clients use higher IDs for entities of their own.</summary>
    private const long ID_COUNT = 100_000_000;
    /// <summary>
    /// Seconds between two saves. If the server is killed, this is how much progress is lost, and a little more that
    /// wasn't on the disk yet.
    /// </summary>
    private const int SAVE_PERIOD = 1;
    /// <summary>Seconds between two events that tell players where their friends are.</summary>
    private const int FRIEND_POSITION_PERIOD = 1;
    /// <summary>With at most this many players, all of them count as friends and are informed about each other.</summary>
    private const int SMALL_GROUP = 6;
    /// <summary>The number that events contain instead of the next place if a hero leaves the game.</summary>
    private const int NO_PLACE = 0;
    /// <summary>
    /// The reason for a disconnection if the same hero is played from another connection. Clients have a text for this
    /// number.
    /// </summary>
    private const int PLAYED_ELSEWHERE = 1;

    /// <summary>The places that all players share.</summary>
    private readonly Dictionary<int, Place> mSharedPlaces;
    private readonly List<Hero> mHeroes = [];
    private readonly Lazy<ILookup<int, Vector3>> mGateExits = new(FindGateExits);
    /// <summary>The names of actions that have failed, so that each is reported only once.</summary>
    private readonly HashSet<string> mReportedErrors = [];
    private long mCreatedIdCount;

    /// <param name="seed">The seed of all random numbers; null for a different one each time.</param>
    public World(LogicSchema schema, Roles roles, int? seed = null)
    {
        Schema = schema;
        Roles = roles;
        Random = seed is null ? new Random() : new Random(seed.Value);
        Schedule = new Schedule(action => RunSafely(action, () => $"{action.Method.DeclaringType}.{action.Method.Name}"));

        (int Id, MapConfig Row)[] maps =
        [
            .. Tables.GetAll<WorldConfig>(ResourceDefine.WorldCfg).Select(row => (row.id, (MapConfig)row)),
            .. Tables.GetAll<LevelConfig>(ResourceDefine.LevelCfg).Select(row => (row.id, (MapConfig)row)),
        ];
        NavMeshes.LoadInBackground(maps.Select(map => map.Row.sceneId));
        mSharedPlaces = maps.Where(map => !map.Row.singleScene).ToDictionary(map => map.Id, map => new Place(this, map.Id, map.Row));

        Schedule.RunEvery(SAVE_PERIOD, SaveHeroes);
        Schedule.RunEvery(FRIEND_POSITION_PERIOD, SendFriendPositions);
    }

    public LogicSchema Schema { get; }
    public Roles Roles { get; }
    /// <summary>
    /// The source of all random numbers in the world. It can be replaced to get the same random numbers again.
    /// </summary>
    public Random Random { get; set; }
    public Schedule Schedule { get; }

    /// <summary>Receives messages about players who join or leave.</summary>
    public Action<string> Report { get; set; } = _ => { };

    /// <summary>
    /// Receives errors that concern a single entity or action, while the rest of the world goes on. If this is null,
    /// such an error ends the whole step.
    /// </summary>
    public Action<string>? ReportError { get; init; }

    /// <summary>The heroes in all places that are controlled by players.</summary>
    public IEnumerable<Hero> PlayerHeroes => mHeroes.Where(hero => hero.Player is not null);

    /// <summary>The place where new heroes begin, the same as for players who play alone.</summary>
    public Place StartPlace => FindOrCreatePlace(Tables.Parameters.GetInt("newBiewMapId", 0)) ?? mSharedPlaces.Values.First();

    private bool HasFewPlayers => PlayerHeroes.Take(SMALL_GROUP + 1).Count() <= SMALL_GROUP;

    public long CreateId()
    {
        long id = FIRST_ID + mCreatedIdCount % ID_COUNT;
        mCreatedIdCount++;
        return id;
    }

    /// <summary>Advances the world by one step. Time stands still while there are no players.</summary>
    public void Step()
    {
        if (!PlayerHeroes.Any())
            return;
        Schedule.Step(STEP_TIME);
        foreach (Place place in mHeroes.Select(hero => hero.Place).OfType<Place>().Distinct().ToArray())
            place.Step(STEP_TIME);
    }

    /// <summary>Runs an action. If it fails, the error is reported, and the rest of the world goes on.</summary>
    /// <param name="name">Says in the report what has failed.</param>
    public void RunSafely(Action action, Func<string> name)
    {
        try
        {
            action();
        }
        catch (Exception e) when (ReportError is not null)
        {
            // An action that fails in every step is reported only once.
            bool isNew = mReportedErrors.Add(name());
            if (isNew)
                ReportError($"Error in {name()}: {e}");
        }
    }

    /// <summary>
    /// Returns a place by its ID; null if there is none. If the place is one where each hero is alone, the method
    /// creates a new place for each visit.
    /// </summary>
    public Place? FindOrCreatePlace(int id)
    {
        if (mSharedPlaces.TryGetValue(id, out Place? shared))
            return shared;
        MapConfig? row = FindRow(id);
        return row is null ? null : new Place(this, id, row);
    }

    public static bool HasPlace(int id) => FindRow(id) is not null;

    /// <summary>Returns the positions in a place at which heroes appear when they come through a gate.</summary>
    public IEnumerable<Vector3> GetGateExits(int id) => mGateExits.Value[id];

    /// <summary>Adds heroes that the server plays itself to the place where new heroes begin.</summary>
    public void AddBots(int count)
    {
        for (int i = 0; i < count; i++)
        {
            BotHero bot = BotHero.Create(this, i);
            mHeroes.Add(bot);
            StartPlace.Add(bot);
        }
    }

    /// <summary>Lets a player start to play a role.</summary>
    public void Join(IPlayer player, Role role)
    {
        Leave(player);
        // A role can only be played from one connection, so disconnect the older one. It is usually broken already. If
        // not, its player sees the reason.
        IPlayer? older = mHeroes.Find(hero => hero.Role == role)?.Player;
        if (older is not null)
            KickOut(older, PLAYED_ELSEWHERE);

        player.Hero = new Hero(player, this, role);
        mHeroes.Add(player.Hero);
        Report($"{role.Name} ({player.User}) has joined");
    }

    /// <summary>Takes a player's hero out of the game, and disconnects the player.</summary>
    /// <param name="reason">A number for which the client has a text.</param>
    public void KickOut(IPlayer player, int reason)
    {
        Leave(player);
        player.Disconnect(Schema.CreatePushEvent(PushType.KickOut, record => record.Insert("type", reason)));
    }

    public void Leave(IPlayer player)
    {
        if (player.Hero is not { } hero)
            return;
        // A defeated hero begins at the shrine when it returns.
        hero.Defeat.TryRespawn();
        LeavePlace(hero, next: null);
        mHeroes.Remove(hero);
        player.Hero = null;
        player.RemoveOldEvents(hasLeftGame: true);
        hero.SavePosition();
        Roles.Save(player.User);
        Report($"{hero.Name} ({player.User}) has left");
    }

    /// <summary>
    /// Removes a hero from its place, and informs the players who need to know. A passenger that was sitting behind the
    /// hero on its horse stays in the place.
    /// </summary>
    /// <param name="next">The place where the hero is going; null if it leaves the game.</param>
    public void LeavePlace(Hero hero, Place? next)
    {
        Hero? passenger = hero.Riding.GetOffAndLeavePassenger();
        hero.Place?.Remove(hero);
        // If the hero goes to a shared place and had no passenger, friends are informed when the hero arrives there.
        bool isGoingToSharedPlace = next is { IsPrivate: false };
        if (passenger is not null || !isGoingToSharedPlace)
            SendPlaceChange(hero, next?.Id ?? NO_PLACE, passenger);
    }

    /// <summary>Adds a hero to the place that its client has now loaded.</summary>
    public void CompleteArrival(Hero hero)
    {
        if (!hero.IsLoadingPlace)
            return;
        Place place = hero.Destination!;
        place.Add(hero);
        if (!place.IsPrivate)
            SendPlaceChange(hero, place.Id, passenger: null);
    }

    /// <summary>Sends each player an event about their own hero.</summary>
    public void SendToAll(AOIType kind, Action<SpObject> fill)
    {
        foreach (Hero hero in PlayerHeroes)
            hero.SendToPlayer(kind, fill);
    }

    /// <summary>Sends an event about a hero to all players who are its friends.</summary>
    /// <param name="place">Only players in this place receive it; null for all places.</param>
    public void SendToFriends(Hero hero, ScriptEvent kind, Action<SpObject> fill, Place? place = null)
    {
        bool areAllFriends = HasFewPlayers;
        byte[]? record = null;
        foreach (Hero other in PlayerHeroes)
        {
            bool isInPlace = place is null || other.Place == place;
            if (other == hero || !isInPlace)
                continue;
            bool isFriend = areAllFriends || other.RecentFriends.Contains(hero);
            if (isFriend)
                other.SendToPlayer(record ??= Schema.CreatePushEvent(kind, fill));
        }
    }

    /// <summary>
    /// Returns whether a hero counts as a friend of another hero's player, who is then informed about that hero. While
    /// only a few people play, all of them are friends.
    /// </summary>
    /// <param name="other">The hero whose player is informed.</param>
    public bool IsFriend(Hero hero, Hero other) => HasFewPlayers || other.RecentFriends.Contains(hero);

    /// <summary>
    /// Sends each player the positions of their friends' heroes. Most friends are too far away to be visible, but near
    /// enough to go there.
    /// </summary>
    private void SendFriendPositions()
    {
        foreach (Hero hero in PlayerHeroes)
        {
            Place? place = hero.Place;
            if (place is null)
                continue;
            SendToFriends(hero, ScriptEvent.Roams, fields =>
            {
                fields.Insert("eid", hero.Id);
                fields.Insert("name", hero.Name);
                fields.Insert("place", place.Id);
                fields.Insert("pos", ProtoHelper.Vector3ToSpObj(hero.VisiblePosition));
                fields.Insert("life", hero.Defeat.IsDefeated ? 0 : FixedPoint.From((float)hero.Health / hero.MaxHealth));
            });
        }
    }

    /// <summary>Informs friends that a hero has gone to another place, or has left the game.</summary>
    /// <param name="passenger">The hero that was sitting on the same horse until now; null if there was none.</param>
    private void SendPlaceChange(Hero hero, int place, Hero? passenger)
    {
        byte[]? record = null;
        foreach (Hero other in PlayerHeroes)
        {
            if (MustBeInformed(other))
                other.SendToPlayer(record ??= Schema.CreatePushEvent(ScriptEvent.Went, Describe));
        }

        bool MustBeInformed(Hero other)
        {
            // The hero's own player knows about the new place, but not that a passenger had to get off and stay behind.
            if (other == hero)
                return passenger is not null && place != NO_PLACE;
            return other == passenger || IsFriend(hero, other);
        }

        void Describe(SpObject fields)
        {
            fields.Insert("eid", hero.Id);
            fields.Insert("name", hero.Name);
            fields.Insert("place", place);
            // Clients add to their message that this passenger has stayed behind.
            fields.Insert("guest", passenger?.Name ?? "");
        }
    }

    /// <summary>Saves all heroes regularly, so that little is lost if the server is killed.</summary>
    private void SaveHeroes()
    {
        foreach (Hero hero in PlayerHeroes)
        {
            hero.SavePosition();
            Roles.Save(hero.Player!.User);
            hero.SendSavingState(fails: Roles.HasUnsavedChanges(hero.Player.User));
        }
    }

    private static MapConfig? FindRow(int id)
    {
        MapConfig? row = Tables.Find<WorldConfig>(ResourceDefine.WorldCfg, id);
        return row ?? Tables.Find<LevelConfig>(ResourceDefine.LevelCfg, id);
    }

    /// <summary>Finds the exits of all gates, by the places to which the gates lead.</summary>
    private static ILookup<int, Vector3> FindGateExits() => Tables.GetAll<WorldConfig>(ResourceDefine.WorldCfg).Select(row => row.id)
        .Concat(Tables.GetAll<LevelConfig>(ResourceDefine.LevelCfg).Select(row => row.id))
        .SelectMany(id => Tables.GetSpawns<DoodadDistributeConfig>(id, "doodad"))
        .Select(doodad => doodad.data).OfType<TeleporterBlockData>()
        .SelectMany(gate => gate.teleporters ?? [])
        .Where(exit => !exit.isToSpawnPos)
        .ToLookup(exit => exit.sceneId, exit => MathHelper.ToVector3(exit.toPos));
}

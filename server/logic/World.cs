using System.Numerics;
using Kestrun.Config;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>
/// The sample game: its places, and who lives and plays in them. It knows neither clocks nor connections; time passes as
/// <see cref="Step"/> says.
/// </summary>
internal sealed class World
{
    /// <summary>Seconds.</summary>
    public const float STEP = 0.1f;

    private const long FIRST_ID = 2_000_000_000;
    /// <summary>The client keeps the rest of the numbers for itself.</summary>
    private const long IDS = 100_000_000;
    /// <summary>Seconds of play that are lost at most when the server is killed, and some more for the disk.</summary>
    private const int SAVE_PERIOD = 1;
    /// <summary>Seconds after which friends hear again where somebody is.</summary>
    private const int ROAM_PERIOD = 1;
    /// <summary>So many players are no crowd: each of them hears who comes and goes.</summary>
    private const int FEW = 6;
    /// <summary>Where somebody is who has left the game.</summary>
    private const int NOWHERE = 0;
    /// <summary>Why a player is put out: his hero plays elsewhere.</summary>
    private const int ELSEWHERE = 1;

    /// <summary>Where everybody meets.</summary>
    private readonly Dictionary<int, Place> mPlaces;
    private readonly List<Hero> mHeroes = [];
    private readonly Lazy<ILookup<int, Vector3>> mExits = new(FindExits);
    /// <summary>What has gone wrong before.</summary>
    private readonly HashSet<string> mFailed = [];
    private long mLastId;

    /// <param name="seed">Of all that chance decides.</param>
    public World(LogicSchema schema, Roles roles, int? seed = null)
    {
        Schema = schema;
        Roles = roles;
        Random = seed is { } known ? new Random(known) : new Random();
        Schedule = new Schedule(plan => Try(plan, () => $"{plan.Method.DeclaringType}.{plan.Method.Name}"));
        (int Id, MapConfig Row)[] maps = [.. Tables.All<WorldConfig>(ResourceDefine.WorldCfg).Select(row => (row.id, (MapConfig)row)),
            .. Tables.All<LevelConfig>(ResourceDefine.LevelCfg).Select(row => (row.id, (MapConfig)row))];
        Ground.Prepare(maps.Select(map => map.Row.sceneId));
        mPlaces = maps.Where(map => !map.Row.singleScene).ToDictionary(map => map.Id, map => new Place(this, map.Id, map.Row));
        Schedule.Every(SAVE_PERIOD, Save);
        Schedule.Every(ROAM_PERIOD, TellOfPlaces);
    }

    public LogicSchema Schema { get; }
    public Roles Roles { get; }
    /// <summary>Nobody replaces it but who wants to see the same happen again.</summary>
    public Random Random { get; set; }
    public Schedule Schedule { get; }

    /// <summary>Hears who comes and goes.</summary>
    public Action<string> Report { get; set; } = _ => { };

    /// <summary>Hears what went wrong with somebody or something, while all others go on. Where nobody does, the step breaks off.</summary>
    public Action<string>? Complain { get; init; }

    /// <summary>The heroes of players, wherever they are.</summary>
    public IEnumerable<Hero> Players => mHeroes.Where(hero => hero.Player is not null);

    /// <summary>Where new heroes begin, as who plays alone.</summary>
    public Place Home => FindPlace(Tables.Parameters.GetInt("newBiewMapId", 0)) ?? mPlaces.Values.First();

    private bool AreFew => Players.Take(FEW + 1).Count() <= FEW;

    public long NextId() => FIRST_ID + mLastId++ % IDS;

    /// <summary>Where no player is, time stands still.</summary>
    public void Step()
    {
        if (!Players.Any())
            return;
        Schedule.Step(STEP);
        foreach (Place place in mHeroes.Select(hero => hero.Place).OfType<Place>().Distinct().ToArray())
            place.Step(STEP);
    }

    /// <summary>What goes wrong with one of many holds up none of the others.</summary>
    /// <param name="name">What it is about.</param>
    public void Try(Action act, Func<string> name)
    {
        try
        {
            act();
        }
        catch (Exception e) when (Complain is not null)
        {
            // Once is enough of what fails in every step.
            if (mFailed.Add(name()))
                Complain($"{name()} can't go on: {e}");
        }
    }

    /// <summary>Where a hero goes who wants to be there. Where he is by himself the place is made anew for him.</summary>
    public Place? FindPlace(int id)
    {
        if (mPlaces.TryGetValue(id, out Place? shared))
            return shared;
        return RowOf(id) is { } row ? new Place(this, id, row) : null;
    }

    public static bool HasPlace(int id) => RowOf(id) is not null;

    /// <summary>Where gates let one out in a place.</summary>
    public IEnumerable<Vector3> ExitsIn(int id) => mExits.Value[id];

    /// <summary>Fills the place where heroes begin with some whom the server plays.</summary>
    public void Invite(int strangers)
    {
        for (int i = 0; i < strangers; i++)
        {
            Stranger stranger = Stranger.Invite(this, i);
            mHeroes.Add(stranger);
            Home.Enter(stranger);
        }
    }

    /// <summary>Somebody begins to play a role.</summary>
    public void Join(IPlayer player, Role role)
    {
        Leave(player);
        // A role plays once. Its older connection is mostly one that was lost; otherwise somebody hears why it ends.
        if (mHeroes.Find(hero => hero.Role == role)?.Player is { } older)
            PutOut(older, ELSEWHERE);

        player.Hero = new Hero(player, this, role);
        mHeroes.Add(player.Hero);
        Report($"{role.Name} ({player.User}) comes");
    }

    /// <param name="reason">His client knows what it means.</param>
    public void PutOut(IPlayer player, int reason)
    {
        Leave(player);
        player.Close(Schema.Push(PushType.KickOut, record => record.Insert("type", reason)));
    }

    public void Leave(IPlayer player)
    {
        if (player.Hero is not { } hero)
            return;
        hero.Defeat.TryRise();
        Part(hero, null);
        mHeroes.Remove(hero);
        player.Hero = null;
        player.Forget(isGone: true);
        hero.Keep();
        Roles.Save(player.User);
        Report($"{hero.Name} ({player.User}) goes");
    }

    /// <summary>
    /// A hero leaves the place where he is, in whatever way. Who sat behind him stays there, and all whom it concerns hear of it.
    /// </summary>
    /// <param name="next">Null when he leaves the game.</param>
    public void Part(Hero hero, Place? next)
    {
        Hero? guest = hero.Saddle.Part();
        hero.Place?.Leave(hero);
        // Where others are it counts that he has come.
        if (guest is not null || next is not { IsOwn: false })
            TellOfWay(hero, next?.Id ?? NOWHERE, guest);
    }

    /// <summary>A hero is there: in a place where others may wait for him.</summary>
    public void Arrive(Hero hero)
    {
        if (!hero.IsUnderway)
            return;
        Place place = hero.Destination!;
        place.Enter(hero);
        if (!place.IsOwn)
            TellOfWay(hero, place.Id, null);
    }

    /// <summary>Tells each player of something that concerns his own hero.</summary>
    public void TellAll(AOIType kind, Action<SpObject> fill)
    {
        foreach (Hero hero in Players)
            hero.Tell(kind, fill);
    }

    /// <summary>Tells those who play with somebody what has happened to him, wherever they are.</summary>
    /// <param name="place">Only those who are there; null for all.</param>
    public void TellFriends(Hero hero, ScriptEvent kind, Action<SpObject> fill, Place? place = null)
    {
        bool areFew = AreFew;
        byte[]? record = null;
        foreach (Hero other in Players)
            if (other != hero && (place is null || other.Place == place) && (areFew || other.Company.Has(hero)))
                other.Hear(record ??= Schema.Push(kind, fill));
    }

    /// <summary>While few play, all of them are.</summary>
    public bool IsFriend(Hero hero, Hero other) => AreFew || other.Company.Has(hero);

    /// <summary>Most friends are too far away to be described, but not too far to be met.</summary>
    private void TellOfPlaces()
    {
        foreach (Hero hero in Players)
            if (hero.Place is { } place)
                TellFriends(hero, ScriptEvent.Roams, told =>
                {
                    told.Insert("eid", hero.Id);
                    told.Insert("name", hero.Name);
                    told.Insert("place", place.Id);
                    told.Insert("pos", ProtoHelper.Vector3ToSpObj(hero.Seen));
                    told.Insert("life", hero.Defeat.IsFallen ? 0 : Hundredths.From((float)hero.Life / hero.MostLife));
                });
    }

    /// <param name="guest">Who has sat behind him until now; null for nobody.</param>
    private void TellOfWay(Hero hero, int place, Hero? guest)
    {
        byte[]? record = null;
        foreach (Hero other in Players)
            if (other == hero ? guest is not null && place != NOWHERE : other == guest || IsFriend(hero, other))
                other.Hear(record ??= Schema.Push(ScriptEvent.Went, told =>
                {
                    told.Insert("eid", hero.Id);
                    told.Insert("name", hero.Name);
                    told.Insert("place", place);
                    told.Insert("guest", guest?.Name ?? "");
                }));
    }

    /// <summary>Whatever ends the server, little is lost.</summary>
    private void Save()
    {
        foreach (Hero hero in Players)
        {
            hero.Keep();
            Roles.Save(hero.Player!.User);
            hero.TellOfSaving(fails: Roles.IsUnsaved(hero.Player.User));
        }
    }

    private static MapConfig? RowOf(int id) => Tables.Find<WorldConfig>(ResourceDefine.WorldCfg, id) ??
        (MapConfig?)Tables.Find<LevelConfig>(ResourceDefine.LevelCfg, id);

    private static ILookup<int, Vector3> FindExits() => Tables.All<WorldConfig>(ResourceDefine.WorldCfg).Select(row => row.id)
        .Concat(Tables.All<LevelConfig>(ResourceDefine.LevelCfg).Select(row => row.id))
        .SelectMany(id => Tables.Inhabitants<DoodadDistributeConfig>(id, "doodad"))
        .Select(thing => thing.data).OfType<TeleporterBlockData>()
        .SelectMany(gate => gate.teleporters ?? [])
        .Where(way => !way.isToSpawnPos)
        .ToLookup(way => way.sceneId, way => MathHelper.ToVector3(way.toPos));
}

using System.Numerics;
using Engine;
using Kestrun.Config;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>A place in the world, such as the valley, with all entities that are in it.</summary>
internal sealed class Place
{
    private readonly MapConfig mRow;
    private readonly Lazy<NavMesh> mGround;
    private readonly Dictionary<long, WorldEntity> mEntities = [];
    /// <summary>The heroes in this place that are controlled by players.</summary>
    private readonly List<Hero> mPlayerHeroes = [];

    public Place(World world, int id, MapConfig row)
    {
        World = world;
        mRow = row;
        mGround = NavMeshes.Get(row.sceneId);
        Id = id;
        if (IsPrivate)
        {
            Guardian = Guardian.CreateFor(this);
            return;
        }
        foreach (MonsterDistributeConfig spawn in Tables.GetInitialSpawns<MonsterDistributeConfig>(id, "monster"))
            Add(new Monster(world, spawn));
        foreach (NpcDistributeConfig spawn in Tables.GetInitialSpawns<NpcDistributeConfig>(id, "npc"))
            Add(new Npc(world, spawn));
        foreach (PlantDistributeConfig spawn in Tables.GetInitialSpawns<PlantDistributeConfig>(id, "plant"))
            Add(new Plant(world, spawn));
        foreach (BannerStone stone in BannerStone.CreateAll(world, id))
            Add(stone);
        foreach (Kite kite in Kite.CreateAll(world, id))
            Add(kite);
    }

    public World World { get; }
    public int Id { get; }

    /// <summary>
    /// True if each hero is alone in this place. The monsters and characters of such a place exist only on the client.
    /// </summary>
    public bool IsPrivate => mRow.singleScene;

    /// <summary>The boss that the hero fights in this place; null if there is none, or if the place is shared.</summary>
    public Guardian? Guardian { get; }

    public NavMesh Ground => mGround.Value;

    /// <summary>
    /// One of the positions at which heroes arrive in this place for the first time, chosen at random.
    /// </summary>
    public Vector3 ArrivalPosition => PickPosition(mRow.spawnPos!);

    /// <summary>One of the positions where defeated heroes get up again, chosen at random.</summary>
    public Vector3 ShrinePosition => PickPosition(mRow.revivePos!);

    /// <summary>Returns whether heroes can enter the place at a position.</summary>
    public bool IsEntrance(Vector3 position) => mRow.spawnPos!.Concat(mRow.revivePos!)
        .Select(MathHelper.ToVector3).Concat(World.GetGateExits(Id))
        .Any(entrance => Vector3.Distance(entrance, position) < 1);

    public IEnumerable<WorldEntity> Entities => mEntities.Values;

    public WorldEntity? Find(long id) => mEntities.GetValueOrDefault(id);

    public void Add(WorldEntity entity)
    {
        if (entity.Place == this)
            return;
        entity.Place?.Remove(entity);
        mEntities.Add(entity.Id, entity);
        entity.Place = this;

        byte[]? addEvent = null;
        foreach (Hero player in mPlayerHeroes)
        {
            if (player.VisibleEntities.TryAdd(entity))
                player.SendToPlayer(addEvent ??= CreateAddEvent(entity));
        }

        if (entity is Hero { Player: not null } hero)
        {
            mPlayerHeroes.Add(hero);
            hero.VisibleEntities.Update(this);
            hero.Kestrel!.FollowHeroToPlace();
            Theft.SendThefts(hero);
        }
        // If the hero is alone in the place, its client controls the fights and the features.
        if (!IsPrivate)
            (entity as Fighter)?.RestartFeatures();
    }

    public void Remove(WorldEntity entity)
    {
        if (entity.Place != this)
            return;
        (entity as Hero)?.Riding.GetOff();
        mEntities.Remove(entity.Id);
        entity.Place = null;
        if (entity is Hero hero && mPlayerHeroes.Remove(hero))
        {
            hero.VisibleEntities.Clear();
            DroppedItem[] ownItems = [.. mEntities.Values.OfType<DroppedItem>().Where(item => item.DisappearsWith(hero))];
            foreach (DroppedItem item in ownItems)
                Remove(item);
        }

        byte[]? removeEvent = null;
        foreach (Hero player in mPlayerHeroes)
        {
            if (player.VisibleEntities.Remove(entity))
                player.SendToPlayer(removeEvent ??= CreateRemoveEvent(entity));
        }
        // The hero isn't in any place now, so this removes its kestrel, too.
        (entity as Hero)?.Kestrel?.FollowHeroToPlace();
    }

    public void Step(float seconds)
    {
        // Use a copy of the list, because entities can come and go during this loop.
        foreach (WorldEntity entity in mEntities.Values.ToArray())
            RunSafely(entity, () => Step(entity, seconds));
        foreach (Hero player in mPlayerHeroes)
            RunSafely(player, () => player.VisibleEntities.Update(this));

        void RunSafely(WorldEntity entity, Action action) =>
            World.RunSafely(action, () => $"{entity.GetType().Name} {entity.Id} in place {Id}");
    }

    /// <summary>Creates the event that adds an entity on clients.</summary>
    public byte[] CreateAddEvent(WorldEntity entity) => World.Schema.CreateAoiEvent(AOIType.EntityAdd, entity.Id, entity.Describe);

    /// <summary>Creates the event that removes an entity from clients.</summary>
    public byte[] CreateRemoveEvent(WorldEntity entity) => World.Schema.CreateAoiEvent(AOIType.EntityDel, entity.Id, _ => { });

    /// <summary>
    /// Sends an event about an entity to all players who see the entity. If the entity is a player's hero, that player
    /// receives the event too.
    /// </summary>
    /// <param name="fill">
    /// Fills the event's record. The record's type in the schemas has the same name as the kind of event.
    /// </param>
    public void SendToViewers(WorldEntity entity, AOIType kind, Action<SpObject> fill) =>
        SendToViewers(entity, toOwnPlayer: true, () => World.Schema.CreateAoiEvent(kind, entity.Id, fill));

    /// <summary>
    /// Sends an event about an entity to all players who see the entity, except the entity's own player.
    /// </summary>
    public void SendToOtherViewers(WorldEntity entity, AOIType kind, Action<SpObject> fill)
    {
        // Other players don't see what the ghost of a defeated hero does.
        if (entity.IsVisible)
            SendToViewers(entity, toOwnPlayer: false, () => World.Schema.CreateAoiEvent(kind, entity.Id, fill));
    }

    /// <summary>Sends a push event to all players who see an entity, and to the entity's own player.</summary>
    public void SendToViewers(WorldEntity entity, PushType kind, Action<SpObject> fill) =>
        SendToViewers(entity, toOwnPlayer: true, () => World.Schema.CreatePushEvent(kind, fill));

    public void SendToViewers(WorldEntity entity, ScriptEvent kind, Action<SpObject> fill) =>
        SendToViewers(entity, toOwnPlayer: true, () => World.Schema.CreatePushEvent(kind, fill));

    /// <summary>
    /// Sends an event to the players who see an entity. The event is only created if there are any such players.
    /// </summary>
    private void SendToViewers(WorldEntity entity, bool toOwnPlayer, Func<byte[]> create)
    {
        byte[]? record = null;
        foreach (Hero player in mPlayerHeroes)
        {
            bool isReceiver = player == entity ? toOwnPlayer : player.VisibleEntities.Contains(entity);
            if (isReceiver)
                player.SendToPlayer(record ??= create());
        }
    }

    private void Step(WorldEntity entity, float seconds)
    {
        entity.Step(seconds);
        if (entity is not Fighter fighter)
            return;
        // If the hero is alone in the place, only its client knows which buffs it has.
        if (!IsPrivate)
            fighter.UpdateData();
        // A hero that sits behind a driver has the driver's position, which is sent already.
        if (fighter is not Hero { Riding.IsPassenger: true })
            fighter.PositionSync.Step();
    }

    private Vector3 PickPosition(float[][] positions)
    {
        // A single position needs no random number.
        int index = positions.Length == 1 ? 0 : World.Random.Next(positions.Length);
        return MathHelper.ToVector3(positions[index]);
    }
}

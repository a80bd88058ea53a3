using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Entities that are added to a scene and removed from it.</summary>
public sealed class AddAndRemoveTests : EntityTest
{
    private const long ID = 5;
    private const int MOSSRAM = 21;
    private const int WINDLING = 22;

    // Items of a player.
    private const int HAT = 1;
    private const int CRESCENT = 2;
    private const int PONY_ITEM = 4;

    private float mWaitFrameTime = 1 / 30f;

    public AddAndRemoveTests() => OpenBundles("resources_prefab*");

    protected override float FrameTime => mWaitFrameTime;

    [Fact]
    public void At_most_one_entity_is_created_and_one_is_removed_in_each_frame()
    {
        const int COUNT = 3;
        int oldCount = Scene.GetEntityCount();
        for (int i = 0; i < COUNT; i++)
            Scene.CreateEntity(CreateTraderData(ID + i));
        Step(2);
        Assert.Equal(oldCount + 2, Scene.GetEntityCount());

        Step(2);
        NpcEntity[] traders = [.. Enumerable.Range(0, COUNT).Select(i => Scene.GetObjectById<NpcEntity>(ID + i)!)];
        Assert.All(traders, trader => Assert.True(trader.isActive));
        // The entity isn't a monster.
        Assert.Null(Scene.GetObjectById<MonsterEntity>(ID));

        // All of them are hidden at once, but only one is removed in the first frame.
        foreach (NpcEntity trader in traders)
            Scene.RemoveEntity(trader.id);
        Assert.All(traders, trader => Assert.False(trader.isActive));
        Step();
        Assert.Equal(oldCount + COUNT - 1, Scene.GetEntityCount());

        Step(2);
        Assert.Equal(oldCount, Scene.GetEntityCount());
    }

    [Fact]
    public void Removed_entities_are_kept_and_used_again()
    {
        const long OTHER_ID = 6, NEW_ID = 9;
        NpcEntity first = AddTrader(ID);
        AddTrader(OTHER_ID);
        Scene.RemoveEntity(ID);
        Step();
        Assert.Equal(1, Scene.GetEntityCacheCount());
        Scene.RemoveEntity(OTHER_ID);
        Step();
        Assert.Equal(2, Scene.GetEntityCacheCount());

        Assert.Same(first, AddTrader(NEW_ID));

        Assert.Equal(NEW_ID, first.id);
        Assert.Equal(1, Scene.GetEntityCacheCount());
    }

    /// <summary>The player's body is loaded before the hat, the weapon and the pony.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_new_player_is_shown_only_when_all_worn_items_are_loaded(bool isRiding)
    {
        CreatePlayer(ID, prof: 1, [HAT, CRESCENT, PONY_ITEM], new() { [PropDefine.rideId] = isRiding ? 1 : 0 });
        WaitUntilPlayerIsVisible();

        // The mesh changes whenever another item is added.
        Mesh? firstMesh = GetMesh();
        Step(90);
        Assert.Same(firstMesh, GetMesh());
        Assert.Equal(isRiding, ((PlayerData)Scene.GetEntityData(ID)!).isRide);

        Mesh? GetMesh() =>
            Scene.GetObjectById<PlayerEntity>(ID)!.transform!.SceneObject.GetComponent<SkinnedMeshRenderer>()!.Mesh;
    }

    [Fact]
    public void A_new_player_with_a_passenger_is_shown_only_when_the_passenger_is_loaded()
    {
        const long PASSENGER_ID = ID + 1;
        // "passengerId" is the number of the seat on the pony: 1 for the driver, and 2 for the passenger. The driver's
        // properties also contain the callings of both.
        CreatePlayer(ID, prof: 1, [PONY_ITEM], new()
        {
            [PropDefine.rideId] = 1, [PropDefine.driverId] = ID, [PropDefine.driverMagicalId] = PONY_ITEM,
            [PropDefine.passengerId] = 1, [PropDefine.passengerProfs] = """["1", "2"]""",
        });
        CreatePlayer(PASSENGER_ID, prof: 2, [], new()
        {
            [PropDefine.rideId] = 0, [PropDefine.driverId] = ID, [PropDefine.driverMagicalId] = PONY_ITEM,
            [PropDefine.passengerId] = 2, [PropDefine.passengerProfs] = "",
        });

        WaitUntilPlayerIsVisible();

        // The passenger's model is already on the pony.
        Transform? rider = Scene.GetObjectById<PlayerEntity>(ID)!.transform;
        Assert.NotNull(CommonHelper.FindChild(rider, "passenger_archer").OrNull());
    }

    [Fact]
    public void A_player_is_shown_even_if_its_hat_cannot_be_loaded()
    {
        int hatModel = ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, HAT)!.model1;
        GetModelRow(hatModel).modelPath = "Prefab/Nothing/hat.prefab";

        CreatePlayer(ID, prof: 1, [HAT], []);

        WaitUntilPlayerIsVisible();
    }

    /// <summary>
    /// Creates a living player who is allowed to be visible. From now on, hardly any game time passes while the test waits.
    /// Otherwise the player would be shown incomplete after a while, if a busy machine takes long to load everything.
    /// </summary>
    private void CreatePlayer(long id, int prof, int[] items, Dictionary<string, object?> props)
    {
        mWaitFrameTime = 1e-6f;
        props[PropDefine.hpMax] = 100;
        props[PropDefine.hp] = 100L;
        Scene.CreateEntity(new PlayerCoreData
        {
            id = id, etype = EntityType.Player, configID = prof, prof = prof, magicalList = items, propExtras = props,
            forward = Vector3.UnitZ, rotation = Quaternion.Identity,
        });
        Scene.GetEntityData(id)!.isInHide = false;
    }

    private void WaitUntilPlayerIsVisible() => Until(() => Scene.GetObjectById<PlayerEntity>(ID) is { isActive: true }, "the player");

    /// <param name="requests">
    /// Requests with the same ID: "add" and "remove". At "wait", some frames pass. Each added entity has the next level,
    /// from 1.
    /// </param>
    /// <param name="expectedLevel">The level of the entity that exists at the end, or 0 if there is none.</param>
    [Theory]
    [InlineData("add remove", 0)]
    // A removal cancels only one of the waiting requests.
    [InlineData("add add remove", 1)]
    [InlineData("add remove add", 2)]
    [InlineData("add wait remove add", 2)]
    [InlineData("add wait remove add remove", 0)]
    [InlineData("add wait remove remove add", 2)]
    // A request with the ID of an existing entity is ignored.
    [InlineData("add wait add wait", 1)]
    [InlineData("add wait add remove", 0)]
    [InlineData("add wait add wait remove wait add", 3)]
    [InlineData("remove add", 1)]
    public void Requests_with_the_same_id_are_applied_in_their_order(string requests, int expectedLevel)
    {
        int addedCount = 0;
        foreach (string request in requests.Split(' '))
        {
            switch (request)
            {
                case "add":
                    addedCount++;
                    NpcCoreData core = CreateTraderData(ID);
                    core.level = addedCount;
                    Scene.CreateEntity(core);
                    break;
                case "remove":
                    Scene.RemoveEntity(ID);
                    break;
                default:
                    Step(3);
                    break;
            }
        }
        Step(3);

        Assert.Equal(expectedLevel > 0, Scene.IsEntityExist(ID));
        Assert.Equal(expectedLevel, Scene.GetEntityData(ID)?.coreData.level ?? 0);
    }

    [Fact]
    public void An_entity_that_cannot_be_created_is_reported_once_and_leaves_nothing_behind()
    {
        const int MISSING_ROW = 4711;
        const long TRADER_ID = 6;
        ExpectErrors("EntityMgr OnLoop() error", $"of type {EntityType.Monster} with row {MISSING_ROW}");

        Scene.CreateEntity(new MonsterCoreData { id = ID, etype = EntityType.Monster, configID = MISSING_ROW });
        Scene.CreateEntity(CreateTraderData(TRADER_ID));
        Step(4);

        Assert.True(Scene.IsEntityExist(TRADER_ID));
        Assert.Null(Scene.GetEntityData(ID));
        Assert.Single(Errors, error => error.Contains("can't create entity"));
        Assert.Equal(0, Scene.GetEntityCacheCount());
    }

    [Fact]
    public void An_entity_whose_update_fails_does_not_stop_others_and_can_be_removed()
    {
        const long OTHER_ID = 6;
        const string ERROR = "an error of this test";
        ExpectErrors(ERROR);
        NpcEntity failing = AddTrader(ID);
        NpcEntity other = AddTrader(OTHER_ID);
        Scene.GetEntityData(ID)!.coreData.posData.Bind(_ => throw new InvalidOperationException(ERROR));

        other.position = new(3, 0, 0);
        failing.position = new(3, 0, 0);
        Step();
        Assert.Equal(3, Scene.GetEntityData(OTHER_ID)!.coreData.position.X);

        Scene.RemoveEntity(ID);
        Step();
        Assert.Null(Scene.GetEntityData(ID));
    }

    /// <summary>Windows of the interface show characters as entities of the type Outlook.</summary>
    [Fact]
    public void An_entity_for_a_window_exists_at_once_and_stays_when_the_scene_changes()
    {
        AddTrader(ID);
        long id = Scene.CreateEntity(new BaseCoreData { etype = EntityType.Outlook });
        var entity = Scene.GetObjectById<OutlookEntity>(id);
        Assert.NotNull(entity);
        // It doesn't count as an entity of the scene.
        Assert.False(Scene.IsEntityExist(id));

        Scene.DoChangeBefore();
        Assert.False(Scene.IsEntityExist(ID));
        Assert.Same(entity, Scene.GetObjectById<OutlookEntity>(id));
        // Scripts can still change its model.
        Assert.Equal(id, KxLuaWrapper.CreateNewOutlookEntity(modelID: 1, magicalTable: null, id));

        Scene.RemoveEntity(id);
        Assert.Null(Scene.GetObjectById<OutlookEntity>(id));
        Assert.Null(Scene.GetEntityData(id));
    }

    /// <param name="id">0 for an entity that only exists on this client.</param>
    [Theory]
    [InlineData(0, false)]
    [InlineData(ID, true)]
    public void A_faded_entity_is_removed_unless_it_belongs_to_the_server(long id, bool existsAfterwards)
    {
        id = AddTrader(id).id;

        Scene.GetEntityData(id)!.fadeHandler.faded = true;
        Step();

        Assert.Equal(existsAfterwards, Scene.IsEntityExist(id));
    }

    [Fact]
    public void A_crowd_that_stands_still_allocates_nothing()
    {
        for (int i = 0; i < 12; i++)
        {
            int monster = i % 2 == 0 ? MOSSRAM : WINDLING;
            AddEntity<BaseEntity>(
                new MonsterCoreData { etype = EntityType.Monster, configID = monster }, new(i, 0, i % 2 * 3));
        }
        // Outside of fights, the hero sometimes plays another motion, which would allocate something.
        Scene.GetEntityData(HERO)!.coreProp.SetProp(PropDefine.fightState, 1);
        Step(14);
        Until(() => Scene.GetObjectById<HeroEntity>(HERO)!.isActive);

        Allocations.AssertNone(() => Step());
    }

    [Fact]
    public void Crowds_that_are_added_and_removed_leave_no_objects_behind()
    {
        const int COUNT = 8;
        Until(() => Scene.GetObjectById<HeroEntity>(HERO)!.isActive);

        // The first round fills the pools.
        AddAndRemoveCrowd();
        int expectedCount = AddAndRemoveCrowd();
        for (int i = 0; i < 50; i++)
            Assert.Equal(expectedCount, AddAndRemoveCrowd());

        // Returns the number of objects in the end.
        int AddAndRemoveCrowd()
        {
            long[] ids = [.. Enumerable.Range(0, COUNT).Select(i => Scene.CreateEntity(i % 2 == 0
                ? CreateTraderData(0, new(i, 0, 0))
                : new MonsterCoreData { etype = EntityType.Monster, configID = MOSSRAM }))];
            // One entity is created or removed in each frame.
            Step(COUNT + 1);
            Assert.All(ids, id => Assert.True(Scene.IsEntityExist(id)));
            foreach (long id in ids)
                Scene.RemoveEntity(id);
            Step(COUNT + 1);
            return CountNodes(GlobalContext.modelParent) + CountNodes(GlobalContext.poolParent) +
                CountNodes(GlobalContext.effectParent);
        }

        static int CountNodes(SceneObject root)
        {
            List<Transform> nodes = [];
            root.GetInChildren(nodes, inactive: true);
            return nodes.Count;
        }
    }
}

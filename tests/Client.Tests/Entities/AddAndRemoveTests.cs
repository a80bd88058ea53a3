using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

public sealed class AddAndRemoveTests : EntityTest
{
    private const long SOMEBODY = 5;
    private const int MOSSRAM = 21, WINDLING = 22;
    private const int HAT = 1, CRESCENT = 2, PONY = 4;

    private float mPace = 1 / 30f;

    public AddAndRemoveTests() => OpenBundles("resources_prefab*");

    protected override float FrameTime => mPace;

    [Fact]
    public void One_comes_and_one_goes_in_a_frame_and_those_that_went_serve_again()
    {
        int before = Scene.GetEntityCount();
        for (int i = 0; i < 3; i++)
            Scene.CreateEntity(CreateTraderData(SOMEBODY + i));
        Step(2);
        Assert.Equal(before + 2, Scene.GetEntityCount());
        Step(2);
        NpcEntity[] all = [.. Enumerable.Range(0, 3).Select(i => Scene.GetObjectById<NpcEntity>(SOMEBODY + i)!)];
        Assert.All(all, trader => Assert.True(trader.isActive));
        Assert.Null(Scene.GetObjectById<MonsterEntity>(SOMEBODY));

        foreach (NpcEntity trader in all)
            Scene.RemoveEntity(trader.id);
        Assert.All(all, trader => Assert.False(trader.isActive));
        Step();
        Assert.Equal((1, before + 2), (Scene.GetEntityCacheCount(), Scene.GetEntityCount()));
        Step(2);
        Assert.Equal(3, Scene.GetEntityCacheCount());
        Assert.Same(all[0], AddTrader(9));
        Assert.Equal((9, 2), (all[0].id, Scene.GetEntityCacheCount()));
    }

    /// <summary>His body is in memory before his hat, his weapon and his horse are.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Who_comes_is_seen_with_all_that_is_his_from_the_first_frame(bool isRiding)
    {
        Announce(SOMEBODY, 1, [HAT, CRESCENT, PONY], new() { [PropDefine.rideId] = isRiding ? 1 : 0 });
        Until(() => Scene.GetObjectById<PlayerEntity>(SOMEBODY) is { isActive: true }, "somebody");
        Mesh? first = Seen();
        Step(90);
        Assert.Same(first, Seen());
        Assert.Equal(isRiding, ((PlayerData)Scene.GetEntityData(SOMEBODY)!).isRide);

        Mesh? Seen() => Scene.GetObjectById<PlayerEntity>(SOMEBODY)!.transform!.SceneObject.GetComponent<SkinnedMeshRenderer>()!.Mesh;
    }

    /// <summary>A friend may sit behind him already.</summary>
    [Fact]
    public void Who_comes_with_a_friend_on_his_horse_is_seen_with_her()
    {
        foreach (int seat in (int[])[1, 2])
            Announce(SOMEBODY + seat - 1, seat, seat == 1 ? [PONY] : [], new()
            {
                [PropDefine.rideId] = seat == 1 ? 1 : 0, [PropDefine.driverId] = SOMEBODY, [PropDefine.driverMagicalId] = PONY,
                [PropDefine.passengerId] = seat, [PropDefine.passengerProfs] = seat == 1 ? """["1", "2"]""" : "",
            });
        Until(() => Scene.GetObjectById<PlayerEntity>(SOMEBODY) is { isActive: true }, "the rider");
        Assert.NotNull(CommonHelper.FindChild(Scene.GetObjectById<PlayerEntity>(SOMEBODY)!.transform, "passenger_archer").OrNull());
    }

    /// <summary>
    /// He lives, and there is room for him. Hardly any time passes until he is seen, or on a busy machine he would wait too long for what
    /// he wears.
    /// </summary>
    private void Announce(long id, int calling, int[] wears, Dictionary<string, object?> props)
    {
        mPace = 1e-6f;
        (props[PropDefine.hpMax], props[PropDefine.hp]) = (100, 100L);
        Scene.CreateEntity(new PlayerCoreData
        {
            id = id, etype = EntityType.Player, configID = calling, prof = calling, magicalList = wears, propExtras = props,
            forward = Vector3.UnitZ, rotation = Quaternion.Identity,
        });
        Scene.GetEntityData(id)!.isInHide = false;
    }

    /// <summary>Nobody waits for what never comes.</summary>
    [Fact]
    public void Whose_hat_cannot_be_loaded_is_seen_without_it()
    {
        GetModelRow(ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, HAT)!.model1).modelPath = "Prefab/Nothing/hat.prefab";
        Announce(SOMEBODY, 1, [HAT], []);
        Until(() => Scene.GetObjectById<PlayerEntity>(SOMEBODY) is { isActive: true }, "somebody");
    }

    /// <param name="events">"+" for one who is announced, "-" for one who is sent away, "|" where some frames pass.</param>
    /// <param name="stands">Which of those announced stands at last; 0 for nobody.</param>
    [Theory]
    [InlineData("+-", 0)]
    [InlineData("++-", 1)]
    [InlineData("+-+", 2)]
    [InlineData("+|-+", 2)]
    [InlineData("+|-+-", 0)]
    [InlineData("+|--+", 2)]
    [InlineData("+|+|", 1)]
    [InlineData("+|+-", 0)]
    [InlineData("+|+|-|+", 3)]
    [InlineData("-+", 1)]
    public void What_was_said_last_of_an_id_counts(string events, int stands)
    {
        int announced = 0;
        foreach (char what in events)
        {
            if (what == '+')
            {
                NpcCoreData core = CreateTraderData(SOMEBODY);
                core.level = ++announced;
                Scene.CreateEntity(core);
            }
            else if (what == '-')
                Scene.RemoveEntity(SOMEBODY);
            else
                Step(3);
        }
        Step(3);

        Assert.Equal(stands > 0, Scene.IsEntityExist(SOMEBODY));
        Assert.Equal(stands, Scene.GetEntityData(SOMEBODY)?.coreData.level ?? 0);
    }

    [Fact]
    public void Who_cannot_be_made_is_given_up_and_leaves_nothing_behind()
    {
        ExpectErrors("EntityMgr OnLoop() error", "of type 2 with row 4711");
        Scene.CreateEntity(new MonsterCoreData { id = SOMEBODY, etype = EntityType.Monster, configID = 4711 });
        Scene.CreateEntity(CreateTraderData(6));
        Step(4);

        Assert.True(Scene.IsEntityExist(6));
        Assert.Null(Scene.GetEntityData(SOMEBODY));
        Assert.Single(Errors, error => error.Contains("can't create entity"));
        Assert.Equal(0, Scene.GetEntityCacheCount());
    }

    [Fact]
    public void Who_fails_does_not_stop_the_others_and_can_be_sent_away()
    {
        ExpectErrors("not today");
        NpcEntity first = AddTrader(SOMEBODY), second = AddTrader(6);
        Scene.GetEntityData(SOMEBODY)!.coreData.posData.Bind(_ => throw new InvalidOperationException("not today"));

        first.position = second.position = new(3, 0, 0);
        Step();
        Assert.Equal(3, Scene.GetEntityData(6)!.coreData.position.X);
        Scene.RemoveEntity(SOMEBODY);
        Step();
        Assert.Null(Scene.GetEntityData(SOMEBODY));
    }

    [Fact]
    public void A_figure_for_a_window_is_there_at_once_and_stays_when_the_scene_changes()
    {
        AddTrader(SOMEBODY);
        long id = Scene.CreateEntity(new BaseCoreData { etype = EntityType.Outlook });
        var figure = Scene.GetObjectById<OutlookEntity>(id);
        Assert.NotNull(figure);
        Assert.False(Scene.IsEntityExist(id));

        Scene.DoChangeBefore();
        Assert.False(Scene.IsEntityExist(SOMEBODY));
        Assert.Same(figure, Scene.GetObjectById<OutlookEntity>(id));
        Assert.Equal(id, KxLuaWrapper.CreateNewOutlookEntity(1, null, id));
        Scene.RemoveEntity(id);
        Assert.Null(Scene.GetObjectById<OutlookEntity>(id));
        Assert.Null(Scene.GetEntityData(id));
    }

    [Theory]
    [InlineData(0, false)]
    [InlineData(SOMEBODY, true)]
    public void Who_has_faded_away_goes_unless_the_server_decides_that(long id, bool stays)
    {
        id = AddTrader(id).id;
        Scene.GetEntityData(id)!.fadeHandler.faded = true;
        Step();
        Assert.Equal(stays, Scene.IsEntityExist(id));
    }

    [Fact]
    public void A_crowd_that_stands_about_allocates_nothing()
    {
        for (int i = 0; i < 12; i++)
            AddEntity<BaseEntity>(
                new MonsterCoreData { etype = EntityType.Monster, configID = i % 2 == 0 ? MOSSRAM : WINDLING },
                new(i, 0, i % 2 * 3));
        // A hero at leisure shows after a while what he can, nobody knows when.
        Scene.GetEntityData(HERO)!.coreProp.SetProp(PropDefine.fightState, 1);
        Step(14);
        Until(() => Scene.GetObjectById<HeroEntity>(HERO)!.isActive);
        Allocations.AssertNone(() => Step());
    }

    [Fact]
    public void Crowds_that_come_and_go_leave_nothing_behind()
    {
        Until(() => Scene.GetObjectById<HeroEntity>(HERO)!.isActive);
        int[] counts = [Round(), Round()];
        for (int i = 0; i < 50; i++)
            Assert.Equal(counts[1], Round());

        int Round()
        {
            long[] ids = [.. Enumerable.Range(0, 8).Select(i => Scene.CreateEntity(i % 2 == 0
                ? CreateTraderData(0, new(i, 0, 0))
                : new MonsterCoreData { etype = EntityType.Monster, configID = 21 }))];
            Step(9);
            Assert.All(ids, id => Assert.True(Scene.IsEntityExist(id)));
            foreach (long id in ids)
                Scene.RemoveEntity(id);
            Step(9);
            return Count(GlobalContext.modelParent) + Count(GlobalContext.poolParent) + Count(GlobalContext.effectParent);
        }

        static int Count(SceneObject root)
        {
            List<Transform> nodes = [];
            root.GetInChildren(nodes, inactive: true);
            return nodes.Count;
        }
    }
}

using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Things that lie about or stand in the way, and what goes with somebody.</summary>
public sealed class NonFighterTests : EntityTest
{
    private const int SPEAR = 1;
    private const int FADING_SPEAR = 2;
    private const int BARRIER = 1;
    /// <summary>An item that looks like a kestrel.</summary>
    private const int FEATHER = 3;
    /// <summary>An effect.</summary>
    private const int BLESSING = 6;

    /// <summary>While its model loads nobody sees it fall.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_drop_is_tossed_to_its_place_if_that_can_be_seen(bool isModelThere)
    {
        if (isModelThere)
            OpenBundles("resources_prefab*");
        DropEntity drop = AddEntity<DropEntity>(new DropCoreData { etype = EntityType.Drop, configID = SPEAR }, new(3, 0, 3));
        Assert.Equal(!isModelThere, drop.position.X == 3);
        Until(() => drop.position == new Vector3(3, 0, 3));
        drop.UpdateVisible(false);
        Assert.True(drop.isActive);
    }

    /// <summary>Straight down too, and however long the frames are in which it falls.</summary>
    [Theory]
    [InlineData(4, 3)]
    [InlineData(3.5f, 0)]
    public void Loot_comes_to_lie_on_the_ground(float x, float height)
    {
        OpenBundles("resources_prefab*");
        for (float frame = 0.03f; frame < 0.035f; frame += 0.0007f)
        {
            LootEntity loot = AddEntity<LootEntity>(
                new LootCoreData { etype = EntityType.Loot, configID = SPEAR, targetPos = new(4, 0, 4) }, new(x, height, 4));
            Step(40, frame);
            Assert.Equal(new(4, 0, 4), loot.position);
            Scene.RemoveEntity(loot.id);
        }
    }

    /// <summary>The loot itself flies, or it fades and only its effect does.</summary>
    [Theory]
    [InlineData(SPEAR, true)]
    [InlineData(FADING_SPEAR, false)]
    public void Loot_lies_there_and_flies_to_whom_it_belongs(int row, bool isSeen)
    {
        LootEntity loot = Loot(row, "[[11, true], [1, 12, 0, 0.3, 0]]");
        long id = loot.id;
        Step(20);
        Assert.InRange(loot.position.Y, 1, 5);
        Until(() => loot.position == new Vector3(4, 0, 4));
        double landed = Time.ExactNow;
        Until(() => loot.position != new Vector3(4, 0, 4));
        Assert.InRange(Time.ExactNow - landed, 0.9, 1.8);
        Assert.Equal(isSeen, loot.transform!.GetChild(0).SceneObject.ActiveSelf);
        Vector3 last = default;
        Until(() =>
        {
            if (Scene.IsEntityExist(id))
                last = loot.position;
            return !Scene.IsEntityExist(id);
        });
        Assert.InRange(Vector3.Distance(last, new(0, 1, 0)), 0, 1);
    }

    [Fact]
    public void Loot_is_named_while_it_lies_there_however_late_its_model_comes()
    {
        GlobalContext.nameParent = new SceneObject("plates", typeof(RectTransform));
        long id = Scene.CreateEntity(new LootCoreData { etype = EntityType.Loot, configID = SPEAR, targetPos = new(4, 0, 4) });
        var plate = (RectTransform)new SceneObject($"{id}", typeof(RectTransform)).Transform;
        plate.SetParent(GlobalContext.nameParent.Transform, keepWorld: false);
        Until(() => Scene.GetObjectById<LootEntity>(id) is not null, "the loot");
        Step(3);
        Assert.True(Scene.GetObjectById<LootEntity>(id)!.transform == null);
        Assert.False(IsSeen());
        OpenBundles("resources_prefab*");
        Until(IsSeen, "its name");
        Until(() => !IsSeen(), "the end of its time there");

        bool IsSeen() => Math.Abs(plate.AnchoredPosition.X) < 5000 && Scene.GetObjectById<LootEntity>(id)!.isActive;
    }

    /// <summary>Somebody else gets the old one, and has to be hit.</summary>
    [Fact]
    public void A_drop_that_looks_like_something_else_gives_its_last_model_back_as_it_came()
    {
        OpenBundles("resources_prefab*");
        DropEntity drop = AddEntity<DropEntity>(new DropCoreData { etype = EntityType.Drop, configID = SPEAR });
        for (int i = 0; i < 2; i++)
        {
            GetData(drop).outlook.curModel = i == 0 ? KESTREL : TRADER;
            Until(() => drop.isActive, "its new looks");
        }
        Assert.True(Scene.GetGO(GetModelRow(KESTREL).modelPath!, 0)!.GetComponent<Collider>()!.Enabled);
    }

    [Fact]
    public void Loot_with_a_way_that_nobody_can_read_is_gone()
    {
        LootEntity loot = Loot(SPEAR, "round the hill");
        Until(() => !Scene.IsEntityExist(loot.id));
    }

    [Fact]
    public void A_figure_wears_and_rides_what_its_data_says()
    {
        OpenBundles("resources_prefab*");
        long id = Scene.CreateEntity(new BaseCoreData { etype = EntityType.Outlook, prof = 1 });
        var figure = Scene.GetObjectById<OutlookEntity>(id)!;
        EntityData data = GetData(figure);
        data.outlook.curModel = 1;
        Until(() => figure.isActive);
        Assert.Equal((false, false), (IsRiding(figure), IsPlaying(figure, "ride_stand")));
        data.outlook.effectList.Add(BLESSING);
        data.outlook.DirtyData();
        Assert.True(CommonHelper.FindChild(figure.transform, "blessing")!.SceneObject.GetInChildren<ParticleSystem>()!.Enabled);

        data.coreProp.SetProp(PropDefine.rideId, 1);
        data.outlook.rideModelId = 51;
        Until(() => IsRiding(figure) && IsPlaying(figure, "ride_stand"));
        data.coreProp.SetProp(PropDefine.rideId, 0);
        data.outlook.DirtyData();
        Assert.False(IsRiding(figure));
        Step();
        Assert.True(IsPlaying(figure, "stand"), "it sits in the air");
        Scene.RemoveEntity(id);
        Assert.Null(figure.modelObject);
    }

    [Fact]
    public void Who_wants_past_a_barrier_goes_round_it()
    {
        NpcEntity trader = AddTrader(5, new(0, 0, 3));
        AddEntity<DoodadEntity>(new DoodadCoreData { etype = EntityType.Doodad, configID = BARRIER }, new(0, 0, 6));
        GetData(trader).coreProp.SetProp(PropDefine.speed, 3);
        Step(2);
        trader.MoveToPoint(new(0, 0, 9), false, false);
        float aside = 0;
        Until(() =>
        {
            aside = Math.Max(aside, Math.Abs(trader.position.X));
            return trader.position.Z > 8.9f;
        });
        Assert.InRange(aside, 2, 3);
    }

    /// <summary>The map's ways, not the master's.</summary>
    [Fact]
    public void A_follower_stands_beside_its_master_wherever_he_looks()
    {
        HeroData hero = Scene.GetHeroData()!;
        hero.coreProp.SetProp(PropDefine.speed, 5);
        FollowEntity kestrel = AddEntity<FollowEntity>(
            new FollowCoreData { etype = EntityType.Follow, configID = FEATHER, belongID = HERO });
        Until(() => Vector3.Distance(kestrel.position, new(0, 0, 2.5f)) < 0.01f);
        // He has jumped, and it with him.
        kestrel.SetIntialTransform(new(0, 3, 2.5f), Quaternion.Identity);
        Until(() => Vector3.Distance(kestrel.position, new(0, 0, 2.5f)) < 0.01f, "its way down");
        Scene.GetObjectById<HeroEntity>(HERO)!.position = new(15, 0, 0);
        Until(() => Vector3.Distance(kestrel.position, new(15, 0, 2.5f)) < 0.01f);
        // While it is on its way to him he is taken far away.
        hero.coreProp.SetProp(PropDefine.speed, 1);
        Scene.GetObjectById<HeroEntity>(HERO)!.position = new(9, 0, 0);
        Until(() => kestrel.position.X < 14.5f);
        Scene.GetObjectById<HeroEntity>(HERO)!.position = new(-15, 0, 0);
        Until(() => kestrel.position.X < 0);
        Step(3);
        Assert.Equal(-15, kestrel.position.X, 0.01f);
    }

    private static bool IsRiding(OutlookEntity figure) =>
        CommonHelper.FindChild(figure.modelObject!.Transform, KxAnimation.MOUNT_BONE) != null;

    private static bool IsPlaying(OutlookEntity figure, string motion) =>
        figure.modelObject!.GetComponent<AnimationPlayer>()![motion] is { Enabled: true };

    private LootEntity Loot(int row, string way) => AddEntity<LootEntity>(
        new LootCoreData { etype = EntityType.Loot, configID = row, param = way, traceEid = HERO, targetPos = new(4, 0, 4) },
        new(2, 0, 2));
}

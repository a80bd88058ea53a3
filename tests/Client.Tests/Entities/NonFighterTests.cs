using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Entities that don't fight: items that a monster drops (drops and loot), barriers, followers, and the copies of players
/// that windows show.
/// </summary>
public sealed class NonFighterTests : EntityTest
{
    private const int SPEAR = 1;
    /// <summary>A spear that becomes invisible when it flies to a player. Only its effect is visible then.</summary>
    private const int FADING_SPEAR = 2;
    private const int BARRIER = 1;
    /// <summary>An item that is shown as a kestrel, which follows its owner.</summary>
    private const int FEATHER = 3;
    private const int PONY = 51;
    private const int BLESSING_EFFECT = 6;
    /// <summary>A path that leads to the owner of the loot, wherever the owner is.</summary>
    private const string PATH_TO_OWNER = "[[11, true], [1, 12, 0, 0.3, 0]]";

    /// <summary>Where loot lies on the ground.</summary>
    private static readonly Vector3 mLootPosition = new(4, 0, 4);
    /// <summary>The place of a follower, seen from its owner. It doesn't depend on the owner's direction.</summary>
    private static readonly Vector3 mFollowerOffset = new(0, 0, 2.5f);

    /// <summary>If the model is still loading, nobody would see the throw.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_drop_is_thrown_to_its_position_only_if_its_model_is_loaded(bool isModelLoaded)
    {
        Vector3 target = new(3, 0, 3);
        if (isModelLoaded)
            OpenBundles("resources_prefab*");

        DropEntity drop = AddEntity<DropEntity>(new DropCoreData { etype = EntityType.Drop, configID = SPEAR }, target);

        bool isThrown = drop.position.X != target.X;
        Assert.Equal(isModelLoaded, isThrown);
        Until(() => drop.position == target);

        // A drop can't be hidden.
        drop.UpdateVisible(false);
        Assert.True(drop.isActive);
    }

    /// <summary>The loot starts 3 metres above the point where it will lie, or half a metre beside it.</summary>
    [Theory]
    [InlineData(4, 3)]
    [InlineData(3.5f, 0)]
    public void Loot_lands_exactly_on_the_ground_whatever_the_duration_of_a_frame(float x, float height)
    {
        OpenBundles("resources_prefab*");
        for (float frame = 0.03f; frame < 0.035f; frame += 0.0007f)
        {
            LootEntity loot = AddEntity<LootEntity>(
                new LootCoreData { etype = EntityType.Loot, configID = SPEAR, targetPos = mLootPosition }, new(x, height, 4));

            Step(40, frame);

            Assert.Equal(mLootPosition, loot.position);
            Scene.RemoveEntity(loot.id);
        }
    }

    [Theory]
    [InlineData(SPEAR, true)]
    [InlineData(FADING_SPEAR, false)]
    public void Loot_lies_on_the_ground_for_a_second_and_then_flies_to_its_owner(int row, bool isVisibleInFlight)
    {
        LootEntity loot = AddLoot(row, PATH_TO_OWNER);
        long id = loot.id;
        // The loot is thrown into the air, and lands after a second.
        Step(20);
        Assert.InRange(loot.position.Y, 1, 5);

        Until(() => loot.position == mLootPosition);
        double landingTime = Time.ExactNow;
        Until(() => loot.position != mLootPosition);
        Assert.InRange(Time.ExactNow - landingTime, 0.9, 1.8);
        Assert.Equal(isVisibleInFlight, loot.transform!.GetChild(0).SceneObject.ActiveSelf);

        Vector3 lastPosition = default;
        Until(() =>
        {
            if (Scene.IsEntityExist(id))
                lastPosition = loot.position;
            return !Scene.IsEntityExist(id);
        });
        // The hero is at the origin. Loot flies to the middle of the body.
        Assert.InRange(Vector3.Distance(lastPosition, new(0, 1, 0)), 0, 1);
    }

    [Fact]
    public void The_name_of_loot_is_visible_while_it_lies_on_the_ground_even_if_its_model_is_loaded_late()
    {
        GlobalContext.nameParent = new SceneObject("plates", typeof(RectTransform));
        long id = Scene.CreateEntity(
            new LootCoreData { etype = EntityType.Loot, configID = SPEAR, targetPos = mLootPosition });
        // The scripts name each plate after the ID of its entity.
        var plate = (RectTransform)new SceneObject($"{id}", typeof(RectTransform)).Transform;
        plate.SetParent(GlobalContext.nameParent.Transform, keepWorld: false);
        Until(() => Scene.GetObjectById<LootEntity>(id) is not null, "the loot");
        Step(3);
        Assert.True(Scene.GetObjectById<LootEntity>(id)!.transform == null);
        Assert.False(IsNameVisible());

        OpenBundles("resources_prefab*");
        Until(IsNameVisible, "the name");
        Until(() => !IsNameVisible(), "the flight to the owner");

        // Hidden name plates are moved far outside of the screen.
        bool IsNameVisible() =>
            Math.Abs(plate.AnchoredPosition.X) < 5000 && Scene.GetObjectById<LootEntity>(id)!.isActive;
    }

    /// <summary>Drops can't be hit, so their colliders are disabled. The next user of the model needs its collider.</summary>
    [Fact]
    public void A_drop_enables_the_collider_of_its_old_model_again()
    {
        OpenBundles("resources_prefab*");
        DropEntity drop = AddEntity<DropEntity>(new DropCoreData { etype = EntityType.Drop, configID = SPEAR });
        foreach (int model in (int[])[KESTREL, TRADER])
        {
            GetData(drop).outlook.curModel = model;
            Until(() => drop.isActive, "the new model");
        }

        // The drop's old model is in the pool now. Get it from there.
        SceneObject kestrel = Scene.GetGO(GetModelRow(KESTREL).modelPath!, id: 0)!;
        Assert.True(kestrel.GetComponent<Collider>()!.Enabled);
    }

    [Fact]
    public void Loot_with_an_invalid_path_is_removed()
    {
        LootEntity loot = AddLoot(SPEAR, path: "not a path");

        Until(() => !Scene.IsEntityExist(loot.id));
    }

    [Fact]
    public void A_copy_for_a_window_shows_the_effects_in_its_data()
    {
        OutlookEntity copy = AddCopyForWindow();

        GetData(copy).outlook.effectList.Add(BLESSING_EFFECT);
        GetData(copy).outlook.DirtyData();

        Transform effect = CommonHelper.FindChild(copy.transform, "blessing")!;
        Assert.True(effect.SceneObject.GetInChildren<ParticleSystem>()!.Enabled);
    }

    [Fact]
    public void A_copy_for_a_window_rides_as_long_as_its_data_says()
    {
        OutlookEntity copy = AddCopyForWindow();
        EntityData data = GetData(copy);
        Assert.False(IsRiding(copy));
        Assert.False(IsPlaying(copy, "ride_stand"));

        data.coreProp.SetProp(PropDefine.rideId, 1);
        data.outlook.rideModelId = PONY;
        Until(() => IsRiding(copy) && IsPlaying(copy, "ride_stand"));

        data.coreProp.SetProp(PropDefine.rideId, 0);
        data.outlook.DirtyData();
        Assert.False(IsRiding(copy));
        Step();
        Assert.True(IsPlaying(copy, "stand"), "the copy still sits, but without its pony");

        Scene.RemoveEntity(copy.id);
        Assert.Null(copy.modelObject);
    }

    /// <summary>Adds a copy of a dancer, as windows show it.</summary>
    private OutlookEntity AddCopyForWindow()
    {
        OpenBundles("resources_prefab*");
        long id = Scene.CreateEntity(new BaseCoreData { etype = EntityType.Outlook, prof = 1 });
        var copy = Scene.GetObjectById<OutlookEntity>(id)!;
        GetData(copy).outlook.curModel = 1;
        Until(() => copy.isActive);
        return copy;
    }

    [Fact]
    public void Entities_walk_around_a_barrier()
    {
        // The barrier is in the middle of a straight walk along z. It is 4 metres wide, so the detour is at least 2 metres.
        NpcEntity trader = AddTrader(5, new(0, 0, 3));
        AddEntity<DoodadEntity>(new DoodadCoreData { etype = EntityType.Doodad, configID = BARRIER }, new(0, 0, 6));
        GetData(trader).coreProp.SetProp(PropDefine.speed, 3);
        Step(2);

        WalkTo(trader, new(0, 0, 9));

        float maxDetour = 0;
        Until(() =>
        {
            maxDetour = Math.Max(maxDetour, Math.Abs(trader.position.X));
            return trader.position.Z > 8.9f;
        });
        Assert.InRange(maxDetour, 2, 3);
    }

    [Fact]
    public void A_follower_stays_at_the_same_side_of_its_owner()
    {
        HeroEntity hero = Scene.GetObjectById<HeroEntity>(HERO)!;
        FollowEntity kestrel = AddKestrel(ownerSpeed: 5);
        Until(() => IsAt(kestrel, mFollowerOffset), "the kestrel at its place");

        // After a jump, both can be in the air.
        kestrel.SetIntialTransform(mFollowerOffset + 3 * Vector3.UnitY, Quaternion.Identity);
        Until(() => IsAt(kestrel, mFollowerOffset), "the kestrel on the ground");

        hero.position = new(15, 0, 0);
        Until(() => IsAt(kestrel, hero.position + mFollowerOffset), "the kestrel beside the hero");
    }

    [Fact]
    public void A_follower_that_is_still_on_its_way_is_placed_at_an_owner_who_is_suddenly_far_away()
    {
        HeroEntity hero = Scene.GetObjectById<HeroEntity>(HERO)!;
        FollowEntity kestrel = AddKestrel(ownerSpeed: 1);
        Until(() => IsAt(kestrel, mFollowerOffset), "the kestrel at its place");
        hero.position = new(6, 0, 0);
        Until(() => kestrel.position.X > 0.5f, "the kestrel on its way");

        hero.position = new(-15, 0, 0);
        Until(() => kestrel.position.X < 0, "the kestrel near the hero");
        Step(3);

        Assert.Equal(-15, kestrel.position.X, 0.01f);
    }

    /// <summary>Adds a kestrel that follows the hero. It is as fast as the hero.</summary>
    private FollowEntity AddKestrel(float ownerSpeed)
    {
        Scene.GetHeroData()!.coreProp.SetProp(PropDefine.speed, ownerSpeed);
        return AddEntity<FollowEntity>(new FollowCoreData { etype = EntityType.Follow, configID = FEATHER, belongID = HERO });
    }

    private static bool IsAt(BaseEntity entity, Vector3 position) => Vector3.Distance(entity.position, position) < 0.01f;

    private static bool IsRiding(OutlookEntity copy) =>
        CommonHelper.FindChild(copy.modelObject!.Transform, KxAnimation.MOUNT_BONE) != null;

    private static bool IsPlaying(OutlookEntity copy, string motion) =>
        copy.modelObject!.GetComponent<AnimationPlayer>()![motion] is { Enabled: true };

    /// <param name="path">The path on which the loot flies to the hero.</param>
    private LootEntity AddLoot(int row, string path) => AddEntity<LootEntity>(
        new LootCoreData { etype = EntityType.Loot, configID = row, param = path, traceEid = HERO, targetPos = mLootPosition },
        new(2, 0, 2));
}

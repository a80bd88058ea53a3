using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// What players do outside of fights: dance, meditate, gather, ride and jump. All tests have a dancer at the origin.
/// </summary>
public sealed class PlayerActivityTests : FightTest
{
    // Items.
    private const int DANCERS_HAT = 1;
    private const int MOON_BOW = 5;
    private const int ARCHERS_HAT = 6;

    /// <summary>The value of the property "emoji" for a dance. 1 is a wave.</summary>
    private const int DANCE_GESTURE = 2;

    private readonly PlayerEntity mDancer;
    private readonly PlayerData mData;

    public PlayerActivityTests()
    {
        mDancer = AddPlayer(DANCER);
        mData = (PlayerData)GetData(mDancer);
    }

    /// <summary>This is true even if one of them appears or starts later.</summary>
    [Fact]
    public void All_players_dance_in_step()
    {
        mData.coreProp.SetProp(PropDefine.emoji, DANCE_GESTURE);
        Until(() => GetMotion(mDancer, "dance") is { Enabled: true });
        StepFor(0.7f);
        PlayerEntity archer = AddPlayer(ARCHER, new(2, 0, 0), props: new() { [PropDefine.emoji] = DANCE_GESTURE });
        Until(() => GetMotion(archer, "dance") is { Enabled: true });
        Step();

        // Times just before the end of the motion are near to those at its beginning.
        AnimationState dancersMotion = GetMotion(mDancer, "dance");
        AnimationState archersMotion = GetMotion(archer, "dance");
        float length = dancersMotion.Length;
        float difference = Math.Abs(dancersMotion.Time - archersMotion.Time) % length;
        Assert.InRange(Math.Min(difference, length - difference), 0, 0.2f);
    }

    /// <summary>
    /// A player gets off the mount for an activity, except for gathering: riders can't gather. Only a gesture goes on after its
    /// property was reset.
    /// </summary>
    [Theory]
    [InlineData(PropDefine.collectState, State.COLLECT, "collect")]
    [InlineData(PropDefine.impart, State.MEDITATION, "meditation")]
    [InlineData(PropDefine.danceId, State.DANCEID, "dance")]
    [InlineData(PropDefine.emoji, State.EMOJI, "wave")]
    public void An_activity_lasts_until_its_property_is_reset(string prop, int state, string motion)
    {
        bool isGathering = state == State.COLLECT;
        if (!isGathering)
            Ride();
        mData.coreProp.SetProp(prop, isGathering ? true : 1);
        Until(() => mDancer.IsStateOn(state));
        Step(12);
        Assert.True(GetMotion(mDancer, motion).Enabled, $"the motion {motion}");
        Assert.False(mData.isRide);
        StepFor(5);
        Assert.True(mDancer.IsStateOn(state));

        mData.coreProp.SetProp(prop, isGathering ? false : 0);
        Step(2);
        bool isGesture = state == State.EMOJI;
        Assert.Equal(isGesture, mDancer.IsStateOn(state));

        // The player can walk now, which also ends the gesture.
        WalkTo(mDancer, new(3, 0, 0));
        Until(() => mDancer.position.X > 1);
    }

    [Theory]
    [InlineData(PropDefine.impart, 1, State.MEDITATION)]
    [InlineData(PropDefine.danceId, 1, State.DANCEID)]
    [InlineData(PropDefine.collectState, true, State.COLLECT)]
    public void A_player_can_appear_in_the_middle_of_an_activity(string prop, object value, int state)
    {
        PlayerEntity archer = AddPlayer(ARCHER, new(2, 0, 0), props: new() { [prop] = value });

        Until(() => archer.IsStateOn(state));
    }

    [Theory]
    [InlineData(PropDefine.collectState, true)]
    [InlineData(PropDefine.danceId, 1)]
    public void A_player_who_mounts_at_the_beginning_of_an_activity_can_ride(string prop, object value)
    {
        mData.coreProp.SetProp(prop, value);
        Ride();

        WalkTo(mDancer, new(3, 0, 0));

        Until(() => mDancer.position.X > 1);
        Assert.True(mData.isRide);
    }

    [Fact]
    public void A_player_whose_mount_cannot_be_loaded_does_not_ride()
    {
        Ride();
        // This file has nothing to do with the mount.
        mDancer.LoadError("Prefab/Nothing/nothing.prefab");
        Assert.True(mData.isRide);

        // After the first error, the player gets the default mount, which is missing, too.
        mDancer.LoadError(GetModelRow(mData.outlook.rideModelId).modelPath!);
        mDancer.LoadError(GetModelRow(mData.outlook.rideModelId).modelPath!);
        Assert.False(mData.isRide);
    }

    /// <summary>
    /// If the parameter "newLoadEntityGOFlag" is 2, objects in the pool stay active and are moved far away instead.
    /// </summary>
    [Fact]
    public void A_mount_is_visible_each_time_even_if_objects_stay_active_in_the_pool()
    {
        ConfigHelper.GetParamConfig()!.SetValue("newLoadEntityGOFlag", "2");
        GlobalContext.resMgr.InitAssetLoadParam();
        Step(3);
        // A visible mount is a part of the player's own mesh.
        int ownVertices = CountVertices();
        for (int i = 0; i < 2; i++)
        {
            Ride();
            Until(() => CountVertices() > ownVertices, "the mount");
            mData.coreProp.SetProp(PropDefine.rideId, 0);
            Until(() => CountVertices() == ownVertices, "the player without the mount");
        }

        int CountVertices() => mDancer.transform!.GetComponent<SkinnedMeshRenderer>()!.Mesh!.VertexCount;
    }

    [Fact]
    public void A_jump_leads_over_all_points_of_its_path()
    {
        // The path leads up to a rock, straight to another one, and down to the ground. The rocks are 2 metres high.
        List<JumpPathInfoConfig> path = SetJumpPath();
        Vector3[] rocks = [MathHelper.ToVector3(path[0].downPos), MathHelper.ToVector3(path[1].downPos)];
        Vector3 end = MathHelper.ToVector3(path[2].downPos) with { Y = 0 };
        Ride();
        mData.coreProp.SetProp(PropDefine.jumpId, 1);

        float maxHeight = 0;
        HashSet<string> motions = [];
        int reachedRocks = 0;
        Until(() =>
        {
            maxHeight = Math.Max(maxHeight, mDancer.position.Y);
            foreach (string motion in (string[])["jump", "jump_decline", "jump_down"])
                if (GetMotion(mDancer, motion).Enabled)
                    motions.Add(motion);
            if (reachedRocks < rocks.Length && mDancer.position == rocks[reachedRocks])
                reachedRocks++;
            return mDancer.IsStateOn(State.STAND) && maxHeight > 0;
        });

        // The player lands on the first rock from above. After t seconds, the player is 11.8 t - 9.8 t² metres high. That is 2
        // metres after a second, and 3.55 metres at the highest point, which can be between two frames.
        Assert.InRange(maxHeight, 3.3f, 3.6f);
        Assert.Equal(rocks.Length, reachedRocks);
        Assert.True(Vector3.Distance(mDancer.position, end) < 0.01f, $"landed at {mDancer.position}");
        Assert.Equal(["jump", "jump_decline", "jump_down"], motions.Order());
        Assert.Equal(0, mData.coreProp.GetIntProp(PropDefine.jumpId, withVariation: true));
        Assert.True(mDancer.CanMove(isForce: false));
    }

    /// <param name="isPlacedElsewhere">True if the player is moved to another place, false if the jump is cancelled.</param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void After_an_interrupted_jump_a_player_stands_on_the_ground_and_can_be_hit(bool isPlacedElsewhere)
    {
        SetJumpPath();
        mData.coreProp.SetProp(PropDefine.jumpId, 1);
        Until(() => mDancer.position.Y > 1);

        if (isPlacedElsewhere)
            mDancer.position = new(-5, 0, -5);
        else
            mData.coreProp.SetProp(PropDefine.jumpId, 0);
        Vector3 position = mDancer.position;
        Assert.Equal(0, position.Y, 0.01f);

        Until(() => mDancer.IsStateOn(State.STAND));
        StepFor(2);
        Assert.Equal(position, mDancer.position);
        Assert.Equal(State.STAND, mData.stateData.state);
        Assert.False(mData.isForbid);
        Assert.Equal(0, mData.coreProp.GetIntProp(PropDefine.jumpId, withVariation: true));
    }

    [Fact]
    public void A_jump_without_a_path_does_not_start()
    {
        const int MISSING_PATH = 77;

        mData.coreProp.SetProp(PropDefine.jumpId, MISSING_PATH);
        Step(5);

        Assert.True(mDancer.IsStateOn(State.STAND));
    }

    [Theory]
    [InlineData("hit", true)]
    [InlineData("float", false)]
    public void A_rider_stays_on_the_mount_after_a_light_hit_but_not_after_a_heavy_one(string motion, bool isRidingAfterwards)
    {
        const int DAMAGE = 30;
        Ride();

        SendHit(mData, DAMAGE, motion, attacker: 9, EntityType.Monster);
        Step(2);

        Assert.Equal(isRidingAfterwards, mData.isRide);
        Assert.Equal(HEALTH - DAMAGE, GetHealth(mDancer));
        Assert.Equal(isRidingAfterwards ? State.STAND : State.FLOAT, mDancer.GetCurState());
    }

    [Fact]
    public void A_hidden_rider_who_is_shown_again_sits_on_the_mount_in_the_first_frame()
    {
        Ride();
        mData.isInHide = true;
        Step(3);

        mData.isInHide = false;
        Step();

        Assert.True(mDancer.isActive);
        Assert.True(HasMount());
        Assert.True(GetMotion(mDancer, "ride_stand").Enabled);
    }

    /// <param name="isTransformed">True for a player who looks like a ram, false for a rider.</param>
    [Theory]
    // The motion of a mount that runs.
    [InlineData(false, "mount_run")]
    // The motion of a ram that gallops, which rams do at the speed of players.
    [InlineData(true, "run_quick")]
    public void A_rider_or_a_transformed_player_runs_with_the_motion_of_the_mount_or_the_monster(
        bool isTransformed, string expectedMotion)
    {
        // On stone, players have this motion for running. It must not replace the motion of the mount or the ram.
        mData.ChangeMotion(State.RUN, "run_stone", "");
        if (isTransformed)
        {
            mData.buffData.AddBuff(RAMS_COAT);
            Until(() => mDancer.isActive && GetMotion(mDancer, "run_stone") is null, "the model of a ram");
        }
        else
        {
            Ride();
            Until(() => mDancer.isActive, "the player");
        }

        WalkTo(mDancer, new(8, 0, 0));

        Until(() => mDancer.position.X > 1);
        Assert.True(GetMotion(mDancer, expectedMotion).Enabled);
    }

    [Fact]
    public void A_rider_who_puts_on_a_hat_stays_on_the_mount()
    {
        Ride();
        Step(10);
        float motionTime = GetMotion(mDancer, "ride_stand").Time;

        mData.magicalList = [PONY_ITEM, DANCERS_HAT];
        // The mount must not disappear for a single frame.
        Assert.True(HasMount());
        Step(3);
        Assert.True(GetMotion(mDancer, "ride_stand").Time > motionTime);

        mData.magicalList = [DANCERS_HAT];
        Assert.False(mData.isRide);
    }

    /// <summary>On a slow machine, the additional effects of other players are hidden.</summary>
    [Fact]
    public void Items_on_the_back_stay_visible_when_effects_are_hidden()
    {
        // The spear has glints as an effect. The kite is an effect itself.
        const int SPEAR = 2, KITE = 14;
        mData.magicalList = [SPEAR, KITE];
        foreach (bool areEffectsShown in (bool[])[true, false, true])
        {
            mData.isShowEffect = areEffectsShown;
            Until(() => IsVisible("glints") == areEffectsShown);
            Assert.True(IsVisible("back_kite"));
        }

        bool IsVisible(string effect)
        {
            Transform? node = CommonHelper.FindChild(mDancer.transform, effect);
            return node != null && node.SceneObject.ActiveInHierarchy;
        }
    }

    [Fact]
    public void The_model_of_a_rider_also_shows_the_passenger_whose_own_model_is_hidden()
    {
        PlayerEntity archer = RideWithPassenger();
        Assert.False(archer.isActive);

        // Scripts that show the archer again don't show the archer beside the mount.
        GetData(archer).SetFullyHidden(true);
        GetData(archer).SetFullyHidden(false);
        Assert.False(archer.isActive);

        // The passenger gets off.
        mData.coreProp.SetProp(PropDefine.passengerProfs, "");
        GetData(archer).coreProp.SetProp(PropDefine.driverId, 0L);
        Step(5);
        Assert.True(FindPassenger() == null);
        Assert.True(archer.isActive);
    }

    [Fact]
    public void The_passenger_on_a_riders_model_wears_the_passengers_items()
    {
        EntityData archerData = GetData(RideWithPassenger());
        SkinnedMeshRenderer passenger = FindPassenger()!.GetChild(0).GetComponent<SkinnedMeshRenderer>()!;
        foreach (int[] items in (int[][])[[ARCHERS_HAT], [ARCHERS_HAT, MOON_BOW], []])
        {
            Mesh oldMesh = passenger.Mesh!;
            archerData.magicalList = items;
            Until(() => passenger.Mesh != oldMesh, "the passenger's new items");
        }
    }

    /// <summary>Adds an archer, who mounts the dancer's pony as a passenger.</summary>
    private PlayerEntity RideWithPassenger()
    {
        PlayerEntity archer = AddPlayer(ARCHER, new(2, 0, 0));
        Ride();
        SetSeat(mData.coreProp, seat: 1);
        SetSeat(GetData(archer).coreProp, seat: 2);
        // The professions of the riders: a dancer and an archer.
        mData.coreProp.SetProp(PropDefine.passengerProfs, """["1", "2"]""");
        Until(() => FindPassenger() != null);
        return archer;

        void SetSeat(PropData props, int seat)
        {
            props.SetProp(PropDefine.driverMagicalId, PONY_ITEM);
            props.SetProp(PropDefine.passengerId, seat);
            props.SetProp(PropDefine.driverId, mDancer.id);
        }
    }

    /// <summary>Returns the passenger on the dancer's model, or null if there is none.</summary>
    private Transform? FindPassenger() => CommonHelper.FindChild(mDancer.transform, "passenger_archer");

    [Fact]
    public void A_player_hidden_by_scripts_stays_hidden_when_its_items_or_its_mount_change()
    {
        mData.SetFullyHidden(true);
        mData.magicalList = [PONY_ITEM];
        mData.coreProp.SetProp(PropDefine.rideId, 1);
        Step(5);
        mData.coreProp.SetProp(PropDefine.rideId, 0);
        Step(5);
        Assert.False(mDancer.isActive);

        mData.SetFullyHidden(false);
        Assert.True(mDancer.isActive);
    }

    [Fact]
    public void The_soul_of_another_player_is_invisible()
    {
        StartSkill(mDancer, LUNGE);

        mData.coreProp.SetProp(PropDefine.isSoul, 1);
        Step();
        Assert.False(mDancer.isActive);
        Assert.Equal(State.STAND, mDancer.GetCurState());

        mData.coreProp.SetProp(PropDefine.isSoul, 0);
        Assert.True(mDancer.isActive);
    }

    /// <summary>
    /// Replaces the first jump path. The new one leads up to a rock, straight to another rock, and down to the ground.
    /// </summary>
    private static List<JumpPathInfoConfig> SetJumpPath()
    {
        List<JumpPathInfoConfig> path = ConfigHelper.GetConfig<JumpPathConfig>(ResourceDefine.JumpPathCfg, "1")!.paths;
        path.Clear();
        path.AddRange(
        [
            new() { continueTime = 1, downPos = [0, 2, 3], jumpType = (int)JumpTweenType.Up },
            new() { continueTime = 0.4f, downPos = [0, 2, 5] },
            new() { downPos = [0, 0.3f, 8], jumpType = (int)JumpTweenType.Down, gravitySpeed = -9 },
        ]);
        return path;
    }

    /// <summary>Makes the dancer ride, and waits until the mount is loaded.</summary>
    private void Ride()
    {
        mData.magicalList = [PONY_ITEM];
        mData.coreProp.SetProp(PropDefine.rideId, 1);
        Until(() => mData.isRide && HasMount());
    }

    private bool HasMount() => CommonHelper.FindChild(mDancer.transform, KxAnimation.MOUNT_BONE) != null;
}

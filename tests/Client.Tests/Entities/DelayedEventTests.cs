using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Events from a server that arrive late, at the wrong moment or several at once, for example after a short interruption of
/// the connection. Most tests are about a dancer at the origin, who is controlled by another player.
/// </summary>
public sealed class DelayedEventTests : FightTest
{
    private const long ID = 100;
    /// <summary>The speed of the dancer in metres per second.</summary>
    private const float SPEED = 5;
    /// <summary>A standing player doesn't walk to a goal that is nearer than 0.4 metres.</summary>
    private const float GOAL_TOLERANCE = 0.41f;
    /// <summary>The duration of a throw in hundredths of a second.</summary>
    private const int THROW_DURATION = 50;
    /// <summary>The number of frames after which all events have had their whole effect.</summary>
    private const int LONG_PAUSE = 300;
    /// <summary>A buff that reduces the health, and the health that the server sends for a fighter with this buff.</summary>
    private const int CRUSHED = 112, CRUSHED_HEALTH = 850;

    private readonly ServerEvents mServer = new();

    private HeroData HeroData => Scene.GetHeroData()!;

    /// <param name="targetX">The x of the target. The hero is at x = 0, so it may already be there.</param>
    /// <param name="speed">The speed in hundredths of a metre per second.</param>
    [Theory]
    [InlineData(0, 450L)]
    [InlineData(0, 0L)]
    [InlineData(2, 0L)]
    [InlineData(-1, 0L)]
    public void The_hero_can_walk_after_a_move_from_the_server_without_distance_or_speed(float targetX, long speed)
    {
        WaitForHero();

        SendEvent(AOIType.EntityMove, HERO, ServerEvents.CreateMove(default, new(targetX, 0, 0), forward: null, speed));
        Step(60);

        Scene.JoystickControl(Vector3.UnitZ);
        Until(() => HeroData.coreData.position.Z > 1, "the walk");
    }

    [Theory]
    [InlineData(HERO)]
    [InlineData(ID)]
    public void A_dead_player_who_receives_health_is_alive(long id)
    {
        if (id == ID)
            AddPlayer(DANCER, new(3, 0, 0), ID);
        PlayerEntity player = WaitForPlayer(id);
        SendEvent(AOIType.EntityDie, id, ("isSoul", 0));
        Until(() => player.IsStateOn(State.DIE), "the death");
        GetFightData(player).dieHandler.killerID = 5;

        SendEvent(AOIType.EntityHp, id, ("hpMax", 1000), ("hp", 300));
        Until(() => player.IsStateOn(State.STAND), "the revival");
        Assert.False(GetData(player).isDead);
        Assert.True(player.CanAttack());

        // The killer of the next death can be set. During one death, only the first killer counts.
        GetFightData(player).dieHandler.killerID = 6;
        Assert.Equal(6, GetFightData(player).dieHandler.killerID);

        WalkTo(player, player.position + Vector3.UnitX);
        Until(() => player.IsStateOn(State.RUN), "a walk");
    }

    /// <summary>The buff reduces the health once. The health that the server has sent already includes that.</summary>
    [Fact]
    public void A_buff_that_arrives_after_the_reduced_health_does_not_reduce_it_again()
    {
        Until(() => Scene.GetObjectById<FightEntity>(HERO) is { isActive: true }, "the hero");

        SendEvent(AOIType.EntityHp, HERO, ("hpMax", HEALTH), ("hp", CRUSHED_HEALTH));
        SendEvent(AOIType.BuffAdd, HERO, ("info", ServerEvents.CreateBuff(CRUSHED)));

        AssertCrushed(HERO);
    }

    [Fact]
    public void A_buff_that_a_new_monster_already_has_does_not_reduce_its_health_again()
    {
        SpObject props = ServerEvents.CreateRecord(("hpMax", HEALTH), ("hp", CRUSHED_HEALTH), ("fightState", 1));
        mServer.AddEntity(ID, EntityType.Monster, new(3, 0, 0),
            ("buffs", ServerEvents.CreateList(ServerEvents.CreateBuff(CRUSHED))),
            ("extra", mServer.Encode("MonsterExtraInfo", ("isAppearing", false), ("extraAttr", props))));

        mServer.Send();
        Until(() => Scene.GetObjectById<FightEntity>(ID) is { isActive: true }, "the monster");

        AssertCrushed(ID);
    }

    private void AssertCrushed(long id)
    {
        var data = (FightData)Scene.GetEntityData(id)!;
        Assert.True(data.buffData.IsHaveBuff(CRUSHED, 0));
        Assert.Equal(CRUSHED_HEALTH, data.propertyData.GetLongProp(PropDefine.hp));
    }

    /// <param name="type">The event that revives the monster.</param>
    /// <param name="seconds">The time between death and revival. After 2 seconds, the monster has faded out completely.</param>
    [Theory]
    [InlineData(AOIType.EntityRevive, 2)]
    [InlineData(AOIType.EntityHp, 2)]
    [InlineData(AOIType.EntityHp, 0.5)]
    public void A_revived_monster_is_completely_visible_again(AOIType type, double seconds)
    {
        OpenBundles("resources_shader*");
        MonsterEntity ram = AddRam(new(3, 0, 0), ID);
        string originalLooks = DescribeMaterials();
        SendEvent(AOIType.EntityDie, ID, ("isSoul", 0));
        Until(() => ram.IsStateOn(State.DISAPPEAR), "the state in which the ram fades out");
        StepFor(seconds);
        Assert.NotEqual(originalLooks, DescribeMaterials());

        SendEvent(type, ID, ("hpMax", 1000), ("hp", 300));
        Until(() => ram.IsStateOn(State.STAND), "the revival");
        StepFor(2);

        Assert.Equal(originalLooks, DescribeMaterials());
        Assert.True(ram.isActive);
        Assert.False(GetData(ram).isForbid);

        string DescribeMaterials() => string.Join(' ', ram.transform!.SceneObject.GetInChildren<SkinnedMeshRenderer>()!.SharedMaterials
            .Select(material => $"{material!.Shader!.Name} {material.GetFloat("_Transparency")}"));
    }

    /// <summary>The server doesn't have to send these values again.</summary>
    [Fact]
    public void The_heros_team_health_and_death_are_the_same_in_the_next_scene()
    {
        const long TEAM = 77;
        const int MAX_HEALTH = 1200, CURRENT_HEALTH = 300;
        SendProps(HERO, (PropDefine.teamId, TEAM));
        SendEvent(AOIType.EntityHp, HERO, ("hpMax", MAX_HEALTH), ("hp", CURRENT_HEALTH));
        ChangeScene();
        Assert.Equal(TEAM, GetProp(PropDefine.teamId));
        Assert.Equal(MAX_HEALTH, GetProp(PropDefine.hpMax));
        Assert.Equal(CURRENT_HEALTH, GetProp(PropDefine.hp));
        Assert.False(HeroData.isDead);

        SendEvent(AOIType.EntityDie, HERO, ("isSoul", 1));
        ChangeScene();
        Assert.Equal(0, GetProp(PropDefine.hp));
        Assert.True(HeroData.isDead);
        Assert.True(HeroData.IsSoulState());

        SendEvent(AOIType.EntityRevive, HERO);
        ChangeScene();
        Assert.Equal(MAX_HEALTH, GetProp(PropDefine.hp));
        Assert.False(HeroData.isDead);
        Assert.False(HeroData.IsSoulState());

        long GetProp(string name) => HeroData.coreProp.GetLongProp(name);
    }

    /// <summary>The hero was already meditating at the login, and has stopped since then.</summary>
    [Fact]
    public void The_hero_rides_in_the_next_scene_if_it_did_so_before_but_does_not_meditate_again()
    {
        GlobalContext.loginManager.playerInfo.UpdateProp(PropDefine.impart, 1);
        SendProps(HERO, (PropDefine.impart, 0));
        foreach (int ride in (int[])[1, 0])
        {
            SendProps(HERO, (PropDefine.rideId, ride));

            ChangeScene();

            Assert.Equal(0, HeroData.coreProp.GetIntProp(PropDefine.impart, withVariation: true));
            Assert.Equal(ride, HeroData.coreProp.GetIntProp(PropDefine.rideId, withVariation: true));
        }
    }

    private void ChangeScene()
    {
        Scene.DoChangeBefore();
        Scene.CreateHero();
        Step(3);
    }

    // Several events that arrive together.

    /// <param name="wasRunning">True if the player is already running to another point when the events arrive.</param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_player_who_receives_a_roll_and_a_walk_first_rolls(bool wasRunning)
    {
        // SPRINT is the state of a rolling player.
        const int ROLLING = State.SPRINT;
        PlayerEntity dancer = AddDancer(wasRunning);
        // Both movements lead along x.
        Vector3 rollEnd = dancer.position + 2 * Vector3.UnitX;
        Vector3 walkEnd = rollEnd + 5 * Vector3.UnitX;
        QueueEvent(AOIType.EntityRoll, ("pos", rollEnd), ("forward", Vector3.UnitX));
        QueueMove(rollEnd, walkEnd, forward: Vector3.UnitX);

        List<int> states = SendAndRecordStates(dancer);

        Assert.Contains(ROLLING, states);
        Assert.True(states.IndexOf(ROLLING) <= states.LastIndexOf(State.RUN));
        Assert.Equal(walkEnd.X, dancer.position.X, 0.5f);
    }

    [Theory]
    [InlineData(AOIType.EntityFly, false)]
    [InlineData(AOIType.EntityFly, true)]
    [InlineData(AOIType.EntityRoll, false)]
    [InlineData(AOIType.EntityRoll, true)]
    public void A_player_who_is_placed_elsewhere_after_a_throw_or_a_roll_stays_there(AOIType earlierEvent, bool isRunning)
    {
        PlayerEntity dancer = AddDancer(isRunning);
        QueueEvent(earlierEvent, ("pos", new Vector3(6, 0, 0)), ("duration", THROW_DURATION));
        QueueEvent(AOIType.TransmitPosition, ("pos", new Vector3(-6, 0, 0)));

        SendAndRecordStates(dancer);

        Assert.Equal(-6, dancer.position.X, 0.1f);
    }

    [Fact]
    public void If_several_events_change_the_same_property_the_last_one_counts()
    {
        const int FIRST_VALUE = 1100, LAST_VALUE = 1200;
        PlayerEntity dancer = AddDancer();
        // The events about the properties have to wait until this skill has started.
        QueueEvent(AOIType.EntitySkillNew, ("exprId", LUNGE), ("pos", default(Vector3)), ("forward", Vector3.UnitZ));
        QueueProps((PropDefine.hpMax, FIRST_VALUE));
        QueueProps((PropDefine.hpMax, LAST_VALUE), (PropDefine.hp, LAST_VALUE));

        SendAndRecordStates(dancer);

        Assert.Equal(LAST_VALUE, GetData(dancer).coreProp.GetLongProp(PropDefine.hpMax));
        Assert.Equal(LAST_VALUE, GetHealth(dancer));
    }

    [Theory]
    [InlineData(AOIType.EntityFly)]
    [InlineData(AOIType.EntityRoll)]
    [InlineData(AOIType.EntitySkillNew)]
    public void Actions_during_a_jump_are_ignored_also_afterwards(AOIType action)
    {
        Vector3 jumpEnd = new(0, 0, 8);
        SetJumpPath(jumpEnd);
        PlayerEntity dancer = AddDancer();
        QueueProps((PropDefine.jumpId, 1));
        mServer.Send();
        Until(() => dancer.IsStateOn(State.JUMP), "the jump");

        SendActionToOtherPosition(action);
        List<int> states = SendAndRecordStates(dancer);

        // These are the states of a throw, a roll and a skill.
        Assert.DoesNotContain(states, state => state is State.FLY or State.SPRINT or State.SKILL);
        AssertRoundedPosition(jumpEnd, dancer);
    }

    [Theory]
    [InlineData(AOIType.EntityFly)]
    [InlineData(AOIType.EntityRoll)]
    [InlineData(AOIType.EntitySkillNew)]
    public void Actions_of_a_frozen_player_are_ignored_also_afterwards(AOIType action)
    {
        PlayerEntity dancer = AddDancer();
        QueueEvent(AOIType.BuffAdd, ("info", ServerEvents.CreateBuff(FROZEN)));
        mServer.Send();
        Until(() => dancer.IsStateOn(State.FROZEN), "the effect of the buff");

        SendActionToOtherPosition(action);
        QueueEvent(AOIType.BuffRemove, ("id", FROZEN));
        List<int> states = SendAndRecordStates(dancer);

        // These are the states of a throw, a roll and a skill.
        Assert.DoesNotContain(states, state => state is State.FLY or State.SPRINT or State.SKILL);
        Vector3 start = Vector3.Zero;
        AssertRoundedPosition(start, dancer);
    }

    /// <summary>Makes the jump with the ID 1 lead straight to a position, in one second.</summary>
    private static void SetJumpPath(Vector3 end)
    {
        List<JumpPathInfoConfig> path = ConfigHelper.GetConfig<JumpPathConfig>(ResourceDefine.JumpPathCfg, "1")!.paths;
        path.Clear();
        path.Add(new() { continueTime = 1, downPos = [end.X, end.Y, end.Z], jumpType = (int)JumpTweenType.Up });
    }

    /// <summary>
    /// Sends a throw, a roll or a skill that would take the dancer 8 metres away. Each of them ignores the values of the others.
    /// </summary>
    private void SendActionToOtherPosition(AOIType action)
    {
        QueueEvent(action, ("pos", new Vector3(-8, 0, 0)), ("duration", THROW_DURATION), ("exprId", REAPING_TURN),
            ("forward", Vector3.UnitX));
        mServer.Send();
        Step(10);
    }

    /// <summary>The jump can only start after the buff, and the server ends the buff by a later event.</summary>
    [Theory]
    [InlineData(STUNNED, State.STUN)]
    [InlineData(FROZEN, State.FROZEN)]
    public void A_jump_that_a_stunned_or_frozen_player_receives_does_not_delay_the_next_events(int buff, int state)
    {
        PlayerEntity dancer = AddDancer();
        QueueEvent(AOIType.BuffAdd, ("info", ServerEvents.CreateBuff(buff)));
        mServer.Send();
        Until(() => dancer.IsStateOn(state), "the effect of the buff");

        QueueProps((PropDefine.jumpId, 1));
        QueueEvent(AOIType.BuffRemove, ("id", buff));
        mServer.Send();
        Step(5);

        Assert.False(GetFightData(dancer).buffData.IsHaveBuff(buff, 0));
        Until(() => dancer.IsStateOn(State.JUMP), "the jump");
    }

    /// <param name="movement">The event that moves the player by 3 metres.</param>
    /// <param name="activity">The property that starts the activity: "impart" for meditating, or a dance or gesture.</param>
    [Theory]
    [InlineData(AOIType.EntityFly, PropDefine.impart, State.MEDITATION)]
    [InlineData(AOIType.EntityRoll, PropDefine.impart, State.MEDITATION)]
    [InlineData(AOIType.EntityRoll, PropDefine.danceId, State.DANCEID)]
    [InlineData(AOIType.EntityRoll, PropDefine.emoji, State.EMOJI)]
    [InlineData(AOIType.EntityMove, PropDefine.impart, State.MEDITATION)]
    [InlineData(AOIType.EntityMove, PropDefine.emoji, State.EMOJI)]
    public void A_player_who_receives_a_movement_and_an_activity_moves_and_then_has_that_activity(
        AOIType movement, string activity, int expectedState)
    {
        Vector3 target = new(3, 0, 0);
        PlayerEntity dancer = AddDancer();
        if (movement == AOIType.EntityMove)
            QueueMove(default, target, Vector3.UnitX);
        else
            QueueEvent(movement, ("pos", target), ("duration", THROW_DURATION), ("forward", Vector3.UnitX));
        QueueProps((activity, 1));

        mServer.Send();
        Step(LONG_PAUSE);

        // In the end, the player is at the target, and the activity is going on.
        Assert.Equal(expectedState, dancer.GetCurState());
        Assert.Equal(target.X, MathF.Round(dancer.position.X));
    }

    /// <param name="activity">The property that starts the activity: "impart" for meditating, or a dance.</param>
    [Theory]
    [InlineData(AOIType.EntityRoll, State.SPRINT, PropDefine.impart, State.MEDITATION)]
    [InlineData(AOIType.EntitySkillNew, State.SKILL, PropDefine.impart, State.MEDITATION)]
    [InlineData(AOIType.EntityRoll, State.SPRINT, PropDefine.danceId, State.DANCEID)]
    public void A_roll_or_a_skill_ends_an_activity(AOIType action, int actionState, string activity, int activityState)
    {
        Vector3 target = new(3, 0, 0);
        PlayerEntity dancer = AddDancer();
        QueueProps((activity, 1));
        SendAndRecordStates(dancer);
        Assert.True(dancer.IsStateOn(activityState));

        QueueEvent(action, ("pos", target), ("exprId", LUNGE), ("forward", Vector3.UnitX));
        List<int> states = SendAndRecordStates(dancer);

        Assert.Contains(actionState, states);
        // A standing player sometimes plays another motion, in the state SHOW.
        Assert.True(states[^1] is State.STAND or State.SHOW);
        Assert.Equal(target.X, MathF.Round(dancer.position.X));
    }

    [Fact]
    public void A_player_who_receives_a_roll_during_a_throw_walks_to_the_end_of_the_roll_instead()
    {
        Vector3 throwEnd = new(3, 0, 0);
        Vector3 rollEnd = new(3, 0, 3);
        PlayerEntity dancer = AddDancer();
        QueueEvent(AOIType.EntityFly, ("pos", throwEnd), ("duration", THROW_DURATION));
        QueueEvent(AOIType.EntityRoll, ("pos", rollEnd), ("forward", Vector3.UnitZ));
        QueueEvent(AOIType.EntitySkillNew, ("exprId", LUNGE), ("pos", rollEnd), ("forward", Vector3.UnitX));

        List<int> states = SendAndRecordStates(dancer);

        // The player gets up, walks, and then uses the skill.
        Assert.DoesNotContain(State.SPRINT, states);
        Assert.Contains(State.CLIMBUP, states);
        Assert.True(states.IndexOf(State.CLIMBUP) <= states.IndexOf(State.SKILL));
        AssertRoundedPosition(rollEnd, dancer);
    }

    /// <summary>If this changed in different frames, the passenger would be visible twice for a moment, or not at all.</summary>
    [Fact]
    public void A_passenger_is_either_visible_alone_or_on_the_mount_in_each_frame()
    {
        const long PASSENGER_ID = ID + 1;
        PlayerEntity driver = AddDancer();
        PlayerEntity passenger = AddPlayer(ARCHER, new(2, 0, 0), PASSENGER_ID);
        GetData(driver).magicalList = [PONY_ITEM];
        SendProps(ID, (PropDefine.rideId, 1));
        Until(() => GetData(driver) is PlayerData { isRide: true }, "the mount");

        // The second time, the passenger's model on the mount is already loaded.
        foreach (bool isRidingAlong in (bool[])[true, false, true])
        {
            QueueSeat(PASSENGER_ID, isRidingAlong, seat: 2);
            QueueSeat(ID, isRidingAlong, seat: 1);
            mServer.Send();
            Until(() =>
            {
                bool isOnMount = CommonHelper.FindChild(driver.transform, "passenger_archer") != null;
                Assert.NotEqual(passenger.isActive, isOnMount);
                return isOnMount == isRidingAlong;
            }, "the change");
        }

        // Queues the event that seats a player on the shared mount, or ends the shared ride. The driver also receives the
        // callings of both players.
        void QueueSeat(long id, bool isRidingAlong, int seat)
        {
            bool isDriver = id == ID;
            SpObject props = ServerEvents.CreateRecord(
                (PropDefine.driverId, isRidingAlong ? ID : 0L),
                (PropDefine.passengerId, isRidingAlong ? seat : 0),
                (PropDefine.driverMagicalId, PONY_ITEM),
                (PropDefine.passengerProfs, isRidingAlong && isDriver ? """["1", "2"]""" : ""));
            mServer.AddEvent(AOIType.EntityInfoChanged, id, ("extraAttr", props));
        }
    }

    public enum Interruption
    {
        Meditation,
        Stun,
        Death,
    }

    [Theory]
    [InlineData(Interruption.Meditation)]
    [InlineData(Interruption.Stun)]
    [InlineData(Interruption.Death)]
    public void A_player_whose_last_steps_are_interrupted_reaches_the_end_of_the_walk(Interruption interruption)
    {
        Vector3 target = new(4, 0, 0);
        PlayerEntity dancer = AddDancer();
        QueueMove(default, target, forward: null);
        mServer.Send();
        Until(() => dancer.position.X > 1.5f, "the walk");
        // On the server, the player has arrived. Not every server sends the direction that the player faces then.
        QueueMove(target, target, forward: null);
        mServer.Send();
        Step(3);

        if (interruption == Interruption.Meditation)
            QueueProps((PropDefine.impart, 1));
        else if (interruption == Interruption.Death)
            QueueEvent(AOIType.EntityDie, ("isSoul", 0));
        else
            QueueEvent(AOIType.BuffAdd, ("info", ServerEvents.CreateBuff(STUNNED)));
        mServer.Send();
        Step(60);
        if (interruption == Interruption.Stun)
            QueueEvent(AOIType.BuffRemove, ("id", STUNNED));
        mServer.Send();
        Step(LONG_PAUSE);

        Assert.Equal(target.X, dancer.position.X, GOAL_TOLERANCE);
    }

    [Fact]
    public void A_player_who_was_added_twice_at_once_is_removed_by_one_event()
    {
        mServer.AddEntity(ID, EntityType.Player, default);
        mServer.AddEntity(ID, EntityType.Player, default);
        mServer.AddEvent(AOIType.EntityDel, ID);

        mServer.Send();
        Step(LONG_PAUSE);

        Assert.False(Scene.IsEntityExist(ID));
    }

    /// <param name="obstacle">The property that prevents the player from riding: meditating, or being a soul.</param>
    [Theory]
    [InlineData(HERO, PropDefine.impart)]
    [InlineData(HERO, PropDefine.isSoul)]
    [InlineData(ID, PropDefine.impart)]
    [InlineData(ID, PropDefine.isSoul)]
    public void A_player_who_cannot_ride_now_does_so_as_soon_as_possible(long id, string obstacle)
    {
        if (id == ID)
            AddDancer();
        WaitForPlayer(id);
        var data = (PlayerData)Scene.GetEntityData(id)!;
        data.magicalList = [PONY_ITEM];
        float speed = data.coreProp.GetFloatProp(PropDefine.speed, withVariation: true);

        SendProps(id, (obstacle, 1), (PropDefine.rideId, 1));
        Step(60);
        Assert.False(data.isRide);
        Assert.Equal(speed, data.coreProp.GetFloatProp(PropDefine.speed, withVariation: true), 0.01f);

        SendProps(id, (obstacle, 0));
        Until(() => data.isRide, "the ride");
    }

    private PlayerEntity WaitForPlayer(long id)
    {
        Until(() => Scene.GetObjectById<PlayerEntity>(id) is { isActive: true }, "the player");
        return Scene.GetObjectById<PlayerEntity>(id)!;
    }

    /// <param name="isRunning">True for a dancer who is already running, along negative x.</param>
    private PlayerEntity AddDancer(bool isRunning = false)
    {
        PlayerEntity dancer = AddPlayer(DANCER, default, ID);
        GetData(dancer).coreProp.SetProp(PropDefine.speed, SPEED);
        if (!isRunning)
            return dancer;
        QueueMove(default, new(-2, 0, 0), forward: null);
        mServer.Send();
        Until(() => dancer.position.X < -0.5f, "the run");
        return dancer;
    }

    /// <summary>Compares whole metres, because players may stop a little before their target.</summary>
    private static void AssertRoundedPosition(Vector3 expected, PlayerEntity player)
    {
        Assert.Equal(expected.X, MathF.Round(player.position.X));
        Assert.Equal(expected.Z, MathF.Round(player.position.Z));
    }

    /// <summary>Queues an event about the dancer.</summary>
    private void QueueEvent(AOIType type, params (string, object)[] values) => mServer.AddEvent(type, ID, values);

    private void QueueProps(params (string, object)[] props) =>
        QueueEvent(AOIType.EntityInfoChanged, ("extraAttr", ServerEvents.CreateRecord(props)));

    private void QueueMove(Vector3 current, Vector3 target, Vector3? forward) =>
        QueueEvent(AOIType.EntityMove, ServerEvents.CreateMove(current, target, forward));

    /// <summary>
    /// Sends the queued events, waits until they have had their whole effect, and returns the player's state in each frame.
    /// </summary>
    private List<int> SendAndRecordStates(PlayerEntity player)
    {
        List<int> states = [];
        mServer.Send();
        for (int i = 0; i < LONG_PAUSE; i++)
        {
            Step();
            states.Add(player.GetCurState());
        }
        return states;
    }

    /// <summary>Sends a single event, and waits until it has arrived.</summary>
    private void SendEvent(AOIType type, long id, params (string, object)[] values)
    {
        mServer.AddEvent(type, id, values);
        mServer.Send();
        Step(2);
    }

    private void SendProps(long id, params (string, object)[] props) =>
        SendEvent(AOIType.EntityInfoChanged, id, ("extraAttr", ServerEvents.CreateRecord(props)));
}

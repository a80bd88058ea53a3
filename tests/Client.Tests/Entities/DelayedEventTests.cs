using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Entities;

/// <summary>What a server says comes late, twice, or at the wrong moment, as after any hiccup of the line.</summary>
public sealed class DelayedEventTests : FightTest
{
    private const long ID = 100;

    private readonly ServerEvents mServer = new();

    private HeroData Hero => Scene.GetHeroData()!;

    /// <summary>He is where he was to go, or is to go on without any speed.</summary>
    [Theory]
    [InlineData(0, 450L)]
    [InlineData(0, 0L)]
    [InlineData(2, 0L)]
    [InlineData(-1, 0L)]
    public void Whatever_is_said_of_his_way_the_hero_can_walk_on(float target, long speed)
    {
        Until(() => Scene.GetObjectById<HeroEntity>(HERO) is { isActive: true }, "the hero");
        Move(HERO, default, new(target, 0, 0), speed);
        Step(60);
        Scene.JoystickControl(Vector3.UnitZ);
        Until(() => Hero.coreData.position.Z > 1, "his way on");
    }

    [Theory]
    [InlineData(HERO)]
    [InlineData(ID)]
    public void Who_is_told_to_have_life_again_lives(long id)
    {
        if (id == ID)
            AddPlayer(DANCER, new(3, 0, 0), ID);
        Until(() => Scene.GetObjectById<PlayerEntity>(id) is { isActive: true }, "the player");
        var player = Scene.GetObjectById<PlayerEntity>(id)!;
        Tell(AOIType.EntityDie, id, ("isSoul", 0));
        Until(() => player.IsStateOn(State.DIE), "his death");
        GetFightData(player).dieHandler.killerID = 5;

        Tell(AOIType.EntityHp, id, ("hpMax", 1000), ("hp", 300));
        Until(() => player.IsStateOn(State.STAND), "his feet");
        Assert.Equal((false, true), (GetData(player).isDead, player.CanAttack()));
        GetFightData(player).dieHandler.killerID = 6;
        Assert.Equal(6, GetFightData(player).dieHandler.killerID);
        player.MoveToPoint(player.position + Vector3.UnitX, false, false);
        Until(() => player.IsStateOn(State.RUN), "his way");
    }

    /// <summary>His life may be told before the buff that has cost him some, or together with all that he has.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void What_a_buff_has_cost_is_lost_only_once(bool isNewcomer)
    {
        const int CRUSHED = 112;
        const int LEFT = 850;
        long id = isNewcomer ? ID : HERO;
        if (isNewcomer)
        {
            SpObject figures = ServerEvents.CreateRecord(("hpMax", HEALTH), ("hp", LEFT), ("fightState", 1));
            mServer.AddEntity(ID, EntityType.Monster, new(3, 0, 0), ("buffs", ServerEvents.CreateList(ServerEvents.CreateBuff(CRUSHED))),
                ("extra", mServer.Encode("MonsterExtraInfo", ("isAppearing", false), ("extraAttr", figures))));
            mServer.Send();
        }
        Until(() => Scene.GetObjectById<FightEntity>(id) is { isActive: true }, "the fighter");
        if (!isNewcomer)
        {
            Tell(AOIType.EntityHp, HERO, ("hpMax", HEALTH), ("hp", LEFT));
            Tell(AOIType.BuffAdd, HERO, ("info", ServerEvents.CreateBuff(CRUSHED)));
        }
        var fighter = (FightData)Scene.GetEntityData(id)!;
        Assert.Equal((true, LEFT), (fighter.buffData.IsHaveBuff(CRUSHED, 0), fighter.propertyData.GetLongProp(PropDefine.hp)));
    }

    /// <summary>It had vanished by then, or was about to.</summary>
    [Theory]
    [InlineData(AOIType.EntityRevive, 2)]
    [InlineData(AOIType.EntityHp, 2)]
    [InlineData(AOIType.EntityHp, 0.5)]
    public void A_beast_that_lives_again_is_seen_again(AOIType word, double seconds)
    {
        OpenBundles("resources_shader*");
        MonsterEntity ram = AddRam(new(3, 0, 0), ID);
        string usual = Look();
        Tell(AOIType.EntityDie, ID, ("isSoul", 0));
        Until(() => ram.IsStateOn(State.DISAPPEAR), "its end");
        StepFor(seconds);
        Assert.NotEqual(usual, Look());

        Tell(word, ID, ("hpMax", 1000), ("hp", 300));
        Until(() => ram.IsStateOn(State.STAND), "its feet");
        StepFor(2);
        Assert.Equal((usual, true, false), (Look(), ram.isActive, GetData(ram).isForbid));

        string Look() => string.Join(' ', ram.transform!.SceneObject.GetInChildren<SkinnedMeshRenderer>()!.SharedMaterials
            .Select(look => $"{look!.Shader!.Name} {look.GetFloat("_Transparency")}"));
    }

    /// <summary>The server needn't repeat it when he goes to another place.</summary>
    [Fact]
    public void What_the_hero_hears_of_himself_he_knows_in_the_next_place_too()
    {
        Tell(AOIType.EntityInfoChanged, HERO, ("extraAttr", ServerEvents.CreateRecord((PropDefine.teamId, 77L))));
        Tell(AOIType.EntityHp, HERO, ("hpMax", 1200), ("hp", 300));
        ChangeScene();
        Assert.Equal((77, 1200, 300, false), (Get(PropDefine.teamId), Get(PropDefine.hpMax), Get(PropDefine.hp), Hero.isDead));
        Tell(AOIType.EntityDie, HERO, ("isSoul", 1));
        ChangeScene();
        Assert.Equal((0, true, true), (Get(PropDefine.hp), Hero.isDead, Hero.IsSoulState()));
        Tell(AOIType.EntityRevive, HERO);
        ChangeScene();
        Assert.Equal((1200, false, false), (Get(PropDefine.hp), Hero.isDead, Hero.IsSoulState()));

        long Get(string name) => Hero.coreProp.GetLongProp(name);
        void ChangeScene()
        {
            Scene.DoChangeBefore();
            Scene.CreateHero();
            Step(3);
        }
    }

    /// <summary>He rides on there. What else he did here is over, also if he did it when he came into the game.</summary>
    [Fact]
    public void Whoever_rides_or_has_got_up_does_so_in_the_next_place_too()
    {
        GlobalContext.loginManager.playerInfo.UpdateProp(PropDefine.impart, 1);
        Tell(AOIType.EntityInfoChanged, HERO, ("extraAttr", ServerEvents.CreateRecord((PropDefine.impart, 0))));
        foreach (int ride in (int[])[1, 0])
        {
            Tell(AOIType.EntityInfoChanged, HERO, ("extraAttr", ServerEvents.CreateRecord((PropDefine.rideId, ride))));
            Scene.DoChangeBefore();
            Scene.CreateHero();
            Step(3);
            Assert.Equal((0, ride), (Hero.coreProp.GetIntProp(PropDefine.impart, true), Hero.coreProp.GetIntProp(PropDefine.rideId, true)));
        }
    }

    // Several things at once.

    /// <summary>One who runs, and one who stands.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void He_rolls_before_he_goes_on(bool isRunning)
    {
        PlayerEntity dancer = Enter(isRunning);
        Vector3 place = dancer.position + 2 * Vector3.UnitX, end = place + 5 * Vector3.UnitX;
        Say(AOIType.EntityRoll, ("pos", place), ("forward", Vector3.UnitX));
        Go(place, end, Vector3.UnitZ);
        List<int> states = [];
        Send(() => states.Add(dancer.GetCurState()));
        Assert.InRange(states.IndexOf(State.SPRINT), 0, states.LastIndexOf(State.RUN));
        Assert.Equal(end.X, dancer.position.X, 0.5f);
    }

    [Theory]
    [InlineData(AOIType.EntityFly, false)]
    [InlineData(AOIType.EntityFly, true)]
    [InlineData(AOIType.EntityRoll, false)]
    [InlineData(AOIType.EntityRoll, true)]
    public void Who_is_carried_off_stays_there(AOIType before, bool isRunning)
    {
        PlayerEntity dancer = Enter(isRunning);
        Say(before, ("pos", new Vector3(6, 0, 0)), ("duration", 50));
        Say(AOIType.TransmitPosition, ("pos", new Vector3(-6, 0, 0)));
        Send();
        Assert.Equal(-6, dancer.position.X, 0.1f);
    }

    /// <summary>Not all of them are told together with his life.</summary>
    [Fact]
    public void Of_his_figures_the_last_word_counts_whatever_he_is_about_to_do()
    {
        PlayerEntity dancer = Enter(isRunning: false);
        Say(AOIType.EntitySkillNew, ("exprId", 101), ("pos", default(Vector3)), ("forward", Vector3.UnitZ));
        Say(AOIType.EntityInfoChanged, ("extraAttr", ServerEvents.CreateRecord((PropDefine.hpMax, 1100))));
        Say(AOIType.EntityInfoChanged, ("extraAttr", ServerEvents.CreateRecord((PropDefine.hpMax, 1200), (PropDefine.hp, 1200))));
        Send();
        Assert.Equal((1200, 1200), (GetData(dancer).coreProp.GetLongProp(PropDefine.hpMax), GetHealth(dancer)));
    }

    /// <summary>Neither at once nor later.</summary>
    [Theory]
    [InlineData(AOIType.EntityFly, false)]
    [InlineData(AOIType.EntityRoll, false)]
    [InlineData(AOIType.EntitySkillNew, false)]
    [InlineData(AOIType.EntityFly, true)]
    [InlineData(AOIType.EntityRoll, true)]
    [InlineData(AOIType.EntitySkillNew, true)]
    public void In_the_air_and_in_ice_nobody_does_what_he_is_told(AOIType what, bool isJump)
    {
        const int FROZEN = 202;
        PlayerEntity dancer = Enter(isRunning: false);
        if (isJump)
        {
            List<JumpPathInfoConfig> path = ConfigHelper.GetConfig<JumpPathConfig>(ResourceDefine.JumpPathCfg, "1")!.paths;
            path.Clear();
            path.Add(new() { continueTime = 1, downPos = [0, 0, 8], jumpType = (int)JumpTweenType.Up });
        }
        if (isJump)
            Say(AOIType.EntityInfoChanged, ("extraAttr", ServerEvents.CreateRecord((PropDefine.jumpId, 1))));
        else
            Say(AOIType.BuffAdd, ("info", ServerEvents.CreateBuff(FROZEN)));
        mServer.Send();
        Until(() => dancer.IsStateOn(isJump ? State.JUMP : State.FROZEN), "what keeps him from it");
        Say(what, ("pos", new Vector3(-8, 0, 0)), ("duration", 50), ("exprId", 102), ("forward", Vector3.UnitX));
        mServer.Send();
        Step(10);
        if (!isJump)
            Say(AOIType.BuffRemove, ("id", FROZEN));
        List<int> states = [];
        Send(() => states.Add(dancer.GetCurState()));
        Assert.DoesNotContain(states, state => state is State.FLY or State.SPRINT or State.SKILL);
        Assert.Equal((0, isJump ? 8 : 0), (MathF.Round(dancer.position.X), MathF.Round(dancer.position.Z)));
    }

    /// <summary>He doesn't get up for it afterwards either.</summary>
    [Theory]
    [InlineData(AOIType.EntityFly, PropDefine.impart, State.MEDITATION)]
    [InlineData(AOIType.EntityRoll, PropDefine.impart, State.MEDITATION)]
    [InlineData(AOIType.EntityRoll, PropDefine.danceId, State.DANCEID)]
    [InlineData(AOIType.EntityRoll, PropDefine.emoji, State.EMOJI)]
    [InlineData(AOIType.EntityMove, PropDefine.impart, State.MEDITATION)]
    [InlineData(AOIType.EntityMove, PropDefine.emoji, State.EMOJI)]
    public void Who_sits_down_or_waves_does_so_where_that_was_to_take_him(AOIType before, string pastime, int state)
    {
        PlayerEntity dancer = Enter(isRunning: false);
        Vector3 place = new(3, 0, 0);
        if (before == AOIType.EntityMove)
            Go(default, place, Vector3.UnitX);
        else
            Say(before, ("pos", place), ("duration", 50), ("forward", Vector3.UnitX));
        Say(AOIType.EntityInfoChanged, ("extraAttr", ServerEvents.CreateRecord((pastime, 1))));
        Send();
        Assert.Equal((state, 3), (dancer.GetCurState(), MathF.Round(dancer.position.X)));
    }

    /// <summary>As the hero does by his own keys.</summary>
    [Theory]
    [InlineData(AOIType.EntityRoll, State.SPRINT, PropDefine.impart)]
    [InlineData(AOIType.EntitySkillNew, State.SKILL, PropDefine.impart)]
    [InlineData(AOIType.EntityRoll, State.SPRINT, PropDefine.danceId)]
    public void Who_is_told_to_roll_or_to_strike_while_he_sits_gets_up_for_it(AOIType what, int state, string pastime)
    {
        PlayerEntity dancer = Enter(isRunning: false);
        Say(AOIType.EntityInfoChanged, ("extraAttr", ServerEvents.CreateRecord((pastime, 1))));
        Send();
        Assert.True(dancer.IsStateOn(pastime == PropDefine.impart ? State.MEDITATION : State.DANCEID));
        Say(what, ("pos", new Vector3(3, 0, 0)), ("exprId", 101), ("forward", Vector3.UnitX));
        List<int> states = [];
        Send(() => states.Add(dancer.GetCurState()));
        Assert.Contains(state, states);
        Assert.Equal((true, 3), (states[^1] is State.STAND or State.SHOW, MathF.Round(dancer.position.X)));
    }

    /// <summary>He strikes from there, too.</summary>
    [Fact]
    public void Who_is_told_to_roll_while_he_flies_walks_to_its_end_when_he_has_got_up()
    {
        PlayerEntity dancer = Enter(isRunning: false);
        Say(AOIType.EntityFly, ("pos", new Vector3(3, 0, 0)), ("duration", 50));
        Say(AOIType.EntityRoll, ("pos", new Vector3(3, 0, 3)), ("forward", Vector3.UnitZ));
        Say(AOIType.EntitySkillNew, ("exprId", 101), ("pos", new Vector3(3, 0, 3)), ("forward", Vector3.UnitX));
        List<int> states = [];
        Send(() => states.Add(dancer.GetCurState()));
        Assert.DoesNotContain(State.SPRINT, states);
        Assert.InRange(states.IndexOf(State.CLIMBUP), 0, states.IndexOf(State.SKILL));
        Assert.Equal((3, 3), (MathF.Round(dancer.position.X), MathF.Round(dancer.position.Z)));
    }

    /// <summary>Or he would be seen twice for a moment, on his feet and on horseback.</summary>
    [Fact]
    public void Who_gets_on_behind_a_friend_hears_of_it_before_the_friend_does()
    {
        const int PONY = 4;
        const long GUEST = ID + 1;
        PlayerEntity rider = Enter(isRunning: false), guest = AddPlayer(ARCHER, new(2, 0, 0), GUEST);
        GetData(rider).magicalList = [PONY];
        Tell(AOIType.EntityInfoChanged, ID, ("extraAttr", ServerEvents.CreateRecord((PropDefine.rideId, 1))));
        Until(() => GetData(rider) is PlayerData { isRide: true }, "a horse");
        // The second time his picture on horseback is there at once.
        foreach (long driver in (long[])[ID, 0, ID])
        {
            int seat = driver == 0 ? 0 : 1;
            Share(GUEST, driver, 2 * seat);
            Share(ID, driver, seat);
            mServer.Send();
            Until(() =>
            {
                bool isSeated = CommonHelper.FindChild(rider.transform, "passenger_archer") != null;
                Assert.NotEqual(guest.isActive, isSeated);
                return isSeated == (seat == 1);
            }, "the change");
        }

        void Share(long id, long driver, int seat) => mServer.AddEvent(AOIType.EntityInfoChanged, id,
            ("extraAttr", ServerEvents.CreateRecord(
                (PropDefine.driverId, driver), (PropDefine.passengerId, seat), (PropDefine.driverMagicalId, PONY),
                (PropDefine.passengerProfs, seat == 1 ? """["1", "2"]""" : ""))));
    }

    /// <summary>Not every server tells where he looks then.</summary>
    [Theory]
    [InlineData("sits")]
    [InlineData("is stunned")]
    [InlineData("dies")]
    public void Whatever_befalls_him_on_his_last_steps_he_comes_to_where_he_was_to_stop(string what)
    {
        PlayerEntity dancer = Enter(isRunning: false);
        Vector3 place = new(4, 0, 0);
        Go(default, place, null);
        mServer.Send();
        Until(() => dancer.position.X > 1.5f, "his way");
        Go(place, place, null);
        mServer.Send();
        Step(3);
        if (what == "sits")
            Say(AOIType.EntityInfoChanged, ("extraAttr", ServerEvents.CreateRecord((PropDefine.impart, 1))));
        else if (what == "dies")
            Say(AOIType.EntityDie, ("isSoul", 0));
        else
            Say(AOIType.BuffAdd, ("info", ServerEvents.CreateBuff(201)));
        mServer.Send();
        Step(60);
        Say(AOIType.BuffRemove, ("id", 201));
        Send();
        Assert.Equal(4, dancer.position.X, 0.41f);
    }

    /// <summary>Another announcement of somebody who is still on his way replaces the first.</summary>
    [Fact]
    public void Who_was_announced_twice_leaves_only_once()
    {
        for (int i = 0; i < 2; i++)
            mServer.AddEntity(ID, EntityType.Player, default);
        mServer.AddEvent(AOIType.EntityDel, ID);
        Send();
        Assert.False(Scene.IsEntityExist(ID));
    }

    /// <summary>He sits when he hears of it, or is a soul, and rides as soon as that is over.</summary>
    [Theory]
    [InlineData(HERO, PropDefine.impart)]
    [InlineData(HERO, PropDefine.isSoul)]
    [InlineData(ID, PropDefine.impart)]
    [InlineData(ID, PropDefine.isSoul)]
    public void Who_is_told_to_ride_when_he_can_not_does_so_later(long id, string reason)
    {
        const int PONY = 4;
        if (id == ID)
            Enter(isRunning: false);
        Until(() => Scene.GetObjectById<PlayerEntity>(id) is { isActive: true }, "the player");
        var data = (PlayerData)Scene.GetEntityData(id)!;
        data.magicalList = [PONY];
        float speed = data.coreProp.GetFloatProp(PropDefine.speed, true);
        Tell(AOIType.EntityInfoChanged, id, ("extraAttr", ServerEvents.CreateRecord((reason, 1), (PropDefine.rideId, 1))));
        Step(60);
        Assert.False(data.isRide);
        Assert.Equal(speed, data.coreProp.GetFloatProp(PropDefine.speed, true), 0.01f);
        Tell(AOIType.EntityInfoChanged, id, ("extraAttr", ServerEvents.CreateRecord((reason, 0))));
        Until(() => data.isRide, "his horse");
    }

    private PlayerEntity Enter(bool isRunning)
    {
        PlayerEntity dancer = AddPlayer(DANCER, default, ID);
        GetData(dancer).coreProp.SetProp(PropDefine.speed, 5f);
        if (!isRunning)
            return dancer;
        Go(default, new(-2, 0, 0), null);
        mServer.Send();
        Until(() => dancer.position.X < -0.5f, "his way");
        return dancer;
    }

    private void Say(AOIType type, params (string, object)[] values) => mServer.AddEvent(type, ID, values);

    private void Go(Vector3 now, Vector3 target, Vector3? forward) =>
        Say(AOIType.EntityMove, ServerEvents.CreateMove(now, target, forward));

    /// <summary>It arrives, and all comes to rest.</summary>
    private void Send(Action? look = null)
    {
        mServer.Send();
        for (int i = 0; i < 300; i++)
        {
            Step();
            look?.Invoke();
        }
    }

    private void Tell(AOIType type, long id, params (string, object)[] values)
    {
        mServer.AddEvent(type, id, values);
        mServer.Send();
        Step(2);
    }

    private void Move(long id, Vector3 now, Vector3 target, long speed) =>
        Tell(AOIType.EntityMove, id, ServerEvents.CreateMove(now, target, null, speed));
}

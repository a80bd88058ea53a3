using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Game;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests;

/// <summary>What happens around the hero.</summary>
public sealed class AoiTests : EventTest
{
    private const long ID = 77;

    [Fact]
    public void A_crowd_of_events_is_spread_over_frames()
    {
        var fighter = Stand<PlayerData>(ID, EntityType.Player);
        for (int life = 1; life <= 300; life++)
            Server.Around(AOIType.EntityHp, ID, ("hpMax", 1000), ("hp", life));
        Server.Send();
        Assert.Equal(300, Scene.GetAOICacheCount());
        Pass();
        Assert.Equal((50, 250), (Scene.GetAOICacheCount(), fighter.coreProp.GetLongProp(PropDefine.hp)));
        Pass();
        Assert.Equal((0, 300), (Scene.GetAOICacheCount(), fighter.coreProp.GetLongProp(PropDefine.hp)));
    }

    [Fact]
    public void What_comes_late_about_those_who_have_left_holds_up_nobody_else()
    {
        for (long id = 100; id < 190; id++)
            Server.Add(id, EntityType.Monster, default);
        Pass(3);
        for (long id = 100; id < 190; id++)
            Server.Around(AOIType.EntityDel, id);
        Pass(3);
        for (long id = 100; id < 190; id++)
            for (int i = 0; i < 3; i++)
                Server.Around(AOIType.EntityHp, id, ("hpMax", 10), ("hp", i));
        Server.Around(AOIType.EntityHp, HERO, ("hpMax", 1000), ("hp", 7));
        Pass(2);
        Assert.Equal(7, Get<HeroData>(HERO).coreProp.GetLongProp(PropDefine.hp));
    }

    [Fact]
    public void What_was_said_of_somebody_who_had_left_isnt_true_of_him_when_he_comes_again()
    {
        Stand<PlayerData>(ID, EntityType.Player);
        Server.Around(AOIType.EntityDel, ID);
        Pass(3);
        Server.Around(AOIType.EntityInfoChanged, ID, ("extraAttr", ServerEvents.Record(("gangId", 5L))));
        Pass(3);
        Server.Add(ID, EntityType.Player, default, ("extra", Extra(8)));
        Pass(5);
        Assert.Equal(8, Get<PlayerData>(ID).coreProp.GetLongProp(PropDefine.gangId));
    }

    /// <summary>The reply that lets him in tells how he is now, and may come in the same frame as what he has heard before.</summary>
    [Fact]
    public void What_the_hero_hears_on_his_way_out_isnt_taken_for_newer_than_the_reply_that_lets_him_go()
    {
        PlayerInfo player = GlobalContext.loginManager.playerInfo;
        Server.Around(AOIType.EntityHp, HERO, ("hpMax", 1000), ("hp", 7));
        Server.Around(AOIType.EntityInfoChanged, HERO, ("extraAttr", ServerEvents.Record(("teamId", 7L))));
        Server.Send();
        player.UpdateProps(new Dictionary<string, object?> { ["hp"] = 900L, ["teamId"] = 9L });
        GlobalContext.protoManager.specialPaused = true;
        Pass();
        Assert.Equal((900L, 9L), (player.props!["hp"], player.props["teamId"]));
    }

    [Fact]
    public void A_server_that_tells_of_more_and_more_entities_fills_no_memory()
    {
        for (int id = 1; id <= 2500; id++)
            Server.Add(1000 + id, EntityType.Drop, default);
        Server.Send();
        Pass(20);
        Assert.Equal(0, Scene.GetAOICacheCount());
        Assert.Equal(2000, Scene.GetEntityCount() + Scene.GetPendingCount());
    }

    /// <summary>A: he comes, D: he goes, G: he joins a guild, M: he moves. The last guild counts.</summary>
    [Theory]
    [InlineData("", "AD", false)]
    [InlineData("", "ADA", true)]
    [InlineData("", "ADADA", true)]
    [InlineData("", "ADADAD", false)]
    [InlineData("A", "DA", true)]
    [InlineData("A", "DAG", true)]
    [InlineData("A", "DMAGM", true)]
    [InlineData("A", "DADAG", true)]
    [InlineData("A", "DAD", false)]
    [InlineData("A", "DDAG", true)]
    [InlineData("A", "DD", false)]
    [InlineData("", "DAG", true)]
    [InlineData("", "AA", true)]
    [InlineData("", "AGAG", true)]
    [InlineData("", "AGA", true)]
    [InlineData("", "AAD", false)]
    [InlineData("", "AADA", true)]
    [InlineData("A", "ADD", false)]
    public void What_is_said_of_an_entity_counts_in_its_order(string before, string events, bool isThere)
    {
        long last = 0;
        Say(before);
        Pass(3);
        Say(events);
        Pass(20);

        Assert.Equal(0, Scene.GetAOICacheCount());
        Assert.Equal((isThere, isThere), (Scene.IsEntityExist(ID), Scene.GetEntityData(ID) is not null));
        if (isThere)
            Assert.Equal(last, Get<PlayerData>(ID).coreProp.GetLongProp(PropDefine.gangId));

        void Say(string events)
        {
            foreach (char what in events)
            {
                last += what == 'M' ? 0 : 1;
                if (what == 'A')
                    Server.Add(ID, EntityType.Player, default, ("extra", Extra(last)));
                else if (what == 'D')
                    Server.Around(AOIType.EntityDel, ID);
                else if (what == 'G')
                    Server.Around(AOIType.EntityInfoChanged, ID, ("extraAttr", ServerEvents.Record(("gangId", last))));
                else
                    Move(default, default, 5);
            }
        }
    }

    [Fact]
    public void Those_who_have_left_before_they_came_hold_nobody_up()
    {
        for (long id = 100; id < 700; id++)
            Server.Add(id, EntityType.Player, default);
        for (long id = 100; id < 700; id++)
            Server.Around(AOIType.EntityDel, id);
        Server.Around(AOIType.EntityHp, HERO, ("hpMax", 1000), ("hp", 7));
        Server.Send();
        // Meanwhile nobody has the time to come.
        for (int frame = 0; frame < 6; frame++)
            Scene.Loop();
        Assert.Equal((0, 7), (Scene.GetAOICacheCount(), Get<HeroData>(HERO).coreProp.GetLongProp(PropDefine.hp)));
    }

    /// <summary>He looks along x, and is to look along z where he stands.</summary>
    [Fact]
    public void Who_is_told_where_he_looks_comes_to_stand_there_and_no_farther()
    {
        Stand<PlayerData>(ID, EntityType.Player);
        Server.Around(AOIType.EntityMove, ID, ServerEvents.Way(default, new(3, 0, 0), Vector3.UnitZ));
        Pass();
        Assert.Equal((new Vector3(3, 0, 0), Vector3.UnitZ), Cast[ID].StandsAt);
    }

    /// <summary>As others see him he is half a step behind.</summary>
    [Fact]
    public void Who_is_stunned_on_his_way_doesnt_jump_to_where_he_stops()
    {
        var player = Stand<PlayerData>(ID, EntityType.Player);
        Move(default, new(6, 0, 0), 5);
        Pass();
        Server.Around(AOIType.EntityMove, ID, ServerEvents.Way(new(0.5f, 0, 0), new(0.5f, 0, 0), Vector3.UnitX, 0));
        Pass();
        Assert.Equal((0, new Vector3(0.5f, 0, 0), 5),
            (Cast[ID].position.X, Cast[ID].StandsAt?.Place, player.coreProp.GetFloatProp(PropDefine.speed, true)));
    }

    /// <summary>He stands in the middle.</summary>
    [Theory]
    [InlineData("where he is already", 0, 3, 0, 9, 5, 0, 0f, float.NaN)]
    [InlineData("a little behind", 3, 0, 6, 0, 5, 0, 0f, 6.5f)]
    [InlineData("far behind", 4.1f, 0, 6, 0, 5, 0, 4.1f, 6.5f)]
    [InlineData("so slow that he must be exact", 0.5f, 0, 6, 0, 0, 0, 0.5f, 6f)]
    [InlineData("backwards", 3.9f, 0, 6, 0, -1, 0, 0f, 5.9f)]
    [InlineData("deep below", 0, 50, 6, 50, 5, 0, 0f, 6.5f)]
    public void Whoever_moves_walks_there_and_is_put_right_when_he_is_too_far_off(
        string where, float now, float height, float target, float targetHeight, float speed, int isSkilling,
        float position, float walksTo)
    {
        var player = Stand<PlayerData>(ID, EntityType.Player);
        Move(new(now, height, 0), new(target, targetHeight, 0), speed, isSkilling);
        Pass();
        Assert.Equal((where, position), (where, player.coreData.position.X));
        Assert.Equal(walksTo, Cast[ID].WalksTo?.X ?? float.NaN, 0.001f);
        Assert.Equal(float.IsNaN(walksTo) ? 0 : speed, player.coreProp.GetFloatProp(PropDefine.speed, true));
    }

    /// <summary>He looks along x, and was to stop behind himself.</summary>
    [Theory]
    [InlineData(-0.8f, State.RUN, float.NaN)]
    [InlineData(-0.8f, State.STAND, -0.8f)]
    [InlineData(-1.8f, State.RUN, -1.8f)]
    [InlineData(0.8f, State.RUN, 0.8f)]
    public void Whoever_hears_a_moment_too_late_that_he_stops_doesnt_turn_round(float stop, int state, float standsAt)
    {
        var player = Stand<PlayerData>(ID, EntityType.Player);
        (player.coreData.forward, player.stateData.state) = (Vector3.UnitX, state);
        Move(new(stop, 0, 0), new(stop, 0, 0), 5);
        Pass();
        Assert.Equal(standsAt, Cast[ID].StandsAt?.Place.X ?? float.NaN, 0.001f);
    }

    [Fact]
    public void Whoever_uses_a_skill_on_the_move_is_moved_by_it()
    {
        var player = Stand<PlayerData>(ID, EntityType.Player);
        Move(new(1, 0, 0), new(6, 0, 0), 5, 1);
        Pass();
        Assert.Equal((1, null, 6.5f), (player.coreData.position.X, Cast[ID].WalksTo, player.moveHandler.targetPos.X));
    }

    [Fact]
    public void A_move_waits_for_nobody()
    {
        Move(new(9, 0, 0), default, 5);
        Server.Add(ID, EntityType.Player, default);
        Move(new(4, 0, 0), default, 5);
        Server.Around(AOIType.EntityHp, ID, ("hpMax", 10), ("hp", 7));
        Server.Send();
        Scene.Loop();
        Assert.Equal((4, 1), (Get<PlayerData>(ID).coreData.position.X, Scene.GetAOICacheCount()));
        Pass();
        Assert.Equal((7, 0), (Get<PlayerData>(ID).coreProp.GetLongProp(PropDefine.hp), Scene.GetAOICacheCount()));
    }

    /// <summary>He went and came again while there was no frame. Nothing more is said of him as long as he stands there.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Who_comes_again_stands_where_he_was_last_said_to_stand(bool isForwardTold)
    {
        Stand<PlayerData>(ID, EntityType.Player);
        Server.Around(AOIType.EntityDel, ID);
        Server.Add(ID, EntityType.Player, default);
        Move(default, new(4, 0, 0), 5);
        if (isForwardTold)
            Server.Around(AOIType.EntityMove, ID, ServerEvents.Way(new(3, 0, 0), new(4, 0, 0), Vector3.UnitX));
        else
            Move(new(4, 0, 0), new(4, 0, 0), 5);
        Pass(5);
        var player = Get<PlayerData>(ID);
        Assert.Equal((4, isForwardTold ? 1 : 0), (player.coreData.position.X, player.coreData.forward.X));
    }

    /// <summary>He isn't there yet when he is carried off and walks on. Nothing more is said of him as long as he stands there.</summary>
    [Fact]
    public void What_waits_for_somebody_takes_him_back_to_no_earlier_place()
    {
        Server.Add(ID, EntityType.Player, default);
        Server.Around(AOIType.TransmitPosition, ID, ("pos", new Vector3(9, 0, 0)));
        Server.Around(AOIType.EntityMove, ID, ServerEvents.Way(new(9, 0, 0), new(4, 0, 0), Vector3.UnitX));
        Pass(5);
        Assert.Equal((new Vector3(4, 0, 0), Vector3.UnitX), Cast[ID].StandsAt);
    }

    /// <summary>He flies, say, and is then to be somewhere else.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void He_hears_of_the_next_deed_once_he_has_begun_the_last_and_of_his_figures_at_once(bool begins)
    {
        var player = Stand<PlayerData>(ID, EntityType.Player);
        Cast[ID].HasPendingAction = true;
        Server.Around(AOIType.TransmitPosition, ID, ("pos", new Vector3(9, 0, 0)));
        Server.Around(AOIType.TransmitPosition, ID, ("pos", new Vector3(5, 0, 0)));
        Server.Around(AOIType.EntityHp, ID, ("hpMax", 10), ("hp", 7));
        Pass(1000);
        Assert.Equal((0, 7), (player.coreData.position.X, player.coreProp.GetLongProp(PropDefine.hp)));
        // Nobody waits for him for ever.
        Cast[ID].HasPendingAction = !begins;
        Pass();
        Assert.Equal((5, 0), (player.coreData.position.X, Scene.GetAOICacheCount()));
    }

    /// <summary>All that is left is of the last scene.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Who_hears_of_something_that_ends_the_scene_hears_no_more_of_it(bool hasWaited)
    {
        int heard = 0;
        Scene.CreateListeners().Listen(MgrEvent.OnHeroTransmited, (float _, float _, float _) =>
        {
            heard++;
            Scene.DoChangeBefore();
        });
        Stand<PlayerData>(ID, EntityType.Player);
        Cast[HERO].HasPendingAction = Cast[ID].HasPendingAction = hasWaited;
        foreach (long id in (long[])[HERO, HERO, ID])
            Server.Around(AOIType.TransmitPosition, id, ("pos", Vector3.One));
        Pass();
        Assert.Equal(hasWaited ? (0, 3) : (1, 0), (heard, Scene.GetAOICacheCount()));
        Cast[HERO].HasPendingAction = false;
        Pass();
        Assert.Equal((1, 0), (heard, Scene.GetAOICacheCount()));
    }

    [Fact]
    public void What_is_about_a_stranger_waits_for_him_but_not_for_ever()
    {
        Server.Around(AOIType.EntityRevive, ID);
        Pass(1000);
        Assert.Equal(1, Scene.GetAOICacheCount());
        Pass();
        Assert.Equal(0, Scene.GetAOICacheCount());
    }

    /// <summary>He couldn't be made, say, and fights on.</summary>
    [Fact]
    public void However_much_is_said_of_somebody_who_never_comes_the_server_is_asked_for_more()
    {
        for (int i = 0; i < 3000; i++)
            Server.Around(AOIType.EntityHp, ID, ("hpMax", 10), ("hp", 7));
        Pass(12);
        Assert.Equal((0, 2000), (Scene.GetUnreadCount(), Scene.GetAOICacheCount()));
    }

    /// <summary>The next one of his id was announced before he was sent away.</summary>
    [Fact]
    public void What_he_hadnt_done_when_he_left_nobody_else_does()
    {
        Stand<PlayerData>(ID, EntityType.Player);
        Cast[ID].HasPendingAction = true;
        Server.Around(AOIType.TransmitPosition, ID, ("pos", new Vector3(9, 0, 0)));
        Server.Add(ID, EntityType.Player, default);
        Server.Around(AOIType.EntityDel, ID);
        Pass(5);
        Assert.Equal((0, 0), (Cast[ID].position.X, Scene.GetAOICacheCount()));
    }

    [Fact]
    public void Whoever_could_not_be_made_may_come_later()
    {
        const int NO_KIND = 7;
        ExpectErrors("AoiMgr: parse type error EntityAdd: \"groupId\" is missing");
        Server.Add(ID, NO_KIND, default);
        Server.Around(AOIType.EntityAdd, ID + 1, ("etype", EntityType.Monster), ("objId", 21), ("name", ""),
            ("prof", 0), ("level", 1), ("pos", default(Vector3)), ("forward", default(Vector3)));
        foreach (long id in (long[])[ID, ID + 1])
            Server.Around(AOIType.EntityRevive, id);
        Pass();
        Server.Add(ID, EntityType.Player, default);
        Server.Around(AOIType.EntityHp, ID, ("hpMax", 10), ("hp", 7));
        Pass(2);
        Assert.Equal(7, Get<PlayerData>(ID).coreProp.GetLongProp(PropDefine.hp));
    }

    [Fact]
    public void A_bad_event_costs_itself_and_changes_nothing()
    {
        List<string> lines = [];
        Log.Received += line => lines.Add(line.Text);
        ExpectErrors("AoiMgr: parse type error EntityDie");
        var player = Stand<PlayerData>(ID, EntityType.Player);
        player.coreProp.Parse(new() { ["hpMax"] = 10, ["hp"] = 7L });
        player.isDead = false;
        Step();
        lines.Clear();

        Server.Around(AOIType.EntityDie, ID);
        Server.Around(AOIType.EntityRoll, 0, ("pos", default(Vector3)));
        Server.Around(AOIType.EntityRoll, KxData.FIRST_LOCAL_ID, ("pos", default(Vector3)));
        Server.Send();
        GlobalContext.protoManager.DoCallbackByName("aoiEvent", ServerEvents.Record(("msgList", ServerEvents.List(
            ServerEvents.Record(("type", 4), ("msg", "CAAA")), ServerEvents.Record(("type", 7)),
            ServerEvents.Record(("msg", "CAAA"))))));
        Server.Around(AOIType.EntityFly, ID, ("pos", Vector3.One), ("duration", 250));
        Pass();
        Step();

        Assert.Equal((7, false), (player.coreProp.GetLongProp(PropDefine.hp), player.isDead));
        Assert.Equal(2.5f, player.flyHandler.duration);
        Assert.Equal(
        [
            "recv aoi msg error:7", "recv aoi type error...",
            "AoiMgr: parse type error EntityDie: \"isSoul\" is missing",
            "aoi entity id error: type = 5", "aoi entity id error: type = 5", "aoi msg error: type = 4",
        ], lines);
    }

    [Fact]
    public void After_a_lost_connection_the_queue_outlives_one_change_of_scene()
    {
        Server.Around(AOIType.EntityRevive, ID);
        Server.Send();
        Scene.SetIsNeedClearMsg(false);
        Scene.DoChangeBefore();
        Assert.Equal(1, Scene.GetAOICacheCount());
        Scene.DoChangeBefore();
        Assert.Equal(0, Scene.GetAOICacheCount());
    }

    [Theory]
    [InlineData(HERO)]
    [InlineData(ID)]
    public void Whoever_dies_can_be_revived(long id)
    {
        PlayerData player = id == HERO ? Get<HeroData>(id) : Stand<PlayerData>(id, EntityType.Player);
        Server.Around(AOIType.EntityInterest, id, ("hpMax", 5_000_000_000), ("hp", 7), ("shieldMax", 9), ("shield", 8));
        Pass();
        Assert.Equal(7, player.coreProp.GetLongProp(PropDefine.hp));
        Assert.Equal(8, player.coreProp.GetIntProp(PropDefine.shield, true));

        Server.Around(AOIType.EntityDie, id, ("isSoul", 1));
        Pass();
        Assert.Equal((true, true), (player.isDead, player.IsSoulState()));
        Assert.Equal(0, player.coreProp.GetLongProp(PropDefine.hp));
        player.dieHandler.killerID = 5;

        Server.Around(AOIType.EntityRevive, id);
        Pass();
        player.dieHandler.killerID = 6;
        Assert.Equal(6, player.dieHandler.killerID);
        Assert.Equal((false, false), (player.isDead, player.IsSoulState()));
        Assert.Equal(5_000_000_000, player.coreProp.GetLongProp(PropDefine.hp));
    }

    [Fact]
    public void The_hero_takes_on_the_target_of_whom_he_follows()
    {
        var fighter = Stand<MonsterData>(ID, EntityType.Monster);
        HeroData hero = Scene.GetHeroData()!;
        List<int> used = [];
        fighter.skillHandler.Bind(_ => used.Add(fighter.skillHandler.skillData!.skillID));

        UseSkill(301, 5);
        hero.SetFollowAttack(ID);
        UseSkill(302, 0, 6);
        Assert.Equal([6], fighter.skillHandler.skillData!.targetList);
        Scene.oldAsynMode = true;
        UseSkill(303, 7);

        Assert.Equal([301, 302], used);
        Assert.Equal(6, hero.coreProp.GetLongProp(PropDefine.fightID));

        void UseSkill(int skill, params int[] targets)
        {
            Server.Around(AOIType.EntitySkillNew, ID, ("exprId", skill), ("pos", default(Vector3)),
                ("forward", Vector3.UnitZ), ("tars", ServerEvents.List(targets)));
            Pass();
        }
    }

    [Fact]
    public void Buffs_come_change_and_go_by_the_servers_word()
    {
        const int STUNNED = 201;
        var fighter = Stand<MonsterData>(ID, EntityType.Monster);
        fighter.coreData.buffList = [new() { buffId = STUNNED }];

        Tell(AOIType.BuffAdd, 1500);
        Assert.True(fighter.buffData.IsHaveBuff(STUNNED, 1));
        Tell(AOIType.BuffUpdate, 2500);
        Assert.Equal(2500, fighter.coreData.buffList.Single().duration);
        Server.Around(AOIType.BuffRemove, ID, ("id", STUNNED));
        Pass();
        Assert.False(fighter.buffData.IsHaveBuff(STUNNED, 0));
        Assert.Empty(fighter.coreData.buffList);

        void Tell(AOIType type, int duration)
        {
            Server.Around(type, ID, ("info", ServerEvents.Buff(STUNNED, duration)));
            Pass();
        }
    }

    [Fact]
    public void The_hero_hears_where_he_was_put()
    {
        List<Vector3> heard = [];
        Scene.CreateListeners().Listen(MgrEvent.OnHeroTransmited, (float x, float y, float z) => heard.Add(new(x, y, z)));
        Scene.GetHeroData()!.isLocked = true;
        Stand<PlayerData>(ID, EntityType.Player);
        foreach (long id in (long[])[HERO, ID])
            Server.Around(AOIType.TransmitPosition, id, ("pos", new Vector3(id, 2, 3)));
        Pass();
        Assert.Equal([new(HERO, 2, 3)], heard);
        Assert.Equal((false, ID), (Scene.GetHeroData()!.isLocked, Cast[ID].position.X));
    }

    private string Extra(long gang) =>
        Server.Text("PlayerExtraInfo", ("extraAttr", ServerEvents.Record(("gangId", gang))));

    private void Move(Vector3 now, Vector3 target, float speed, int isSkilling = 0) => Server.Around(
        AOIType.EntityMove, ID, ("cur", now), ("tar", target), ("speed", ProtoHelper.ToSpObjFloat(speed)),
        ("isSkilling", isSkilling));
}

using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Game;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests;

/// <summary>The server's events about the entities around the hero: when they are applied, and what they change.</summary>
public sealed class AoiMgrTests : ServerEventTest
{
    private const long ID = 77;
    /// <summary>The maximum number of events that are decoded in a frame.</summary>
    private const int MAX_EVENTS_PER_FRAME = 250;
    /// <summary>The speed of all moves, in metres per second.</summary>
    private const float SPEED = 5;
    /// <summary>The maximum number of frames that an event waits.</summary>
    private const int TIMEOUT_FRAMES = 1000;

    [Fact]
    public void Many_events_are_spread_over_several_frames()
    {
        const int COUNT = 300;
        var player = AddEntity<PlayerData>(ID, EntityType.Player);
        // The first event sets a health of 1, the second one 2 and so on. So the health shows how many were handled.
        for (int health = 1; health <= COUNT; health++)
            AddHealthEvent(ID, health);

        Server.Send();
        Assert.Equal(COUNT, Scene.GetAOICacheCount());

        SendAndRun();
        Assert.Equal(COUNT - MAX_EVENTS_PER_FRAME, Scene.GetAOICacheCount());
        Assert.Equal(MAX_EVENTS_PER_FRAME, GetHealth(player));

        SendAndRun();
        Assert.Equal(0, Scene.GetAOICacheCount());
        Assert.Equal(COUNT, GetHealth(player));
    }

    [Fact]
    public void Events_about_removed_entities_do_not_delay_events_about_others()
    {
        const int COUNT = 90;
        long[] ids = [.. Enumerable.Range(100, COUNT)];
        foreach (long id in ids)
            Server.AddEntity(id, EntityType.Monster, default);
        SendAndRun(frames: 3);
        foreach (long id in ids)
            Server.AddEvent(AOIType.EntityDel, id);
        SendAndRun(frames: 3);

        // Together, these are more events than the client decodes in a frame. The hero's event comes last.
        foreach (long id in ids)
        {
            for (int health = 0; health < 3; health++)
                AddHealthEvent(id, health);
        }
        AddHealthEvent(HERO, 7);
        SendAndRun(frames: 2);

        Assert.Equal(7, GetHealth(GetData<HeroData>(HERO)));
    }

    [Fact]
    public void An_event_about_a_removed_player_does_not_change_the_player_who_returns()
    {
        const long OLD_GANG = 5, NEW_GANG = 8;
        AddEntity<PlayerData>(ID, EntityType.Player);
        Server.AddEvent(AOIType.EntityDel, ID);
        SendAndRun(frames: 3);
        AddGangEvent(ID, OLD_GANG);
        SendAndRun(frames: 3);

        AddPlayer(NEW_GANG);
        SendAndRun(frames: 5);

        Assert.Equal(NEW_GANG, GetGang());
    }

    /// <summary>
    /// The reply to the hero's request to enter the next scene contains the hero's current properties. Events from the old
    /// scene may still be waiting at that time.
    /// </summary>
    [Fact]
    public void Late_events_do_not_overwrite_the_record_that_the_next_scene_has_sent()
    {
        const int OLD_HEALTH = 7;
        const long OLD_TEAM = 8, HEALTH = 900, TEAM = 9;
        AddHealthEvent(HERO, OLD_HEALTH);
        Server.AddEvent(AOIType.EntityInfoChanged, HERO, ("extraAttr", ServerEvents.CreateRecord(("teamId", OLD_TEAM))));
        Server.Send();

        Player.UpdateProps(new Dictionary<string, object?> { ["hp"] = HEALTH, ["teamId"] = TEAM });
        // This is true once the next scene has accepted the hero.
        GlobalContext.protoManager.specialPaused = true;
        SendAndRun();

        Assert.Equal(HEALTH, Player.props!["hp"]);
        Assert.Equal(TEAM, Player.props["teamId"]);
    }

    [Fact]
    public void The_number_of_entities_is_limited()
    {
        const int MAX_ENTITIES = 2000;
        for (int i = 0; i < MAX_ENTITIES + 500; i++)
            Server.AddEntity(1000 + i, EntityType.Drop, default);

        SendAndRun(frames: 20);

        Assert.Equal(0, Scene.GetAOICacheCount());
        Assert.Equal(MAX_ENTITIES, Scene.GetEntityCount() + Scene.GetPendingEntityCount());
    }

    /// <summary>
    /// The events are about a player: "add" and "remove", "gang" for joining another gang, and "move". The last gang must
    /// apply.
    /// </summary>
    /// <param name="before">Events that are handled before the others arrive.</param>
    /// <param name="events">Events that arrive together.</param>
    [Theory]
    [InlineData("", "add remove", false)]
    [InlineData("", "add remove add", true)]
    [InlineData("", "add remove add remove add", true)]
    [InlineData("", "add remove add remove add remove", false)]
    [InlineData("add", "remove add", true)]
    [InlineData("add", "remove add gang", true)]
    [InlineData("add", "remove move add gang move", true)]
    [InlineData("add", "remove add remove add gang", true)]
    [InlineData("add", "remove add remove", false)]
    [InlineData("add", "remove remove add gang", true)]
    [InlineData("add", "remove remove", false)]
    [InlineData("", "remove add gang", true)]
    [InlineData("", "add add", true)]
    [InlineData("", "add gang add gang", true)]
    [InlineData("", "add gang add", true)]
    [InlineData("", "add add remove", false)]
    [InlineData("", "add add remove add", true)]
    [InlineData("add", "add remove remove", false)]
    public void Events_about_an_entity_are_applied_in_their_order(string before, string events, bool existsAtEnd)
    {
        long gang = 0;
        AddEvents(before);
        SendAndRun(frames: 3);
        AddEvents(events);
        SendAndRun(frames: 20);

        Assert.Equal(0, Scene.GetAOICacheCount());
        Assert.Equal(existsAtEnd, Scene.IsEntityExist(ID));
        Assert.Equal(existsAtEnd, Scene.GetEntityData(ID) is not null);
        if (existsAtEnd)
            Assert.Equal(gang, GetGang());

        void AddEvents(string names)
        {
            foreach (string name in names.Split(' ', StringSplitOptions.RemoveEmptyEntries))
            {
                switch (name)
                {
                    case "add":
                        AddPlayer(++gang);
                        break;
                    case "remove":
                        Server.AddEvent(AOIType.EntityDel, ID);
                        break;
                    case "gang":
                        AddGangEvent(ID, ++gang);
                        break;
                    case "move":
                        AddMoveEvent(default, default);
                        break;
                }
            }
        }
    }

    [Fact]
    public void Entities_that_are_removed_before_they_exist_do_not_delay_other_events()
    {
        long[] ids = [.. Enumerable.Range(100, 600)];
        foreach (long id in ids)
            Server.AddEntity(id, EntityType.Player, default);
        foreach (long id in ids)
            Server.AddEvent(AOIType.EntityDel, id);
        AddHealthEvent(HERO, 7);
        Server.Send();

        // The client needs five frames to decode these 1,201 events. No entity is created meanwhile.
        for (int frame = 0; frame < 6; frame++)
            Scene.Loop();

        Assert.Equal(0, Scene.GetAOICacheCount());
        Assert.Equal(7, GetHealth(GetData<HeroData>(HERO)));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_entity_receives_a_move_as_the_server_has_sent_it(bool isSkilling)
    {
        Vector3 current = new(1, 2, 3), target = new(6, 5, 4);
        AddEntity<PlayerData>(ID, EntityType.Player);

        AddMoveEvent(current, target, isSkilling);
        SendAndRun();

        Assert.Equal(new ServerMove(current, target, SPEED, Forward: null, isSkilling), Entities[ID].LastMove);
    }

    [Fact]
    public void A_move_is_applied_even_before_the_entity_exists_but_other_events_wait()
    {
        // The player isn't known yet, so the first move is ignored.
        AddMoveEvent(new(9, 0, 0), default);
        Server.AddEntity(ID, EntityType.Player, default);
        AddMoveEvent(new(4, 0, 0), default);
        AddHealthEvent(ID, 7);
        Server.Send();

        Scene.Loop();
        Assert.Equal(4, GetData<PlayerData>(ID).coreData.position.X);
        Assert.Equal(1, Scene.GetAOICacheCount());

        SendAndRun();
        Assert.Equal(7, GetHealth(GetData<PlayerData>(ID)));
        Assert.Equal(0, Scene.GetAOICacheCount());
    }

    /// <summary>
    /// The player is removed and added again without a frame between the two. The new entity faces along the z axis. Only the
    /// last move can contain another direction.
    /// </summary>
    /// <param name="hasForward">True if the last move contains a direction, along the x axis.</param>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_entity_appears_where_its_last_move_ended(bool hasForward)
    {
        var target = new Vector3(4, 0, 0);
        AddEntity<PlayerData>(ID, EntityType.Player);
        Server.AddEvent(AOIType.EntityDel, ID);
        Server.AddEntity(ID, EntityType.Player, default, ("forward", Vector3.UnitZ));
        AddMoveEvent(default, target);
        if (hasForward)
            Server.AddEvent(AOIType.EntityMove, ID, ServerEvents.CreateMove(new(3, 0, 0), target, Vector3.UnitX));
        else
            AddMoveEvent(target, target);

        SendAndRun(frames: 5);

        BaseCoreData core = GetData<PlayerData>(ID).coreData;
        Assert.Equal(target, core.position);
        Assert.Equal(hasForward ? Vector3.UnitX : Vector3.UnitZ, core.forward);
    }

    [Fact]
    public void A_move_after_a_teleport_is_applied_after_it_even_if_both_had_to_wait()
    {
        var target = new Vector3(4, 0, 0);
        Server.AddEntity(ID, EntityType.Player, default);
        AddTeleportEvent(ID, new(9, 0, 0));
        Server.AddEvent(AOIType.EntityMove, ID, ServerEvents.CreateMove(new(9, 0, 0), target, Vector3.UnitX));

        SendAndRun(frames: 5);

        Assert.Equal(target, Entities[ID].LastMove?.Target);
        Assert.Equal(Vector3.UnitX, Entities[ID].LastMove?.Forward);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_action_waits_until_the_entity_has_started_the_last_one_or_until_the_timeout(bool isStarted)
    {
        var player = AddEntity<PlayerData>(ID, EntityType.Player);
        Entities[ID].HasPendingAction = true;
        AddTeleportEvent(ID, new(9, 0, 0));
        AddTeleportEvent(ID, new(5, 0, 0));
        AddHealthEvent(ID, 7);

        // The teleports wait, but the change of a property doesn't.
        SendAndRun(TIMEOUT_FRAMES);
        Assert.Equal(0, player.coreData.position.X);
        Assert.Equal(7, GetHealth(player));

        // In the next frame, the events have reached the timeout. They are applied even if the entity isn't ready.
        Entities[ID].HasPendingAction = !isStarted;
        SendAndRun();
        Assert.Equal(5, player.coreData.position.X);
        Assert.Equal(0, Scene.GetAOICacheCount());
    }

    /// <param name="mustWait">True if the events must wait for a frame, and are then applied from another queue.</param>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void If_an_event_ends_the_scene_the_remaining_events_are_dropped(bool mustWait)
    {
        int teleports = 0;
        Scene.CreateListeners().Listen(MgrEvent.OnHeroTransmited, (float _, float _, float _) =>
        {
            teleports++;
            Scene.DoChangeBefore();
        });
        AddEntity<PlayerData>(ID, EntityType.Player);
        Entities[HERO].HasPendingAction = mustWait;
        Entities[ID].HasPendingAction = mustWait;
        AddTeleportEvent(HERO, Vector3.One);
        AddTeleportEvent(HERO, Vector3.One);
        AddTeleportEvent(ID, Vector3.One);

        if (mustWait)
        {
            SendAndRun();
            Assert.Equal(0, teleports);
            Assert.Equal(3, Scene.GetAOICacheCount());
            Entities[HERO].HasPendingAction = false;
        }

        // The first event ends the scene. The others are neither applied now nor in the next frame.
        SendAndRun();
        Assert.Equal(0, Scene.GetAOICacheCount());
        SendAndRun();
        Assert.Equal(1, teleports);
    }

    [Fact]
    public void An_event_about_an_unknown_entity_is_dropped_after_the_timeout()
    {
        Server.AddEvent(AOIType.EntityRevive, ID);

        SendAndRun(TIMEOUT_FRAMES);
        Assert.Equal(1, Scene.GetAOICacheCount());

        SendAndRun();
        Assert.Equal(0, Scene.GetAOICacheCount());
    }

    [Fact]
    public void The_number_of_waiting_events_about_one_entity_is_limited()
    {
        const int MAX_WAITING_EVENTS = 2000, SENT_EVENTS = 3000;
        for (int i = 0; i < SENT_EVENTS; i++)
            AddHealthEvent(ID, 7);

        // After these frames, all events are decoded. They still wait, because the entity doesn't exist.
        SendAndRun(frames: SENT_EVENTS / MAX_EVENTS_PER_FRAME);

        Assert.Equal(0, Scene.GetUnreadEventCount());
        Assert.Equal(MAX_WAITING_EVENTS, Scene.GetAOICacheCount());
    }

    [Fact]
    public void An_action_that_a_removed_entity_has_not_started_does_not_go_to_its_successor()
    {
        AddEntity<PlayerData>(ID, EntityType.Player);
        Entities[ID].HasPendingAction = true;
        AddTeleportEvent(ID, new(9, 0, 0));
        // The server announces the next entity with the same ID before it removes the old one.
        Server.AddEntity(ID, EntityType.Player, default);
        Server.AddEvent(AOIType.EntityDel, ID);

        SendAndRun(frames: 5);

        Assert.Equal(0, Entities[ID].position.X);
        Assert.Equal(0, Scene.GetAOICacheCount());
    }

    [Fact]
    public void An_entity_that_could_not_be_created_can_be_added_later()
    {
        const int UNKNOWN_TYPE = 7;
        const long OTHER = ID + 1;
        ExpectErrors("AoiMgr: parse type error EntityAdd: \"groupId\" is missing");
        Server.AddEntity(ID, UNKNOWN_TYPE, default);
        // This event lacks the group, which a monster must have.
        Server.AddEvent(AOIType.EntityAdd, OTHER, ("etype", EntityType.Monster), ("objId", 21), ("name", ""),
            ("prof", 0), ("level", 1), ("pos", default(Vector3)), ("forward", default(Vector3)));
        Server.AddEvent(AOIType.EntityRevive, ID);
        Server.AddEvent(AOIType.EntityRevive, OTHER);
        SendAndRun();

        Server.AddEntity(ID, EntityType.Player, default);
        AddHealthEvent(ID, 7);
        SendAndRun(frames: 2);

        Assert.Equal(7, GetHealth(GetData<PlayerData>(ID)));
    }

    [Fact]
    public void An_invalid_event_changes_nothing_and_does_not_affect_others()
    {
        const int UNKNOWN_TYPE = 4, ROLL = (int)AOIType.EntityRoll, REVIVE = (int)AOIType.EntityRevive;
        // The client never decodes this text, because it ignores the events that contain it.
        const string UNREAD_DATA = "CAAA";
        List<string> lines = [];
        Log.Received += line => lines.Add(line.Text);
        ExpectErrors("AoiMgr: parse type error EntityDie");
        var player = AddEntity<PlayerData>(ID, EntityType.Player);
        player.coreProp.Parse(new() { ["hpMax"] = 10, ["hp"] = 7L });
        player.isDead = false;
        Step();
        lines.Clear();

        // The first event lacks a required value. The IDs of the next two are invalid.
        Server.AddEvent(AOIType.EntityDie, ID);
        Server.AddEvent(AOIType.EntityRoll, 0, ("pos", default(Vector3)));
        Server.AddEvent(AOIType.EntityRoll, KxData.FIRST_LOCAL_ID, ("pos", default(Vector3)));
        Server.Send();
        // An event of an unknown type, one without its data, and one without a type.
        GlobalContext.protoManager.DoCallbackByName(ServerEvents.AOI_MESSAGE, ServerEvents.CreateRecord(
            ("msgList", ServerEvents.CreateList(
                ServerEvents.CreateRecord(("type", UNKNOWN_TYPE), ("msg", UNREAD_DATA)),
                ServerEvents.CreateRecord(("type", REVIVE)),
                ServerEvents.CreateRecord(("msg", UNREAD_DATA))))));
        // This event is valid. Its duration is in hundredths of a second.
        Server.AddEvent(AOIType.EntityFly, ID, ("pos", Vector3.One), ("duration", 250));
        SendAndRun();
        Step();

        Assert.Equal(7, GetHealth(player));
        Assert.False(player.isDead);
        Assert.Equal(2.5f, player.flyHandler.duration);
        Assert.Equal(
            [
                // The events without data or without a type are logged as soon as they arrive.
                $"recv aoi msg error:{REVIVE}", "recv aoi type error...",
                // All others are logged when they are decoded, in the order in which they were sent.
                "AoiMgr: parse type error EntityDie: \"isSoul\" is missing",
                $"aoi entity id error: type = {ROLL}", $"aoi entity id error: type = {ROLL}",
                $"aoi msg error: type = {UNKNOWN_TYPE}",
            ],
            lines);
    }

    [Fact]
    public void After_a_lost_connection_the_waiting_events_are_kept_for_one_change_of_scene()
    {
        Server.AddEvent(AOIType.EntityRevive, ID);
        Server.Send();
        // The client calls this when it returns to the scene after a lost connection.
        Scene.SetIsNeedClearMsg(false);

        Scene.DoChangeBefore();
        Assert.Equal(1, Scene.GetAOICacheCount());

        Scene.DoChangeBefore();
        Assert.Equal(0, Scene.GetAOICacheCount());
    }

    [Theory]
    [InlineData(HERO)]
    [InlineData(ID)]
    public void A_dead_player_can_be_revived_with_full_health(long id)
    {
        const long MAX_HEALTH = 5_000_000_000;
        PlayerData player = id == HERO ? GetData<HeroData>(id) : AddEntity<PlayerData>(id, EntityType.Player);
        Server.AddEvent(AOIType.EntityInterest, id, ("hpMax", MAX_HEALTH), ("hp", 7), ("shieldMax", 9), ("shield", 8));
        SendAndRun();
        Assert.Equal(7, GetHealth(player));
        Assert.Equal(8, player.coreProp.GetIntProp(PropDefine.shield, withVariation: true));

        Server.AddEvent(AOIType.EntityDie, id, ("isSoul", 1));
        SendAndRun();
        Assert.True(player.isDead);
        Assert.True(player.IsSoulState());
        Assert.Equal(0, GetHealth(player));

        player.dieHandler.killerID = 5;
        Server.AddEvent(AOIType.EntityRevive, id);
        SendAndRun();
        Assert.False(player.isDead);
        Assert.False(player.IsSoulState());
        Assert.Equal(MAX_HEALTH, GetHealth(player));
        // The killer is reset, so another one can be stored.
        player.dieHandler.killerID = 6;
        Assert.Equal(6, player.dieHandler.killerID);
    }

    [Fact]
    public void A_fighter_uses_the_skills_that_the_server_sends()
    {
        var monster = AddEntity<MonsterData>(ID, EntityType.Monster);
        List<int> skills = [];
        monster.skillHandler.Bind(_ => skills.Add(monster.skillHandler.skillData!.skillID));

        UseSkill(301, targets: 5);
        // A target of 0 means that the fighter hasn't selected a target.
        UseSkill(302, 0, 6);
        Assert.Equal([6], monster.skillHandler.skillData!.targetList);

        // In this mode, the client decides about skills.
        Scene.oldAsynMode = true;
        UseSkill(303, targets: 7);
        Assert.Equal([301, 302], skills);
    }

    [Fact]
    public void The_hero_takes_over_the_target_of_the_fighter_that_it_follows()
    {
        const int NO_SELECTED_TARGET = 0, TARGET = 6;
        HeroData hero = Scene.GetHeroData()!;
        AddEntity<MonsterData>(ID, EntityType.Monster);

        // The hero doesn't follow this fighter yet.
        UseSkill(301, NO_SELECTED_TARGET, TARGET);
        Assert.Equal(0, hero.coreProp.GetLongProp(PropDefine.fightID));

        // The list of targets begins with the target that the fighter has selected, or with 0 if there is none. The hero then
        // takes over the next target.
        hero.SetFollowAttack(ID);
        UseSkill(302, NO_SELECTED_TARGET, TARGET);
        Assert.Equal(TARGET, hero.coreProp.GetLongProp(PropDefine.fightID));
    }

    private void UseSkill(int skill, params int[] targets)
    {
        Server.AddEvent(AOIType.EntitySkillNew, ID, ("exprId", skill), ("pos", default(Vector3)),
            ("forward", Vector3.UnitZ), ("tars", ServerEvents.CreateList(targets)));
        SendAndRun();
    }

    [Fact]
    public void The_server_adds_updates_and_removes_buffs()
    {
        const int BUFF = 201, DURATION = 1500, NEW_DURATION = 2500;
        var monster = AddEntity<MonsterData>(ID, EntityType.Monster);
        // The list of buffs that the entity had when it was created must be updated, too.
        monster.coreData.buffList = [new() { buffId = BUFF }];

        Server.AddEvent(AOIType.BuffAdd, ID, ("info", ServerEvents.CreateBuff(BUFF, DURATION)));
        SendAndRun();
        Assert.True(monster.buffData.IsHaveBuff(BUFF, layer: 1));

        Server.AddEvent(AOIType.BuffUpdate, ID, ("info", ServerEvents.CreateBuff(BUFF, NEW_DURATION)));
        SendAndRun();
        Assert.Equal(NEW_DURATION, monster.coreData.buffList.Single().duration);

        Server.AddEvent(AOIType.BuffRemove, ID, ("id", BUFF));
        SendAndRun();
        Assert.False(monster.buffData.IsHaveBuff(BUFF, layer: 0));
        Assert.Empty(monster.coreData.buffList);
    }

    [Fact]
    public void A_teleport_moves_an_entity_and_a_teleport_of_the_hero_raises_an_event()
    {
        Vector3 heroTarget = new(1, 2, 3), otherTarget = new(77, 2, 3);
        List<Vector3> positions = [];
        Scene.CreateListeners().Listen(
            MgrEvent.OnHeroTransmited, (float x, float y, float z) => positions.Add(new(x, y, z)));
        Scene.GetHeroData()!.isLocked = true;
        AddEntity<PlayerData>(ID, EntityType.Player);

        AddTeleportEvent(HERO, heroTarget);
        AddTeleportEvent(ID, otherTarget);
        SendAndRun();

        Assert.Equal([heroTarget], positions);
        // The hero can move again.
        Assert.False(Scene.GetHeroData()!.isLocked);
        Assert.Equal(otherTarget, Entities[ID].position);
    }

    private static long GetHealth(EntityData data) => data.coreProp.GetLongProp(PropDefine.hp);

    private long GetGang() => GetData<PlayerData>(ID).coreProp.GetLongProp(PropDefine.gangId);

    private void AddPlayer(long gang) => Server.AddEntity(ID, EntityType.Player, default,
        ("extra", Server.Encode("PlayerExtraInfo", ("extraAttr", ServerEvents.CreateRecord(("gangId", gang))))));

    private void AddGangEvent(long id, long gang) =>
        Server.AddEvent(AOIType.EntityInfoChanged, id, ("extraAttr", ServerEvents.CreateRecord(("gangId", gang))));

    private void AddHealthEvent(long id, int health) =>
        Server.AddEvent(AOIType.EntityHp, id, ("hpMax", 1000), ("hp", health));

    private void AddTeleportEvent(long id, Vector3 position) =>
        Server.AddEvent(AOIType.TransmitPosition, id, ("pos", position));

    /// <summary>Adds a move without the direction that the player faces at the end.</summary>
    /// <param name="current">The player's current position on the server.</param>
    private void AddMoveEvent(Vector3 current, Vector3 target, bool isSkilling = false) => Server.AddEvent(
        AOIType.EntityMove, ID, ("cur", current), ("tar", target), ("speed", ProtoHelper.ToSpObjFloat(SPEED)),
        ("isSkilling", isSkilling ? 1 : 0));
}

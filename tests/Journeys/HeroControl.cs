using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Node;
using Doing = Kestrun.Data.State;

namespace Kestrun.Journeys;

/// <summary>
/// Controls the hero of a single-player game, and reads its state. The hero stands in a quiet corner of the valley, with everything near it
/// that it can use: two rams that only stand there, a flower, a stone that gives buffs, a trader and a kite. There are no other monsters.
/// </summary>
/// <param name="host">Runs the frames.</param>
internal sealed class HeroControl(Host host)
{
    /// <summary>Skills. The last one is that of a hero in the shape of a ram.</summary>
    public const int LUNGE = 101, THRUST = 111, SPEAR_TURN = 102, DIVE = 103, UPDRAFT = 104, CHARGE = 311;
    /// <summary>Buffs.</summary>
    public const int RAM_SHAPE = 103, STUNNED = 201, FROZEN = 202;
    /// <summary>Rows of the tables for monsters, plants, doodads and NPCs.</summary>
    public const int MOSSRAM = 21;
    private const int FLOWER = 1, STONE = 2, KITE = 4, TRADER = 41;
    /// <summary>The health of the hero and of both rams, so high that no fight ends.</summary>
    private const int HEALTH = 1_000_000;
    /// <summary><see cref="Until"/> fails after this many frames.</summary>
    private const int MAX_WAIT_FRAMES = 200;
    /// <summary>Frames that a window needs to disappear. After that, the player tries to close the next one.</summary>
    private const int CLOSE_INTERVAL = 10;

    /// <summary>Windows and parts of windows that lie over the game and that Escape closes.</summary>
    private static readonly string[] mClosableWindows = ["menu", "talk", "valley/say"];
    private static readonly Key[] mMoveKeys = [Key.W, Key.A, Key.S, Key.D];
    private static readonly int[] mBuffs = [101, 102, 103, 104, 105, STUNNED, FROZEN];

    /// <summary>Positions of the rams, seen from <see cref="Home"/>.</summary>
    private static readonly Vector3 mNearRamOffset = new(0.3f, 0, 1.7f), mFarRamOffset = new(-4, 0, 3);

    private static SceneManager Scene => GlobalContext.sceneManager;

    /// <summary>The position to which <see cref="Reset"/> moves the hero.</summary>
    public static Vector3 Home { get; } = new(10, 0, 1);
    /// <summary>A free position some metres away from there.</summary>
    public static Vector3 Meadow { get; } = new(4, 0, 5);
    /// <summary>A position at the edge of the cliff, some 3 metres above the valley.</summary>
    public static Vector3 Cliff { get; } = new(16.4f, 3.3f, -0.6f);

    /// <summary>True if the player sees the place. Before that, keys and clicks do nothing.</summary>
    public static bool IsGameVisible => SceneObject.Find("Windows/valley") != null && SceneObject.Find("Curtain") == null;

    /// <summary>
    /// The text of a question from the client itself, not from the scripts, which may not have started yet. Null if there is none.
    /// </summary>
    public static string? ClientQuestion =>
        SceneObject.Find("msgText").OrNull() is { ActiveInHierarchy: true } text ? text.GetComponent<Text>()!.Value : null;

    public static HeroData Data => Scene.GetHeroData()!;
    public static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Data.id)!;
    public static int State => Hero.GetCurState();

    /// <summary>Returns the data of all entities of a kind that the client knows near the hero.</summary>
    public static IEnumerable<T> FindNearby<T>() where T : EntityData =>
        Data.GetPosData().GetAroundList(0).Select(id => Scene.GetEntityData(id)).OfType<T>();

    /// <summary>How often a sound has told the player that something isn't possible.</summary>
    public static int RefusalCount => GetCounter("error");
    /// <summary>How often the hero has got a buff from a stone.</summary>
    public static int BlessingCount => GetCounter("blessing");
    public int RollCount { get; private set; }
    /// <summary>True while the hero does something that no other action can end yet.</summary>
    public static bool IsBusy => State is Doing.SPRINT or Doing.FLOAT or Doing.FLY or Doing.FLOORDOWN or Doing.CLIMBUP or
        Doing.STUN or Doing.FROZEN or Doing.JUMP || State == Doing.SKILL && GetCounter("free") == 0;
    /// <summary>How many attacks the hero has begun.</summary>
    public static int AttackCount => GetCounter("attacks");
    /// <summary>The skill of its last attack.</summary>
    public static int LastSkill => GetCounter("skill");

    // The IDs of the entities near the hero.
    public long NearRam { get; private set; }
    public long FarRam { get; private set; }
    public long Flower { get; private set; }
    public long Stone { get; private set; }
    public long Trader { get; private set; }
    public long Kite { get; private set; }

    /// <summary>Creates the entities near the hero, and begins to count what happens. Call it once, in the valley.</summary>
    public void Prepare()
    {
        DisableGates();
        RunScript("""
            local sounds, data = require("sounds"), require("data")
            -- Counts each sound by its name, too.
            counters = { error = 0, blessing = 0, attacks = 0, skill = 0, free = 0 }
            local play = sounds.play
            function sounds.play(name)
                counters[name] = (counters[name] or 0) + 1
                play(name)
            end
            data.listen(data.HERO, function(record)
                if (record.skill or 0) ~= 0 then counters.attacks, counters.skill = counters.attacks + 1, record.skill end
                if record.skill then counters.free = record.skill == 0 and 1 or 0 end
            end)
            """);
        // The first position is on the ridge, to which the kite leads.
        foreach (Vector3 position in (ReadOnlySpan<Vector3>)[new(20, 3.6f, -2), new(-4, 0, 7), Home])
        {
            Hero.UpdateToPoint(position);
            Step(30);
            foreach (long monster in FindNearby<MonsterData>().Select(monster => monster.id).ToArray())
                Scene.RemoveEntity(monster);
        }
        Kite = FindNearby<DoodadData>().First(doodad => doodad.coreData.configID == KITE).id;
        Data.stateData.Bind(_ => RollCount += Data.stateData.state == Doing.SPRINT ? 1 : 0);
        // The trader lends the hero a horse.
        RunScript("""require("offline.wardrobe").putOn(require("tables").row("npc", 41).lends)""");
        NearRam = CreateEntity(EntityType.Monster, MOSSRAM, mNearRamOffset);
        FarRam = CreateEntity(EntityType.Monster, MOSSRAM, mFarRamOffset);
        Stone = CreateEntity(EntityType.Doodad, STONE, new(-1.4f, 0, -0.6f));
        Trader = CreateEntity(EntityType.Npc, TRADER, new(-3, 0, -2.5f));
        Reset();
    }

    /// <summary>Makes sure that the hero stays in this place, even if it walks through a gate.</summary>
    public static void DisableGates() => RunScript("require('play.gates').step = function() end");

    /// <summary>Ends everything that the hero is doing or that affects it, and moves it and the rams back.</summary>
    public void Reset()
    {
        ReleaseMoveKeys();
        CloseWindows();
        HeroEntity hero = Hero;
        PropData props = Data.coreProp;
        RunScript("""require("play.task").stop() require("play.actions").cancel()""");
        foreach (int buff in mBuffs)
            Data.buffData.RemoveBuff(buff);
        ReviveHero();
        foreach (string activity in (string[])[PropDefine.rideId, PropDefine.emoji, PropDefine.impart])
            props.SetProp(activity, 0);
        props.SetProp(PropDefine.collectState, false);
        if (State == Doing.EMOJI)
            hero.SetCurState(Doing.STAND);
        hero.StopMove();
        Until(() => State is Doing.STAND or Doing.SHOW, "the end of all actions");
        RunScript("require('play.target').choose()");
        foreach (int skill in (int[])[SPEAR_TURN, DIVE, UPDRAFT, CHARGE])
            Data.skillCDData.Change(skill, CDHandleType.CLEAR);
        props.SetProp(PropDefine.hpMax, HEALTH);
        props.SetProp(PropDefine.hp, HEALTH / 2L);
        hero.UpdateToPoint(Home);
        hero.FaceToPoint(Home + Vector3.UnitZ);
        foreach ((long ram, Vector3 offset) in (ReadOnlySpan<(long, Vector3)>)[(NearRam, mNearRamOffset), (FarRam, mFarRamOffset)])
        {
            PropData ramProps = Scene.GetEntityData(ram)!.coreProp;
            ramProps.SetProp(PropDefine.hpMax, HEALTH);
            ramProps.SetProp(PropDefine.hp, (long)HEALTH);
            Scene.GetObjectById<MonsterEntity>(ram)?.UpdateToPoint(Home + offset);
        }
        // A flower that was picked is gone.
        if (Flower != 0)
            Scene.RemoveEntity(Flower);
        Flower = CreateEntity(EntityType.Plant, FLOWER, new(1.3f, 0, 0.2f));
        Step(3);
    }

    /// <summary>Moves both rams out of the hero's reach, until the next <see cref="Reset"/>.</summary>
    public void MoveRamsAway()
    {
        foreach (long ram in (long[])[NearRam, FarRam])
            Scene.GetObjectById<MonsterEntity>(ram)?.UpdateToPoint(Home - new Vector3(0, 0, 60));
    }

    // What the player does.

    /// <summary>
    /// Confirms the question whether to try again if the web server didn't answer in time at the game's start, as can happen on a busy
    /// machine.
    /// </summary>
    public static void RetryIfServerDoesNotAnswer()
    {
        bool isWaitingForServer = GlobalContext.chainNodeMgr.OrNull()?.activeNodes.Contains(NodeDefine.GetServerMD5) == true;
        if (!isWaitingForServer || ClientQuestion?.Contains("doesn't answer") != true)
            return;
        Input.Simulate.Press(Key.Enter, down: true);
        Input.Simulate.Press(Key.Enter, down: false);
    }

    public static void HoldKey(Key key) => Input.Simulate.Press(key, down: true);

    public void TapKey(Key key)
    {
        Input.Simulate.Press(key, down: true);
        host.Step();
        Input.Simulate.Press(key, down: false);
    }

    /// <summary>Closes all windows that lie over the game.</summary>
    public void CloseWindows()
    {
        int frames = 0;
        Until(() =>
        {
            bool isAnyOpen = mClosableWindows.Any(window => SceneObject.Find("Windows/" + window).OrNull()?.ActiveInHierarchy == true);
            if (!isAnyOpen)
                return true;
            if (frames % CLOSE_INTERVAL == 0)
                TapKey(Key.Escape);
            frames++;
            return false;
        }, "the end of all windows over the game");
    }

    public void Mount()
    {
        TapKey(Key.R);
        Until(() => Data.isRide, "the ride");
    }

    public static void ReleaseMoveKeys()
    {
        foreach (Key key in mMoveKeys)
            Input.Simulate.Press(key, down: false);
    }

    /// <summary>Clicks an entity, if it is still there.</summary>
    public static void Click(long id)
    {
        MovePointer();
        RunScript($$"""
            local entity = require("entities").all[{{id}}]
            if entity then require("play.controls").click({ entities = { entity }, x = entity.x, y = entity.y, z = entity.z }) end
            """);
    }

    /// <summary>Clicks the ground.</summary>
    /// <param name="isSamePointer">True if the mouse hasn't moved since the last click.</param>
    public static void Click(Vector3 ground, bool isSamePointer = false)
    {
        if (!isSamePointer)
            MovePointer();
        RunScript(FormattableString.Invariant($$"""
            require("play.controls").click({ entities = {}, x = {{ground.X}}, y = {{ground.Y}}, z = {{ground.Z}} })
            """));
    }

    /// <summary>
    /// Makes the scripts believe that the mouse has moved since the last click. A second click at the same pixel would otherwise count for
    /// the same target.
    /// </summary>
    private static void MovePointer() => RunScript("require('play.clickAssist').remember()");

    /// <summary>Turns the camera to a direction.</summary>
    /// <param name="degrees">The direction: 0 for the north, 90 for the east.</param>
    /// <param name="pixelsDown">How far the player drags the mouse to lower the camera, so that it looks up.</param>
    public static void TurnCamera(int degrees, int pixelsDown = 0) => RunScript($"""
        local camera = require('play.camera')
        local x, z = camera.getDirection(0, 1)
        camera.turn(4 * ({degrees} - math.deg(math.atan(x, z))), {pixelsDown})
        """);

    // What happens to the hero.

    /// <summary>Notifies the scripts of a hit for 5 points of health, as the client does when it shows one. Nobody loses health.</summary>
    public static void ReportHit(long attacker, long target) =>
        RunScript($"local events = require('events') events.raise(events.DAMAGE, {attacker}, {target}, 5, {(int)DamageType.HERO_HURT})");

    /// <param name="motion">The motion with which the hero reacts to the hit.</param>
    public static void HitHero(string motion) => Data.coreData.behitBox.Damage(
        99, 1, false, false, false, 0, true, new() { targetMotion = motion }, EntityType.Monster, false, true);

    /// <summary>Throws the hero backwards.</summary>
    /// <param name="distance">Metres.</param>
    public static void ThrowHero(float distance = 1.5f, float seconds = 0.4f)
    {
        Data.flyHandler.duration = seconds;
        Data.flyHandler.pos = Hero.position - distance * Hero.forward;
        Data.flyHandler.DirtyData();
    }

    public static void DefeatHero() => Data.coreProp.SetProp(PropDefine.hp, 0L);

    /// <summary>Makes a defeated hero a shade, which can walk to the place where it gets up again.</summary>
    public void BecomeShade()
    {
        Data.coreProp.SetProp(PropDefine.isSoul, 1);
        Data.coreProp.SetProp(PropDefine.hp, 1L);
        Until(() => State == Doing.STAND, "the shade");
    }

    public static void ReviveHero()
    {
        Data.coreProp.SetProp(PropDefine.isSoul, 0);
        KxLuaWrapper.RoleRevive(Data.id);
    }

    public static void AddBuff(int buff) => Data.buffData.AddBuff(buff);

    public static void RemoveStuns()
    {
        foreach (int buff in (int[])[STUNNED, FROZEN])
            Data.buffData.RemoveBuff(buff);
    }

    /// <summary>Runs frames until a condition holds.</summary>
    /// <param name="what">What the test waits for, for the message of a failure.</param>
    public void Until(Func<bool> condition, string what)
    {
        for (int frames = 0; !condition(); frames++)
        {
            if (frames == MAX_WAIT_FRAMES)
                throw new TimeoutException($"still waiting for {what}; the hero's state is {Doing.GetStateName(State)}");
            host.Step();
        }
    }

    public void Step(int frames)
    {
        for (int i = 0; i < frames; i++)
            host.Step();
    }

    /// <summary>
    /// Runs one frame after half a minute without any, as when the machine has slept. For the game's world only a third of a second passes.
    /// </summary>
    public void SkipHalfMinute() => host.Step(30, 1 / 3f);

    /// <summary>Creates an entity, and waits until it is there.</summary>
    /// <param name="type">A constant of <see cref="EntityType"/>.</param>
    /// <param name="row">The row of that type's table.</param>
    /// <param name="offset">The position, seen from <see cref="Home"/>.</param>
    /// <returns>The entity's ID.</returns>
    public long CreateEntity(int type, int row, Vector3 offset)
    {
        Vector3 position = Home + offset;
        long id = KxLuaWrapper.CreateEntity(type, row, position.X, position.Y, position.Z);
        Until(() => Scene.GetObjectById<BaseEntity>(id) is { isActive: true }, "the new entity");
        return id;
    }

    /// <summary>Runs Lua code in the game's scripts.</summary>
    /// <exception cref="InvalidOperationException">The code fails. The message contains the logged errors.</exception>
    public static void RunScript(string script)
    {
        string errors = "";
        Log.Received += AddError;
        bool isSuccess = GlobalContext.luaManager.Machine!.Run(script);
        Log.Received -= AddError;
        if (!isSuccess)
            throw new InvalidOperationException($"{errors}in the script: {script}");

        void AddError(LogLine line)
        {
            if (line.Level is LogLevel.Error or LogLevel.Exception)
                errors += line.Text + "\n";
        }
    }

    /// <summary>Returns whether a condition in Lua holds.</summary>
    public static bool CheckScript(string condition)
    {
        RunScript($"counters = counters or {{}} counters.result = ({condition}) and 1 or 0");
        return GetCounter("result") == 1;
    }

    private static int GetCounter(string name)
    {
        using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        using var counters = (Lua.LuaTable)globals["counters"]!;
        return Convert.ToInt32(counters[name], System.Globalization.CultureInfo.InvariantCulture);
    }
}

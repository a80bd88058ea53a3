using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Node;
using Doing = Kestrun.Data.State;

namespace Kestrun.Journeys;

/// <summary>
/// The player's hands on a hero who plays alone. She stands in a quiet corner of the valley, with all about her that one can
/// use: a ram that only stands there, a flower, a stone, a kite. Other beasts are gone.
/// </summary>
/// <param name="host">Lets frames pass.</param>
internal sealed class HeroControl(Host host)
{
    public const int LUNGE = 101, THRUST = 111, SPEAR_TURN = 102, DIVE = 103, UPDRAFT = 104, CHARGE = 311;
    public const int RAM_SHAPE = 103, STUNNED = 201, FROZEN = 202;
    public const int MOSSRAM = 21;
    private const int FLOWER = 1, STONE = 2, KITE = 4, TRADER = 41;
    private const int HEALTH = 1_000_000;
    /// <summary>Frames within which whatever runs must be over.</summary>
    private const int MAX_WAIT_FRAMES = 200;

    /// <summary>Frames until a window has faded, and the player tries to close the next one.</summary>
    private const int CLOSE_INTERVAL = 10;

    private static readonly string[] mClosableWindows = ["menu", "talk", "valley/say"];
    private static readonly Key[] mMoveKeys = [Key.W, Key.A, Key.S, Key.D];
    private static readonly int[] mBuffs = [101, 102, 103, 104, 105, STUNNED, FROZEN];

    private long mNear, mFar, mFlower, mStone, mTrader;

    private static SceneManager Scene => GlobalContext.sceneManager;

    /// <summary>Where she stands at first.</summary>
    public static Vector3 Home { get; } = new(10, 0, 1);
    public static Vector3 Meadow { get; } = new(4, 0, 5);

    /// <summary>The player sees where she is. What he presses before that does nothing.</summary>
    public static bool IsGameVisible => SceneObject.Find("Windows/valley") != null && SceneObject.Find("Curtain") == null;

    /// <summary>What the client itself asks, not the scripts, which may not even be there; null for nothing.</summary>
    public static string? ClientQuestion =>
        SceneObject.Find("msgText").OrNull() is { ActiveInHierarchy: true } text ? text.GetComponent<Text>()!.Value : null;

    public static HeroData Data => Scene.GetHeroData()!;
    public static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Data.id)!;
    public static int State => Hero.GetCurState();

    /// <summary>Those of a kind whom the client knows to be near her.</summary>
    public static IEnumerable<T> FindNearby<T>() where T : EntityData =>
        Data.GetPosData().GetAroundList(0).Select(id => Scene.GetEntityData(id)).OfType<T>();

    /// <summary>How often the player was told that something can't be done, or that she is blessed.</summary>
    public static int RefusalCount => GetCounter("error");
    public static int BlessingCount => GetCounter("blessing");
    public int RollCount { get; private set; }
    /// <summary>Something runs that can't be left yet.</summary>
    public static bool IsBusy => State is Doing.SPRINT or Doing.FLOAT or Doing.FLY or Doing.FLOORDOWN or Doing.CLIMBUP or
        Doing.STUN or Doing.FROZEN or Doing.JUMP || State == Doing.SKILL && GetCounter("free") == 0;
    /// <summary>How many blows she has begun, and the skill of the last one.</summary>
    public static int AttackCount => GetCounter("blows");
    public static int LastSkill => GetCounter("skill");

    public long NearRam => mNear;
    public long FarRam => mFar;
    public long Flower => mFlower;
    public long Stone => mStone;
    public long Trader => mTrader;
    public long Kite { get; private set; }

    /// <summary>Once, when she stands in the valley.</summary>
    public void Prepare()
    {
        DisableGates();
        RunScript("""
            local sounds, data = require("sounds"), require("data")
            seen = { error = 0, blessing = 0, blows = 0, skill = 0, free = 0 }
            local play = sounds.play
            function sounds.play(name)
                seen[name] = (seen[name] or 0) + 1
                play(name)
            end
            data.listen(data.HERO, function(record)
                if (record.skill or 0) ~= 0 then seen.blows, seen.skill = seen.blows + 1, record.skill end
                if record.skill then seen.free = record.skill == 0 and 1 or 0 end
            end)
            """);
        // Also those on the ridge, to which the kite leads.
        foreach (Vector3 place in (ReadOnlySpan<Vector3>)[new(20, 3.6f, -2), new(-4, 0, 7), Home])
        {
            Hero.UpdateToPoint(place);
            Step(30);
            foreach (long beast in FindNearby<MonsterData>().Select(beast => beast.id).ToArray())
                Scene.RemoveEntity(beast);
        }
        Kite = FindNearby<DoodadData>().First(found => found.coreData.configID == KITE).id;
        Data.stateData.Bind(_ => RollCount += Data.stateData.state == Doing.SPRINT ? 1 : 0);
        RunScript("""require("offline.wardrobe").putOn(require("tables").row("npc", 41).lends)""");
        mNear = CreateEntity(EntityType.Monster, MOSSRAM, new(0.3f, 0, 1.7f));
        mFar = CreateEntity(EntityType.Monster, MOSSRAM, new(-4, 0, 3));
        mStone = CreateEntity(EntityType.Doodad, STONE, new(-1.4f, 0, -0.6f));
        mTrader = CreateEntity(EntityType.Npc, TRADER, new(-3, 0, -2.5f));
        Reset();
    }

    /// <summary>However far somebody runs, he stays where he is.</summary>
    public static void DisableGates() => RunScript("require('play.gates').step = function() end");

    /// <summary>Nothing of what was is left, and she stands at home again.</summary>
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
        foreach (string pastime in (string[])[PropDefine.rideId, PropDefine.emoji, PropDefine.impart])
            props.SetProp(pastime, 0);
        props.SetProp(PropDefine.collectState, false);
        if (State == Doing.EMOJI)
            hero.SetCurState(Doing.STAND);
        hero.StopMove();
        Until(() => State is Doing.STAND or Doing.SHOW, "peace");
        RunScript("require('play.target').choose()");
        foreach (int skill in (int[])[SPEAR_TURN, DIVE, UPDRAFT, CHARGE])
            Data.skillCDData.Change(skill, CDHandleType.CLEAR);
        props.SetProp(PropDefine.hpMax, HEALTH);
        props.SetProp(PropDefine.hp, HEALTH / 2L);
        hero.UpdateToPoint(Home);
        hero.FaceToPoint(Home + Vector3.UnitZ);
        foreach ((long ram, Vector3 place) in (ReadOnlySpan<(long, Vector3)>)[(mNear, new(0.3f, 0, 1.7f)), (mFar, new(-4, 0, 3))])
        {
            PropData its = Scene.GetEntityData(ram)!.coreProp;
            its.SetProp(PropDefine.hpMax, HEALTH);
            its.SetProp(PropDefine.hp, (long)HEALTH);
            Scene.GetObjectById<MonsterEntity>(ram)?.UpdateToPoint(Home + place);
        }
        if (mFlower != 0)
            Scene.RemoveEntity(mFlower);
        mFlower = CreateEntity(EntityType.Plant, FLOWER, new(1.3f, 0, 0.2f));
        Step(3);
    }

    /// <summary>The rams, until she is calm again.</summary>
    public void MoveRamsAway()
    {
        foreach (long ram in (long[])[mNear, mFar])
            Scene.GetObjectById<MonsterEntity>(ram)?.UpdateToPoint(Home - new Vector3(0, 0, 60));
    }

    // What the player does.

    /// <summary>At the game's start: on a busy machine the server may answer too late.</summary>
    public static void RetryIfServerDoesNotAnswer()
    {
        if (GlobalContext.chainNodeMgr.OrNull()?.activeNodes.Contains(NodeDefine.GetServerMD5) != true ||
            ClientQuestion?.Contains("doesn't answer") != true)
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

    /// <summary>The player closes what lies over the game.</summary>
    public void CloseWindows()
    {
        int tries = 0;
        Until(() =>
        {
            if (!mClosableWindows.Any(part => SceneObject.Find("Windows/" + part).OrNull()?.ActiveInHierarchy == true))
                return true;
            if (tries++ % CLOSE_INTERVAL == 0)
                TapKey(Key.Escape);
            return false;
        }, "the open game");
    }

    public void Mount()
    {
        TapKey(Key.R);
        Until(() => Data.isRide, "her horse");
    }

    public static void ReleaseMoveKeys()
    {
        foreach (Key key in mMoveKeys)
            Input.Simulate.Press(key, down: false);
    }

    public static void Click(long id)
    {
        MovePointer();
        RunScript($$"""
            local entity = require("entities").all[{{id}}]
            if entity then require("play.controls").click({ entities = { entity }, x = entity.x, y = entity.y, z = entity.z }) end
            """);
    }

    /// <param name="isAgain">The mouse has stayed where it was.</param>
    public static void Click(Vector3 ground, bool isAgain = false)
    {
        if (!isAgain)
            MovePointer();
        RunScript(FormattableString.Invariant($$"""
            require("play.controls").click({ entities = {}, x = {{ground.X}}, y = {{ground.Y}}, z = {{ground.Z}} })
            """));
    }

    /// <summary>The journeys' mouse stays where it is. A player's wouldn't, and so he means something else.</summary>
    private static void MovePointer() => RunScript("require('play.clickAssist').remember()");

    /// <summary>Turns the camera, wherever it has looked before.</summary>
    /// <param name="degrees">0 for the north.</param>
    /// <param name="lower">So much farther it looks up from below.</param>
    public static void TurnCamera(int degrees, int lower = 0) => RunScript($"""
        local camera = require('play.camera')
        local x, z = camera.getDirection(0, 1)
        camera.turn(4 * ({degrees} - math.deg(math.atan(x, z))), {lower})
        """);

    // What comes over her.

    public static void HitHero(string motion) => Data.coreData.behitBox.Damage(
        99, 1, false, false, false, 0, true, new() { targetMotion = motion }, EntityType.Monster, false, true);

    public static void ThrowHero(float away = 1.5f, float seconds = 0.4f)
    {
        Data.flyHandler.duration = seconds;
        Data.flyHandler.pos = Hero.position - away * Hero.forward;
        Data.flyHandler.DirtyData();
    }

    public static void DefeatHero() => Data.coreProp.SetProp(PropDefine.hp, 0L);

    public void BecomeShade()
    {
        Data.coreProp.SetProp(PropDefine.isSoul, 1);
        Data.coreProp.SetProp(PropDefine.hp, 1L);
        Until(() => State == Doing.STAND, "her shade");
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

    public void Until(Func<bool> holds, string what)
    {
        for (int i = 0; !holds(); i++)
        {
            if (i == MAX_WAIT_FRAMES)
                throw new TimeoutException($"She {Doing.GetStateName(State)}s, and {what} doesn't come.");
            host.Step();
        }
    }

    public void Step(int count)
    {
        for (int i = 0; i < count; i++)
            host.Step();
    }

    /// <summary>The machine sleeps: half a minute has passed with the next frame, of which the world sees little.</summary>
    public void SkipHalfMinute() => host.Step(30, 1 / 3f);

    /// <param name="place">From where she is at home.</param>
    public long CreateEntity(int type, int row, Vector3 place)
    {
        Vector3 there = Home + place;
        long id = KxLuaWrapper.CreateEntity(type, row, there.X, there.Y, there.Z);
        Until(() => Scene.GetObjectById<BaseEntity>(id) is { isActive: true }, "somebody");
        return id;
    }

    /// <exception cref="InvalidOperationException">Says what was wrong.</exception>
    public static void RunScript(string script)
    {
        string problem = "";
        void Note(LogLine line) => problem += line.Level is LogLevel.Error or LogLevel.Exception ? line.Text + "\n" : "";
        Log.Received += Note;
        bool isDone = GlobalContext.luaManager.Machine!.Run(script);
        Log.Received -= Note;
        if (!isDone)
            throw new InvalidOperationException($"{problem}in the script: {script}");
    }

    /// <param name="condition">In the scripts' language.</param>
    public static bool CheckScript(string condition)
    {
        RunScript($"seen = seen or {{}} seen.answer = ({condition}) and 1 or 0");
        return GetCounter("answer") == 1;
    }

    private static int GetCounter(string name)
    {
        using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        using var seen = (Lua.LuaTable)globals["seen"]!;
        return Convert.ToInt32(seen[name], System.Globalization.CultureInfo.InvariantCulture);
    }
}

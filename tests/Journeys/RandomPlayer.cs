using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>
/// Plays the game online by random keys and clicks. It reacts as a player does to questions, defeats and lost connections.
/// </summary>
/// <param name="until">Runs frames until a condition holds. The text says what it waits for.</param>
/// <param name="seed">Decides what the player does next.</param>
internal sealed class RandomPlayer(Action<Func<bool>, string> until, int seed)
{
    public const int VALLEY = 1001;
    private const int HOLLOW = 5001;
    /// <summary>
    /// The number of short actions, which keep the hero in its place, before each long action: a change of place, a logout or a lost
    /// connection.
    /// </summary>
    private const int SHORT_ACTIONS = 6;
    /// <summary>Frames between two attempts to close a window.</summary>
    private const int WINDOW_INTERVAL = 15;
    /// <summary>The return to the valley fails after this number of attempts.</summary>
    private const int MAX_RETURN_TRIES = 10;

    /// <summary>
    /// Sends the hero to the nearest open gate. In the hollow, the Old Cairn guards the other gate, and during the fight none is open.
    /// </summary>
    private const string WALK_TO_GATE_SCRIPT = """
        local own, nearest = require('entities').getHero()
        for _, gate in ipairs(require('play.gates').getOpen()) do
            local distance = require('entities').getDistance(own, gate)
            if not nearest or distance < nearest.distance then
                nearest = { x = gate.x, y = gate.y, z = gate.z, distance = distance }
            end
        end
        if nearest then require('play.task').walkTo(nearest.x, nearest.y, nearest.z) end
        """;

    private static readonly Key[] mMoveKeys = [Key.W, Key.A, Key.S, Key.D];
    private static readonly Key[] mSkills = [Key.D1, Key.D1, Key.D2, Key.D3, Key.D4];
    private static readonly Key[] mGestures = [Key.D5, Key.D6, Key.D7, Key.Space];
    private static readonly string[] mMessages =
        ["Good day to you.", "Where does the path lead?", "<b>Well met!</b>", "Has anybody seen my hat?"];

    private readonly Random mRandom = new(seed);
    private int mActionCount;
    private int mWindowFrames;

    /// <summary>How often the player has done each action.</summary>
    public SortedDictionary<string, int> ActionCounts { get; } = [];

    /// <summary>For messages: "runs".</summary>
    public string CurrentAction { get; private set; } = "starts";

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroEntity? Hero => Scene.OrNull()?.GetHeroData() is { } data ? Scene.GetObjectById<HeroEntity>(data.id) : null;
    private static int PlaceId => Scene.OrNull()?.GetSceneData().levelId ?? 0;

    /// <summary>The name of the window that receives the keys. Empty if there is none, or while it appears or disappears.</summary>
    private static string TopWindow
    {
        get
        {
            Transform? windows = SceneObject.Find("Windows").OrNull()?.Transform;
            if (windows == null)
                return "";
            for (int i = windows.ChildCount - 1; i >= 0; i--)
            {
                SceneObject window = windows.GetChild(i).SceneObject;
                CanvasGroup? group = window.GetComponent<CanvasGroup>();
                if (group != null && group.BlocksPointer)
                    return group.Alpha == 1 ? window.Name : "";
            }
            return "";
        }
    }

    /// <summary>True if the hero is in a place and alive, and no window lies over the game.</summary>
    public static bool CanPlay => HeroControl.IsGameVisible && TopWindow == "valley" && Hero is { isActive: true } && !IsShown("defeat") &&
        !GlobalContext.flowManager.isRunning && !GlobalContext.chainNodeMgr.activeNodes.Any();

    /// <summary>Plays for some seconds. After that, the hero is in the valley.</summary>
    public void Play(float seconds)
    {
        const int CYCLE = SHORT_ACTIONS + 1;
        double end = Time.RealNow + seconds;
        while (Time.RealNow < end)
        {
            WaitUntilCanPlay();
            mActionCount++;
            if (mActionCount % CYCLE == 0)
                DoLongAction(mActionCount / CYCLE);
            else
                DoShortAction();
            ReleaseKeys();
        }

        WaitUntilCanPlay();
        for (int tries = 0; PlaceId != VALLEY; tries++)
        {
            if (tries == MAX_RETURN_TRIES)
                throw new InvalidOperationException($"The hero doesn't get back to the valley from {PlaceId}.");
            ChangePlace();
        }
        CurrentAction = "waits";
    }

    /// <summary>Reacts to windows, defeats and the like until the player can go on.</summary>
    private void WaitUntilCanPlay() => until(() =>
    {
        if (CanPlay)
            return true;
        AnswerWindow();
        return false;
    }, $"the game to go on after the player {CurrentAction}");

    /// <summary>Called in each frame in which the player can't play. Now and then it presses the key that closes the open window.</summary>
    public void AnswerWindow()
    {
        mWindowFrames++;
        // Release the key of the frame before.
        if (mWindowFrames % WINDOW_INTERVAL == 1)
            ReleaseKeys();
        if (mWindowFrames % WINDOW_INTERVAL != 0)
            return;
        string window = TopWindow;
        if (window == "login" && SceneObject.Find("Windows/login/panel/account")!.GetComponent<InputField>()!.Value == "")
            Input.Simulate.Type("wanderer");
        else if (window == "create" && SceneObject.Find("Windows/create/panel/name")!.GetComponent<InputField>()!.Value == "")
            Input.Simulate.Type("Wren");
        else if (window is "talk" or "menu" or "story")
            Input.Simulate.Press(Key.Escape, down: true);
        else if (window is "notice" or "login" or "create" or "roles" or "question")
            Input.Simulate.Press(Key.Enter, down: true);
        else if (window == "valley" && IsShown("defeat/getUp"))
            Input.Simulate.Press(Key.E, down: true);
    }

    /// <summary>Returns whether a part of the open game's window is visible.</summary>
    private static bool IsShown(string path) => SceneObject.Find("Windows/valley/" + path).OrNull()?.ActiveInHierarchy == true;

    private void DoShortAction()
    {
        switch (mRandom.Next(10))
        {
            case 0 or 1:
                StartAction("runs");
                Input.Simulate.Press(mMoveKeys[mRandom.Next(mMoveKeys.Length)], down: true);
                Input.Simulate.Press(mMoveKeys[mRandom.Next(mMoveKeys.Length)], down: true);
                Wait(1 + 3 * mRandom.NextSingle());
                break;
            case 2 or 3 or 4:
                Fight();
                break;
            case 5:
                EntityData? item = FindNearest(data => data is DropData or PlantData);
                if (item is not null)
                {
                    StartAction("picks something up");
                    Click(item);
                    Wait(10, () => Scene.GetEntityData(item.id) == null);
                }
                break;
            case 6:
                StartAction("writes a message");
                Press(Key.Enter);
                Input.Simulate.Type(mMessages[mRandom.Next(mMessages.Length)]);
                WaitFrames(2);
                Press(Key.Enter);
                break;
            case 7:
                StartAction("makes a gesture");
                Press(mGestures[mRandom.Next(mGestures.Length)]);
                Wait(2);
                break;
            case 8:
                Ride();
                break;
            default:
                StartAction("opens the menu");
                Press(Key.Escape);
                Wait(2);
                break;
        }
    }

    private void Fight()
    {
        EntityData? monster = FindNearest(data => data is MonsterData { isDead: false });
        if (monster is null)
            return;
        StartAction("fights");
        Click(monster);
        Wait(8, () => monster.isDead || Hero is { } hero && Vector3.Distance(monster.coreData.position, hero.position) < 4);
        for (int attacks = 0; attacks < 12 && !monster.isDead && CanPlay; attacks++)
        {
            Press(mSkills[mRandom.Next(mSkills.Length)]);
            Wait(1, () => monster.isDead);
        }
        if (monster.isDead)
            StartAction("wins");
    }

    /// <summary>Rides a little. If the hero has no horse yet, the trader lends it one.</summary>
    private void Ride()
    {
        if (Scene.GetHeroData()!.outlook.rideModelId == 0 && FindNearest(data => data is NpcData) is { } trader)
        {
            StartAction("asks for a horse");
            Click(trader);
            if (!Wait(15, () => TopWindow == "talk"))
                return;
            Press(Key.Enter);
            Wait(1);
            Press(Key.Escape);
            WaitUntilCanPlay();
        }
        Press(Key.R);
        if (!Wait(2, () => Scene.GetHeroData() is { isRide: true }))
            return;
        StartAction("rides");
        Input.Simulate.Press(Key.W, down: true);
        Wait(4);
        ReleaseKeys();
        Press(Key.R);
        Wait(1);
    }

    private void DoLongAction(int number)
    {
        switch (number % 4)
        {
            case 0 or 2:
                ChangePlace();
                break;
            case 1:
                StartAction("loses the connection");
                GlobalContext.networkManager.DropConnection();
                Wait(5, () => !CanPlay);
                break;
            default:
                StartAction("logs out");
                Press(Key.Escape);
                if (Wait(3, () => TopWindow == "menu"))
                    SceneObject.Find("Windows/menu/panel/heroes")!.GetComponent<Button>()!.OnPointerClick(new PointerEvent());
                Wait(20, () => TopWindow == "roles");
                break;
        }
    }

    /// <summary>Walks through the nearest gate. If the hero doesn't get there in time, it changes the place without a gate.</summary>
    private void ChangePlace()
    {
        int from = PlaceId;
        int next = from == VALLEY ? HOLLOW : VALLEY;
        StartAction(from == VALLEY ? "goes to the hollow" : "goes to the valley");
        HeroControl.RunScript(WALK_TO_GATE_SCRIPT);
        bool isOnTheWay = Wait(40, () => GlobalContext.flowManager.isRunning);
        if (!isOnTheWay && CanPlay)
            KxLuaHelper.DoSchemeChangeScene(next, 0, 0, 0, 0);
        until(() => !GlobalContext.flowManager.isRunning, "the end of the change");
        WaitUntilCanPlay();
    }

    private static EntityData? FindNearest(Func<EntityData, bool> isMeant) => Hero is not { } hero ? null :
        HeroControl.FindNearby<EntityData>().Where(isMeant).MinBy(data => Vector3.Distance(data.coreData.position, hero.position));

    private static void Click(EntityData entity) => HeroControl.Click(entity.id);

    private void StartAction(string name)
    {
        CurrentAction = name;
        ActionCounts[name] = ActionCounts.GetValueOrDefault(name) + 1;
    }

    private void Press(Key key)
    {
        Input.Simulate.Press(key, down: true);
        WaitFrames(1);
        Input.Simulate.Press(key, down: false);
        WaitFrames(1);
    }

    private static void ReleaseKeys()
    {
        foreach (Key key in (Key[])[.. mMoveKeys, Key.Enter, Key.Escape, Key.E])
            Input.Simulate.Press(key, down: false);
    }

    private void WaitFrames(int frames) => until(() =>
    {
        frames--;
        return frames < 0;
    }, "a frame");

    /// <summary>Runs frames until a condition holds or the time is over.</summary>
    /// <returns>Whether the condition holds.</returns>
    private bool Wait(float seconds, Func<bool>? condition = null)
    {
        double end = Time.RealNow + seconds;
        bool isFulfilled = false;
        until(() =>
        {
            isFulfilled = condition?.Invoke() == true;
            return isFulfilled || Time.RealNow >= end;
        }, "time to pass");
        return isFulfilled;
    }
}

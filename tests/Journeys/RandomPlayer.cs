using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>
/// Plays online by itself and tries whatever a player would, by keys and by touching what is there. What comes in between,
/// a question, a defeat or a lost connection, it answers like one. A seed decides what it does next.
/// </summary>
/// <param name="until">Lets frames pass until something holds that is named.</param>
internal sealed class RandomPlayer(Action<Func<bool>, string> until, int seed)
{
    public const int VALLEY = 1001;
    private const int HOLLOW = 5001;
    /// <summary>Small things between two great ones.</summary>
    private const int BETWEEN = 6;
    /// <summary>Frames from one answer to a window to the next.</summary>
    private const int PAUSE = 15;

    /// <summary>To the nearest, as the Old Cairn lies before the other one of the hollow. There is none while bars close it.</summary>
    private const string TO_GATE = """
        local own, nearest = require('entities').getHero()
        for _, gate in ipairs(require('play.gates').getOpen()) do
            local far = require('entities').getDistance(own, gate)
            if not nearest or far < nearest.far then nearest = { x = gate.x, y = gate.y, z = gate.z, far = far } end
        end
        if nearest then require('play.task').walkTo(nearest.x, nearest.y, nearest.z) end
        """;
    /// <summary>Tries after which no way leads back to the valley.</summary>
    private const int MOST = 10;

    private static readonly Key[] mWays = [Key.W, Key.A, Key.S, Key.D];
    private static readonly Key[] mSkills = [Key.D1, Key.D1, Key.D2, Key.D3, Key.D4];
    private static readonly Key[] mGestures = [Key.D5, Key.D6, Key.D7, Key.Space];
    private static readonly string[] mWords =
        ["Good day to you.", "Where does the path lead?", "<b>Well met!</b>", "Has anybody seen my hat?"];

    private readonly Random mDice = new(seed);
    private int mNext;
    private int mAnswered;

    /// <summary>How often it has done what.</summary>
    public SortedDictionary<string, int> ActionCounts { get; } = [];

    /// <summary>What it does now.</summary>
    public string CurrentAction { get; private set; } = "begins";

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroEntity? Hero => Scene.OrNull()?.GetHeroData() is { } data ? Scene.GetObjectById<HeroEntity>(data.id) : null;
    private static int Place => Scene.OrNull()?.GetSceneData().levelId ?? 0;

    /// <summary>The window that has the keys, by its name.</summary>
    private static string Top
    {
        get
        {
            Transform? windows = SceneObject.Find("Windows").OrNull()?.Transform;
            for (int i = windows == null ? -1 : windows.ChildCount - 1; i >= 0; i--)
            {
                SceneObject window = windows!.GetChild(i).SceneObject;
                if (window.GetComponent<CanvasGroup>().OrNull() is { BlocksPointer: true } group)
                    return group.Alpha == 1 ? window.Name : "";
            }
            return "";
        }
    }

    /// <summary>He stands in a place, and nothing holds him.</summary>
    public static bool CanPlay => HeroControl.IsGameVisible && Top == "valley" && Hero is { isActive: true } && !IsShown("defeat") &&
        !GlobalContext.flowManager.isRunning && !GlobalContext.chainNodeMgr.activeNodes.Any();

    /// <summary>Plays for so many seconds, and then waits in the valley.</summary>
    public void Play(float seconds)
    {
        for (double end = Time.RealNow + seconds; Time.RealNow < end;)
        {
            GoOn();
            if (++mNext % (BETWEEN + 1) != 0)
                DoSmallThing();
            else
                DoGreatThing(mNext / (BETWEEN + 1));
            Release();
        }
        GoOn();
        for (int tries = 0; Place != VALLEY; tries++)
        {
            if (tries == MOST)
                throw new InvalidOperationException($"He doesn't get back to the valley from {Place}.");
            ChangePlace();
        }

        CurrentAction = "waits";
    }

    /// <summary>Answers whatever there is until the player can play.</summary>
    private void GoOn() => until(() =>
    {
        if (CanPlay)
            return true;
        AnswerWindow();
        return false;
    }, $"the game to go on after he {CurrentAction}");

    /// <summary>A frame of somebody who wants to play: now and then he presses what the open window is there for.</summary>
    public void AnswerWindow()
    {
        if (++mAnswered % PAUSE == 1)
            Release();
        if (mAnswered % PAUSE != 0)
            return;
        string window = Top;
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

    private static bool IsShown(string part) => SceneObject.Find("Windows/valley/" + part).OrNull()?.ActiveInHierarchy == true;

    private void DoSmallThing()
    {
        switch (mDice.Next(10))
        {
            case 0 or 1:
                Begin("runs");
                Input.Simulate.Press(mWays[mDice.Next(mWays.Length)], down: true);
                Input.Simulate.Press(mWays[mDice.Next(mWays.Length)], down: true);
                Wait(1 + 3 * mDice.NextSingle());
                break;
            case 2 or 3 or 4:
                Fight();
                break;
            case 5:
                if (FindNearest(data => data is DropData or PlantData) is { } thing)
                {
                    Begin("picks up");
                    Touch(thing);
                    Wait(10, () => Scene.GetEntityData(thing.id) == null);
                }
                break;
            case 6:
                Begin("talks");
                Press(Key.Enter);
                Input.Simulate.Type(mWords[mDice.Next(mWords.Length)]);
                Pass(2);
                Press(Key.Enter);
                break;
            case 7:
                Begin("tells without words");
                Press(mGestures[mDice.Next(mGestures.Length)]);
                Wait(2);
                break;
            case 8:
                Ride();
                break;
            default:
                Begin("looks at himself");
                Press(Key.Escape);
                Wait(2);
                break;
        }
    }

    private void Fight()
    {
        if (FindNearest(data => data is MonsterData { isDead: false }) is not { } foe)
            return;
        Begin("fights");
        Touch(foe);
        Wait(8, () => foe.isDead || Hero is { } hero && Vector3.Distance(foe.coreData.position, hero.position) < 4);
        for (int blow = 0; blow < 12 && !foe.isDead && CanPlay; blow++)
        {
            Press(mSkills[mDice.Next(mSkills.Length)]);
            Wait(1, () => foe.isDead);
        }
        if (foe.isDead)
            Begin("wins");
    }

    /// <summary>On the horse that the trader lends him.</summary>
    private void Ride()
    {
        if (Scene.GetHeroData()!.outlook.rideModelId == 0 && FindNearest(data => data is NpcData) is { } trader)
        {
            Begin("asks for a horse");
            Touch(trader);
            if (!Wait(15, () => Top == "talk"))
                return;
            Press(Key.Enter);
            Wait(1);
            Press(Key.Escape);
            GoOn();
        }
        Press(Key.R);
        if (!Wait(2, () => Scene.GetHeroData() is { isRide: true }))
            return;
        Begin("rides");
        Input.Simulate.Press(Key.W, down: true);
        Wait(4);
        Release();
        Press(Key.R);
        Wait(1);
    }

    private void DoGreatThing(int number)
    {
        switch (number % 4)
        {
            case 0 or 2:
                ChangePlace();
                break;
            case 1:
                Begin("loses the connection");
                GlobalContext.networkManager.DropConnection();
                Wait(5, () => !CanPlay);
                break;
            default:
                Begin("logs out");
                Press(Key.Escape);
                if (Wait(3, () => Top == "menu"))
                    SceneObject.Find("Windows/menu/panel/heroes")!.GetComponent<Button>()!.OnPointerClick(new PointerEvent());
                Wait(20, () => Top == "roles");
                break;
        }
    }

    /// <summary>Through the gate, if he gets there.</summary>
    private void ChangePlace()
    {
        int from = Place, next = from == VALLEY ? HOLLOW : VALLEY;
        Begin(from == VALLEY ? "goes to the hollow" : "goes to the valley");
        HeroControl.RunScript(TO_GATE);
        if (!Wait(40, () => GlobalContext.flowManager.isRunning) && CanPlay)
            KxLuaHelper.DoSchemeChangeScene(next, 0, 0, 0, 0);
        until(() => !GlobalContext.flowManager.isRunning, "the end of the way");
        GoOn();
    }

    private static EntityData? FindNearest(Func<EntityData, bool> isMeant) => Hero is not { } hero ? null :
        HeroControl.FindNearby<EntityData>().Where(isMeant).MinBy(data => Vector3.Distance(data.coreData.position, hero.position));

    private static void Touch(EntityData being) => HeroControl.Click(being.id);

    private void Begin(string deed)
    {
        CurrentAction = deed;
        ActionCounts[deed] = ActionCounts.GetValueOrDefault(deed) + 1;
    }

    private void Press(Key key)
    {
        Input.Simulate.Press(key, down: true);
        Pass(1);
        Input.Simulate.Press(key, down: false);
        Pass(1);
    }

    private static void Release()
    {
        foreach (Key key in (Key[])[.. mWays, Key.Enter, Key.Escape, Key.E])
            Input.Simulate.Press(key, down: false);
    }

    private void Pass(int frames) => until(() => frames-- <= 0, "a frame");

    /// <returns>Whether it has come to that.</returns>
    private bool Wait(float seconds, Func<bool>? holds = null)
    {
        double end = Time.RealNow + seconds;
        bool isSo = false;
        until(() => (isSo = holds?.Invoke() == true) || Time.RealNow >= end, "time to pass");
        return isSo;
    }
}

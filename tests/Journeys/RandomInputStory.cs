using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Journeys;

/// <summary>
/// Random input of a player, mixed with random hits, stuns and the like. At the end, the hero must stand still by itself, and must walk,
/// roll and attack when the player presses the keys for that.
/// </summary>
internal sealed class RandomInputStory(HeroControl control, int seed)
{
    private const int STEP_COUNT = 60;
    /// <summary>The greatest number of frames between two steps.</summary>
    private const int MAX_PAUSE = 25;
    /// <summary>Frames within which the hero must do what the player wants.</summary>
    private const int MAX_REACTION_TIME = 30;
    /// <summary>Frames for which a window is open.</summary>
    private const int WINDOW_TIME = 8;
    /// <summary>Frames for which the hero must stand still at the end.</summary>
    private const int REST_TIME = 60;
    /// <summary>Frames after which everything that keeps a hero from walking has ended.</summary>
    private const int MAX_DISABLED_TIME = 150;

    private static readonly Key[] mMoveKeys = [Key.W, Key.A, Key.S, Key.D];

    /// <summary>All possible steps. Those that are listed twice are twice as likely.</summary>
    private static readonly (string Name, Action<HeroControl> Do)[] mPossibleSteps =
    [
        .. mMoveKeys.Select(key => ($"player holds {key}", (Action<HeroControl>)(_ => HeroControl.HoldKey(key)))),
        ("player releases the movement keys", _ => HeroControl.ReleaseMoveKeys()),
        ("player releases the movement keys", _ => HeroControl.ReleaseMoveKeys()),
        .. new[] { Key.D1, Key.D1, Key.D2, Key.D3, Key.D4, Key.D5, Key.D6, Key.D7, Key.Space, Key.Space, Key.R, Key.E, Key.Tab }
            .Select(key => ($"player presses {key}", (Action<HeroControl>)(control => control.TapKey(key)))),
        ("player clicks the meadow", _ => HeroControl.Click(HeroControl.Meadow)),
        ("player clicks the first position", _ => HeroControl.Click(HeroControl.Home)),
        ("player clicks the near ram", control => HeroControl.Click(control.NearRam)),
        ("player clicks the far ram", control => HeroControl.Click(control.FarRam)),
        ("player clicks the flower", control => HeroControl.Click(control.Flower)),
        ("player clicks the stone", control => HeroControl.Click(control.Stone)),
        ("player clicks the kite", control => HeroControl.Click(control.Kite)),
        ("hero is hit", _ => HeroControl.HitHero("hit_slight")),
        ("hero is hit hard", _ => HeroControl.HitHero("hit")),
        ("hero is lifted", _ => HeroControl.HitHero("float")),
        ("hero is thrown", _ => HeroControl.ThrowHero()),
        ("hero is stunned", _ => HeroControl.AddBuff(HeroControl.STUNNED)),
        ("hero is frozen", _ => HeroControl.AddBuff(HeroControl.FROZEN)),
        ("hero is defeated", _ => HeroControl.DefeatHero()),
        ("hero gets up", _ => HeroControl.ReviveHero()),
        ("hero becomes a ram", _ => HeroControl.AddBuff(HeroControl.RAM_SHAPE)),
        ("player opens and closes the menu", control => OpenAndClose(control, Key.Escape)),
        ("player opens and closes the chat", control => OpenAndClose(control, Key.Enter)),
        ("player clicks the trader", control => HeroControl.Click(control.Trader)),
        ("hero gains the experience for the Old Cairn", _ => HeroControl.RunScript("require('offline.experience').gain({ row = 23 })")),
        ("machine sleeps for half a minute", control => control.SkipHalfMinute()),
        ("hero is no ram any more", _ => HeroControl.Data.buffData.RemoveBuff(HeroControl.RAM_SHAPE)),
    ];

    /// <summary>Indices of possible steps, each with the frames to wait after it.</summary>
    private List<(int Step, int Pause)> mSteps = CreateSteps(seed);

    /// <summary>Lists the steps.</summary>
    public override string ToString() =>
        $"seed {seed}:\n{string.Join("\n", mSteps.Select(step => $"    {mPossibleSteps[step.Step].Name}, {step.Pause} frames"))}";

    /// <summary>Plays the story, and checks the hero after it.</summary>
    /// <returns>What the hero doesn't do at the end, or null if all is well.</returns>
    public string? PlayAndCheck() => PlayAndCheck(mSteps);

    /// <summary>Shortens a story that fails, as long as it still fails.</summary>
    public void RemoveIrrelevantSteps()
    {
        for (int partLength = mSteps.Count / 2; partLength > 0; partLength /= 2)
        {
            int start = 0;
            while (start + partLength <= mSteps.Count)
            {
                List<(int, int)> shorter = [.. mSteps[..start], .. mSteps[(start + partLength)..]];
                bool stillFails = PlayAndCheck(shorter) is not null;
                if (stillFails)
                    mSteps = shorter;
                else
                    start += partLength;
            }
        }
    }

    private static List<(int, int)> CreateSteps(int seed)
    {
        var random = new Random(seed);
        return [.. Enumerable.Range(0, STEP_COUNT).Select(_ => (random.Next(mPossibleSteps.Length), random.Next(MAX_PAUSE)))];
    }

    private string? PlayAndCheck(List<(int Step, int Pause)> steps)
    {
        control.Reset();
        foreach ((int step, int pause) in steps)
        {
            mPossibleSteps[step].Do(control);
            control.Step(pause);
        }

        HeroControl.ReleaseMoveKeys();
        control.CloseWindows();
        control.Step(1);
        HeroControl.ReviveHero();
        HeroControl.RemoveStuns();
        HeroControl.Data.buffData.RemoveBuff(HeroControl.RAM_SHAPE);
        control.Step(1);
        return CheckHero();
    }

    private string? CheckHero()
    {
        // A wall may be in the way in some directions.
        if (!mMoveKeys.Any(CanWalk))
            return "doesn't walk";
        // On horseback, the hero may first have to leave a position inside another entity.
        control.Step(REST_TIME);
        if (!HappensWithin(MAX_REACTION_TIME, IsStanding))
            return "doesn't stand still";
        for (int frame = 0; frame < REST_TIME; frame++)
        {
            control.Step(1);
            if (!IsStanding())
                return $"changes to the state {State.GetStateName(HeroControl.State)} by itself";
        }

        control.TapKey(Key.Space);
        if (!HappensWithin(MAX_REACTION_TIME, () => HeroControl.State == State.SPRINT))
            return "doesn't roll";
        if (!HappensWithin(MAX_REACTION_TIME, () => HeroControl.State == State.STAND))
            return "doesn't stop rolling";

        int attacksBefore = HeroControl.AttackCount;
        control.TapKey(Key.D1);
        bool obeys = HappensWithin(
            MAX_REACTION_TIME, () => HeroControl.AttackCount > attacksBefore || HeroControl.State == State.RUN);
        return obeys ? null : "neither attacks nor runs to a monster";

        static bool IsStanding() => HeroControl.State is State.STAND or State.SHOW;
    }

    private static void OpenAndClose(HeroControl control, Key key)
    {
        control.TapKey(key);
        control.Step(WINDOW_TIME);
        control.TapKey(key);
    }

    /// <summary>Holds a movement key until the hero has walked a little. The hero may have to get up first.</summary>
    private bool CanWalk(Key key)
    {
        const float MIN_DISTANCE = 0.3f;
        Vector3 start = HeroControl.Hero.position;
        HeroControl.HoldKey(key);
        bool hasWalked = HappensWithin(MAX_DISABLED_TIME,
            () => HeroControl.State == State.RUN && Vector3.Distance(start, HeroControl.Hero.position) > MIN_DISTANCE);
        HeroControl.ReleaseMoveKeys();
        control.Step(1);
        return hasWalked;
    }

    private bool HappensWithin(int frames, Func<bool> condition)
    {
        for (int i = 0; i < frames && !condition(); i++)
            control.Step(1);
        return condition();
    }
}

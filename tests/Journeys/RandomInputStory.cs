using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Journeys;

/// <summary>
/// Random presses and mishaps, one after another, as a seed has them. Whatever they were: at the end she stands still by
/// herself, and walks, rolls and strikes when the player wants it.
/// </summary>
internal sealed class RandomInputStory(HeroControl control, int seed)
{
    private const int LENGTH = 60;
    /// <summary>Frames from one act to the next at most, and within which she obeys who wants her to walk, roll or strike.</summary>
    private const int PAUSE = 25, PATIENCE = 30;
    /// <summary>Frames for which something lies over the game.</summary>
    private const int GLANCE = 8;
    /// <summary>Frames for which she does nothing by herself.</summary>
    private const int STILL = 60;
    /// <summary>Frames after which nothing that came over her lasts.</summary>
    private const int LONGEST = 150;

    private static readonly Key[] mWays = [Key.W, Key.A, Key.S, Key.D];

    private static readonly (string Name, Action<HeroControl> Do)[] mActs =
    [
        .. mWays.Select(key => ($"holds {key}", (Action<HeroControl>)(_ => HeroControl.HoldKey(key)))),
        ("lets go", _ => HeroControl.ReleaseMoveKeys()),
        ("lets go", _ => HeroControl.ReleaseMoveKeys()),
        .. new[] { Key.D1, Key.D1, Key.D2, Key.D3, Key.D4, Key.D5, Key.D6, Key.D7, Key.Space, Key.Space, Key.R, Key.E, Key.Tab }
            .Select(key => ($"presses {key}", (Action<HeroControl>)(control => control.TapKey(key)))),
        ("goes to the meadow", _ => HeroControl.Click(HeroControl.Meadow)),
        ("goes home", _ => HeroControl.Click(HeroControl.Home)),
        ("touches the ram", control => HeroControl.Click(control.NearRam)),
        ("touches the other ram", control => HeroControl.Click(control.FarRam)),
        ("touches the flower", control => HeroControl.Click(control.Flower)),
        ("touches the stone", control => HeroControl.Click(control.Stone)),
        ("touches the kite", control => HeroControl.Click(control.Kite)),
        ("is struck", _ => HeroControl.HitHero("hit_slight")),
        ("is struck hard", _ => HeroControl.HitHero("hit")),
        ("is lifted", _ => HeroControl.HitHero("float")),
        ("is thrown", _ => HeroControl.ThrowHero()),
        ("is stunned", _ => HeroControl.AddBuff(HeroControl.STUNNED)),
        ("is frozen", _ => HeroControl.AddBuff(HeroControl.FROZEN)),
        ("falls", _ => HeroControl.DefeatHero()),
        ("gets up", _ => HeroControl.ReviveHero()),
        ("becomes a ram", _ => HeroControl.AddBuff(HeroControl.RAM_SHAPE)),
        ("looks at the menu", control => Glance(control, Key.Escape)),
        ("writes", control => Glance(control, Key.Enter)),
        ("speaks with the trader", control => HeroControl.Click(control.Trader)),
        ("defeats somebody mighty", _ => HeroControl.RunScript("require('offline.experience').gain({ row = 23 })")),
        ("isn't looked at for half a minute", control => control.SkipHalfMinute()),
        ("is herself again", _ => HeroControl.Data.buffData.RemoveBuff(HeroControl.RAM_SHAPE)),
    ];

    private List<(int Act, int Pause)> mScript = Invent(seed);

    /// <summary>What happened, an act to a line.</summary>
    public override string ToString() =>
        $"seed {seed}:\n{string.Join("\n", mScript.Select(step => $"    she {mActs[step.Act].Name}, {step.Pause}"))}";

    /// <returns>What she didn't do at the end; null when all was well.</returns>
    public string? PlayAndCheck() => PlayAndCheck(mScript);

    /// <summary>Leaves out what has nothing to do with it.</summary>
    public void RemoveIrrelevantSteps()
    {
        for (int part = mScript.Count / 2; part > 0; part /= 2)
        {
            for (int start = 0; start + part <= mScript.Count;)
            {
                List<(int, int)> shorter = [.. mScript[..start], .. mScript[(start + part)..]];
                if (PlayAndCheck(shorter) is null)
                    start += part;
                else
                    mScript = shorter;
            }
        }
    }

    private static List<(int, int)> Invent(int seed)
    {
        var dice = new Random(seed);
        return [.. Enumerable.Range(0, LENGTH).Select(_ => (dice.Next(mActs.Length), dice.Next(PAUSE)))];
    }

    private string? PlayAndCheck(List<(int Act, int Pause)> script)
    {
        control.Reset();
        foreach ((int act, int pause) in script)
        {
            mActs[act].Do(control);
            control.Step(pause);
        }
        HeroControl.ReleaseMoveKeys();
        control.CloseWindows();
        control.Step(1);
        HeroControl.ReviveHero();
        HeroControl.RemoveStuns();
        HeroControl.Data.buffData.RemoveBuff(HeroControl.RAM_SHAPE);
        control.Step(1);
        if (!mWays.Any(Walks))
            return "doesn't walk";
        // On horseback she may have to make room for whom she stood in.
        control.Step(STILL);
        if (!Comes(() => HeroControl.State is State.STAND or State.SHOW))
            return "doesn't stand still";
        for (int frame = 0; frame < STILL; frame++)
        {
            control.Step(1);
            if (HeroControl.State is not (State.STAND or State.SHOW))
                return $"{State.GetStateName(HeroControl.State)}s by herself";
        }
        control.TapKey(Key.Space);
        if (!Comes(() => HeroControl.State == State.SPRINT))
            return "doesn't roll";
        if (!Comes(() => HeroControl.State == State.STAND))
            return "rolls on";
        int blows = HeroControl.AttackCount;
        control.TapKey(Key.D1);
        return Comes(() => HeroControl.AttackCount > blows || HeroControl.State == State.RUN) ? null : "neither strikes nor runs to a foe";
    }

    /// <summary>Opens something by a key, and soon closes it by the same.</summary>
    private static void Glance(HeroControl control, Key key)
    {
        control.TapKey(key);
        control.Step(GLANCE);
        control.TapKey(key);
    }

    /// <summary>She may have to get up first, and one way may be barred.</summary>
    private bool Walks(Key way)
    {
        Vector3 place = HeroControl.Hero.position;
        HeroControl.HoldKey(way);
        bool isSo = Comes(() => HeroControl.State == State.RUN && Vector3.Distance(place, HeroControl.Hero.position) > 0.3f, LONGEST);
        HeroControl.ReleaseMoveKeys();
        control.Step(1);
        return isSo;
    }

    private bool Comes(Func<bool> holds, int frames = PATIENCE)
    {
        for (int i = 0; i < frames && !holds(); i++)
            control.Step(1);
        return holds();
    }
}

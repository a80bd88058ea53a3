using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Journeys;

/// <summary>
/// Random presses and mishaps, one after another, as a seed has them. Whatever they were: at the end she stands still by
/// herself, and walks, rolls and strikes when the player wants it.
/// </summary>
internal sealed class Tale(Hands hands, int seed)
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

    private static readonly (string Name, Action<Hands> Do)[] mActs =
    [
        .. mWays.Select(key => ($"holds {key}", (Action<Hands>)(_ => Hands.Hold(key)))),
        ("lets go", _ => Hands.Release()),
        ("lets go", _ => Hands.Release()),
        .. new[] { Key.D1, Key.D1, Key.D2, Key.D3, Key.D4, Key.D5, Key.D6, Key.D7, Key.Space, Key.Space, Key.R, Key.E, Key.Tab }
            .Select(key => ($"presses {key}", (Action<Hands>)(hands => hands.Tap(key)))),
        ("goes to the meadow", _ => Hands.Touch(Hands.Meadow)),
        ("goes home", _ => Hands.Touch(Hands.Home)),
        ("touches the ram", hands => Hands.Touch(hands.Near)),
        ("touches the other ram", hands => Hands.Touch(hands.Far)),
        ("touches the flower", hands => Hands.Touch(hands.Flower)),
        ("touches the stone", hands => Hands.Touch(hands.Stone)),
        ("touches the kite", hands => Hands.Touch(hands.Kite)),
        ("is struck", _ => Hands.Strike("hit_slight")),
        ("is struck hard", _ => Hands.Strike("hit")),
        ("is lifted", _ => Hands.Strike("float")),
        ("is thrown", _ => Hands.Throw()),
        ("is stunned", _ => Hands.Bless(Hands.STUNNED)),
        ("is frozen", _ => Hands.Bless(Hands.FROZEN)),
        ("falls", _ => Hands.Fall()),
        ("gets up", _ => Hands.GetUp()),
        ("becomes a ram", _ => Hands.Bless(Hands.RAM_COAT)),
        ("looks at the menu", hands => Glance(hands, Key.Escape)),
        ("writes", hands => Glance(hands, Key.Enter)),
        ("speaks with the trader", hands => Hands.Touch(hands.Trader)),
        ("defeats somebody mighty", _ => Hands.Run("require('offline.experience').gain({ row = 23 })")),
        ("isn't looked at for half a minute", hands => hands.Rest()),
        ("is herself again", _ => Hands.Data.buffData.RemoveBuff(Hands.RAM_COAT)),
    ];

    private List<(int Act, int Pause)> mScript = Invent(seed);

    /// <summary>What happened, an act to a line.</summary>
    public override string ToString() =>
        $"seed {seed}:\n{string.Join("\n", mScript.Select(step => $"    she {mActs[step.Act].Name}, {step.Pause}"))}";

    /// <returns>What she didn't do at the end; null when all was well.</returns>
    public string? Tell() => Tell(mScript);

    /// <summary>Leaves out what has nothing to do with it.</summary>
    public void Shrink()
    {
        for (int part = mScript.Count / 2; part > 0; part /= 2)
        {
            for (int start = 0; start + part <= mScript.Count;)
            {
                List<(int, int)> shorter = [.. mScript[..start], .. mScript[(start + part)..]];
                if (Tell(shorter) is null)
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

    private string? Tell(List<(int Act, int Pause)> script)
    {
        hands.Calm();
        foreach ((int act, int pause) in script)
        {
            mActs[act].Do(hands);
            hands.Frames(pause);
        }
        Hands.Release();
        hands.PutAway();
        hands.Frames(1);
        Hands.GetUp();
        Hands.Free();
        Hands.Data.buffData.RemoveBuff(Hands.RAM_COAT);
        hands.Frames(1);
        if (!mWays.Any(Walks))
            return "doesn't walk";
        // On horseback she may have to make room for whom she stood in.
        hands.Frames(STILL);
        if (!Comes(() => Hands.State is State.STAND or State.SHOW))
            return "doesn't stand still";
        for (int frame = 0; frame < STILL; frame++)
        {
            hands.Frames(1);
            if (Hands.State is not (State.STAND or State.SHOW))
                return $"{State.GetStateName(Hands.State)}s by herself";
        }
        hands.Tap(Key.Space);
        if (!Comes(() => Hands.State == State.SPRINT))
            return "doesn't roll";
        if (!Comes(() => Hands.State == State.STAND))
            return "rolls on";
        int blows = Hands.Blows;
        hands.Tap(Key.D1);
        return Comes(() => Hands.Blows > blows || Hands.State == State.RUN) ? null : "neither strikes nor runs to a foe";
    }

    /// <summary>Opens something by a key, and soon closes it by the same.</summary>
    private static void Glance(Hands hands, Key key)
    {
        hands.Tap(key);
        hands.Frames(GLANCE);
        hands.Tap(key);
    }

    /// <summary>She may have to get up first, and one way may be barred.</summary>
    private bool Walks(Key way)
    {
        Vector3 place = Hands.Hero.position;
        Hands.Hold(way);
        bool isSo = Comes(() => Hands.State == State.RUN && Vector3.Distance(place, Hands.Hero.position) > 0.3f, LONGEST);
        Hands.Release();
        hands.Frames(1);
        return isSo;
    }

    private bool Comes(Func<bool> holds, int frames = PATIENCE)
    {
        for (int i = 0; i < frames && !holds(); i++)
            hands.Frames(1);
        return holds();
    }
}

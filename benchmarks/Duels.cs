using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Journeys;

namespace Kestrun.Benchmarks;

/// <summary>
/// Players of each kind fight the beasts that the game has for them, so many times at each level:
/// dotnet run -c Release --project benchmarks -- duels 10 1, where 1 is the hero's calling. Tells how often they win, how much of their
/// life is left then, how many seconds it takes, and the quickest victory.
/// </summary>
internal sealed class Duels
{
    private const int HOLLOW = 5001, VALLEY = 1001;
    private const int WINDLING = 22;
    /// <summary>Frames after which nobody wins any more.</summary>
    private const int LONGEST = 12000;

    /// <summary>Where windlings live.</summary>
    private static readonly Vector3 mRidge = new(20, 3.6f, -2);

    /// <summary>
    /// How heroes come to a fight: new, as the story leads them to the Old Cairn, again with what that left them, and when they have
    /// nothing more to learn. With what they have found by then, by the rows of "magical_list": hats, kite, spear and bow.
    /// </summary>
    private static readonly (int Level, string Gear)[] mHeroes = [(1, ""), (3, "1, 6, 14"), (5, "1, 6, 14, 2, 5"), (10, "1, 6, 14, 2, 5")];

    private static readonly (string Name, Func<int, Duelist?> Make)[] mPlayers =
    [
        ("clicks once", _ => null),
        ("mashes one key", seed => new Duelist([Key.D1], seed: seed)),
        ("mashes all skills", seed => new Duelist(Duelist.AllSkills, seed: seed)),
        ("leaves half of it in time", seed => new Duelist(Duelist.AllSkills, 0.5f, rolls: true, seed)),
        ("leaves most of it in time", seed => new Duelist(Duelist.AllSkills, 0.85f, rolls: true, seed)),
    ];

    private readonly SoloRun mRun;

    private Duels(SoloRun run) => mRun = run;

    public static int Run(int count, int calling)
    {
        using var run = new SoloRun(calling);
        var duels = new Duels(run);
        Hands.ShutGates();
        foreach (var (level, gear) in mHeroes)
        {
            Hands.Run($$"""
                local heroes, experience = require("heroes"), require("offline.experience")
                gain = gain or experience.gain
                -- Only this brings her on.
                function experience.gain() end
                if {{level}} > 1 then
                    heroes.setExperience(require("levels").getStart({{level}}) - 2)
                    gain({ row = 21 })
                end
                for _, item in ipairs({ {{gear}} }) do
                    if require("outfits").canWear(item) then require("offline.wardrobe").putOn(item) end
                end
                """);
            foreach (var (name, make) in mPlayers)
            {
                if (level == 1)
                {
                    duels.Tell(level, "a ram", name, count, make, () => duels.Meet(Hands.MOSSRAM, Hands.Meadow));
                    duels.Tell(level, "a windling", name, count, make, () => duels.Meet(WINDLING, mRidge));
                }
                if (name != "clicks once")
                    duels.Tell(level, "the Cairn", name, count, make, duels.MeetCairn);
            }
        }
        return run.Errors == 0 ? 0 : 1;
    }

    private void Tell(int level, string foe, string name, int count, Func<int, Duelist?> make, Func<MonsterData> meet)
    {
        (int wins, float life, float seconds, float quickest) = (0, 0, 0, LONGEST);
        for (int seed = 1; seed <= count; seed++)
        {
            (bool isWon, float left, float took) = Fight(make(seed), meet());
            wins += isWon ? 1 : 0;
            life += isWon ? left : 0;
            seconds += took;
            quickest = isWon ? Math.Min(quickest, took) : quickest;
        }
        Console.WriteLine($"level {level}, {foe}, {name}: wins {wins} of {count}, " +
            $"{life * 100 / Math.Max(wins, 1):0} % left, {seconds / count:0} s" +
            (wins > 0 ? $", {quickest:0} at least" : ""));
    }

    private (bool IsWon, float Life, float Seconds) Fight(Duelist? player, MonsterData foe)
    {
        HeroData data = Hands.Data;
        Hands.Touch(foe.id);
        int frame = 0;
        while (!data.isDead && !foe.isDead && frame++ < LONGEST)
        {
            player?.Step();
            mRun.Step();
        }
        player?.Rest();
        float life = (float)data.propertyData.GetLongProp(PropDefine.hp) / data.propertyData.GetLongProp(PropDefine.hpMax);
        return (foe.isDead && !data.isDead, life, frame / 30f);
    }

    private MonsterData Meet(int row, Vector3 where)
    {
        GoTo(VALLEY);
        Hands.GetUp();
        Hands.Hero.UpdateToPoint(where);
        MonsterData? beast = null;
        mRun.Until(() => (beast = Hands.Around<MonsterData>().FirstOrDefault(IsCalm)) is not null, "a beast");
        Vector3 place = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(beast!.id)!.position;
        Hands.Hero.UpdateToPoint(NavMesh.Slide(place, place - 4 * Vector3.UnitZ, NavMesh.ALL_AREAS));
        Heal();
        return beast;

        bool IsCalm(MonsterData other) => other.coreData.configID == row && !other.isDead &&
            other.propertyData.GetLongProp(PropDefine.hp) == other.propertyData.GetLongProp(PropDefine.hpMax) &&
            GlobalContext.sceneManager.GetObjectById<MonsterEntity>(other.id) is { isActive: true };
    }

    private MonsterData MeetCairn()
    {
        GoTo(VALLEY);
        GoTo(HOLLOW);
        Heal();
        Input.Simulate.Press(Key.W, down: true);
        mRun.Until(() => SceneObject.Find("Windows/valley/guardian").OrNull()?.ActiveInHierarchy == true, "the Old Cairn");
        Input.Simulate.Press(Key.W, down: false);
        return Hands.Around<MonsterData>().First();
    }

    private void Heal()
    {
        Hands.GetUp();
        Hands.Data.coreProp.SetProp(PropDefine.hp, Hands.Data.propertyData.GetLongProp(PropDefine.hpMax));
        mRun.Step();
    }

    private void GoTo(int place)
    {
        int Place() => GlobalContext.sceneManager.OrNull()?.GetSceneData().levelId ?? 0;
        if (Place() == place)
            return;
        KxLuaHelper.DoSchemeChangeScene(place, 0, 0, 0, 0);
        mRun.Until(() => Place() == place && !GlobalContext.flowManager.isRunning && !GlobalContext.chainNodeMgr.activeNodes.Any() &&
            Hands.IsOpen && GlobalContext.sceneManager.GetHeroData() is { } data &&
            GlobalContext.sceneManager.GetObjectById<HeroEntity>(data.id) is { isActive: true }, "the place");
    }
}

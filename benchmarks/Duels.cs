using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Journeys;

namespace Kestrun.Benchmarks;

/// <summary>
/// Simulated players of different skill fight the game's monsters at several levels:
/// dotnet run -c Release --project benchmarks -- duels 10 1. The first number is how often each fight is repeated, the second one
/// the hero's calling. For each kind of player it prints the number of victories, the average remaining health, the
/// average duration and the quickest victory.
/// </summary>
internal sealed class Duels
{
    private const int HOLLOW = 5001, VALLEY = 1001;
    private const int WINDLING = 22;
    private const int FRAMES_PER_SECOND = 30;
    /// <summary>Frames after which a fight ends without a winner.</summary>
    private const int MAX_FRAMES = 12000;

    /// <summary>A position among the windlings.</summary>
    private static readonly Vector3 mRidge = new(20, 3.6f, -2);

    /// <summary>
    /// The heroes: a new one, one that meets the Old Cairn for the first time, one that has already won there, and one
    /// with the highest level. The equipment is what a hero has usually found by then: hats, a kite, a spear and a bow, as
    /// rows of the table "magical_list".
    /// </summary>
    private static readonly (int Level, string Equipment)[] mHeroes =
        [(1, ""), (3, "1, 6, 14"), (5, "1, 6, 14, 2, 5"), (10, "1, 6, 14, 2, 5")];

    /// <summary>The players by their skill. The first one only clicks the monster, and needs no simulated player.</summary>
    private static readonly (string Name, Func<int, SimulatedFighter?> Create)[] mPlayers =
    [
        ("clicks once", _ => null),
        ("mashes one key", seed => new SimulatedFighter([Key.D1], seed: seed)),
        ("mashes all skills", seed => new SimulatedFighter(SimulatedFighter.AllSkills, seed: seed)),
        ("avoids half of the warned hits", seed => new SimulatedFighter(SimulatedFighter.AllSkills, 0.5f, rolls: true, seed)),
        ("avoids most of the warned hits", seed => new SimulatedFighter(SimulatedFighter.AllSkills, 0.85f, rolls: true, seed)),
    ];

    private readonly OfflineRun mRun;

    private Duels(OfflineRun run) => mRun = run;

    public static int Run(int count, int calling)
    {
        using var run = new OfflineRun(calling);
        var duels = new Duels(run);
        HeroControl.DisableGates();
        foreach (var (level, equipment) in mHeroes)
        {
            PrepareHero(level, equipment);
            foreach (var (name, createPlayer) in mPlayers)
            {
                if (level == 1)
                {
                    duels.Repeat(count, $"level {level}, a ram, {name}", createPlayer,
                        () => duels.MeetMonster(HeroControl.MOSSRAM, HeroControl.Meadow));
                    duels.Repeat(count, $"level {level}, a windling, {name}", createPlayer,
                        () => duels.MeetMonster(WINDLING, mRidge));
                }
                if (name != "clicks once")
                    duels.Repeat(count, $"level {level}, the Cairn, {name}", createPlayer, duels.MeetCairn);
            }
        }
        return run.Errors == 0 ? 0 : 1;
    }

    /// <summary>
    /// Gives the hero a level and equipment. From now on, fights give no experience, so the level stays the same.
    /// </summary>
    private static void PrepareHero(int level, string equipment) => HeroControl.RunScript($$"""
        local heroes, experience = require("heroes"), require("offline.experience")
        gain = gain or experience.gain
        function experience.gain() end
        if {{level}} > 1 then
            -- A ram gives the last two points, so that the hero reaches the level in the usual way.
            heroes.setExperience(require("levels").getStart({{level}}) - 2)
            gain({ row = 21 })
        end
        for _, item in ipairs({ {{equipment}} }) do
            if require("outfits").canWear(item) then require("offline.wardrobe").putOn(item) end
        end
        """);

    /// <summary>Repeats a fight, with another seed for the player each time, and prints the averages.</summary>
    private void Repeat(int count, string title, Func<int, SimulatedFighter?> createPlayer, Func<MonsterData> meetMonster)
    {
        int wins = 0;
        float healthOfWinners = 0, totalSeconds = 0, quickestWin = MAX_FRAMES;
        for (int seed = 1; seed <= count; seed++)
        {
            (bool isWon, float health, float seconds) = Fight(createPlayer(seed), meetMonster());
            totalSeconds += seconds;
            if (!isWon)
                continue;
            wins++;
            healthOfWinners += health;
            quickestWin = Math.Min(quickestWin, seconds);
        }
        string quickest = wins > 0 ? $", quickest victory after {quickestWin:0} s" : "";
        Console.WriteLine($"{title}: wins {wins} of {count}, {healthOfWinners * 100 / Math.Max(wins, 1):0} % of the health left, " +
            $"{totalSeconds / count:0} s{quickest}");
    }

    /// <returns>The health is the remaining part of the hero's full health, from 0 to 1.</returns>
    private (bool IsWon, float Health, float Seconds) Fight(SimulatedFighter? player, MonsterData monster)
    {
        HeroData hero = HeroControl.Data;
        HeroControl.Click(monster.id);
        int frame = 0;
        while (!hero.isDead && !monster.isDead && frame < MAX_FRAMES)
        {
            player?.Step();
            mRun.Step();
            frame++;
        }
        player?.ReleaseKeys();
        float health = (float)hero.propertyData.GetLongProp(PropDefine.hp) / hero.propertyData.GetLongProp(PropDefine.hpMax);
        return (monster.isDead && !hero.isDead, health, (float)frame / FRAMES_PER_SECOND);
    }

    /// <summary>Puts the healed hero next to an unhurt monster in the valley.</summary>
    /// <param name="configId">The monster's row in its table.</param>
    /// <param name="area">A position near which such monsters live.</param>
    private MonsterData MeetMonster(int configId, Vector3 area)
    {
        GoTo(VALLEY);
        HeroControl.ReviveHero();
        HeroControl.Hero.UpdateToPoint(area);
        MonsterData? monster = null;
        mRun.Until(() =>
        {
            monster = HeroControl.FindNearby<MonsterData>().FirstOrDefault(IsUnhurt);
            return monster is not null;
        }, "a monster");
        Vector3 position = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(monster!.id)!.position;
        HeroControl.Hero.UpdateToPoint(NavMesh.Slide(position, position - 4 * Vector3.UnitZ, NavMesh.ALL_AREAS));
        Heal();
        return monster;

        bool IsUnhurt(MonsterData other)
        {
            if (other.coreData.configID != configId || other.isDead)
                return false;
            bool hasFullHealth =
                other.propertyData.GetLongProp(PropDefine.hp) == other.propertyData.GetLongProp(PropDefine.hpMax);
            return hasFullHealth && GlobalContext.sceneManager.GetObjectById<MonsterEntity>(other.id) is { isActive: true };
        }
    }

    /// <summary>Lets the healed hero walk to the Old Cairn in the hollow.</summary>
    private MonsterData MeetCairn()
    {
        // Entering the hollow again resets the fight.
        GoTo(VALLEY);
        GoTo(HOLLOW);
        Heal();
        Input.Simulate.Press(Key.W, down: true);
        mRun.Until(() => SceneObject.Find("Windows/valley/guardian").OrNull()?.ActiveInHierarchy == true, "the Old Cairn");
        Input.Simulate.Press(Key.W, down: false);
        return HeroControl.FindNearby<MonsterData>().First();
    }

    private void Heal()
    {
        HeroControl.ReviveHero();
        HeroControl.Data.coreProp.SetProp(PropDefine.hp, HeroControl.Data.propertyData.GetLongProp(PropDefine.hpMax));
        mRun.Step();
    }

    private void GoTo(int place)
    {
        if (GetPlace() == place)
            return;
        KxLuaHelper.DoSchemeChangeScene(place, 0, 0, 0, 0);
        mRun.Until(() => GetPlace() == place && !GlobalContext.flowManager.isRunning &&
            !GlobalContext.chainNodeMgr.activeNodes.Any() && OfflineRun.IsHeroReady(), "the place");
    }

    private static int GetPlace() => GlobalContext.sceneManager.OrNull()?.GetSceneData().levelId ?? 0;
}

using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Lua;

namespace Kestrun.Journeys;

/// <summary>
/// The valley's rules exist twice: in the server, and in scripts for single-player. These tests play the same both ways, and compare the
/// results.
/// </summary>
public sealed class SameRulesJourney : GameJourney
{
    private const int MOSSRAM = 21;
    /// <summary>Where the ram of this test lives, and a position far away from it.</summary>
    private static readonly Vector3 mRamHome = new(6, 0, 12), mFarAway = new(-16, 0, 3);
    /// <summary>The buffs that the stone gives.</summary>
    private static readonly int[] mStoneBuffs = [101, 102, 103, 104, 105];

    /// <summary>How many rams the hero stops to measure their distance.</summary>
    private static readonly int mStoppedRams = GetIntFromEnvironment("KESTRUN_TIMES", defaultValue: 12);

    /// <summary>
    /// The results by name. Each may differ by its tolerance, because some depend on chance, and others reach an online client later.
    /// </summary>
    private readonly Dictionary<string, (float Value, float Tolerance)> mResults = [];
    /// <summary>Seconds of play.</summary>
    private float mNow;

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Own => Scene.GetHeroData()!;

    [Fact]
    public void The_valley_has_the_same_rules_in_single_player_as_online()
    {
        GlobalConstant.IS_NETWORK = false;
        PlayAndMeasure();
        Dictionary<string, (float Value, float Tolerance)> singlePlayerResults = mResults.ToDictionary();

        mResults.Clear();
        QuitAndRestart();
        GlobalConstant.IS_NETWORK = true;
        PlayAndMeasure();

        Assert.Equal(singlePlayerResults.Keys, mResults.Keys);
        Assert.Multiple([.. singlePlayerResults.Select(result => (Action)(() => AssertSame(result.Key, result.Value)))]);

        void AssertSame(string name, (float Value, float Tolerance) singlePlayer)
        {
            float online = mResults[name].Value;
            Assert.True(Math.Abs(singlePlayer.Value - online) <= singlePlayer.Tolerance,
                $"{name}: {singlePlayer.Value} in single-player, {online} online");
        }
    }

    /// <summary>The hero's kestrel brings the item.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_wearable_item_that_the_hero_leaves_behind_follows_to_the_next_place(bool isOnline)
    {
        // A hero of level 1 has a health of 1000, and the hat of a mossram adds 50.
        const long HEALTH_WITH_HAT = 1050;
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter();
        (HeroEntity hero, FightData ram) = WaitForHeroAndRam();
        AttackUntil(hero, ram, () => ram.isDead, "the ram's fall");
        DropData hat = WaitForDrop();

        RequestPlaceChange(HOLLOW);
        WaitForPlace(HOLLOW);
        Until(() => HintText?.Contains("kestrel has brought") == true, "the news");
        Assert.Contains((int)hat.coreData.configID, Own.coreData.magicalList!);

        // A hero enters each place with its full health. From now on, this includes the health that the hat adds.
        RequestPlaceChange(VALLEY);
        WaitForPlace(VALLEY);
        Assert.Equal(HEALTH_WITH_HAT, Own.propertyData.GetLongProp(PropDefine.hp));
        Assert.Equal(HEALTH_WITH_HAT, Own.propertyData.GetLongProp(PropDefine.hpMax));
    }

    protected override void OnStep(float seconds)
    {
        base.OnStep(seconds);
        mNow += seconds;
    }

    /// <summary>Plays through the valley, and adds what it measures on the way to <see cref="mResults"/>.</summary>
    private void PlayAndMeasure()
    {
        StartGame();
        LogInAndEnter();
        (HeroEntity hero, FightData ram) = WaitForHeroAndRam();
        StopWalkingRams(hero);
        FightAndFlee(hero, ram);
        DefeatAndTakeDrop(hero, ram);
        LeaveDropsToThieves(hero);
        UseStone();
    }

    private (HeroEntity Hero, FightData Ram) WaitForHeroAndRam()
    {
        HeroEntity? hero = null;
        FightData? ram = null;
        Until(() =>
        {
            hero = Scene.GetObjectById<HeroEntity>(Own.id);
            if (hero is not null)
                ram = FindRamAtHome();
            return ram is not null;
        }, "a ram");
        return (hero!, ram!);
    }

    private DropData WaitForDrop()
    {
        DropData? drop = null;
        Until(() =>
        {
            drop = FindNearby<DropData>().FirstOrDefault();
            return drop is not null;
        }, "what the ram leaves behind");
        return drop!;
    }

    /// <summary>
    /// Puts the hero in the way of rams that have just begun to walk, and measures how near they come. Rams that hurry aren't counted:
    /// the hero has startled them.
    /// </summary>
    private void StopWalkingRams(HeroEntity hero)
    {
        // Metres after which the ram's direction is clear, and the greatest speed of a ram that wasn't startled.
        const float MIN_WALK = 0.3f, MAX_CALM_SPEED = 2;
        const float MIN_DISTANCE = 0.6f;
        Vector3 start = hero.position;
        float smallestDistance = float.MaxValue, sumOfDistances = 0;
        int stoppedRams = 0;
        while (stoppedRams < mStoppedRams)
        {
            MonsterEntity? ram = null;
            Until(() =>
            {
                ram = GetRams().FirstOrDefault(IsWalkingCalmly);
                return ram is not null;
            }, "a ram that begins to walk");
            Vector3 ramStart = GetServerPosition(ram!);
            Until(() => Vector3.Distance(ramStart, GetServerPosition(ram!)) > MIN_WALK, "the ram's direction");

            Vector3 direction = (GetServerPosition(ram!) - ramStart) with { Y = 0 };
            float distance = stoppedRams % 2 == 0 ? 1.7f : 0.9f;
            Vector3 target = GetServerPosition(ram!) + distance * Vector3.Normalize(direction);
            MoveHero(hero, target);
            // If there is no ground, the hero stands somewhere else, maybe even inside the ram. That doesn't count.
            bool isInTheWay = ((hero.position - target) with { Y = 0 }).Length() < 0.1f;
            Until(() =>
            {
                distance = Math.Min(distance, ((GetServerPosition(ram!) - hero.position) with { Y = 0 }).Length());
                return !ram!.IsStateOn(State.RUN);
            }, "the end of the ram's walk");
            if (!isInTheWay)
                continue;
            stoppedRams++;
            smallestDistance = Math.Min(distance, smallestDistance);
            sumOfDistances += distance;
        }
        Assert.True(smallestDistance > MIN_DISTANCE, $"A ram comes as near as {smallestDistance} m.");
        AddResult("metres between the hero and passing rams", sumOfDistances / mStoppedRams, tolerance: 0.5f);
        MoveHero(hero, start);

        // Online, the client shows the ram a step behind, and more on a busy machine.
        Vector3 GetServerPosition(MonsterEntity monster)
        {
            Vector3 position = monster.position;
            if (GlobalConstant.IS_NETWORK)
                ChangeServerWorld(world => position = world.StartPlace.Find(monster.id)!.Position);
            return position;
        }

        static bool IsWalkingCalmly(MonsterEntity monster) => monster.IsStateOn(State.RUN) &&
            Scene.GetEntityData(monster.id)!.coreProp.GetFloatProp(PropDefine.speed, true) < MAX_CALM_SPEED;

        static IEnumerable<MonsterEntity> GetRams() => FindNearby<MonsterData>()
            .Where(monster => monster.coreData.configID == MOSSRAM)
            .Select(monster => Scene.GetObjectById<MonsterEntity>(monster.id)).OfType<MonsterEntity>();
    }

    /// <summary>Puts the hero somewhere at once, also on the server.</summary>
    private void MoveHero(HeroEntity hero, Vector3 position)
    {
        hero.UpdateToPoint(position);
        position = hero.position;
        if (GlobalConstant.IS_NETWORK)
            ChangeServerWorld(world => world.PlayerHeroes.Single().Position = position);
        Step();
    }

    /// <summary>Hits a ram a few times, and then runs away. Measures how the ram fights, follows and recovers.</summary>
    private void FightAndFlee(HeroEntity hero, FightData ram)
    {
        AttackUntil(hero, ram, () => GetHealthShare(ram) < 1, "the first hit");
        float hitTime = mNow;
        MonsterEntity ramEntity = Scene.GetObjectById<MonsterEntity>(ram.id)!;
        AttackUntil(hero, ram, () => ramEntity.IsStateOn(State.SKILL), "the ram's attack");
        AddResult("seconds until a ram fights back", mNow - hitTime, tolerance: 0.4f);
        float attackTime = mNow;
        Until(() => !ramEntity.IsStateOn(State.SKILL), "the end of the attack");
        Until(() => ramEntity.IsStateOn(State.SKILL), "the ram's next attack");
        AddResult("seconds between two attacks", mNow - attackTime, tolerance: 0.6f);
        AttackUntil(hero, ram, () => GetHealthShare(ram) < 0.8f, "a hurt ram");

        float greatestDistance = 0;
        Until(() =>
        {
            // An attack of the ram can stop the hero.
            if (hero.IsStateOn(State.STAND))
                hero.MoveToPoint(mFarAway, isForce: false, isIngroneObstruct: false);
            greatestDistance = Math.Max(greatestDistance, GetDistanceFromHome(ram));
            return GetDistanceFromHome(ram) < greatestDistance - 3;
        }, "the ram's way home");
        AddResult("metres to which a ram follows", greatestDistance, tolerance: 2);

        Until(() => GetDistanceFromHome(ram) < 6, "the ram's home");
        WaitUntilStill(ramEntity);
        StandInsideRam(hero, ramEntity);
        float startOfRest = mNow, healthShare = GetHealthShare(ram);
        Until(() => ram.coreProp.GetLongProp(PropDefine.fightState) == 0, "the end of the fight");
        AddResult("seconds until the fight ends", mNow - startOfRest, tolerance: 1.5f);
        Until(() => GetHealthShare(ram) > healthShare, "the ram's recovery");
        // In single-player, the recovery begins a second after the end of the fight, and online at the same time.
        AddResult("seconds until a ram recovers", mNow - startOfRest, tolerance: 2.5f);
        AddResult("the share of its health that a ram regains at a time", GetHealthShare(ram) - healthShare, tolerance: 0.01f);
    }

    /// <summary>Puts the hero where the ram stands. The ram must step aside.</summary>
    private void StandInsideRam(HeroEntity hero, MonsterEntity ram)
    {
        Vector3 position = ram.position;
        float startTime = mNow;
        MoveHero(hero, position);
        Until(() => Vector3.Distance(ram.position, position) > 1, "the ram to step aside");
        AddResult("seconds until a ram has stepped aside", mNow - startTime, tolerance: 0.5f);
        MoveHero(hero, mFarAway);
        WaitUntilStill(ram);
    }

    /// <summary>
    /// Waits until a monster stays where it is. Its state doesn't say that: outside the camera's view it is always "stand".
    /// </summary>
    private void WaitUntilStill(MonsterEntity monster)
    {
        const int STILL_FRAMES = 5;
        Vector3 last = default;
        int frames = 0;
        Until(() =>
        {
            frames = monster.position == last ? frames + 1 : 0;
            last = monster.position;
            return frames == STILL_FRAMES;
        }, "the ram to stand still");
    }

    private void DefeatAndTakeDrop(HeroEntity hero, FightData ram)
    {
        AttackUntil(hero, ram, () => ram.isDead, "the ram's fall");
        DropData drop = WaitForDrop();
        AddResult("the item that the first ram leaves behind", drop.coreData.configID, tolerance: 0);
        HeroControl.RunScript($"require('play.task').approach(require('entities').all[{drop.id}])");
        Until(() => Own.coreData.magicalList?.Any(item => item == drop.coreData.configID) == true, "the item on the hero");
        AddResult("the experience for a ram", Own.propertyData.GetLongProp("exp"), tolerance: 0);
    }

    /// <summary>Defeats two more rams, and leaves their items to the thieves of the valley.</summary>
    private void LeaveDropsToThieves(HeroEntity hero)
    {
        // "stolen" contains the IDs of all stolen items in one number. The items 6 and 14 result in 614.
        HeroControl.RunScript(
            "stolen = 0 require('server').listen('Stolen', function(event) stolen = stolen * 100 + event.itemId end)");
        for (int number = 2; number <= 3; number++)
        {
            // With bad luck, the hero would not survive three fights in a row.
            Own.coreProp.SetProp(PropDefine.hp, Own.propertyData.GetLongProp(PropDefine.hpMax));
            if (GlobalConstant.IS_NETWORK)
                ChangeServerWorld(world => world.PlayerHeroes.Single().Heal());
            FightData ram = FindNearby<MonsterData>().Where(monster => monster.coreData.configID == MOSSRAM && !monster.isDead)
                .MinBy(monster => Vector3.Distance(monster.coreData.position, hero.position))!;
            AttackUntil(hero, ram, () => ram.isDead, $"the fall of ram {number}");
            Step(30);
            using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
            float stolenItems = Convert.ToSingle(globals["stolen"], CultureInfo.InvariantCulture);
            AddResult($"the items stolen after ram {number}", stolenItems, tolerance: 0);
        }
    }

    private void AttackUntil(HeroEntity hero, FightData ram, Func<bool> condition, string what) => Until(() =>
    {
        Attack(hero, ram);
        return condition();
    }, what);

    /// <summary>Uses the stone that gives buffs several times, and counts the hero's buffs after each.</summary>
    private void UseStone()
    {
        int lastBuff = 0;
        for (int use = 1; use <= 6; use++)
        {
            HeroControl.RunScript("""
                local entities, near = require("entities"), nil
                for _, entity in pairs(entities.all) do
                    local own = entities.getHero()
                    if entity.kind == entities.DOODAD and entity.row == 2 and
                        (not near or entities.getDistance(own, entity) < entities.getDistance(own, near)) then near = entity end
                end
                require("play.task").approach(near)
                """);
            int previousBuff = lastBuff;
            Until(() =>
            {
                lastBuff = mStoneBuffs.FirstOrDefault(buff => buff != previousBuff && Own.buffData.IsHaveBuff(buff, 0));
                return lastBuff != 0;
            }, "another buff");
            Step(30);
            AddResult($"buffs after use {use} of the stone", mStoneBuffs.Count(buff => Own.buffData.IsHaveBuff(buff, 0)), tolerance: 0);
        }
    }

    private void AddResult(string name, float value, float tolerance) => mResults.Add(name, (value, tolerance));

    private static FightData? FindRamAtHome() => FindNearby<MonsterData>()
        .Where(monster => monster.coreData.configID == MOSSRAM && GetDistanceFromHome(monster) < 4).MinBy(GetDistanceFromHome);

    private static float GetDistanceFromHome(EntityData entity) => ((entity.coreData.position - mRamHome) with { Y = 0 }).Length();

    private static float GetHealthShare(FightData fighter) =>
        (float)fighter.propertyData.GetLongProp(PropDefine.hp) / fighter.propertyData.GetLongProp(PropDefine.hpMax);
}

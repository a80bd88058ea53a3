using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Lua;

namespace Kestrun.Journeys;

/// <summary>
/// The valley's rules stand twice: in the server, and in scripts for who plays alone. Here somebody does the same both ways, and
/// the same must come of it.
/// </summary>
public sealed class SameRulesJourney : GameJourney
{
    private const int MOSSRAM = 21;
    private static readonly Vector3 mHome = new(6, 0, 12), mFarAway = new(-16, 0, 3);
    private static readonly int[] mBlessings = [101, 102, 103, 104, 105];

    private static readonly int mTimes = GetIntFromEnvironment("KESTRUN_TIMES", 12);

    /// <summary>What came of each deed, and by how much it may differ: some of it is chance, and some takes its time to be heard.</summary>
    private readonly Dictionary<string, (float Value, float Chance)> mOutcome = [];
    private float mNow;

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Own => Scene.GetHeroData()!;

    [Fact]
    public void Who_plays_alone_meets_the_same_valley_as_all_others()
    {
        GlobalConstant.IS_NETWORK = false;
        Play();
        var alone = mOutcome.ToDictionary();
        mOutcome.Clear();
        QuitAndRestart();
        GlobalConstant.IS_NETWORK = true;
        Play();
        Assert.Equal(alone.Keys, mOutcome.Keys);
        Assert.Multiple([.. alone.Select(one => (Action)(() => Assert.True(
            Math.Abs(one.Value.Value - mOutcome[one.Key].Value) <= one.Value.Chance,
            $"{one.Key}: {one.Value.Value} alone, {mOutcome[one.Key].Value} online")))]);
    }

    /// <summary>He reads it, too, once he is there.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void What_somebody_can_wear_and_leaves_lying_comes_after_him(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter();
        HeroEntity? hero = null;
        FightData? ram = null;
        Until(() => (hero = Scene.GetObjectById<HeroEntity>(Own.id)) is not null && (ram = FindRam()) is not null, "a ram");
        Strike(hero!, ram!, () => ram!.isDead, "its fall");
        DropData? hat = null;
        Until(() => (hat = FindNearby<DropData>().FirstOrDefault()) is not null, "what it leaves");
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        WaitForPlace(HOLLOW);
        Until(() => SceneObject.Find("Hints/hint/panel/text").OrNull()?.GetComponent<Text>()!.Value.Contains("kestrel has brought") == true,
            "the news");
        Assert.Contains((int)hat!.coreData.configID, Own.coreData.magicalList!);
        // All the life that it gives him he has, wherever he comes.
        KxLuaHelper.DoSchemeChangeScene(VALLEY, 0, 0, 0, 0);
        WaitForPlace(VALLEY);
        PropData strength = Own.propertyData;
        Assert.Equal((1050, 1050), (strength.GetLongProp(PropDefine.hp), strength.GetLongProp(PropDefine.hpMax)));
    }

    protected override void OnStep(float seconds)
    {
        base.OnStep(seconds);
        mNow += seconds;
    }

    private void Play()
    {
        StartGame();
        LogInAndEnter();
        HeroEntity? hero = null;
        FightData? ram = null;
        Until(() => (hero = Scene.GetObjectById<HeroEntity>(Own.id)) is not null && (ram = FindRam()) is not null, "a ram");
        StandInTheWay(hero!);
        Provoke(hero!, ram!);
        Defeat(hero!, ram!);
        LoseToThieves(hero!);
        TouchStones();
    }

    /// <summary>
    /// He steps before rams that have set out, whichever goes by itself. One that he has startled is faster.
    /// </summary>
    private void StandInTheWay(HeroEntity hero)
    {
        const float SEEN = 0.3f, STROLL = 2;
        Vector3 home = hero.position;
        float nearest = float.MaxValue, sum = 0;
        for (int i = 0; i < mTimes;)
        {
            MonsterEntity? ram = null;
            Until(() => (ram = Rams().FirstOrDefault(IsStrolling)) is not null, "a ram that sets out");
            Vector3 start = Locate(ram!);
            Until(() => Vector3.Distance(start, Locate(ram!)) > SEEN, "its direction");
            Vector3 way = (Locate(ram!) - start) with { Y = 0 };
            float before = i % 2 == 0 ? 1.7f : 0.9f, near = before;
            Vector3 place = Locate(ram!) + before * Vector3.Normalize(way);
            Stand(hero, place);
            // Where there is no ground he stands elsewhere, and maybe in the ram.
            bool isThere = ((hero.position - place) with { Y = 0 }).Length() < 0.1f;
            Until(() =>
            {
                near = Math.Min(near, ((Locate(ram!) - hero.position) with { Y = 0 }).Length());
                return !ram!.IsStateOn(State.RUN);
            }, "its end");
            if (!isThere)
                continue;
            i++;
            (nearest, sum) = (Math.Min(near, nearest), sum + near);
        }
        Assert.True(nearest > 0.6f, $"A ram comes as near as {nearest} m.");
        Note("metres from him by which rams pass", sum / mTimes, 0.5f);
        Stand(hero, home);

        // Online it is a step farther than he sees, and a busy machine's news are late.
        Vector3 Locate(MonsterEntity beast)
        {
            Vector3 place = beast.position;
            if (GlobalConstant.IS_NETWORK)
                ChangeServerWorld(world => place = world.StartPlace.Find(beast.id)!.Position);
            return place;
        }

        static bool IsStrolling(MonsterEntity beast) => beast.IsStateOn(State.RUN) &&
            Scene.GetEntityData(beast.id)!.coreProp.GetFloatProp(PropDefine.speed, true) < STROLL;

        static IEnumerable<MonsterEntity> Rams() => FindNearby<MonsterData>().Where(beast => beast.coreData.configID == MOSSRAM)
            .Select(beast => Scene.GetObjectById<MonsterEntity>(beast.id)).OfType<MonsterEntity>();
    }

    /// <summary>At once, for everybody.</summary>
    private void Stand(HeroEntity hero, Vector3 place)
    {
        hero.UpdateToPoint(place);
        place = hero.position;
        if (GlobalConstant.IS_NETWORK)
            ChangeServerWorld(world => world.PlayerHeroes.Single().Position = place);
        Step();
    }

    /// <summary>A few blows, and then he runs as far as he can.</summary>
    private void Provoke(HeroEntity hero, FightData ram)
    {
        Strike(hero, ram, () => LifeOf(ram) < 1, "a blow");
        float struck = mNow, farthest = 0;
        MonsterEntity beast = Scene.GetObjectById<MonsterEntity>(ram.id)!;
        Strike(hero, ram, () => beast.IsStateOn(State.SKILL), "its answer");
        Note("seconds until a ram answers", mNow - struck, 0.4f);
        float answered = mNow;
        Until(() => !beast.IsStateOn(State.SKILL), "the end of that");
        Until(() => beast.IsStateOn(State.SKILL), "its next blow");
        Note("seconds from one of its blows to the next", mNow - answered, 0.6f);
        Strike(hero, ram, () => LifeOf(ram) < 0.8f, "wounds");

        Until(() =>
        {
            // A blow may stop him.
            if (hero.IsStateOn(State.STAND))
                hero.MoveToPoint(mFarAway, false, false);
            farthest = Math.Max(farthest, Away(ram));
            return Away(ram) < farthest - 3;
        }, "its way home");
        Note("metres to which it follows", farthest, 2);
        Until(() => Away(ram) < 6, "its home");
        UntilAtRest(beast);
        StepInto(hero, beast);
        float home = mNow, life = LifeOf(ram);
        Until(() => ram.coreProp.GetLongProp(PropDefine.fightState) == 0, "its peace");
        Note("seconds until it is calm", mNow - home, 1.5f);
        Until(() => LifeOf(ram) > life, "its recovery");
        // Alone, the first of its life comes back a second after the peace, online with it.
        Note("seconds until it recovers", mNow - home, 2.5f);
        Note("the part of its life that it gets back at a time", LifeOf(ram) - life, 0.01f);
    }

    /// <summary>It is still upset, and comes free all the same.</summary>
    private void StepInto(HeroEntity hero, MonsterEntity beast)
    {
        Vector3 place = beast.position;
        float now = mNow;
        Stand(hero, place);
        Until(() => Vector3.Distance(beast.position, place) > 1, "its way out of him");
        Note("seconds until it comes out of him", mNow - now, 0.5f);
        Stand(hero, mFarAway);
        UntilAtRest(beast);
    }

    /// <summary>Whom nobody sees has no steps to show, and seems to stand all along its way.</summary>
    private void UntilAtRest(MonsterEntity beast)
    {
        const int STILL = 5;
        Vector3 last = default;
        int frames = 0;
        Until(() =>
        {
            frames = beast.position == last ? frames + 1 : 0;
            last = beast.position;
            return frames == STILL;
        }, "its rest");
    }

    private void Defeat(HeroEntity hero, FightData ram)
    {
        Strike(hero, ram, () => ram.isDead, "its fall");
        DropData? thing = null;
        Until(() => (thing = FindNearby<DropData>().FirstOrDefault()) is not null, "what it leaves");
        Note("what it leaves", thing!.coreData.configID, 0);
        Run($"require('play.task').approach(require('entities').all[{thing.id}])");
        Until(() => Own.coreData.magicalList?.Any(item => item == thing.coreData.configID) == true, "it on his head");
        Note("what a victory brings", Own.propertyData.GetLongProp("exp"), 0);
    }

    /// <summary>Two more rams fall, and somebody takes what the last one leaves.</summary>
    private void LoseToThieves(HeroEntity hero)
    {
        Run("stolen = 0 require('server').listen('Stolen', function(told) stolen = stolen * 100 + told.itemId end)");
        for (int i = 2; i <= 3; i++)
        {
            // With some bad luck the blows of three in a row are too much for him.
            Own.coreProp.SetProp(PropDefine.hp, Own.propertyData.GetLongProp(PropDefine.hpMax));
            if (GlobalConstant.IS_NETWORK)
                ChangeServerWorld(world => world.PlayerHeroes.Single().Heal());
            FightData ram = FindNearby<MonsterData>().Where(beast => beast.coreData.configID == MOSSRAM && !beast.isDead)
                .MinBy(beast => Vector3.Distance(beast.coreData.position, hero.position))!;
            Strike(hero, ram, () => ram.isDead, $"the fall of ram {i}");
            Step(30);
            using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
            Note($"what is stolen after ram {i}", Convert.ToSingle(globals["stolen"], CultureInfo.InvariantCulture), 0);
        }
    }

    private void Strike(HeroEntity hero, FightData ram, Func<bool> isDone, string what) => Until(() =>
    {
        Attack(hero, ram);
        return isDone();
    }, what);

    private void TouchStones()
    {
        int last = 0;
        for (int i = 1; i <= 6; i++)
        {
            Run("""
                local entities, near = require("entities"), nil
                for _, entity in pairs(entities.all) do
                    local own = entities.getHero()
                    if entity.kind == entities.DOODAD and entity.row == 2 and
                        (not near or entities.getDistance(own, entity) < entities.getDistance(own, near)) then near = entity end
                end
                require("play.task").approach(near)
                """);
            int before = last;
            Until(() => (last = mBlessings.FirstOrDefault(blessing => blessing != before && Own.buffData.IsHaveBuff(blessing, 0))) != 0,
                "another blessing");
            Step(30);
            Note($"blessings after touch {i}", mBlessings.Count(blessing => Own.buffData.IsHaveBuff(blessing, 0)), 0);
        }
    }

    private void Note(string what, float value, float chance) => mOutcome.Add(what, (value, chance));

    private static void Run(string script) => HeroControl.RunScript(script);

    private static FightData? FindRam() =>
        FindNearby<MonsterData>().Where(beast => beast.coreData.configID == MOSSRAM && Away(beast) < 4).MinBy(Away);

    private static float Away(EntityData being) => ((being.coreData.position - mHome) with { Y = 0 }).Length();

    private static float LifeOf(FightData fighter) =>
        (float)fighter.propertyData.GetLongProp(PropDefine.hp) / fighter.propertyData.GetLongProp(PropDefine.hpMax);
}

using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>
/// Fights between the ridge and the meadow below it. An archer shoots over the edge, and a dancer has to walk down to the monster.
/// </summary>
public sealed class RidgeJourney : GameJourney
{
    private const int DANCER = 1, ARCHER = 2;
    /// <summary>The row of the table "doodad".</summary>
    private const int KITE = 4;
    /// <summary>Frames in which a hero takes a few steps and an arrow reaches its target.</summary>
    private const int ATTACK_TIME = 90;
    /// <summary>A hero that has moved by fewer metres than this has only taken a few steps to attack.</summary>
    private const float MAX_STEP_DISTANCE = 5;
    /// <summary>A hero that is higher than this is still on the ridge.</summary>
    private const float RIDGE_HEIGHT = 2;
    private const float MEADOW_HEIGHT = 0.1f;
    /// <summary>A position at the edge of the ridge. The meadow is to the west of it.</summary>
    private static readonly Vector3 mEdge = new(15.4f, 3.2f, 2.1f);
    private static readonly Vector3 mWest = -Vector3.UnitX;

    private static SceneManager Scene => GlobalContext.sceneManager;

    /// <param name="metresToRam">How far the ram is from the hero.</param>
    /// <param name="metresToEdge">How far the edge of the ridge is from the hero.</param>
    [Theory]
    [InlineData(5, 0)]
    [InlineData(11, 0)]
    [InlineData(14, 0)]
    // The hero may take a few steps to the edge, from which the ram is within its range.
    [InlineData(17, 4)]
    public void An_archer_on_the_ridge_hits_a_clicked_ram_on_the_meadow(float metresToRam, float metresToEdge)
    {
        HeroControl control = EnterRidge(ARCHER, metresToRam, metresToEdge);

        bool isHit = IsRamHitBy(control, () => HeroControl.Click(control.NearRam));

        Assert.True(isHit);
        Assert.True(HasHeroStayed(metresToEdge));
    }

    /// <param name="metresToRam">A distance that the skill reaches.</param>
    [Theory]
    [InlineData(Key.D1, 11)]
    [InlineData(Key.D2, 14)]
    [InlineData(Key.D3, 12)]
    public void An_archer_on_the_ridge_hits_a_ram_on_the_meadow_with_three_skills(Key skill, float metresToRam)
    {
        HeroControl control = EnterRidge(ARCHER, metresToRam);

        bool isHit = IsRamHitBy(control, () => control.TapKey(skill));

        Assert.True(isHit);
        Assert.True(HasHeroStayed());
    }

    [Fact]
    public void An_archer_doesnt_leave_the_ridge_to_use_a_skill_that_doesnt_reach_the_meadow()
    {
        const Key SHORT_SKILL = Key.D4;
        HeroControl control = EnterRidge(ARCHER, metresToRam: 11);
        // After this hit, the ram is the hero's target.
        Assert.True(IsRamHitBy(control, () => HeroControl.Click(control.NearRam)));

        bool isHit = IsRamHitBy(control, () => control.TapKey(SHORT_SKILL));

        Assert.False(isHit);
        Assert.True(HasHeroStayed());
    }

    [Fact]
    public void A_dancer_walks_down_from_the_ridge_to_a_clicked_ram()
    {
        HeroControl control = EnterRidge(DANCER, metresToRam: 11);

        bool isHit = IsRamHitBy(control, () => HeroControl.Click(control.NearRam));

        // An archer would have hit the ram from the ridge by now, but the dancer is still on its way.
        Assert.False(isHit);
        Assert.False(HasHeroStayed());
    }

    /// <summary>Puts a hero on the ridge and a ram on the meadow to the west of it.</summary>
    private HeroControl EnterRidge(int calling, float metresToRam, float metresToEdge = 0)
    {
        HeroControl control = EnterSinglePlayer(calling);
        control.MoveRamsAway();
        Vector3 start = mEdge - metresToEdge * mWest;
        HeroControl.Hero.UpdateToPoint(start);
        Scene.GetObjectById<MonsterEntity>(control.NearRam)!.UpdateToPoint((start + metresToRam * mWest) with { Y = MEADOW_HEIGHT });
        HeroControl.TurnCamera(270);
        control.Step(ATTACK_TIME);
        return control;
    }

    /// <summary>Starts an attack, and returns whether the ram loses health soon after it.</summary>
    private static bool IsRamHitBy(HeroControl control, Action attack)
    {
        PropData ramProps = Scene.GetEntityData(control.NearRam)!.coreProp;
        long health = ramProps.GetLongProp(PropDefine.hp);
        attack();
        for (int frame = 0; frame < ATTACK_TIME; frame++)
        {
            control.Step(1);
            if (ramProps.GetLongProp(PropDefine.hp) < health)
                return true;
            // The ram may regain health.
            health = ramProps.GetLongProp(PropDefine.hp);
        }
        return false;
    }

    /// <summary>Returns whether the hero is still where <see cref="EnterRidge"/> has put it, except for a few steps.</summary>
    private static bool HasHeroStayed(float metresToEdge = 0) =>
        Vector3.Distance(mEdge - metresToEdge * mWest, HeroControl.Hero.position) < MAX_STEP_DISTANCE;

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_arrow_flies_down_or_up_to_its_target(bool isHeroOnRidge)
    {
        HeroControl control = EnterSinglePlayer(ARCHER);
        control.MoveRamsAway();
        Vector3 onRidge = mEdge - 2 * mWest, onMeadow = (mEdge + 8 * mWest) with { Y = MEADOW_HEIGHT };
        Vector3 start = isHeroOnRidge ? onRidge : onMeadow;
        HeroControl.Hero.UpdateToPoint(start);
        MonsterEntity ram = Scene.GetObjectById<MonsterEntity>(control.NearRam)!;
        ram.UpdateToPoint(isHeroOnRidge ? onMeadow : onRidge);

        float arrowDistance = ShootAndMeasureDistance(control, ram);

        // If the arrow flew horizontally, it would miss the ram by the height of the ridge, some 3 metres.
        Assert.InRange(arrowDistance, 0, 1.5f);
        Assert.True(Vector3.Distance(start, HeroControl.Hero.position) < MAX_STEP_DISTANCE, "The hero has walked to the ram.");
    }

    /// <summary>Shoots an arrow at a ram, and waits for the hit.</summary>
    /// <returns>The smallest distance between the arrow and the middle of the ram's body.</returns>
    private static float ShootAndMeasureDistance(HeroControl control, MonsterEntity ram)
    {
        PropData ramProps = Scene.GetEntityData(ram.id)!.coreProp;
        long health = ramProps.GetLongProp(PropDefine.hp);
        long arrowId = 0;
        Listeners<KxEventType> events = EventDispatcher.CreateListeners();
        events.Listen(KxEventType.OnRoleCreate, (long id) => arrowId = id);

        HeroControl.Click(ram.id);
        float minDistance = float.MaxValue;
        control.Until(() =>
        {
            BulletEntity? arrow = Scene.GetObjectById<BulletEntity>(arrowId);
            if (arrow is not null)
                minDistance = Math.Min(minDistance, Vector3.Distance(arrow.position, ram.position + Vector3.UnitY));
            return ramProps.GetLongProp(PropDefine.hp) < health;
        }, "the hit");

        events.RemoveAll();
        return minDistance;
    }

    /// <summary>The hero attacks one of the rams that live below the ridge.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_archer_stays_on_the_ridge_to_attack_online_and_in_single_player(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter(calling: ARCHER);
        WaitForHero();
        FlyToRidge();
        HeroControl.Click(mEdge);
        MonsterData ram = WaitForNearestRam();

        long health = ram.propertyData.GetLongProp(PropDefine.hp);
        HeroControl.Click(ram.id);
        Until(() => ram.propertyData.GetLongProp(PropDefine.hp) < health || HeroControl.Hero.position.Y < RIDGE_HEIGHT, "the hit");

        Assert.True(HeroControl.Hero.position.Y > RIDGE_HEIGHT, $"The hero goes down to {ram.coreData.position}.");
    }

    /// <summary>Uses the kite that takes heroes up to the ridge.</summary>
    private void FlyToRidge()
    {
        // The client knows the kite only when the hero is near it.
        HeroControl.Click(HeroControl.Meadow);
        DoodadData? kite = null;
        Until(() =>
        {
            kite = FindNearby<DoodadData>().FirstOrDefault(doodad => doodad.coreData.configID == KITE);
            return kite is not null;
        }, "the kite");

        HeroControl.Click(kite!.id);
        Until(() => HeroControl.Hero.position.Y > 2.5f && HeroControl.State == State.STAND, "the ridge");
    }

    private MonsterData WaitForNearestRam()
    {
        MonsterData? ram = null;
        Until(() =>
        {
            ram = FindNearby<MonsterData>().Where(monster => monster.coreData.configID == HeroControl.MOSSRAM)
                .MinBy(monster => Vector3.Distance(monster.coreData.position, HeroControl.Hero.position));
            return ram is not null;
        }, "a ram");
        return ram!;
    }
}

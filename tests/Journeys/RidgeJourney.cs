using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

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
    private const float MAX_STEPS = 5;
    private const float RIDGE_HEIGHT = 2;
    /// <summary>A position at the edge of the ridge. The meadow is to the west of it.</summary>
    private static readonly Vector3 mEdge = new(15.4f, 3.2f, 2.1f);
    private static readonly Vector3 mWest = -Vector3.UnitX;

    /// <param name="key">The key of the skill, or null for a click on the ram.</param>
    /// <param name="distanceToRam">Metres from the hero, to the west.</param>
    /// <param name="distanceToEdge">Metres from the hero, to the west.</param>
    [Theory]
    [InlineData(ARCHER, null, 5, 0, true)]
    [InlineData(ARCHER, null, 11, 0, true)]
    [InlineData(ARCHER, null, 14, 0, true)]
    [InlineData(ARCHER, null, 17, 4, true)]
    [InlineData(ARCHER, Key.D1, 11, 0, true)]
    [InlineData(ARCHER, Key.D2, 14, 0, true)]
    [InlineData(ARCHER, Key.D3, 12, 0, true)]
    [InlineData(ARCHER, Key.D4, 11, 0, false)]
    [InlineData(DANCER, null, 11, 0, false)]
    public void Only_an_archer_within_range_hits_a_ram_below_the_ridge_from_there(
        int calling, Key? key, float distanceToRam, float distanceToEdge, bool isHitExpected)
    {
        HeroControl control = EnterSinglePlayer(calling);
        control.MoveRamsAway();
        Vector3 start = mEdge - distanceToEdge * mWest;
        HeroControl.Hero.UpdateToPoint(start);
        MonsterEntity ram = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(control.NearRam)!;
        ram.UpdateToPoint((start + distanceToRam * mWest) with { Y = 0.1f });
        HeroControl.TurnCamera(270);
        control.Step(ATTACK_TIME);
        // The fourth skill doesn't reach so far. With a target that the hero has just hit, it must not make the hero walk there.
        if (key == Key.D4)
            Assert.True(AttackHits(null));

        Assert.Equal(isHitExpected, AttackHits(key));
        bool hasStayed = Vector3.Distance(start, HeroControl.Hero.position) < MAX_STEPS;
        Assert.Equal(calling == ARCHER, hasStayed);

        bool AttackHits(Key? skill)
        {
            PropData ramProps = GlobalContext.sceneManager.GetEntityData(ram.id)!.coreProp;
            long health = ramProps.GetLongProp(PropDefine.hp);
            if (skill is not null)
                control.TapKey(skill.Value);
            else
                HeroControl.Click(ram.id);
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
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_arrow_flies_down_or_up_to_its_target(bool isHeroOnRidge)
    {
        HeroControl control = EnterSinglePlayer(ARCHER);
        control.MoveRamsAway();
        Vector3 onRidge = mEdge - 2 * mWest, onMeadow = (mEdge + 8 * mWest) with { Y = 0.1f };
        Vector3 start = isHeroOnRidge ? onRidge : onMeadow;
        HeroControl.Hero.UpdateToPoint(start);
        MonsterEntity ram = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(control.NearRam)!;
        ram.UpdateToPoint(isHeroOnRidge ? onMeadow : onRidge);
        control.Step(ATTACK_TIME);
        PropData ramProps = GlobalContext.sceneManager.GetEntityData(ram.id)!.coreProp;
        long health = ramProps.GetLongProp(PropDefine.hp);
        long arrow = 0;
        Listeners<KxEventType> events = EventDispatcher.CreateListeners();
        events.Listen(KxEventType.OnRoleCreate, (long id) => arrow = id);

        HeroControl.Click(ram.id);
        float minDistance = float.MaxValue;
        control.Until(() =>
        {
            if (GlobalContext.sceneManager.GetObjectById<BulletEntity>(arrow) is { } bullet)
                minDistance = Math.Min(minDistance, Vector3.Distance(bullet.position, ram.position + Vector3.UnitY));
            return ramProps.GetLongProp(PropDefine.hp) < health;
        }, "the hit");
        events.RemoveAll();

        Assert.InRange(minDistance, 0, 1.5f);
        Assert.True(Vector3.Distance(start, HeroControl.Hero.position) < MAX_STEPS);
    }

    /// <summary>The hero flies up to the ridge by the kite, and attacks one of the rams that live below it.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_archer_attacks_from_the_ridge_online_and_in_single_player(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter(calling: ARCHER);
        WaitForHero();
        // From there, the client knows the kite.
        HeroControl.Click(new Vector3(4, 0, 5));
        DoodadData? kite = null;
        Until(() =>
        {
            kite = FindNearby<DoodadData>().FirstOrDefault(doodad => doodad.coreData.configID == KITE);
            return kite is not null;
        }, "the kite");
        HeroControl.Click(kite!.id);
        Until(() => HeroControl.Hero.position.Y > 2.5f && HeroControl.State == State.STAND, "the ridge");
        HeroControl.Click(mEdge);
        MonsterData? ram = null;
        Until(() =>
        {
            ram = FindNearby<MonsterData>().Where(monster => monster.coreData.configID == HeroControl.MOSSRAM)
                .MinBy(monster => Vector3.Distance(monster.coreData.position, HeroControl.Hero.position));
            return ram is not null;
        }, "a ram");

        long health = ram!.propertyData.GetLongProp(PropDefine.hp);
        HeroControl.Click(ram.id);
        Until(() => ram.propertyData.GetLongProp(PropDefine.hp) < health || HeroControl.Hero.position.Y < RIDGE_HEIGHT, "the hit");

        Assert.True(HeroControl.Hero.position.Y > RIDGE_HEIGHT, $"The hero goes down to {ram.coreData.position}.");
    }
}

using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Journeys;

/// <summary>Who strikes from afar does so over the ridge's edge; all others go round.</summary>
public sealed class RidgeJourney : GameJourney
{
    private const int DANCER = 1, ARCHER = 2, KITE = 4;
    /// <summary>Frames in which she takes a few steps and an arrow flies, and metres that are no more than that.</summary>
    private const int SOON = 90;
    private const float STEPS = 5;
    /// <summary>The ridge's edge, and the meadow before it.</summary>
    private static readonly Vector3 mEdge = new(15.4f, 3.2f, 2.1f), mWest = -Vector3.UnitX;

    /// <param name="before">Metres from where she stands to the ram, and from there to the edge.</param>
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
    public void Whoever_reaches_a_ram_from_the_ridge_strikes_it_from_there(int calling, Key? key, float before, float behind, bool isStruck)
    {
        HeroControl control = EnterSinglePlayer(calling);
        control.MoveRamsAway();
        Vector3 place = mEdge - behind * mWest;
        HeroControl.Hero.UpdateToPoint(place);
        MonsterEntity ram = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(control.NearRam)!;
        ram.UpdateToPoint((place + before * mWest) with { Y = 0.1f });
        HeroControl.TurnCamera(270);
        control.Step(SOON);
        // Whom she has just struck she means, also by a skill that doesn't reach there.
        if (key == Key.D4)
            Assert.True(IsStruck(null));
        Assert.Equal(isStruck, IsStruck(key));
        Assert.Equal(calling == ARCHER, Vector3.Distance(place, HeroControl.Hero.position) < STEPS);

        bool IsStruck(Key? pressed)
        {
            PropData its = GlobalContext.sceneManager.GetEntityData(ram.id)!.coreProp;
            long life = its.GetLongProp(PropDefine.hp);
            if (pressed is { } one)
                control.TapKey(one);
            else
                HeroControl.Click(ram.id);
            for (int frame = 0; frame < SOON; frame++)
            {
                control.Step(1);
                if (its.GetLongProp(PropDefine.hp) < life)
                    return true;
                // It recovers.
                life = its.GetLongProp(PropDefine.hp);
            }
            return false;
        }
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Her_arrow_flies_down_or_up_to_whom_it_meets(bool isAbove)
    {
        HeroControl control = EnterSinglePlayer(ARCHER);
        control.MoveRamsAway();
        Vector3 above = mEdge - 2 * mWest, below = (mEdge + 8 * mWest) with { Y = 0.1f }, place = isAbove ? above : below;
        HeroControl.Hero.UpdateToPoint(place);
        MonsterEntity ram = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(control.NearRam)!;
        ram.UpdateToPoint(isAbove ? below : above);
        control.Step(SOON);
        PropData its = GlobalContext.sceneManager.GetEntityData(ram.id)!.coreProp;
        long life = its.GetLongProp(PropDefine.hp), arrow = 0;
        float nearest = float.MaxValue;
        Listeners<KxEventType> events = EventDispatcher.CreateListeners();
        events.Listen(KxEventType.OnRoleCreate, (long id) => arrow = id);
        HeroControl.Click(ram.id);
        control.Until(() =>
        {
            if (GlobalContext.sceneManager.GetObjectById<BulletEntity>(arrow) is { } flying)
                nearest = Math.Min(nearest, Vector3.Distance(flying.position, ram.position + Vector3.UnitY));
            return its.GetLongProp(PropDefine.hp) < life;
        }, "her arrow");
        events.RemoveAll();
        Assert.InRange(nearest, 0, 1.5f);
        Assert.True(Vector3.Distance(place, HeroControl.Hero.position) < STEPS);
    }

    /// <summary>By the kite, and at a ram that lives there.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void She_does_so_alone_and_online(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter(calling: ARCHER);
        Until(() =>
            HeroControl.IsGameVisible && GlobalContext.sceneManager.GetObjectById<HeroEntity>(HeroControl.Data.id) is { isActive: true },
            "the hero");
        // Nearer to the kite.
        HeroControl.Click(new Vector3(4, 0, 5));
        DoodadData? kite = null;
        Until(() => (kite = FindNearby<DoodadData>().FirstOrDefault(thing => thing.coreData.configID == KITE)) is not null, "the kite");
        HeroControl.Click(kite!.id);
        Until(() => HeroControl.Hero.position.Y > 2.5f && HeroControl.State == State.STAND, "the ridge");
        HeroControl.Click(mEdge);
        MonsterData? ram = null;
        Until(() => (ram = FindNearby<MonsterData>().Where(beast => beast.coreData.configID == HeroControl.MOSSRAM)
            .MinBy(beast => Vector3.Distance(beast.coreData.position, HeroControl.Hero.position))) is not null, "a ram");
        long life = ram!.propertyData.GetLongProp(PropDefine.hp);
        HeroControl.Click(ram.id);
        Until(() => ram.propertyData.GetLongProp(PropDefine.hp) < life || HeroControl.Hero.position.Y < 2, "her arrow");
        Assert.True(HeroControl.Hero.position.Y > 2, $"She goes down to {ram.coreData.position}.");
    }
}

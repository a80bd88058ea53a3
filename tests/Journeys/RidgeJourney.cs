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
        Hands hands = EnterAlone(calling);
        hands.SendAway();
        Vector3 place = mEdge - behind * mWest;
        Hands.Hero.UpdateToPoint(place);
        MonsterEntity ram = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(hands.Near)!;
        ram.UpdateToPoint((place + before * mWest) with { Y = 0.1f });
        Hands.Look(270);
        hands.Frames(SOON);
        // Whom she has just struck she means, also by a skill that doesn't reach there.
        if (key == Key.D4)
            Assert.True(IsStruck(null));
        Assert.Equal(isStruck, IsStruck(key));
        Assert.Equal(calling == ARCHER, Vector3.Distance(place, Hands.Hero.position) < STEPS);

        bool IsStruck(Key? pressed)
        {
            PropData its = GlobalContext.sceneManager.GetEntityData(ram.id)!.coreProp;
            long life = its.GetLongProp(PropDefine.hp);
            if (pressed is { } one)
                hands.Tap(one);
            else
                Hands.Touch(ram.id);
            for (int frame = 0; frame < SOON; frame++)
            {
                hands.Frames(1);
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
        Hands hands = EnterAlone(ARCHER);
        hands.SendAway();
        Vector3 above = mEdge - 2 * mWest, below = (mEdge + 8 * mWest) with { Y = 0.1f }, place = isAbove ? above : below;
        Hands.Hero.UpdateToPoint(place);
        MonsterEntity ram = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(hands.Near)!;
        ram.UpdateToPoint(isAbove ? below : above);
        hands.Frames(SOON);
        PropData its = GlobalContext.sceneManager.GetEntityData(ram.id)!.coreProp;
        long life = its.GetLongProp(PropDefine.hp), arrow = 0;
        float nearest = float.MaxValue;
        Listeners<KxEventType> events = EventDispatcher.CreateListeners();
        events.Listen(KxEventType.OnRoleCreate, (long id) => arrow = id);
        Hands.Touch(ram.id);
        hands.Until(() =>
        {
            if (GlobalContext.sceneManager.GetObjectById<BulletEntity>(arrow) is { } flying)
                nearest = Math.Min(nearest, Vector3.Distance(flying.position, ram.position + Vector3.UnitY));
            return its.GetLongProp(PropDefine.hp) < life;
        }, "her arrow");
        events.RemoveAll();
        Assert.InRange(nearest, 0, 1.5f);
        Assert.True(Vector3.Distance(place, Hands.Hero.position) < STEPS);
    }

    /// <summary>By the kite, and at a ram that lives there.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void She_does_so_alone_and_online(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        Start();
        EnterFromLogin(calling: ARCHER);
        Until(() => Hands.IsOpen && GlobalContext.sceneManager.GetObjectById<HeroEntity>(Hands.Data.id) is { isActive: true }, "the hero");
        // Nearer to the kite.
        Hands.Touch(new Vector3(4, 0, 5));
        DoodadData? kite = null;
        Until(() => (kite = Around<DoodadData>().FirstOrDefault(thing => thing.coreData.configID == KITE)) is not null, "the kite");
        Hands.Touch(kite!.id);
        Until(() => Hands.Hero.position.Y > 2.5f && Hands.State == State.STAND, "the ridge");
        Hands.Touch(mEdge);
        MonsterData? ram = null;
        Until(() => (ram = Around<MonsterData>().Where(beast => beast.coreData.configID == Hands.MOSSRAM)
            .MinBy(beast => Vector3.Distance(beast.coreData.position, Hands.Hero.position))) is not null, "a ram");
        long life = ram!.propertyData.GetLongProp(PropDefine.hp);
        Hands.Touch(ram.id);
        Until(() => ram.propertyData.GetLongProp(PropDefine.hp) < life || Hands.Hero.position.Y < 2, "her arrow");
        Assert.True(Hands.Hero.position.Y > 2, $"She goes down to {ram.coreData.position}.");
    }
}

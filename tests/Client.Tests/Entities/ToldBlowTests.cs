using System.Numerics;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>The Old Cairn's blows, whose places glow red before.</summary>
public sealed class ToldBlowTests : FightTest
{
    private const int OLD_CAIRN = 23;
    private const int ROCKFALL = 303, WINTER_RING = 305;
    /// <summary>No blow meets more at once.</summary>
    private const int COMPANY = 5;
    /// <summary>So much that nobody dodges by chance.</summary>
    private const int LONG_LIFE = 100000;

    /// <summary>Boxes turn with it, and reach farther when they stand slantwise.</summary>
    /// <param name="ahead">Metres from it to the middle of the red circle.</param>
    /// <param name="radius">That of the circle.</param>
    [Theory]
    [InlineData(ROCKFALL, 3.3f, 2.47f)]
    [InlineData(WINTER_RING, 0f, 5.2f)]
    public void Wherever_it_looks_its_blow_meets_who_stands_in_the_red_circle_and_nobody_else(int skill, float ahead, float radius)
    {
        const float INSIDE = 0.8f, OUTSIDE = 0.7f;
        var giant = Bring<MonsterEntity>(new MonsterCoreData { etype = EntityType.Monster, configID = OLD_CAIRN }, default);
        Until(() => giant.IsStateOn(State.STAND), "its rise");
        PlayerEntity[] company = [.. Enumerable.Range(0, COMPANY).Select(_ => EnterPlayer(DANCER, new(0, 0, 4)))];
        foreach (int turn in (int[])[0, 20, 45])
        {
            foreach (bool isInside in (bool[])[true, false])
            {
                giant.FaceToDirection(Along(turn));
                Begin(giant, skill);
                Vector3 middle = giant.position + giant.forward * ahead;
                for (int i = 0; i < COMPANY; i++)
                {
                    GiveLife(FighterOf(company[i]), LONG_LIFE);
                    company[i].position = middle + Along(turn + i * 360 / COMPANY) * (isInside ? radius * INSIDE : radius + OUTSIDE);
                }
                Until(() => giant.IsStateOn(State.STAND), "the end of its blow");
                Assert.Equal((turn, isInside, isInside ? COMPANY : 0), (turn, isInside, company.Count(one => LifeOf(one) < LONG_LIFE)));
                // Who is stunned or frozen gets over it.
                Pass(12);
            }
        }
    }

    private static Vector3 Along(float degrees)
    {
        (float sin, float cos) = MathF.SinCos(float.DegreesToRadians(degrees));
        return new(sin, 0, cos);
    }
}

using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Blows whose places glow red before.</summary>
public sealed class WarningAreaTests : FightTest
{
    private const int OLD_CAIRN = 23;
    private const int WINDLING = 22;
    private const int BUTT = 301, GUST = 302, ROCKFALL = 303, WINTER_RING = 305;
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
        var giant = AddEntity<MonsterEntity>(new MonsterCoreData { etype = EntityType.Monster, configID = OLD_CAIRN }, default);
        Until(() => giant.IsStateOn(State.STAND), "its rise");
        PlayerEntity[] company = [.. Enumerable.Range(0, COMPANY).Select(_ => AddPlayer(DANCER, new(0, 0, 4)))];
        foreach (int turn in (int[])[0, 20, 45])
        {
            foreach (bool isInside in (bool[])[true, false])
            {
                giant.FaceToDirection(Along(turn));
                StartSkill(giant, skill);
                Vector3 middle = giant.position + giant.forward * ahead;
                for (int i = 0; i < COMPANY; i++)
                {
                    SetHealth(GetFightData(company[i]), LONG_LIFE);
                    company[i].position = middle + Along(turn + i * 360 / COMPANY) * (isInside ? radius * INSIDE : radius + OUTSIDE);
                }
                Until(() => giant.IsStateOn(State.STAND), "the end of its blow");
                Assert.Equal((turn, isInside, isInside ? COMPANY : 0), (turn, isInside, company.Count(one => GetHealth(one) < LONG_LIFE)));
                // Who is stunned or frozen gets over it.
                StepFor(12);
            }
        }
    }

    /// <summary>Its boxes lie so near together that several look around within a frame.</summary>
    [Theory]
    [InlineData(ROCKFALL)]
    [InlineData(WINTER_RING)]
    public void Whom_it_meets_sees_that_on_himself(int skill)
    {
        var giant = AddEntity<MonsterEntity>(new MonsterCoreData { etype = EntityType.Monster, configID = OLD_CAIRN }, default);
        Until(() => giant.IsStateOn(State.STAND), "its rise");
        PlayerEntity player = AddPlayer(DANCER, new(0, 0, 3));
        SetHealth(GetFightData(player), LONG_LIFE);
        List<HitBoxStruct?> blows = [];
        BeHitBoxData body = GetData(player).coreData.behitBox;
        body.Bind(_ => blows.Add(body.belongType == EntityType.Monster ? body.hitBoxConfig : null));
        StartSkill(giant, skill);
        Until(() => giant.IsStateOn(State.STAND), "the end of its blow");
        HitBoxStruct blow = Assert.Single(blows.OfType<HitBoxStruct>());
        // As seen by him, a target would be whom he strikes himself.
        Assert.Equal(EffectLocType.Self, ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, blow.hitEffectId)!.effectType);
    }

    /// <param name="aside">Metres from the middle of the red way to its side.</param>
    /// <param name="ahead">Metres from the beast to the end of it.</param>
    [Theory]
    [InlineData(MOSSRAM, BUTT, 0.86f, 2.2f)]
    [InlineData(WINDLING, GUST, 0.95f, 10.3f)]
    public void Wherever_a_beast_looks_it_meets_who_stands_in_the_red_way_before_it_and_nobody_else(
        int kind, int skill, float aside, float ahead)
    {
        const float INSIDE = 0.85f, OUTSIDE = 0.7f;
        var beast = AddEntity<MonsterEntity>(new MonsterCoreData { etype = EntityType.Monster, configID = kind }, default);
        Until(() => beast.IsStateOn(State.STAND), "its peace");
        PlayerEntity player = AddPlayer(DANCER, new(0, 0, 4));
        (float Aside, float Ahead, bool IsHit)[] places =
        [
            (0, ahead * INSIDE, true), (aside * INSIDE, ahead / 2, true), (-aside * INSIDE, ahead / 2, true),
            (0, ahead + OUTSIDE, false), (aside + OUTSIDE, ahead / 2, false), (-aside - OUTSIDE, ahead / 2, false), (0, -1, false),
        ];
        foreach (int turn in (int[])[0, 20, 45])
        {
            foreach (var place in places)
            {
                beast.FaceToDirection(Along(turn));
                StartSkill(beast, skill);
                SetHealth(GetFightData(player), LONG_LIFE);
                player.position = beast.position + beast.forward * place.Ahead + Along(turn + 90) * place.Aside;
                StepFor(GetSkillRow(skill).skillCD + 0.1f);
                Assert.Equal((turn, place), (turn, place with { IsHit = GetHealth(player) < LONG_LIFE }));
            }
        }
    }

    [Fact]
    public void The_red_way_is_gone_when_somebody_throws_the_ram_out_of_its_blow()
    {
        const int UPDRAFT = 104;
        bool IsTold() => SceneObject.Find("EffectContainer/warning_ram").OrNull()?.ActiveInHierarchy == true;
        MonsterEntity ram = AddRam(new(0, 0, 3));
        PlayerEntity player = AddPlayer(DANCER, new(0, 0, 5));
        StartSkill(player, UPDRAFT);
        StartSkill(ram, BUTT);
        Until(IsTold, "the warning");
        Until(() => !ram.IsStateOn(State.SKILL), "its flight");
        Step(2);
        Assert.False(IsTold());
        Assert.True(ram.IsStateOn(State.FLOAT));
        StepFor(1);
        Assert.Equal(HEALTH, GetHealth(player));
    }

    private static Vector3 Along(float degrees)
    {
        (float sin, float cos) = MathF.SinCos(float.DegreesToRadians(degrees));
        return new(sin, 0, cos);
    }
}

using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Before some attacks of monsters, the area that they will hit glows red. The attack must hit the players in this area, and
/// nobody else.
/// </summary>
public sealed class WarningAreaTests : FightTest
{
    private const int WINDLING = 22;
    private const int OLD_CAIRN = 23;

    // Attacks of a windling and of the cairn.
    private const int GUST = 302;
    private const int ROCKFALL = 303;
    private const int WINTER_RING = 305;

    /// <summary>So much health that nobody dodges a hit by chance.</summary>
    private const int LARGE_HEALTH = 100000;
    /// <summary>Players outside of an area are this many metres away from its edge.</summary>
    private const float OUTSIDE = 0.7f;

    /// <summary>
    /// The directions, in degrees, in which the monsters attack. The boxes that find the targets have a fixed orientation, so
    /// they could reach too far when the monster faces diagonally.
    /// </summary>
    private static readonly int[] mDirections = [0, 20, 45];

    /// <param name="centerDistance">
    /// The metres from the cairn to the centre of the red circle: the position in the effect's row, times the cairn's size.
    /// </param>
    /// <param name="radius">The radius of the red circle in metres, as it is visible on the ground.</param>
    [Theory]
    [InlineData(ROCKFALL, 3.3f, 2.47f)]
    [InlineData(WINTER_RING, 0f, 5.2f)]
    public void An_attack_with_a_red_circle_hits_exactly_the_players_inside(int skill, float centerDistance, float radius)
    {
        // An attack hits at most five targets.
        const int PLAYERS = 5;
        const float INSIDE_SHARE = 0.8f;
        MonsterEntity cairn = AddMonster(OLD_CAIRN);
        PlayerEntity[] players = [.. Enumerable.Range(0, PLAYERS).Select(_ => AddPlayer(DANCER, new(0, 0, 4)))];
        foreach (int direction in mDirections)
        {
            foreach (bool isInside in (bool[])[true, false])
            {
                cairn.FaceToDirection(GetVector(direction));
                StartSkill(cairn, skill);
                // Place the players around the centre of the circle.
                Vector3 center = cairn.position + cairn.forward * centerDistance;
                float distance = isInside ? radius * INSIDE_SHARE : radius + OUTSIDE;
                for (int i = 0; i < PLAYERS; i++)
                {
                    SetHealth(GetFightData(players[i]), LARGE_HEALTH);
                    players[i].position = center + GetVector(direction + i * 360 / PLAYERS) * distance;
                }
                Until(() => cairn.IsStateOn(State.STAND), "the end of the attack");

                int hitPlayers = players.Count(player => GetHealth(player) < LARGE_HEALTH);
                Assert.True(hitPlayers == (isInside ? PLAYERS : 0),
                    $"{hitPlayers} players were hit, direction {direction}, inside {isInside}");
                // Wait until stuns and other effects of the attack are over.
                StepFor(12);
            }
        }
    }

    [Theory]
    [InlineData(ROCKFALL)]
    [InlineData(WINTER_RING)]
    public void An_attack_hits_a_player_once_and_its_effect_plays_on_that_player(int skill)
    {
        MonsterEntity cairn = AddMonster(OLD_CAIRN);
        PlayerEntity player = AddPlayer(DANCER, new(0, 0, 3));
        SetHealth(GetFightData(player), LARGE_HEALTH);
        List<HitBoxStruct> hits = [];
        BeHitBoxData node = GetData(player).coreData.behitBox;
        node.Bind(_ =>
        {
            if (node.belongType == EntityType.Monster && node.hitBoxConfig is not null)
                hits.Add(node.hitBoxConfig);
        });

        StartSkill(cairn, skill);
        Until(() => cairn.IsStateOn(State.STAND), "the end of the attack");

        // These attacks search for targets several times within one frame. Nevertheless there is only one hit.
        HitBoxStruct hit = Assert.Single(hits);
        // The player who was hit shows the effect, so "Self" means this player. "Target" would be this player's own target.
        EffectConfig effect = ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, hit.hitEffectId)!;
        Assert.Equal(EffectLocType.Self, effect.effectType);
    }

    /// <param name="halfWidth">The metres from the middle of the red strip to its sides.</param>
    /// <param name="length">The metres from the monster to the end of the red strip.</param>
    [Theory]
    [InlineData(MOSSRAM, BUTT, 0.86f, 2.2f)]
    [InlineData(WINDLING, GUST, 0.95f, 10.3f)]
    public void An_attack_with_a_red_strip_hits_exactly_the_players_inside(int row, int skill, float halfWidth, float length)
    {
        const float INSIDE_SHARE = 0.85f;
        MonsterEntity monster = AddMonster(row);
        PlayerEntity player = AddPlayer(DANCER, new(0, 0, 4));
        // Positions of the player, in metres to the side of the monster and in front of it.
        (float Side, float Ahead, bool IsInside)[] positions =
        [
            (0, length * INSIDE_SHARE, true),
            (halfWidth * INSIDE_SHARE, length / 2, true),
            (-halfWidth * INSIDE_SHARE, length / 2, true),
            (0, length + OUTSIDE, false),
            (halfWidth + OUTSIDE, length / 2, false),
            (-halfWidth - OUTSIDE, length / 2, false),
            (0, -1, false),
        ];
        foreach (int direction in mDirections)
        {
            foreach ((float side, float ahead, bool isInside) in positions)
            {
                monster.FaceToDirection(GetVector(direction));
                StartSkill(monster, skill);
                SetHealth(GetFightData(player), LARGE_HEALTH);
                player.position = monster.position + monster.forward * ahead + GetVector(direction + 90) * side;
                // Wait until the monster can use the skill again.
                StepFor(GetSkillRow(skill).skillCD + 0.1f);

                bool isHit = GetHealth(player) < LARGE_HEALTH;
                Assert.True(isHit == isInside, $"hit {isHit}, direction {direction}, side {side}, ahead {ahead}");
            }
        }
    }

    [Fact]
    public void The_warning_disappears_when_the_attack_is_interrupted()
    {
        // An attack of the dancer that throws its targets up.
        const int UPDRAFT = 104;
        MonsterEntity ram = AddRam(new(0, 0, 3));
        PlayerEntity player = AddPlayer(DANCER, new(0, 0, 5));

        StartSkill(player, UPDRAFT);
        StartSkill(ram, BUTT);
        Until(IsWarningVisible, "the warning");
        Until(() => !ram.IsStateOn(State.SKILL), "the interruption");
        Step(2);

        Assert.False(IsWarningVisible());
        Assert.True(ram.IsStateOn(State.FLOAT));
        StepFor(1);
        Assert.Equal(HEALTH, GetHealth(player));

        static bool IsWarningVisible()
        {
            SceneObject? warning = SceneObject.Find("EffectContainer/warning_ram");
            return warning != null && warning.ActiveInHierarchy;
        }
    }

    /// <summary>Adds a monster at the origin, and waits until it can attack.</summary>
    private MonsterEntity AddMonster(int row)
    {
        var monster = AddEntity<MonsterEntity>(new MonsterCoreData { etype = EntityType.Monster, configID = row }, default);
        Until(() => monster.IsStateOn(State.STAND), "the monster");
        return monster;
    }

    /// <summary>Returns the horizontal direction at an angle from z.</summary>
    private static Vector3 GetVector(float degrees)
    {
        (float sin, float cos) = MathF.SinCos(float.DegreesToRadians(degrees));
        return new(sin, 0, cos);
    }
}

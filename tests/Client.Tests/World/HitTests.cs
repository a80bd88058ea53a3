using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>The boxes of attacks, and the damage that they cause.</summary>
public sealed class HitTests : SceneTest
{
    private const int BULLET = 5;

    /// <summary>The skill and the model of attacks with a bullet. They are ignored.</summary>
    private const int SKILL = 101, MODEL = 1;

    [Fact]
    public void Damage_is_taken_in_equal_shares_until_nothing_is_left()
    {
        HurtData hurt = CreateHurt(100);
        int[] shares = [.. Enumerable.Range(0, 5).Select(_ => hurt.GetDamage(0.3f))];

        // -1 means that nothing was left.
        Assert.Equal([30, 30, 30, 10, -1], shares);
        Assert.Equal(100, hurt.GetShowHurt());
    }

    [Fact]
    public void A_hit_without_damage_has_a_share_of_zero() => Assert.Equal(0, CreateHurt(0).GetDamage(1));

    private static HurtData CreateHurt(int damage) => new(damage, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0);

    [Fact]
    public void An_attack_hits_a_target_that_has_moved_into_its_box()
    {
        SceneManager scene = CreateScene();
        BaseCoreData hitter = CreateFighter(scene).coreData, target = CreateFighter(scene).coreData;
        target.position = new(10, 0, 0);
        target.behitBox.SetBound(new Bounds(Center: new(10, 1, 0.5f), Extents: new(0.5f, 1, 0.5f)));
        hitter.attackBox.SetBound(new Bounds(Center: new(1, 1, 0), Extents: Vector3.One));
        Assert.False(hitter.attackBox.IsCollide(target.behitBox.GetBound()));

        // The target's box moves along, and now touches the box of the attack at x = 2. The height doesn't matter.
        target.position = new(2.5f, 9, 0);
        Assert.True(hitter.attackBox.IsCollide(target.behitBox.GetBound()));

        // A box without a size hits nothing.
        hitter.attackBox.SetBound(new Bounds(Center: new(1, 1, 0), Extents: default));
        Assert.False(hitter.attackBox.IsCollide(target.behitBox.GetBound()));
    }

    [Fact]
    public void The_rest_of_the_damage_is_dealt_when_the_attack_ends_even_if_a_target_strikes_back()
    {
        SceneManager scene = CreateScene();
        FightData hitter = CreateFighter(scene), first = CreateFighter(scene), second = CreateFighter(scene);
        FightData undamaged = CreateFighter(scene);
        HitBoxData attack = hitter.coreData.attackBox;
        List<(long Target, long Hitter, int Damage)> hits = [];
        foreach (FightData target in (FightData[])[first, second, undamaged])
        {
            BeHitBoxData box = target.coreData.behitBox;
            box.Bind(_ =>
            {
                hits.Add((target.id, box.hitId, box.hurt));
                // The target strikes back at once, which ends the attack.
                attack.ClearDamage();
            });
        }

        attack.AddDamage(first.id, 100, isCrit: true, isRout: false, isBlock: false, pvpAttr: 0);
        // The attack already has this target, so this damage is ignored.
        attack.AddDamage(first.id, 7, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0);
        attack.AddDamage(second.id, 50, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0);
        // A target without damage isn't hit.
        attack.AddDamage(undamaged.id, 0, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0);
        // The first target has already taken 40 %.
        attack.GetDamage(first.id)!.GetDamage(0.4f);
        attack.ClearDamage();

        Assert.Equal([(first.id, hitter.id, 100 - 40), (second.id, hitter.id, 50)], hits);
        Assert.True(first.coreData.behitBox.isCrit);
        Assert.Null(attack.GetDamage(first.id));
    }

    [Fact]
    public void Without_a_server_the_damage_is_a_share_of_the_targets_maximum_health()
    {
        const int MAX_HEALTH = 20000, MONSTER_SHARE = 100, UNIT = 10000;
        SceneManager scene = CreateScene();
        FightData player = CreateFighter(scene), monster = CreateFighter(scene, EntityType.Monster);
        monster.config = new MonsterConfig { clientConsumeHp = MONSTER_SHARE };
        player.coreProp.SetProp(PropDefine.hpMax, MAX_HEALTH);
        monster.coreProp.SetProp(PropDefine.hpMax, MAX_HEALTH);

        int playerDamage = DamageHelper.CalcDamage(monster, player);
        int monsterDamage = DamageHelper.CalcDamage(player, monster);

        // A random part is added to each.
        int playerMin = MAX_HEALTH * DamageHelper.DEFAULT_DAMAGE_SHARE / UNIT;
        int monsterMin = MAX_HEALTH * MONSTER_SHARE / UNIT;
        Assert.InRange(playerDamage, playerMin, playerMin + DamageHelper.MAX_RANDOM_DAMAGE - 1);
        Assert.InRange(monsterDamage, monsterMin, monsterMin + DamageHelper.MAX_RANDOM_DAMAGE - 1);
    }

    /// <summary>
    /// A hit at the time of a check box belongs to this one and to the one before. The server reports the damage at the check
    /// box. So the client waits until the hit, but not for the frames that the server's message has already taken.
    /// </summary>
    /// <param name="step">The number of the check box, from 1.</param>
    /// <param name="expected">
    /// The time of each hit in seconds, and the frames from the check box to the hit. 0.1 seconds are 3 frames.
    /// </param>
    [Theory]
    [InlineData(0, "")]
    [InlineData(1, "0.3: 3, 0.5: 9")]
    [InlineData(2, "0.5: 0, 0.8: 9")]
    [InlineData(3, "")]
    public void A_check_box_has_the_hits_up_to_the_next_check_box(int step, string expected)
    {
        const int MESSAGE_FRAMES = 4;
        ReplaceTable(ResourceDefine.BulletCfg, $$"""
            { "{{BULLET}}": { "checkBox": [{ "time": 0.2 }, { "time": 0.5 }],
                              "hitBox": [{ "time": 0.1 }, { "time": 0.3 }, { "time": 0.5 }, { "time": 0.8 }] } }
            """);

        List<HitBoxStruct> hits = EntityUtil.GetHitBoxList(step, SKILL, BULLET, MODEL);

        Assert.Equal(expected, string.Join(", ", hits.Select(hit => $"{hit.time}: {hit.GetDelayCount() + MESSAGE_FRAMES}")));
    }

    /// <summary>The server reports only check boxes that found a target, so the second one may be reported first.</summary>
    [Fact]
    public void The_delay_of_a_hit_does_not_depend_on_which_check_box_is_reported_first()
    {
        ReplaceTable(ResourceDefine.BulletCfg, $$"""
            { "{{BULLET}}": { "checkBox": [{ "time": 0.2 }, { "time": 0.5 }], "hitBox": [{ "time": 0.3 }, { "time": 0.8 }] } }
            """);

        // The first check box belongs to the hit after 0.3 seconds, and the second one to the hit after 0.8 seconds.
        HitBoxStruct second = EntityUtil.GetHitBoxList(2, SKILL, BULLET, MODEL).Single();
        HitBoxStruct first = EntityUtil.GetHitBoxList(1, SKILL, BULLET, MODEL).Single();

        // There are 30 frames in a second, so a hit 0.1 seconds after its check box comes 3 frames later. The server's message
        // already takes 4 frames, so the client waits 4 frames less. If the result is negative, it doesn't wait at all.
        const int MESSAGE_FRAMES = 4;
        int framesToFirstHit = 3, framesToSecondHit = 3 * 3;
        Assert.Equal(framesToFirstHit - MESSAGE_FRAMES, first.GetDelayCount());
        Assert.Equal(framesToSecondHit - MESSAGE_FRAMES, second.GetDelayCount());
    }

    private static FightData CreateFighter(SceneManager scene, int type = EntityType.Player)
    {
        BaseCoreData core = type == EntityType.Player ? new PlayerCoreData() : new MonsterCoreData();
        core.etype = type;
        return (FightData)scene.CreateEntityAndData(core)!;
    }
}

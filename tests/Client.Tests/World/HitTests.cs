using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

public sealed class HitTests : SceneTest
{
    [Fact]
    public void A_hurt_is_taken_in_slices_until_nothing_is_left()
    {
        var hurt = new HurtData(100, false, false, false, 0);
        Assert.Equal([30, 30, 30, 10, -1], Enumerable.Range(0, 5).Select(_ => hurt.GetDamage(0.3f)));
        Assert.Equal(100, hurt.GetShowHurt());
        Assert.Equal(0, new HurtData(0, false, false, false, 0).GetDamage(1));
    }

    [Fact]
    public void A_blow_reaches_whom_its_box_touches_wherever_he_has_gone()
    {
        SceneManager scene = NewScene();
        BaseCoreData hitter = NewFighter(scene).coreData, target = NewFighter(scene).coreData;
        target.position = new(10, 0, 0);
        target.behitBox.SetBound(new(new(10, 1, 0.5f), new(0.5f, 1, 0.5f)));
        hitter.attackBox.SetBound(new(new(1, 1, 0), Vector3.One));
        Assert.False(hitter.attackBox.IsCollide(target.behitBox.GetBound()));

        target.position = new(2.5f, 9, 0);
        Assert.True(hitter.attackBox.IsCollide(target.behitBox.GetBound()));

        hitter.attackBox.SetBound(new(new(1, 1, 0), default));
        Assert.False(hitter.attackBox.IsCollide(target.behitBox.GetBound()));
    }

    [Fact]
    public void What_is_left_of_an_attack_hits_at_its_end_even_if_the_target_strikes_back()
    {
        SceneManager scene = NewScene();
        FightData hitter = NewFighter(scene), first = NewFighter(scene), second = NewFighter(scene);
        HitBoxData box = hitter.coreData.attackBox;
        List<(long Target, long Hitter, int Hurt)> hits = [];
        foreach (FightData target in (FightData[])[first, second])
        {
            target.coreData.behitBox.Bind(_ =>
            {
                hits.Add((target.id, target.coreData.behitBox.hitId, target.coreData.behitBox.hurt));
                box.ClearDamage();
            });
        }

        box.AddDamage(first.id, 100, true, false, false, 0);
        box.AddDamage(first.id, 7, false, false, false, 0);
        box.AddDamage(second.id, 50, false, false, false, 0);
        box.AddDamage(hitter.id, 0, false, false, false, 0);
        box.GetDamage(first.id)!.GetDamage(0.4f);
        box.ClearDamage();

        Assert.Equal([(first.id, hitter.id, 60), (second.id, hitter.id, 50)], hits);
        Assert.True(first.coreData.behitBox.isCrit);
        Assert.Null(box.GetDamage(first.id));
    }

    [Fact]
    public void Without_a_server_a_blow_takes_a_share_of_the_targets_life()
    {
        SceneManager scene = NewScene();
        FightData hitter = NewFighter(scene), beast = NewFighter(scene, EntityType.Monster);
        beast.config = new MonsterConfig { clientConsumeHp = 100 };
        hitter.coreProp.SetProp(PropDefine.hpMax, 20000);
        beast.coreProp.SetProp(PropDefine.hpMax, 20000);

        Assert.InRange(DamageHelper.CalcDamage(beast, hitter), 10, 59);
        Assert.InRange(DamageHelper.CalcDamage(hitter, beast), 200, 249);
    }

    /// <summary>At 0.2 and 0.5 s somebody is looked for, at 0.1, 0.3, 0.5 and 0.8 s a blow lands.</summary>
    [Theory]
    [InlineData(0, "")]
    [InlineData(1, "0.3: -1, 0.5: 5")]
    [InlineData(2, "0.5: -4, 0.8: 5")]
    [InlineData(3, "")]
    public void A_blow_belongs_to_the_look_around_before_it(int step, string expected)
    {
        Replace(ResourceDefine.BulletCfg, """
            { "5": { "checkBox": [{ "time": 0.2 }, { "time": 0.5 }],
                     "hitBox": [{ "time": 0.1 }, { "time": 0.3 }, { "time": 0.5 }, { "time": 0.8 }] } }
            """);

        var hits = EntityUtil.GetHitBoxList(step, 101, 5, 1).Select(hit => $"{hit.time}: {hit.GetDelayCount()}");
        Assert.Equal(expected, string.Join(", ", hits));
    }

    /// <summary>The server only tells of the looks around that found somebody.</summary>
    [Fact]
    public void A_blow_comes_in_its_time_whichever_part_of_the_attack_was_the_first_to_hit()
    {
        Replace(ResourceDefine.BulletCfg, """
            { "5": { "checkBox": [{ "time": 0.2 }, { "time": 0.5 }], "hitBox": [{ "time": 0.3 }, { "time": 0.8 }] } }
            """);
        HitBoxStruct second = EntityUtil.GetHitBoxList(2, 101, 5, 1).Single();
        HitBoxStruct first = EntityUtil.GetHitBoxList(1, 101, 5, 1).Single();
        Assert.Equal((-1, 5), (first.GetDelayCount(), second.GetDelayCount()));
    }

    private static FightData NewFighter(SceneManager scene, int type = EntityType.Player)
    {
        BaseCoreData core = type == EntityType.Player ? new PlayerCoreData() : new MonsterCoreData();
        core.etype = type;
        return (FightData)scene.CreateEntityAndData(core)!;
    }
}

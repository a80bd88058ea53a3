using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Bullets that somebody at the zero point sends along z, at a ram whose life is 1000.</summary>
public sealed class BulletTests : EntityTest
{
    private const int MOSSRAM = 21;
    private const int ARROW = 201;
    private const int RUNE_ARROW = 202;
    private const int QUICK_SHOT = 201;

    private readonly MonsterEntity mRam;

    public BulletTests()
    {
        OpenBundles("resources_prefab*");
        mRam = AddEntity<MonsterEntity>(
            new MonsterCoreData { etype = EntityType.Monster, configID = MOSSRAM }, new(0, 0, 5));
        GetData(mRam).coreProp.SetProp(PropDefine.hpMax, 1000);
        GetData(mRam).coreProp.SetProp(PropDefine.hp, 1000L);
    }

    /// <summary>Some end in whom they hit, others go on.</summary>
    [Theory]
    [InlineData(ARROW, EntityType.Bullet)]
    [InlineData(ARROW, EntityType.HeroBullet)]
    [InlineData(RUNE_ARROW, EntityType.HeroBullet)]
    public void It_flies_strikes_and_is_gone(int bullet, int type)
    {
        BulletEntity arrow = Shoot(bullet, type);
        long id = arrow.id;
        float farthest = 0;
        int blows = 0;
        long life = Life;
        Until(() =>
        {
            if (Scene.IsEntityExist(id))
                farthest = Math.Max(farthest, arrow.position.Z);
            if (Life < life)
                blows++;
            life = Life;
            return !Scene.IsEntityExist(id);
        });
        Assert.Equal(1, blows);
        Assert.InRange(farthest, bullet == ARROW ? 4 : 20, bullet == ARROW ? 7.5f : 30);
    }

    /// <summary>On a slow machine it moves by many metres at a time, and finds somebody when another of its boxes is due already.</summary>
    [Theory]
    [InlineData(0.1f, 2)]
    [InlineData(0.17f, 3)]
    [InlineData(0.2f, 9)]
    [InlineData(0.33f, 5)]
    public void It_flies_through_nobody_however_long_a_frame_takes(float frame, float distance)
    {
        mRam.position = new(0, 0, distance);
        BulletEntity arrow = Shoot(ARROW, EntityType.HeroBullet);
        long id = arrow.id, left = 0;
        for (float passed = 0; passed < 1 && Scene.IsEntityExist(id); passed += frame)
        {
            Step(1, frame);
            if (left == 0 && Life < 1000)
                left = Life;
        }
        Assert.InRange(Life, 1, 999);
        Assert.Equal(left, Life);
        // It shows where it has struck.
        Assert.NotNull(GetData(mRam).coreData.behitBox.hitBoxConfig);
    }

    /// <summary>Also when several of its boxes are due by then, and each looks for everybody anew.</summary>
    [Fact]
    public void One_that_ends_in_whom_it_hits_strikes_once_in_a_long_frame()
    {
        Row(ARROW).isCheckOneTime = false;
        int blows = 0;
        GetData(mRam).coreData.behitBox.Bind(_ => blows++);
        Shoot(ARROW, EntityType.HeroBullet);
        Step(5, 0.2f);
        Assert.Equal(1, blows);
    }

    /// <summary>
    /// The hero's own are told the server by their seeds, and end in whom they meet; those of others are only something to look at.
    /// </summary>
    [Theory]
    [InlineData(EntityType.HeroBullet, ARROW)]
    [InlineData(EntityType.Bullet, -1)]
    public void Where_the_server_decides_it_strikes_nobody_here(int type, int told)
    {
        Row(ARROW).hitTargetBulletId = RUNE_ARROW;
        int next = 0;
        Scene.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) =>
            next += Scene.GetEntityData(id)!.coreData.configID == RUNE_ARROW ? 1 : 0);
        float farthest = 0;
        BulletCoreData core = NewBullet(ARROW, type, HERO, QUICK_SHOT);
        core.id = 77;
        GetData(mRam).SetMode(EntityMode.MULT);
        BulletEntity arrow = AddEntity<BulletEntity>(core, new(0, 1.2f, 0));
        int seed = 0;
        Until(() =>
        {
            if (Scene.GetEntityData(77) is FightData { aoiSkillData: { targetList.Count: > 0 } record })
                seed = record.seed;
            if (Scene.IsEntityExist(77))
                farthest = Math.Max(farthest, arrow.position.Z);
            return !Scene.IsEntityExist(77);
        });
        Assert.Equal((1000, told), (Life, EntityUtil.GetBullet(seed)));
        Assert.Equal(type == EntityType.HeroBullet ? (true, 1) : (false, 0), (farthest < 7.5f, next));
    }

    [Fact]
    public void Where_it_ends_another_one_begins()
    {
        Row(ARROW).durationEndBulletId = RUNE_ARROW;
        mRam.position = new(9, 0, 9);
        List<BaseCoreData> came = [];
        Scene.CreateListeners().Listen(
            MgrEvent.OnRegEntity, (long id, bool isLook) => came.Add(Scene.GetEntityData(id)!.coreData));
        Shoot(ARROW, EntityType.HeroBullet);
        Until(() => came.Count == 2);
        var next = (BulletCoreData)came[1];
        Assert.Equal((RUNE_ARROW, EntityType.HeroBullet, HERO, QUICK_SHOT), (next.configID, next.etype, next.belongID, next.skillID));
        Assert.InRange(next.position.Z, 20, 26);
    }

    [Fact]
    public void It_goes_with_its_owner()
    {
        Row(ARROW).pathType = PathType.Follow;
        Row(ARROW).pathData = "";
        Row(ARROW).duration = 100;
        BulletEntity bullet = Shoot(ARROW, EntityType.Bullet, mRam.id);
        mRam.position = new(3, 0, 3);
        Step();
        Assert.Equal(mRam.position, bullet.position);

        Scene.RemoveEntity(mRam.id);
        Until(() => !Scene.IsEntityExist(bullet.id));
    }

    [Theory]
    [InlineData(999, QUICK_SHOT, "can't find bullet")]
    [InlineData(ARROW, 999, "can't find skill")]
    public void One_without_its_rows_goes_at_once(int bullet, int skill, string error)
    {
        ExpectErrors(error);
        long id = Scene.CreateEntity(NewBullet(bullet, EntityType.Bullet, HERO, skill));
        Until(() => Errors.Count > 0 && !Scene.IsEntityExist(id) && Scene.GetEntityData(id) is null);
    }

    private long Life => GetData(mRam).propertyData.GetLongProp(PropDefine.hp);

    private BulletEntity Shoot(int bullet, int type, long owner = HERO) =>
        AddEntity<BulletEntity>(NewBullet(bullet, type, owner, QUICK_SHOT), new(0, 1.2f, 0));

    private static BulletCoreData NewBullet(int bullet, int type, long owner, int skill) => new()
    {
        etype = type,
        configID = bullet,
        belongID = owner,
        skillID = skill,
        skillLvl = 1,
        skillData = new() { skillID = skill, skillLvl = 1 },
    };

    private static BulletConfig Row(int bullet) =>
        ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bullet)!;
}

using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Bullets that start at the origin and fly along z. A ram stands 5 metres ahead, unless a test moves it.
/// </summary>
public sealed class BulletTests : EntityTest
{
    private const int MOSSRAM = 21;
    private const int HEALTH = 1000;
    /// <summary>A bullet that disappears when it hits something.</summary>
    private const int ARROW = 201;
    /// <summary>A bullet that hits everything on its way.</summary>
    private const int RUNE_ARROW = 202;
    /// <summary>The skill to which the bullets belong.</summary>
    private const int QUICK_SHOT = 201;

    /// <summary>If a bullet doesn't get farther than this, it has ended at the ram.</summary>
    private const float MAX_DISTANCE_TO_RAM = 7.5f;

    private readonly MonsterEntity mRam;

    public BulletTests()
    {
        OpenBundles("resources_prefab*");
        mRam = AddEntity<MonsterEntity>(
            new MonsterCoreData { etype = EntityType.Monster, configID = MOSSRAM }, new(0, 0, 5));
        GetData(mRam).coreProp.SetProp(PropDefine.hpMax, HEALTH);
        GetData(mRam).coreProp.SetProp(PropDefine.hp, (long)HEALTH);
    }

    private long RamHealth => GetData(mRam).propertyData.GetLongProp(PropDefine.hp);

    [Theory]
    // A normal arrow ends at the ram, which is 5 metres away.
    [InlineData(ARROW, EntityType.Bullet, 4, MAX_DISTANCE_TO_RAM)]
    [InlineData(ARROW, EntityType.HeroBullet, 4, MAX_DISTANCE_TO_RAM)]
    // A rune arrow flies on. Its speed is 36 metres per second, and its flight takes 0.8 seconds.
    [InlineData(RUNE_ARROW, EntityType.HeroBullet, 20, 30)]
    public void A_bullet_hits_once_and_disappears_at_its_target_or_at_the_end_of_its_flight(
        int bullet, int type, float minDistance, float maxDistance)
    {
        BulletEntity arrow = Shoot(bullet, type);
        long id = arrow.id;

        float distance = 0;
        int hits = 0;
        long previousHealth = RamHealth;
        Until(() =>
        {
            if (Scene.IsEntityExist(id))
                distance = Math.Max(distance, arrow.position.Z);
            if (RamHealth < previousHealth)
                hits++;
            previousHealth = RamHealth;
            return !Scene.IsEntityExist(id);
        });

        Assert.Equal(1, hits);
        Assert.InRange(distance, minDistance, maxDistance);
    }

    /// <summary>On a slow machine, a bullet moves by several metres in each frame.</summary>
    /// <param name="frame">The duration of a frame in seconds.</param>
    /// <param name="ramDistance">The distance of the ram in metres.</param>
    [Theory]
    [InlineData(0.1f, 2)]
    [InlineData(0.17f, 3)]
    [InlineData(0.2f, 9)]
    [InlineData(0.33f, 5)]
    public void A_bullet_hits_a_target_on_its_way_once_even_in_long_frames(float frame, float ramDistance)
    {
        mRam.position = new(0, 0, ramDistance);
        BulletEntity arrow = Shoot(ARROW, EntityType.HeroBullet);
        long id = arrow.id;

        long healthAfterFirstHit = 0;
        for (float seconds = 0; seconds < 1 && Scene.IsEntityExist(id); seconds += frame)
        {
            Step(1, frame);
            if (healthAfterFirstHit == 0 && RamHealth < HEALTH)
                healthAfterFirstHit = RamHealth;
        }

        Assert.InRange(RamHealth, 1, HEALTH - 1);
        Assert.Equal(healthAfterFirstHit, RamHealth);
        // The ram shows the effect of the hit.
        Assert.NotNull(GetData(mRam).coreData.behitBox.hitBoxConfig);
    }

    /// <summary>An arrow searches for targets several times, and all of these searches can be in the same frame.</summary>
    [Fact]
    public void A_bullet_that_disappears_with_its_first_hit_does_not_hit_again_in_the_same_frame()
    {
        // With this, the arrow could hit the same target several times.
        GetBulletRow(ARROW).isCheckOneTime = false;
        int hits = 0;
        GetData(mRam).coreData.behitBox.Bind(_ => hits++);

        Shoot(ARROW, EntityType.HeroBullet);
        Step(5, 0.2f);

        Assert.Equal(1, hits);
    }

    [Fact]
    public void In_an_online_game_the_heros_bullet_ends_at_its_target_but_the_server_computes_the_damage()
    {
        (float distance, int seed, int nextBullets) = ShootOnline(EntityType.HeroBullet);

        // The bullet has ended at the ram, and another one has followed, as it does after a hit.
        Assert.True(distance < MAX_DISTANCE_TO_RAM);
        Assert.Equal(1, nextBullets);
        Assert.Equal(HEALTH, RamHealth);
        // The client has reported the hit with this seed, and remembers to which bullet it belongs.
        Assert.Equal(ARROW, EntityUtil.GetBullet(seed));
    }

    [Fact]
    public void In_an_online_game_the_bullets_of_other_players_fly_through_their_targets()
    {
        const int NO_BULLET = -1;

        (float distance, int seed, int nextBullets) = ShootOnline(EntityType.Bullet);

        // The bullet has flown past the ram. No other bullet has followed, as it does after a hit.
        Assert.True(distance >= MAX_DISTANCE_TO_RAM);
        Assert.Equal(0, nextBullets);
        Assert.Equal(HEALTH, RamHealth);
        // The client hasn't reported a hit.
        Assert.Equal(NO_BULLET, EntityUtil.GetBullet(seed));
    }

    /// <summary>
    /// Shoots an arrow at the ram. A server controls both. Waits until the arrow disappears. Another bullet follows it if it
    /// hits something.
    /// </summary>
    /// <param name="type">HeroBullet for a bullet of the hero, or Bullet for that of another player.</param>
    /// <returns>How far the arrow got, the seed of its reported attack, and the number of bullets that followed.</returns>
    private (float Distance, int Seed, int NextBullets) ShootOnline(int type)
    {
        const long BULLET_ID = 77;
        GetBulletRow(ARROW).hitTargetBulletId = RUNE_ARROW;
        int nextBullets = 0;
        Scene.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) =>
        {
            if (Scene.GetEntityData(id)!.coreData.configID == RUNE_ARROW)
                nextBullets++;
        });
        GetData(mRam).SetMode(EntityMode.MULT);
        BulletCoreData core = CreateBulletData(ARROW, type, HERO, QUICK_SHOT);
        core.id = BULLET_ID;
        BulletEntity arrow = AddEntity<BulletEntity>(core, new(0, 1.2f, 0));

        float distance = 0;
        int seed = 0;
        Until(() =>
        {
            if (Scene.GetEntityData(BULLET_ID) is FightData { aoiSkillData: { targetList.Count: > 0 } record })
                seed = record.seed;
            if (Scene.IsEntityExist(BULLET_ID))
                distance = Math.Max(distance, arrow.position.Z);
            return !Scene.IsEntityExist(BULLET_ID);
        });
        return (distance, seed, nextBullets);
    }

    [Fact]
    public void A_bullet_can_create_another_one_at_the_end_of_its_flight()
    {
        GetBulletRow(ARROW).durationEndBulletId = RUNE_ARROW;
        // The ram isn't in the way.
        mRam.position = new(9, 0, 9);
        List<BaseCoreData> bullets = [];
        Scene.CreateListeners().Listen(
            MgrEvent.OnRegEntity, (long id, bool isLook) => bullets.Add(Scene.GetEntityData(id)!.coreData));

        Shoot(ARROW, EntityType.HeroBullet);
        Until(() => bullets.Count == 2);

        // It belongs to the same owner and the same skill as the first one.
        var next = (BulletCoreData)bullets[1];
        Assert.Equal(RUNE_ARROW, next.configID);
        Assert.Equal(EntityType.HeroBullet, next.etype);
        Assert.Equal(HERO, next.belongID);
        Assert.Equal(QUICK_SHOT, next.skillID);
        // It starts where the flight of the first one has ended. An arrow flies for 0.8 seconds at 30 metres per second.
        Assert.InRange(next.position.Z, 20, 26);
    }

    [Fact]
    public void A_bullet_can_follow_its_owner_and_is_removed_with_it()
    {
        BulletConfig row = GetBulletRow(ARROW);
        row.pathType = PathType.Follow;
        row.pathData = "";
        row.duration = 100;
        BulletEntity bullet = Shoot(ARROW, EntityType.Bullet, owner: mRam.id);

        mRam.position = new(3, 0, 3);
        Step();
        Assert.Equal(mRam.position, bullet.position);

        Scene.RemoveEntity(mRam.id);
        Until(() => !Scene.IsEntityExist(bullet.id));
    }

    [Theory]
    [InlineData(999, QUICK_SHOT, "can't find bullet")]
    [InlineData(ARROW, 999, "can't find skill")]
    public void A_bullet_without_its_row_or_skill_is_removed_at_once(int bullet, int skill, string error)
    {
        ExpectErrors(error);

        long id = Scene.CreateEntity(CreateBulletData(bullet, EntityType.Bullet, HERO, skill));

        Until(() => Errors.Count > 0 && !Scene.IsEntityExist(id) && Scene.GetEntityData(id) is null);
    }

    private BulletEntity Shoot(int bullet, int type, long owner = HERO) =>
        AddEntity<BulletEntity>(CreateBulletData(bullet, type, owner, QUICK_SHOT), new(0, 1.2f, 0));

    private static BulletCoreData CreateBulletData(int bullet, int type, long owner, int skill) => new()
    {
        etype = type,
        configID = bullet,
        belongID = owner,
        skillID = skill,
        skillLvl = 1,
        skillData = new() { skillID = skill, skillLvl = 1 },
    };

    /// <summary>Returns a row of the table of bullets. Changes to it affect all bullets.</summary>
    private static BulletConfig GetBulletRow(int bullet) =>
        ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bullet)!;
}

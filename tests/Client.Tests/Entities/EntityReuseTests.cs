using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Each kind comes, does what it does, is hurt, goes to the pool, and comes again as somebody else, whose life is the same
/// from the first frame to the last.
/// </summary>
public sealed class EntityReuseTests : FightTest
{
    private static readonly Vector3 mStart = new(3, 0, 3), mPlace = new(5, 0, 3), mFoes = new(6.4f, 0, 3);

    private readonly List<string> mStory = [];
    private readonly FightEntity[] mVictims;
    private BaseEntity mOne = null!;
    private bool mHasStruck;

    public EntityReuseTests()
    {
        OpenBundles("resources_prefab*");
        // Who goes with him is seen when he is.
        Until(() => Scene.GetObjectById<HeroEntity>(HERO) is { isActive: true }, "the hero");
        mVictims = [AddRam(mFoes), AddPlayer(ARCHER, mFoes)];
        foreach (FightEntity victim in mVictims)
            GetData(victim).coreData.behitBox.Bind(_ => mHasStruck = true);
    }

    /// <param name="skill">0 for those who don't fight.</param>
    /// <param name="chapters">What must happen, in this order.</param>
    [Theory]
    [InlineData(EntityType.Hero, DANCER, 101, "Run Stand Skill strikes Stand Rigidity Stand Die")]
    [InlineData(EntityType.Player, ARCHER, 201, "Run Stand Skill strikes Stand Rigidity Stand Die")]
    [InlineData(EntityType.Monster, MOSSRAM, 301, "Run Stand Skill strikes Stand Rigidity Stand Die DisAppear")]
    [InlineData(EntityType.Deputy, 1, 102, "Run Stand Skill strikes Stand Rigidity Stand Die")]
    [InlineData(EntityType.Pet, 401, 401, "Run Stand Skill strikes Stand Rigidity Stand")]
    [InlineData(EntityType.Npc, TRADER, 0, "stand run stand")]
    [InlineData(EntityType.Bullet, 201, 0, "moves strikes")]
    [InlineData(EntityType.HeroBullet, 202, 0, "moves strikes")]
    [InlineData(EntityType.Doodad, 1, 0, "")]
    [InlineData(EntityType.Plant, 1, 0, "")]
    [InlineData(EntityType.Drop, 1, 0, "moves")]
    [InlineData(EntityType.Loot, 1, 0, "moves")]
    [InlineData(EntityType.Follow, 3, 0, "stand moves")]
    public void The_second_life_is_like_the_first(int type, int row, int skill, string chapters)
    {
        Live(type, row, skill);
        (string[] first, BaseEntity one) = ([.. mStory], mOne);
        int at = -1;
        foreach (string chapter in chapters.Split(' ', StringSplitOptions.RemoveEmptyEntries))
        {
            at = Array.FindIndex(first, at + 1, line => line.Contains(chapter));
            Assert.True(at >= 0, $"no \"{chapter}\" in:\n{string.Join('\n', first)}");
        }

        mStory.Clear();
        Live(type, row, skill);
        Assert.Same(one, mOne);
        Assert.Equal(first, mStory);
    }

    private void Live(int type, int row, int skill)
    {
        // Whoever goes with him heeds whether he stands.
        if (Scene.GetObjectById<HeroEntity>(HERO) is { } hero)
            RestartStanding(hero);
        RandomHelper.globalRandom = new Random(3);
        long id = Come(type, row);
        if (mOne is FightEntity fighter && skill > 0)
            Fight(fighter, skill);
        else if (type == EntityType.Npc)
        {
            GetData(mOne).coreProp.SetProp(PropDefine.speed, 3f);
            mOne.MoveToPoint(mPlace, false, false);
        }
        for (int i = 0; i < 90 && Scene.IsEntityExist(id); i++)
            Watch();
        Scene.RemoveEntity(id);
        Until(() => !Scene.IsEntityExist(id));
    }

    private long Come(int type, int row)
    {
        if (type == EntityType.Hero)
        {
            Scene.RemoveEntity(HERO);
            Until(() => !Scene.IsEntityExist(HERO));
            Scene.CreateHero();
            Until(() => Scene.GetObjectById<HeroEntity>(HERO) is { isActive: true }, "the hero");
            mOne = Scene.GetObjectById<HeroEntity>(HERO)!;
            GetData(mOne).SetMode(EntityMode.SINGLE);
            mOne.position = mStart;
            return HERO;
        }
        mOne = AddEntity<BaseEntity>(NewCore(type, row), type is EntityType.Bullet or EntityType.HeroBullet
            ? mFoes + new Vector3(0, 1.2f, -5)
            : mStart);
        return mOne.id;
    }

    private BaseCoreData NewCore(int type, int row)
    {
        BaseCoreData core = type switch
        {
            EntityType.Player => new PlayerCoreData { prof = row },
            EntityType.Monster => new MonsterCoreData(),
            EntityType.Deputy => new DeputyCoreData
            {
                prof = row, fightAttrs = new() { [PropDefine.hpMax] = HEALTH, [PropDefine.speed] = 5 },
            },
            EntityType.Pet => new PetCoreData { belongID = HERO, magicalList = [3] },
            EntityType.Npc => new NpcCoreData(),
            EntityType.Doodad => new DoodadCoreData(),
            EntityType.Plant => new PlantCoreData(),
            EntityType.Drop => new DropCoreData { beginPos = mPlace },
            EntityType.Loot => new LootCoreData { param = "[[11, true], [1, 12, 0, 0.3, 0]]", traceEid = HERO, targetPos = mPlace },
            EntityType.Follow => new FollowCoreData { belongID = HERO },
            _ => new BulletCoreData
            {
                // The hero's own arrows are his; another archer sends the others.
                belongID = type == EntityType.HeroBullet ? HERO : mVictims[1].id,
                skillID = 201,
                skillLvl = 1,
                skillData = new() { skillID = 201, skillLvl = 1 },
            },
        };
        (core.etype, core.configID) = (type, row);
        return core;
    }

    private void Fight(FightEntity fighter, int skill)
    {
        FightData data = GetFightData(fighter);
        if (fighter is PlayerEntity)
            data.camp = Camp.Player;
        if (fighter is not PetEntity)
            SetHealth(data, HEALTH);
        // Pets follow nobody then, and nobody shows anything.
        data.SetFightState(true);
        Step();
        fighter.SetCurState(State.STAND);
        fighter.MoveToPoint(mPlace, false, false);
        Follow(State.RUN);
        data.aoiSkillData.forward = Vector3.UnitX;
        fighter.UseSkill(skill, 1, -1, false);
        Follow(State.SKILL);
        Hit(fighter, 10);
        Follow(State.RIGIDITY);
        Hit(fighter, 10 * HEALTH);
    }

    /// <summary>From the beginning of a state until he stands again.</summary>
    private void Follow(int state)
    {
        bool hasBegun = false;
        Until(() =>
        {
            hasBegun |= mOne.IsStateOn(state);
            Watch();
            return hasBegun && mOne.IsStateOn(State.STAND);
        }, State.GetStateName(state));
    }

    private static void Hit(FightEntity fighter, int damage) => fighter.scene.GetEntityData(fighter.id)!.coreData.behitBox.Damage(
        9, damage, false, false, false, 0, true, new() { targetMotion = "hit" },
        fighter is MonsterEntity ? EntityType.Hero : EntityType.Monster, false, true);

    /// <summary>A frame passes. Notes what is new: state, motion, whether it is where it was, and blows.</summary>
    private void Watch()
    {
        Vector3 before = mOne.position;
        Step();
        if (mOne.transform == null)
            return;
        AnimationPlayer? player = mOne.transform!.GetComponent<AnimationPlayer>();
        IEnumerable<string> clips = player == null ? [] : player!.Where(clip => clip.Enabled).Select(clip => clip.Name);
        string motion = string.Join('+', clips.Order());
        string now = $"{State.GetStateName(mOne.GetCurState())} {motion}" +
            (Vector3.Distance(before, mOne.position) > 0.001f ? " moves" : "") +
            (mHasStruck ? " strikes" : "") + $" at {mOne.position:F1}";
        if (mStory.Count == 0 || mStory[^1] != now)
            mStory.Add(now);
        mHasStruck = false;
        foreach (FightEntity victim in mVictims)
            SetHealth(GetFightData(victim), HEALTH);
    }
}
